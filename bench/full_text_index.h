// What someone would pick who had no data set: SQLite's full-text index (FTS5), with one row for
// each address. It is given every advantage: merged into one piece, without the places of words in
// a row, and mapped into memory.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

struct sqlite3;
struct sqlite3_stmt;

namespace bench {

class FullTextIndex {
 public:
  // The addresses of the large set in the folder; the index is made there when it is missing.
  explicit FullTextIndex(const std::filesystem::path& folder);

  // The number of addresses that hold all the words; with `texts` each is read, too.
  int64_t Find(const std::string& words, bool texts);
  uint64_t FileBytes() const { return std::filesystem::file_size(file_); }

 private:
  using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;

  void Require(bool done) const;
  void Execute(const char* sql);
  Statement Prepare(const char* sql);
  void Fill(const std::filesystem::path& folder);

  std::filesystem::path file_;
  std::unique_ptr<sqlite3, int (*)(sqlite3*)> database_;
  Statement numbers_, texts_;
};

}  // namespace bench
