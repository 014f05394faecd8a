// Every stretch of words is looked up as a name, and of all ways through the text the cheapest is
// taken. A name costs the same however long it is, so few long names are better than many short
// ones, and any name is better than unknown words:
//
//   12 castle street | anytown       20
//   12 castle | street anytown       32   there is an Anytown Street, but nobody writes it so
//   12 | castle | street | anytown   36
#include <algorithm>
#include <climits>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/dictionary/instance.h"
#include "engine/indexes/dictionary/term_words.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"

namespace dictionary {
namespace {

constexpr size_t kMostWordsOfText = 32;  // of a text that is cut
constexpr size_t kMostWordsOfName = 9;   // in words, its house number among them

constexpr size_t kLongestRoadNumber = 4;

constexpr int kNoName = INT_MAX / 2;
constexpr int kName = 10;
// "The Bell 12, High Street" is less likely than "The Bell, 12 High Street".
constexpr int kNumberOfBuilding = 6;
// "High Street 12" and "12 Hauptstr." are possible, but "High Street 2998" ends with a postcode.
constexpr int kUnusualNumber = 1, kPostcodeBehind = 10;
constexpr int kUnfinished = 3;
constexpr int kTypeInFront = 16, kPostcodeInFront = 12;
constexpr int kUnknownWord = 25, kUnknownType = 11, kUnknownNumber = 5;

class TextCutter {
 public:
  TextCutter(const CutText& request)
      : instance_(*request.instance),
        text_(request.text),
        habits_(*request.habits),
        may_be_unfinished_(request.may_be_unfinished),
        pace_(request.deadline, instance_.progress, request.work) {
    const house_numbers::TypedNumbers numbers(habits_, text_);
    const house_numbers::Number* house = numbers.House();
    // Nor is the unit of "25 Flat 2 High Street" cut.
    const house_numbers::Number* unit =
        house != nullptr && !numbers.AreAll()
            ? numbers.At(text_.size() - numbers.Behind(*house).size() + 1)
            : nullptr;
    for (size_t start = kernel::SkipBlanks(text_, 0); start < text_.size();) {
      const house_numbers::Number* number = numbers.At(start);
      const bool is_whole = number != nullptr && (number == house || number == unit);
      const size_t last = is_whole ? text_.size() - numbers.Behind(*number).size() - 1 : start;
      const size_t end = kernel::WordEnd(text_, last);
      const bool is_number = kernel::IsDigit(text_[start]);
      // That of "108 rue Nationale 55200 Villexemple" is a postcode.
      const bool ends_road = is_number && end - start <= kLongestRoadNumber &&
                             indexes::EndsInNumberedRoad(habits_, text_.substr(0, start));
      // "12 Highway 32" is no house 32 in Highway 12, but "Rue Nationale 9" has no other number.
      const bool goes_on =
          !words_.empty() && ((ends_road && house != nullptr) ||
                              indexes::OwnsRoad(habits_, Stretch(words_.size() - 1, words_.size()),
                                                text_.substr(start)));
      if (!goes_on) words_.push_back({start, end, is_number});
      words_.back().end = end;
      words_.back().ends_road = ends_road;
      words_.back().leads_street = number != nullptr && number == house &&
                                   !habits_.number_follows_street && !habits_.type_leads;
      words_.back().begins_unit = number != nullptr && number->IsWithinHouse() &&
                                  !number->word.empty() &&
                                  number->word.data() == text_.data() + start;
      start = kernel::SkipBlanks(text_, end);
    }
  }

  KXStatus Run(std::vector<CutText::Part>* parts) {
    if (words_.size() < 2 || words_.size() > kMostWordsOfText) return 0;
    ways_.assign(words_.size() + 1, {});
    for (size_t start = words_.size(); start-- > 0;) {
      Way best{.cost = kNoName}, next;
      for (size_t end = start + 1; end <= std::min(start + kMostWordsOfName, words_.size());
           ++end) {
        RETURN_IF_ERROR(PriceName(start, end, &next));
        if (end == start + 1) words_[start].is_place = next.kind == Kind::kPlace;
        if (best.cost == kNoName) best = {PriceOfUnknown(words_[start]) + ways_[end].cost, end};
        next.cost += ways_[end].cost;
        if (next.kind == Kind::kPlace && LeadsUnknownName(end)) {
          // But the 2CD of "AB1 2CD UK" belongs to the postcode.
          Way longer;
          RETURN_IF_ERROR(PriceName(start, end + 1, &longer));
          if (longer.kind != Kind::kPlace) next.cost -= kUnknownNumber;
        }
        if (next.cost < best.cost) best = next;
      }
      ways_[start] = best;
    }
    if (!is_one_name_) TakeParts(parts);
    return 0;
  }

