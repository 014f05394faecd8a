/*
 * Builds a searchable SQLite table from a large set's address scan, once per folder, and counts
 * the rows that match given words. The constructor opens the file, fills it if it was missing, and
 * only then prepares the two queries, which need the table to exist. Find runs one of these and
 * resets it for the next call. Failures of SQLite go through Require, which passes the
 * connection's own message to Fail.
 */
#include "bench/full_text_index.h"

#include <sqlite3.h>

#include <algorithm>

#include "bench/large_sets.h"
#include "engine/datafiles/scans/scan.h"

namespace bench {

FullTextIndex::FullTextIndex(const std::filesystem::path& folder)
    : file_(folder / "addresses.sqlite"),
      database_(nullptr, sqlite3_close),
      numbers_(nullptr, sqlite3_finalize),
      texts_(nullptr, sqlite3_finalize) {
  // Asked before the opening, because sqlite3_open creates a missing database.
  bool missing = !std::filesystem::exists(file_);
  sqlite3* database = nullptr;
  int status = sqlite3_open(file_.c_str(), &database);
  // Owned before the status is checked, since SQLite usually gives a handle even when opening
  // fails, and Require reads its message from it.
  database_.reset(database);
  Require(status == SQLITE_OK);
  Execute("PRAGMA journal_mode=OFF; PRAGMA synchronous=OFF; PRAGMA locking_mode=EXCLUSIVE");
  if (missing) Fill(folder);
  Execute("PRAGMA mmap_size=2000000000");
  numbers_ = Prepare("SELECT rowid FROM addresses WHERE addresses MATCH ?");
  texts_ = Prepare("SELECT address FROM addresses WHERE addresses MATCH ?");
}

void FullTextIndex::Require(bool done) const {
  if (!done) Fail(sqlite3_errmsg(database_.get()));
}

void FullTextIndex::Execute(const char* sql) {
  Require(sqlite3_exec(database_.get(), sql, nullptr, nullptr, nullptr) == SQLITE_OK);
}

FullTextIndex::Statement FullTextIndex::Prepare(const char* sql) {
  sqlite3_stmt* statement = nullptr;
  Require(sqlite3_prepare_v2(database_.get(), sql, -1, &statement, nullptr) == SQLITE_OK);
  return {statement, sqlite3_finalize};
}

void FullTextIndex::Fill(const std::filesystem::path& folder) {
  // BEGIN puts all rows into one transaction, which the COMMIT at the end closes; otherwise each
  // insert would be a transaction of its own.
  Execute("CREATE VIRTUAL TABLE addresses USING fts5(address, detail=none, columnsize=0); BEGIN");
  Statement insert = Prepare("INSERT INTO addresses VALUES (?)");
  std::unique_ptr<LL2Search> search = OpenLargeSet(folder);
  std::string address;
  LL2ScanRequest scan{.search = search.get(), .kind = datafiles::ScanKind::kAddresses};
  scan.callback = [&](const LL2ScanHit& hit) {
    address.clear();
    for (const LL2Object& object : hit.data->objects) {
      for (const LL2Level& level : object.levels) {
        for (const LL2Tag& tag : level.tags) (address += tag.sTagData) += ',';
      }
    }
    // Items within one tag become separate words; the commas above do the same between tags.
    std::ranges::replace(address, datafiles::kNextItem, ' ');
    // SQLITE_STATIC makes no copy, so `address` must not change until the step is done.
    sqlite3_bind_text(insert.get(), 1, address.c_str(), -1, SQLITE_STATIC);
    Require(sqlite3_step(insert.get()) == SQLITE_DONE);
    // A statement has to be reset before it can be bound again for the next address.
    sqlite3_reset(insert.get());
    return 0;
  };
  if (LL2Dispatch(scan) != 0) Fail("listing the addresses");
  Execute("INSERT INTO addresses(addresses) VALUES ('optimize'); COMMIT");
}

int64_t FullTextIndex::Find(const std::string& words, bool texts) {
  sqlite3_stmt* query = texts ? texts_.get() : numbers_.get();
  sqlite3_bind_text(query, 1, words.c_str(), -1, SQLITE_STATIC);
  int64_t rows = 0;
  while (sqlite3_step(query) == SQLITE_ROW) ++rows;
  // The loop ends on an error just as it does after the last row; the reset returns the error of
  // the last step, so this tells them apart.
  Require(sqlite3_reset(query) == SQLITE_OK);
  return rows;
}

}  // namespace bench
