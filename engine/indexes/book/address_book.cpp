/*
 * Reads address books from files and looks up their entries by prefix and key. ABKCreateBooks
 * turns the setting's lines into a sorted list of books, ABKFindBook picks one by the first word
 * of a search, ABKSearchBook stores the matching index entries in that book, and ABKGetResults
 * reads their records and splits them into parts. The number that passes between these calls is a
 * position in the sorted list, so it holds only until the books are created anew. Contents does
 * not copy the file but works on a span of its bytes.
 */
#include "engine/indexes/book/address_book.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "kernel/bytes.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/shared_registry.h"
#include "kernel/text/text.h"

namespace book {
namespace {

constexpr size_t kLongestPrefix = 4;
constexpr size_t kLongestLine = 127;
constexpr size_t kShownField = 12;
// Field numbers count from 1. The order matters, because ResultOf takes the parts off the front of
// the shown text in this sequence.
constexpr std::pair<size_t, DDFElementCode> kParts[] = {{2, {datafiles::kOrganisation, 0, 0}},
                                                        {4, {datafiles::kStreet, 0, 0}},
                                                        {7, {datafiles::kPlace, 1, 0}},
                                                        {9, {datafiles::kPostcode, 0, 0}}};
constexpr size_t kLongestShownText = 149;

enum SearchMode { kBeginning = 0, kAll = 1, kExact = 2 };

constexpr kernel::MessageText kTexts[] = {
    {kNotInitialised, "AddressBook has not been initialised"},
    {-11001, "Can't find AddressBook configuration setting"},
    {kBadSetting, "Syntax error in AddressBook configuration setting"},
    {kNoBook, "File does not contain AddressBook data"},
    {kKeysTooLong, "AddressBook internal index buffer too short"},
    {kBadSearch, "Bad AddressBook search string"},
    {kNothingFound, "Nothing in AddressBook matches search"},
    {-11007, "AddressBook item number out of range"},
    {kFieldCut, "AddressBook field is truncated"},
    {kRecordTooLong, "AddressBook internal record buffer too short"},
    {kNoSuchBook, "An invalid address book offset was supplied"},
    {-11051, "AddressBook index field too large for buffer"},
    {-11052, "AddressBook index field not present in record"},
    {-11053, "AddressBook builder input file not specified"},
    {-11054, "AddressBook builder output file not specified"},
    {-11055, "AddressBook record has duplicate key field"},
};

const KXModuleTexts kModuleTexts(kernel::EnglishText<kTexts>);

template <typename... Values>
void Log(uint32_t level, const char* format, const Values&... values) {
  if (!KXComponentLogLevel(kComponentAddressBook, level)) return;
  KXComponentLog(kComponentAddressBook,
                 kernel::Printable(kernel::Format(format, values...)).c_str());
}

// The bytes up to the first NUL, or all of them if there is none. The result is a view into the
// same bytes, not a copy.
std::string_view AsText(std::span<const uint8_t> bytes) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  return text.substr(0, text.find('\0'));
}

std::string_view FirstWord(std::string_view text) {
  text = kernel::Trim(text);
  return text.substr(0, text.find(' '));
}

KXStatus ABKOpenBook(const std::string& name, const std::string& directory, ABKBook& book) {
  const KXStatus status =
      indexes::OpenSharedFile(kSlotAddressBook, directory.c_str(), name.c_str(), "abk", &book.file);
  if (status != 0) return KXReportError(status, directory + "\\" + name);
  // The contents keep only a span of the file's bytes, which is why the file is held in the same
  // ABKBook.
  return book.contents.Open(book.file->Bytes(), name);
}

// Splits a line at the first colon and drops what follows a comma: "cu:GBRABK,Customers" gives the
// prefix "cu" and the file "GBRABK". Without a colon the whole line counts as the prefix, so "CU"
// is refused for want of a file. Only such syntax errors are returned.
KXStatus ABKAddBook(std::span<const Shelf> shelves, const std::string& line, ABKBooks& books) {
  const size_t colon = std::min(line.find(':'), line.size());
  const std::string prefix(kernel::Trim(std::string_view(line).substr(0, colon)));
  const std::string rest = line.substr(std::min(colon + 1, line.size()));
  const std::string name(kernel::Trim(std::string_view(rest).substr(0, rest.find(','))));
  auto refuse = [](const std::string& why) { return KXReportError(kBadSetting, why); };
  if (prefix.empty()) return refuse("You need to specify an address book prefix: " + line);
  if (prefix.size() > kLongestPrefix) return refuse("Invalid address book prefix: " + line);
  if (name.empty()) return refuse("You need to specify an address book file: " + line);

  // The first shelf that fits wins, so the order of the shelves decides when one data set's name
  // begins another's.
  const auto shelf = std::ranges::find_if(
      shelves, [&](const Shelf& each) { return kernel::StartsWithNoCase(name, each.data_set); });
  ABKBook& book = books.emplace_back();
  book.prefix = prefix;
  const KXStatus opened = shelf == shelves.end()
                              ? KXReportError(kNoBook, "Address Book file not found: " + name)
                              : ABKOpenBook(name, shelf->directory, book);
  // A book that fails to open keeps its place in the list, and the failure shows up only when
  // someone searches in it.
  book.is_missing = opened != 0;
  return 0;
}

// Field 2 of "a\tb\tc" is "b". A record with too few tabs gives an empty field, not an error.
std::string_view Field(std::string_view record, size_t number) {
  for (size_t field = 1; field < number; ++field) {
    const size_t tab = record.find('\t');
    if (tab == std::string_view::npos) return {};
    record.remove_prefix(tab + 1);
  }
  return record.substr(0, record.find('\t'));
}

Result ResultOf(const Entry& entry, std::string_view record) {
  std::string_view shown = Field(record, kShownField);
  // Reported only: the result is still made, with its text cut to 149 characters.
  if (shown.size() > kLongestShownText)
    KXReportError(kFieldCut, kernel::FindMessage(kTexts, kFieldCut));
  Result result{entry.key + "^" + std::string(shown.substr(0, kLongestShownText))};
  for (const auto& [number, element] : kParts) {
    const std::string_view part = kernel::Trim(Field(record, number));
    // A part counts only if the remaining text starts with it. "Green's Garage, 1 Sample Way,
    // Anytown" loses "Green's Garage" and the separator, so the street is next at the front.
    if (part.empty() || !shown.starts_with(part)) continue;
    shown.remove_prefix(part.size());
    shown.remove_prefix(std::min(shown.find_first_not_of(", "), shown.size()));
    result.parts.emplace_back(element, part);
  }
  // Text left over means that the fields do not explain the whole line, so a partial split is
  // thrown away.
  if (!shown.empty()) result.parts.clear();
  return result;
}

// Also rejects kNone, so a caller may pass on what ABKFindBook gave without testing it first.
bool Has(const ABKBooks& books, int32_t number) {
  return number >= 0 && number < std::ssize(books);
}

}  // namespace

