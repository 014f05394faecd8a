// What the component log shows of a search.
#include <algorithm>

#include "engine/indexes/dictionary/instance.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace dictionary {
namespace {

using kernel::Format;

constexpr size_t kLongestTrace = 2048;

std::string Described(const BKSDictTerm& reading) {
  return Format(
      "Term: %s\nDifferences allowed: %u\nErrors in qualifiers: %u\n"
      "Reserve matches allowed?: %d\nNot indexed: %s\n",
      kernel::Printable(reading.text).c_str(), reading.differences, reading.qualifier_errors,
      reading.with_reserve, kernel::Printable(reading.non_indexed_word).c_str());
}

std::string Described(const Search& search) {
  std::string text = Format("Term count: %zu\n", search.terms.size());
  size_t matches = 0, with_aside = 0;
  for (size_t number = 0; number < search.terms.size(); ++number) {
    const Term& term = search.terms[number];
    matches += term.matches.size();
    for (const BKSDictMatch& match : term.matches) with_aside += !match.non_indexed_word.empty();
    for (size_t index = 0; index < term.look_ups.size(); ++index) {
      const Term::LookUp& look_up = term.look_ups[index];
      for (const BKSDictTerm& reading : look_up.readings) {
        text +=
            Format("Term #: %zu\nIndex: %zu\nDictionary: %td\n", number, index,
                   look_up.dictionary - search.instance.indexes[index].file->dictionaries.data());
        text += Described(reading);
      }
    }
  }
  return text + Format(
                    "Non-indexed count: %zu\nDictionary matches: %zu\nMatch count: %lld\n"
                    "Exact match search?: %d\nExpected indexed terms: %d\n"
                    "Expected indexed threshold: %d\n",
                    with_aside, matches, static_cast<long long>(search.accepted), search.is_exact,
                    search.expected, search.threshold);
}

std::string Described(const KXBKSSearch_t& request) {
  std::string text = "-----KXBKSSearch_t-----\n";
  for (const BKSSearchTerm& term : request.terms) {
    text += "Term: " + kernel::Printable(term.text) + "\nFilter:";
    for (const FilterElement& element : term.filter) {
      text += Format(" %02x %02x %02x", element.object, element.level, element.tag);
    }
    text += Format("\nDiff: %u\nMax diff: %u\nFlags: %x\n", term.differences, term.max_differences,
                   term.flags);
  }
  const auto tick = std::chrono::duration_cast<std::chrono::milliseconds>(
      request.deadline != nullptr ? request.deadline->time_since_epoch() : Clock::duration());
  text += Format("Max terms not found: %u\nNext abort callback: %u\nPostcode template count: %zu\n",
                 request.max_terms_not_found, static_cast<uint32_t>(tick.count()),
                 request.postcode_templates.size());
  for (const std::string& shape : request.postcode_templates) {
    text += "Postcode template: " + kernel::Printable(shape) + "\n";
  }
  return text + Format("Velmora search?: %d\nExact engine intensity?: %d",
                       request.matching_engine_search, request.exact_engine_intensity);
}

void WriteTrace(std::string text) {
  text.resize(std::min(text.size(), kLongestTrace));
  KXComponentLog(kComponentDictionary, text.c_str());
}

}  // namespace

void TraceSearch(const Search& search, const char* heading) {
  if (!KXComponentLogLevel(kComponentDictionary, kLogSearchTexts)) return;
  WriteTrace(Format("************** %s **************\n", heading) + Described(search) +
             Described(search.request));
}

void TraceReading(const BKSDictTerm& reading) {
  if (!KXComponentLogLevel(kComponentDictionary, kLogSearchTexts)) return;
  WriteTrace("*** Added search term ***\n" + Described(reading));
}

}  // namespace dictionary