 private:
  using Kind = CutText::Kind;

  // The house's number is one with all that belongs to it: "12 bis".
  struct Word {
    size_t start, end;
    bool is_number;
    bool is_type = false;      // such as "Street"
    bool is_left_out = false;  // from names, as "de"
    bool is_place = false;
    bool leads_street = false;  // the number of the house
    bool begins_unit = false;   // "apartment" with a number behind it
    bool ends_road = false;     // with its number, as the "Route 7" of "US Route 7"
  };
  // From one word to the end of the text.
  struct Way {
    int cost = 0;
    size_t end = 0;  // of its first stretch
    Kind kind = Kind::kUnknown;
  };

  std::string_view Stretch(size_t start, size_t end) const {
    return text_.substr(words_[start].start, words_[end - 1].end - words_[start].start);
  }

  static int PriceOfUnknown(const Word& word) {
    if (word.is_place) return kUnknownWord;
    return word.is_number ? kUnknownNumber : word.is_type ? kUnknownType : kUnknownWord;
  }

  bool IsShortType(std::string_view word) const {
    const settings::WordRow* type = habits_.words.Find(settings::WordKind::kType, word);
    return type != nullptr && !kernel::EqualFold(type->forms.front(), word);
  }

  // The 5 of "oddwell 5 ravn road" is a house in that road, and not in a street called Oddwell.
  bool LeadsUnknownName(size_t at) const {
    auto is_unknown_name = [&](size_t word) {
      return word < words_.size() && ways_[word].kind == Kind::kUnknown && !words_[word].is_number;
    };
    return !habits_.number_follows_street && at < words_.size() && words_[at].is_number &&
           ways_[at].kind == Kind::kUnknown && is_unknown_name(at + 1);
  }

  KXStatus PriceName(size_t start, size_t end, Way* way) {
    *way = {kNoName, end, Kind::kName};
    RETURN_IF_ERROR(LookUp(start, end, way));
    // And "A Chapel Row", where the letter is all there is.
    const bool is_house_letter = start == 0 && end == 1 && BKSIsLoneLetter(Stretch(start, end));
    if (is_house_letter) way->cost = kName;

    // "K9Z 4B" begins a postcode, and "Newport Sam" a town. One word begins too many.
    const auto names = std::ranges::count(std::span(words_).subspan(start, end - start), false,
                                          &Word::is_left_out);
    const bool may_go_on = may_be_unfinished_ && end == words_.size() && names > 1;
    if (way->cost >= kNoName && may_go_on) {
      const std::string begun = std::string(Stretch(start, end)) + '*';
      RETURN_IF_ERROR(LookUp(start, end, begun, way));
      // But not the Gare de Villexemple in "avenue de la Gare Villex".
      way->cost = way->kind == Kind::kPlace ? way->cost + kUnfinished : kNoName;
    }

    const Word& last = words_[end - 1];
    const std::span words = std::span(words_).subspan(start, end - start);
    const bool is_road = std::ranges::any_of(words, &Word::ends_road);
    // "The avenue arden" begins so too.
    size_t name = start + words_[start].is_number;
    while (name < end && words_[name].is_left_out) ++name;
    // Canadians write "rue Saint-Jean" as well, and the Danish "Gammel" is no type at all.
    const auto is_first = [&](settings::WordKind kind) {
      return name < end && habits_.words.Has(kind, Stretch(name, name + 1));
    };
    const bool may_lead = habits_.type_leads || !is_first(settings::WordKind::kType) ||
                          is_first(settings::WordKind::kLeadingType);
    const bool begins_with_type = name + 1 < end && words_[name].is_type && !last.is_type;
    // "12 St Jhon's Road" lies in no The Street, though "12 Street" may.
    const bool is_short_type = name + 1 == end && last.is_type && IsShortType(Stretch(name, end));
    if (is_short_type && way->kind != Kind::kPlace) way->cost = kNoName;
    const bool is_unusual = begins_with_type && !may_lead && !is_road;
    if (is_unusual && way->kind != Kind::kPlace) way->cost += kTypeInFront;
    // Of "rue nationale gimont" both are the street's, and not two types of a street to Gimont.
    const bool has_name_of_type = std::ranges::count_if(words, &Word::is_type) > 1 && !is_road;
    if (has_name_of_type && way->kind == Kind::kUnknown) way->cost += kTypeInFront;
    // "05999 Hauptstr. 3" begins with a postcode, as the house's number stands behind.
    const auto behind = std::span(words_).subspan(end);
    const bool has_other_number = std::ranges::any_of(
        habits_.number_follows_street ? behind : behind.first(std::min<size_t>(behind.size(), 1)),
        [](const Word& word) { return word.is_number && !word.is_place; });
    const bool is_postcode = words_[start].is_number && words_[start].is_place;
    if (is_postcode && has_other_number) way->cost += kPostcodeInFront;
    if (last.is_number != words_[start].is_number) {
      const bool has_unusual_number = last.is_number != habits_.number_follows_street;
      way->cost += last.is_number && last.is_place ? kPostcodeBehind
                   : has_unusual_number            ? kUnusualNumber
                                                   : 0;
    }
    return 0;
  }

