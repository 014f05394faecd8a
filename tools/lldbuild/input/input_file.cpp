#include "tools/lldbuild/input/input_file.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <fstream>

#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

constexpr uint64_t kPolynomial = 0xC96C5795D7870F42;  // ECMA-182, reflected

constexpr std::array<uint64_t, 256> kChecksumTable = [] {
  std::array<uint64_t, 256> table{};
  for (uint64_t byte = 0; byte < table.size(); ++byte) {
    uint64_t sum = byte;
    for (int bit = 0; bit < 8; ++bit) sum = (sum & 1) != 0 ? sum >> 1 ^ kPolynomial : sum >> 1;
    table[byte] = sum;
  }
  return table;
}();

uint64_t AddToChecksum(uint64_t sum, std::string_view text) {
  for (char c : text) sum = kChecksumTable[(sum ^ static_cast<uint8_t>(c)) & 0xFF] ^ sum >> 8;
  return sum;
}

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// Most lines are.
bool IsPlainAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return c >= ' ' && c <= '~'; });
}

// These separate the names of an element, and end lines of settings.
bool IsControl(char c) { return static_cast<uint8_t>(c) < ' ' && c != '\t'; }

// As "U+4E2D", or "the byte E9" where the text is no UTF-8.
std::string FirstForeignCharacter(std::string_view utf8) {
  std::string converted;
  while (!utf8.empty()) {
    const auto first = static_cast<uint8_t>(utf8[0]);
    const auto ones = static_cast<size_t>(std::countl_one(first));
    const std::string_view bytes = utf8.substr(0, std::max<size_t>(ones, 1));
    utf8.remove_prefix(bytes.size());
    if (kernel::FromUtf8Exactly(bytes, &converted)) continue;

    uint32_t number = first & (0x7FU >> ones);
    bool is_whole = ones >= 2 && ones <= 4 && bytes.size() == ones;
    for (char c : bytes.substr(1)) {
      is_whole = is_whole && (c & 0xC0) == 0x80;
      number = number << 6 | (c & 0x3F);
    }
    return is_whole ? kernel::Format("U+%04X", number) : kernel::Format("the byte %02X", first);
  }
  return {};
}

}  // namespace

InputError::InputError(const std::string& place, std::string_view what)
    : runtime_error(place + ": " + kernel::ToUtf8(what)), has_place(true) {}

KXStatus ReadingFailure(const std::filesystem::path& file) {
  if (access(file.c_str(), R_OK) == 0) return kReadFailed;
  return errno == EACCES ? kFileInUse : kFileNotFound;
}

Options::Options(std::string_view text) {
  for (std::string_view word : kernel::Split(text, ' ')) {
    if (word.empty()) continue;
    size_t equals = word.find('=');
    if (equals != std::string_view::npos && equals > 0) {
      values_.emplace_back(word.substr(0, equals), word.substr(equals + 1));
    } else {
      std::string& last = values_.empty() ? name_ : values_.back().second;
      if (!last.empty()) last += ' ';
      last += word;
    }
  }
}

std::string Options::NeedSetName() const {
  bool fits = !name_.empty() && name_.size() <= 8 &&
              std::all_of(name_.begin(), name_.end(),
                          [](char c) { return kernel::IsLetter(c) || kernel::IsDigit(c); });
  if (!fits) throw InputError("expected a name of 1 to 8 letters and digits, such as GBRNAM");
  return name_;
}

std::optional<std::string> Options::Take(std::string_view key) {
  auto value = std::find_if(values_.begin(), values_.end(),
                            [&](const auto& known) { return known.first == key; });
  if (value == values_.end()) return std::nullopt;
  std::string text = std::move(value->second);
  values_.erase(value);
  return text;
}

std::string Options::Need(std::string_view key) {
  auto value = Take(key);
  if (!value || value->empty()) throw InputError("expected " + std::string(key) + "=");
  return *std::move(value);
}

bool Options::TakeFlag(std::string_view key) {
  const std::string value = Take(key).value_or("no");
  if (!kernel::EqualNoCase(value, "yes") && !kernel::EqualNoCase(value, "no")) {
    throw InputError("expected yes or no for " + std::string(key) + "=, not " + value);
  }
  return kernel::EqualNoCase(value, "yes");
}