KXStatus Contents::Open(std::span<const uint8_t> bytes, const std::string& name) {
  ByteReader header(bytes);
  const std::string_view signature = AsText(header.Bytes(kSignature.size()));
  header.Skip(3);
  count_ = header.U32();
  key_length_ = header.U16();
  header.Skip(2);
  index_ = header.U32();
  // One test after all the reads covers the whole header, so a file that is too short gives
  // kReadFailed whatever its signature.
  if (!header.Ok()) return KXReportError(kReadFailed, name);
  if (signature != kSignature) return KXReportError(kNoBook, name);
  if (key_length_ > kLongestKey) return KXReportError(kKeysTooLong, name);
  bytes_ = bytes;
  return 0;
}

KXStatus Contents::Read(uint32_t number, Entry* entry) const {
  ByteReader index(bytes_);
  // Index entries have a fixed size, which is what lets Find jump to any of them. With keys of 2
  // bytes and the index at 28, entry 1 starts at 28 + 6 = 34.
  index.Seek(index_ + (key_length_ + sizeof(uint32_t)) * number);
  entry->key = AsText(index.Bytes(key_length_));
  entry->record = index.U32();
  return index.Ok() ? 0 : KXReportError(kReadFailed, "Unable to use the Index");
}

KXStatus Contents::Find(std::string_view text, std::vector<Entry>* entries) const {
  std::string key(text);
  // "" and "*" ask for all entries, "S*" for those that begin with S, and "S" for that very key.
  const SearchMode mode = key.empty() || key == "*" ? kAll
                          : key.back() == '*'       ? kBeginning
                                                    : kExact;
  if (key.ends_with('*')) key.pop_back();
  Log(kLogSearchTexts, "ABK:: Search: %s (%d)", key.c_str(), mode);

  Entry entry;
  auto order = [&] {
    return mode == kExact ? KXStrCompareFold(entry.key.c_str(), key.c_str())
                          : KXStrCompareFoldN(entry.key.c_str(), key.c_str(), key.size());
  };
  // A binary search for the first entry not below the key; it needs the index in ascending folded
  // order. With ten keys from GREEN to YARD and "S*", `first` ends at 6, SCHOOL, and the scan
  // below collects SMITH and STORE before YARD stops it.
  uint32_t first = 0;
  for (uint32_t end = count_; first < end;) {
    const uint32_t middle = first + (end - first) / 2;
    RETURN_IF_ERROR(Read(middle, &entry));
    if (order() < 0) {
      first = middle + 1;
    } else {
      end = middle;
    }
  }
  KXAllocating what("AddressBook results list");
  for (; first < count_; ++first) {
    RETURN_IF_ERROR(Read(first, &entry));
    if (order() != 0) break;
    entries->push_back(entry);
    // An exact search yields one entry at most, the first in the index if a key occurs twice.
    if (mode == kExact) break;
  }
  return 0;
}

