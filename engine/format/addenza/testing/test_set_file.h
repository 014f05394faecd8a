// A small file of extra data, known by its bytes: GBRDEM with the items Units, Area and Built. Only
// tests include this.
//
//   position 0    known, but without data
//   position 100  "007", "Rural", "20260601"
//   position 250  "128", "Urban", "" and "009", "None", "19991231"
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace addenza {

inline constexpr std::string_view kTestSetFile =
    "ffffffff02000080210000002c000000820000009b000000000000000000000000"
    "47454e2d47425244454d00"
    "010000000100000080140000000000000005000000020000004000000000feffffff020000008000000000ffffff"
    "ff03000000c000000000fdffffff03000000e000000000fcffffff02000000000c00000000000000"
    "8003230009600821d3f530600000024200047ea004487cfcf8"
    "67000000020003010001080064642f6d6d2f7979797900"
    "ff01003034340044656d6f207365740001004d61696e000300000000000300556e697473000000010000000a0041"
    "7265610004004e6f6e6500527572616c00557262616e00000200000008004275696c74000000";

inline std::vector<uint8_t> TestSetFile() {
  const auto digit = [](char c) { return c <= '9' ? c - '0' : c - 'a' + 10; };
  std::vector<uint8_t> bytes;
  for (size_t i = 0; i < kTestSetFile.size(); i += 2) {
    bytes.push_back(static_cast<uint8_t>(digit(kTestSetFile[i]) * 16 + digit(kTestSetFile[i + 1])));
  }
  return bytes;
}

}  // namespace addenza
