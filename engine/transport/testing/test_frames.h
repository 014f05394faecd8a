// Frames as another program would write them, without the code under test. Only tests include this.
#pragma once

#include <string>
#include <string_view>

namespace transport {

inline std::string LittleEndian(uint32_t number, int bytes) {
  std::string text;
  for (int i = 0; i < bytes; ++i) text += static_cast<char>(number >> (8 * i));
  return text;
}

inline std::string DataHead(uint16_t sequence, uint32_t length, int32_t sum, uint32_t code) {
  return '\2' + LittleEndian(sequence, 2) + LittleEndian(length, 4) + LittleEndian(sum, 4) +
         LittleEndian(code, 4) + LittleEndian(0, 4);
}
// With parameter 0.
inline std::string DataFrame(uint16_t sequence, uint32_t code, std::string_view payload = {}) {
  int32_t sum = 0;
  for (const char byte : payload) sum += static_cast<signed char>(byte);
  return DataHead(sequence, static_cast<uint32_t>(19 + payload.size()), sum, code).append(payload);
}
inline std::string Damaged(std::string frame) {
  frame.back() ^= 1;
  return frame;
}
inline std::string ResultFrame(uint16_t sequence, int32_t status) {
  return '\4' + LittleEndian(sequence, 2) + LittleEndian(status, 4);
}
inline std::string ReceivedFrame(uint16_t sequence) { return '\20' + LittleEndian(sequence, 2); }
inline std::string DroppedFrame(uint16_t sequence) { return '\1' + LittleEndian(sequence, 2); }
inline std::string RefusedFrame() { return "\10"; }
inline std::string ProbeFrame() { return {'\0'}; }

// Bytes of all values, in which a piece that is lost, repeated or out of place shows.
inline std::string Pattern(size_t size) {
  std::string text(size, 0);
  for (size_t i = 0; i < size; ++i) text[i] = static_cast<char>(i * 2654435761U >> 13);
  return text;
}

}  // namespace transport