KXStatus Contents::Record(const Entry& entry, std::string_view* record) const {
  ByteReader bytes(bytes_);
  bytes.Seek(entry.record);
  const uint32_t length = bytes.U32();
  // Checked before the text is read, so a damaged length is refused without touching the bytes it
  // claims.
  if (length > kLongestRecord) return KXReportError(kRecordTooLong);
  *record = AsText(bytes.Bytes(length));
  return bytes.Ok() ? 0 : KXReportError(kReadFailed);
}

}  // namespace book

void ABKInitialise() { KXRegisterLibrary("KXABKLD", "5.40", ":75 :1.6-"); }

KXStatus ABKCreateBooks(std::span<const book::Shelf> shelves, std::span<const std::string> lines,
                        ABKBooks* books) {
  books->clear();
  KXAllocating what("Cannot create address book list");
  // Built up apart and handed over only when every line has passed, so an error leaves the
  // caller's list empty.
  ABKBooks opened;
  for (const std::string& line : lines) {
    RETURN_IF_ERROR(book::ABKAddBook(shelves, line.substr(0, book::kLongestLine), opened));
  }
  // Stable, so of two books with the same prefix the one from the earlier line stays in front, and
  // ABKFindBook finds that one.
  std::ranges::stable_sort(opened, [](const ABKBook& a, const ABKBook& b) {
    return kernel::CompareNoCase(a.prefix, b.prefix) < 0;
  });
  *books = std::move(opened);
  return 0;
}

KXStatus ABKFindBook(const ABKBooks& books, std::string_view text, int32_t* number) {
  *number = book::kNone;
  const std::string word(book::FirstWord(text).substr(0, book::kLongestLine));
  if (word.empty()) {
    book::Log(kLogSearchTexts, "Search term is not in an Address Book Engine format: '%s'",
              std::string(text).c_str());
    return 0;
  }
  const auto found = std::ranges::find_if(
      books, [&](const ABKBook& each) { return kernel::EqualNoCase(each.prefix, word); });
  if (found != books.end()) {
    *number = static_cast<int32_t>(found - books.begin());
    return 0;
  }
  // Up to four characters could be a mistyped prefix, so "CUS SMITH" is an error, while "Customer
  // SMITH" returns 0 with kNone.
  const bool could_be_one = word.size() <= book::kLongestPrefix;
  book::Log(kLogSearchTexts, "Invalid Prefix for Address Book Engine: %s", word.c_str());
  return could_be_one ? book::kBadSearch : 0;
}

KXStatus ABKSearchBook(ABKBooks& books, int32_t number, std::string_view text) {
  if (!book::Has(books, number)) return KXReportError(book::kNoSuchBook);
  ABKBook& chosen = books[static_cast<size_t>(number)];
  // Cleared before anything can fail, so ABKGetResults does not show the matches of an earlier
  // search after a failed one.
  chosen.results.clear();
  if (chosen.is_missing) return book::kNoBook;
  text = kernel::Trim(text);
  // The first word is dropped without being compared with the prefix. " CU  s* " is trimmed, loses
  // "CU" and is trimmed again to "s*".
  text.remove_prefix(book::FirstWord(text).size());
  RETURN_IF_ERROR(chosen.contents.Find(kernel::Trim(text), &chosen.results));
  return chosen.results.empty() ? book::kNothingFound : 0;
}

KXStatus ABKGetResults(const ABKBooks& books, int32_t number, std::vector<book::Result>* results) {
  results->clear();
  if (!book::Has(books, number)) {
    return KXReportError(book::kNoSuchBook, "Unable to retreive the AB index");
  }
  const ABKBook& chosen = books[static_cast<size_t>(number)];
  book::Log(2, "ABK:: No. of matches = %lu", chosen.results.size());
  KXAllocating what("ABK: unable to create Results array ");
  for (const book::Entry& entry : chosen.results) {
    std::string_view record;
    RETURN_IF_ERROR(chosen.contents.Record(entry, &record));
    results->push_back(book::ResultOf(entry, record));
  }
  return 0;
}
