// The text file that describes a data set, line by line. It is UTF-8 and arrives here in
// Windows-1252; empty lines and lines that begin with "#" are passed over. Blocks begin with a line
//   @word name key=value key=value
// and run to the next one.
#pragma once

#include <filesystem>
#include <functional>
#include <istream>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kernel/element_code.h"
#include "kernel/types.h"

namespace lldbuild {

// What is wrong with the line being read, or with the place that the text names itself. Goes up to
// BuildDataSet and no further.
struct InputError : std::runtime_error {
  using std::runtime_error::runtime_error;
  InputError(const std::string& place, std::string_view what);
  bool has_place = false;
};

// Why a file that cannot be opened is not read: it is missing, or not for this account.
KXStatus ReadingFailure(const std::filesystem::path& file);

// "NAME key=value key=value": a value runs to the next key and may hold blanks.
class Options {
 public:
  explicit Options(std::string_view text);

  const std::string& Name() const { return name_; }
  // The name as that of a data set and its files: 1 to 8 letters and digits.
  std::string NeedSetName() const;
  // Each key may be asked for once.
  std::optional<std::string> Take(std::string_view key);
  // The value must be there.
  std::string Need(std::string_view key);
  // "yes" or "no", which it is when the key is absent.
  bool TakeFlag(std::string_view key);
  // Refuses keys that nobody has asked for.
  void RequireAllTaken() const;
  // And a name.
  void RequireNothingElse() const;

 private:
  std::string name_;
  std::vector<std::pair<std::string, std::string>> values_;
};

// The code of one element, such as "T11".
DDFElementCode ReadElementCode(std::string_view text);

class InputFile {
 public:
  // The name is for messages. The stream must outlive the file.
  InputFile(std::istream& stream, std::string name);

  // To the next block, when the lines of the last one have been read; false at the end of the file.
  bool NextBlock();
  // To the next line of the block; false behind the last one.
  bool NextLine() { return Advance(/*has_records=*/false); }
  // The same in a block of records with tabs between their fields. A record may begin with "#", so
  // there only a line without a tab can be a comment.
  bool NextRecord() { return Advance(/*has_records=*/true); }

  // Calls check() and then take() for each line of the block. After an error nothing more is taken,
  // but the lines are still checked: the first 20 errors leave together, one a line, with the
  // number of the others.
  void ReadLines(const std::function<void()>& check, const std::function<void()>& take);

  // As the file has it, without its line end.
  std::string_view Line() const { return line_; }
  // "street" of "@street ...", and what follows it.
  std::string_view BlockWord() const;
  std::string_view BlockOptions() const;

  // Lets read() take the lines of a file that this one names; they count as its own.
  void ReadOther(const std::filesystem::path& folder, std::string_view name,
                 const std::function<void(InputFile& other)>& read);

  uint32_t LineNumber() const { return line_number_; }
  // "gbr.set:12"
  std::string Place() const { return PlaceOf(line_number_); }
  // The error with the file's name and a line number, unless that is 0, in front.
  InputError ErrorAt(uint32_t line_number, std::string_view what) const;

  // Calls read(); an error that leaves it names the current line.
  template <typename Read>
  void WithPlaces(Read read) const {
    try {
      read();
    } catch (const InputError& error) {
      if (error.has_place) throw;
      throw ErrorAt(line_number_, error.what());
    }
  }

  // CRC-64 of everything read so far that counts.
  uint64_t Checksum() const { return ~checksum_; }

 private:
  bool Advance(bool has_records);
  bool ReadLine(bool has_records);
  void Convert();
  std::string PlaceOf(uint32_t line_number) const;

  std::istream& stream_;
  std::string name_;
  std::string line_, utf8_;
  uint32_t line_number_ = 0;
  uint64_t checksum_ = ~uint64_t{0};
  bool at_block_ = false;  // the line begins a block that NextBlock has not given yet
};

}  // namespace lldbuild