  KXStatus LookUp(size_t start, size_t end, Way* way) {
    return LookUp(start, end, Stretch(start, end), way);
  }
  KXStatus LookUp(size_t start, size_t end, std::string_view text, Way* way) {
    // "Street be*" begins neither a town nor Bell Street.
    const bool type_may_lead = !text.ends_with('*') || habits_.type_leads;
    const BKSSearchTerm term{.text = text, .flags = type_may_lead ? kTypeMayLead : 0};
    for (const BKSIndex& index : instance_.indexes) {
      const Dictionary* dictionary = ChooseDictionary(*index.file, term);
      if (dictionary == nullptr) continue;
      const TermRules rules{
          .habits = instance_.habits, .index_flags = index.flags, .every_qualifier = true};
      readings_.clear();
      RETURN_IF_ERROR(BKSBuildTerms(*dictionary, term, rules, false, &readings_));
      if (end - start == 1 && readings_.empty()) words_[start].is_left_out = true;
      for (const BKSDictTerm& reading : readings_) {
        if (end - start == 1 && reading.text.front() == kSeparator) {
          words_[start].is_type = true;
        } else {
          const bool is_begun = text.ends_with('*');
          RETURN_IF_ERROR(LookUpReading(index, *dictionary, reading, end - start, is_begun, way));
        }
      }
    }
    return 0;
  }

  KXStatus LookUpReading(const BKSIndex& index, const Dictionary& dictionary,
                         const BKSDictTerm& reading, size_t words, bool is_begun, Way* way) {
    found_.clear();
    // "Rue de la Gare Villexemple" is no Gare de Villexemple, though the street be an avenue.
    const WordPattern pattern{.text = reading.text,
                              .with_reserve = habits_.type_leads && reading.type_leads};
    RETURN_IF_ERROR(FindWords(dictionary.words, pattern, pace_, &found_));
    const size_t length = reading.text.size() - reading.text.ends_with('*');
    for (const FoundWord& word : found_) {
      const bool has_other_type = word.differences == BKSTermMatch::kReserve;
      const bool has_further_qualifiers = !is_begun && word.length != length;
      if (has_further_qualifiers && !has_other_type) continue;
      const BKSDataRecord record(*index.file, word.data);
      if (!record.Ok()) return ReportDamagedRecord();
      for (const Group& group : record.Groups()) {
        const int price = PriceOf(group, words > 1 ? reading.non_indexed_word : "");
        const bool is_known = !has_other_type && price < kNoName;
        // "75007 Paris" is, but neither "5 Paris" behind "Calle Mayor," nor "Paris 5" before it,
        // nor "75007 5" or "75018 75". A postcode may begin only behind a town. Of "NY 12395-1003"
        // the dictionary has no more than "NY 12395".
        const bool may_begin_postcode = may_be_unfinished_ && !kernel::HasDigit(Stretch(0, 1));
        const bool ends_with_plus_four = IsZipPlusFour(Stretch(words_.size() - 1, words_.size()));
        const bool ends_with_house = !may_begin_postcode && words_.back().is_number &&
                                     (words_.front().is_number || !words_.back().is_place);
        // Leigh Avenue is hardly what "the avenue leigh" means. But there are streets such as
        // Esplanade West.
        const bool has_type_in_front = reading.type_leads && !habits_.type_leads &&
                                       group.Object() == datafiles::kStreet &&
                                       words_[words_.front().is_number].is_left_out;
        is_one_name_ |=
            !has_other_type && !is_begun && words == words_.size() && !has_type_in_front &&
            (is_known || (words_.front().is_place && !ends_with_house && !ends_with_plus_four));
        const bool is_place = IsPlace(group) && price < kNoName;
        const bool says_more = way->kind != Kind::kPlace && (is_known || way->cost == kNoName);
        if (says_more) way->kind = is_known ? Kind::kName : Kind::kUnknown;
        if (is_place) way->kind = Kind::kPlace;
        way->cost = std::min(way->cost, price);
      }
    }
    return 0;
  }