void Options::RequireAllTaken() const {
  if (!values_.empty()) throw InputError("unexpected " + values_.front().first + "=");
}

void Options::RequireNothingElse() const {
  RequireAllTaken();
  if (!name_.empty()) throw InputError("unexpected " + name_);
}

DDFElementCode ReadElementCode(std::string_view text) {
  DDFElementCode code;
  const bool is_whole = DDFParseElement(text, code).empty();
  if (!is_whole || code.level == kAnyElement || code.tag == kAnyElement) {
    throw InputError("expected an element such as T11, not " + std::string(text));
  }
  return code;
}

InputFile::InputFile(std::istream& stream, std::string name)
    : stream_(stream), name_(std::move(name)) {}

bool InputFile::ReadLine(bool has_records) {
  while (std::getline(stream_, line_)) {
    if (++line_number_ == 1 && line_.starts_with(kByteOrderMark)) {
      line_.erase(0, kByteOrderMark.size());
    }
    if (line_.ends_with('\r')) line_.pop_back();
    std::string_view text = kernel::Trim(line_);
    const bool is_record = has_records && line_.find('\t') != line_.npos;
    if (text.empty() || (text.starts_with('#') && !is_record)) continue;
    Convert();
    checksum_ = AddToChecksum(AddToChecksum(checksum_, line_), "\n");
    return true;
  }
  if (stream_.bad()) throw InputError("the file cannot be read");
  line_.clear();
  return false;
}

void InputFile::Convert() {
  if (IsPlainAscii(line_)) return;
  if (std::any_of(line_.begin(), line_.end(), IsControl)) {
    throw InputError("expected text in UTF-8, not control characters");
  }
  line_.swap(utf8_);
  if (!kernel::FromUtf8Exactly(utf8_, &line_)) {
    throw InputError("expected UTF-8 with characters that Windows-1252 has, not " +
                     FirstForeignCharacter(utf8_));
  }
}

bool InputFile::Advance(bool has_records) {
  if (at_block_ || !ReadLine(has_records)) return false;
  at_block_ = line_.starts_with('@');
  return !at_block_;
}

void InputFile::ReadLines(const std::function<void()>& check, const std::function<void()>& take) {
  constexpr int kMostErrors = 20;
  std::string errors;
  int count = 0;
  while (!stream_.bad()) {
    try {
      if (!NextLine()) break;
      check();
      if (count == 0) take();
    } catch (const InputError& error) {
      if (++count > kMostErrors) continue;
      if (count > 1) errors += '\n';
      errors += error.has_place ? error.what() : ErrorAt(line_number_, error.what()).what();
    }
  }
  if (count == 0) return;
  if (count > kMostErrors) {
    errors +=
        kernel::Format("\n%s: and mistakes in %d more lines", name_.c_str(), count - kMostErrors);
  }
  InputError all(errors);
  all.has_place = true;
  throw all;
}

bool InputFile::NextBlock() {
  if (NextLine())
    throw InputError("expected a block, such as @data; a list of addresses needs --list");
  return std::exchange(at_block_, false);
}

void InputFile::ReadOther(const std::filesystem::path& folder, std::string_view name,
                          const std::function<void(InputFile& other)>& read) {
  const std::filesystem::path path = folder / kernel::ToUtf8(name);
  std::error_code error;
  std::ifstream stream;
  if (std::filesystem::is_regular_file(path, error)) stream.open(path, std::ios::binary);
  if (!stream.is_open()) throw InputError("the file " + std::string(name) + " cannot be read");
  InputFile other(stream, path.string());
  other.checksum_ = checksum_;
  other.WithPlaces([&] {
    read(other);
    if (other.NextBlock()) throw InputError("expected no block in this file");
  });
  checksum_ = other.checksum_;
}

std::string_view InputFile::BlockWord() const {
  std::string_view line = line_;
  return line.substr(1, line.find(' ') - 1);
}

std::string_view InputFile::BlockOptions() const {
  std::string_view line = line_;
  return line.substr(std::min(line.find(' '), line.size()));
}

std::string InputFile::PlaceOf(uint32_t line_number) const {
  return line_number != 0 ? name_ + ":" + std::to_string(line_number) : name_;
}

InputError InputFile::ErrorAt(uint32_t line_number, std::string_view what) const {
  return InputError(PlaceOf(line_number), what);
}

}  // namespace lldbuild