  static bool IsPlace(const Group& group) {
    return group.Object() == datafiles::kPlace || group.Object() == datafiles::kPostcode;
  }

  // `aside` is what the dictionary does not count to the name.
  static int PriceOf(const Group& group, std::string_view aside) {
    if (aside.empty()) return kName;
    if (IsPlace(group) || !kernel::HasDigit(aside)) return kNoName;
    const bool is_building = group.Object() != datafiles::kStreet &&
                             group.Object() != datafiles::kPoBox &&
                             (group.Object() != datafiles::kPremise || group.Level() == 0);
    return kName + (is_building ? kNumberOfBuilding : 0);
  }

  void TakeParts(std::vector<CutText::Part>* parts) const {
    size_t unknown = 0;
    for (size_t start = 0; start < words_.size(); start = ways_[start].end) {
      const Way& way = ways_[start];
      if (way.kind == Kind::kUnknown) continue;
      TakeUnknown(unknown, start, parts);
      parts->push_back({Stretch(start, way.end), way.kind});
      unknown = way.end;
    }
    TakeUnknown(unknown, words_.size(), parts);
  }

  // In "12 hihg street anytwn" too something new begins behind the type, and in "mrs king 12 hihg
  // street" with the house. So it does with the unit of "200 oak apartment 5 anytown".
  void TakeUnknown(size_t start, size_t end, std::vector<CutText::Part>* parts) const {
    bool has_name = false;
    for (size_t word = start; word < end; ++word) {
      const bool begins_street =
          words_[word].leads_street && word + 1 < end && !words_[word + 1].is_number;
      const bool ends_street =
          word > start + 1 && words_[start].leads_street && words_[word].begins_unit;
      if ((has_name && begins_street) || ends_street) {
        parts->push_back({Stretch(start, word)});
        start = word;
        has_name = false;
      }
      has_name = has_name || !(words_[word].is_number || words_[word].is_type);
      // The W of "12 Quene St W" belongs to the type.
      const bool goes_on = word + 2 == end && words_[word + 1].is_type;
      if (word + 1 < end && (goes_on || !(has_name && words_[word].is_type))) continue;
      parts->push_back({Stretch(start, word + 1)});
      start = word + 1;
      has_name = false;
    }
  }

  BKInstance_t& instance_;
  const std::string_view text_;
  const house_numbers::Habits& habits_;
  const bool may_be_unfinished_;
  Pace pace_;
  std::vector<Word> words_;
  std::vector<Way> ways_;  // from each word on
  bool is_one_name_ = false;
  std::vector<BKSDictTerm> readings_;
  std::vector<FoundWord> found_;
};

}  // namespace
}  // namespace dictionary

KXStatus BKSDispatch(dictionary::CutText& request) {
  return kernel::AtDoor([&] {
    KXAllocating what("BKS: unable to create search terms");
    request.parts.clear();
    return dictionary::NamingFiles(*request.instance,
                                   dictionary::TextCutter(request).Run(&request.parts));
  });
}
