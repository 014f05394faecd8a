#include "tools/lldbuild/input/word_lists.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>

#include "engine/settings/vocabulary.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace lldbuild {
namespace {

using settings::Vocabulary;
using settings::WordKind;
using settings::WordRow;
using Forms = std::vector<std::string>;

// Which lists have the words of a kind.
struct Use {
  WordKind kind;
  const char* filter = nullptr;  // where the word stands in a street's name
  bool is_street_type = false;
  enum class Equal { kIfShortInData, kIfShortened, kAlways } equal = Equal::kAlways;
  bool is_qualifier = true;
  const char* abbreviation = nullptr;  // which part of the street it is, if the data shorten it
  const char* premise = nullptr;       // beside a part of a building: what else its row says
};
constexpr Use kUses[] = {
    {.kind = WordKind::kType, .filter = "E", .is_street_type = true, .abbreviation = "T"},
    {.kind = WordKind::kLeadingType, .filter = "SM", .is_street_type = true},
    {.kind = WordKind::kTypeEnding, .is_street_type = true},
    // Hill Lane is not to be Mill Lane.
    {.kind = WordKind::kNameEnding,
     .filter = "E",
     .equal = Use::Equal::kIfShortInData,
     .abbreviation = "T"},
    {.kind = WordKind::kDirection, .equal = Use::Equal::kIfShortened, .abbreviation = "D"},
    {.kind = WordKind::kTitle, .filter = "SM"},
    {.kind = WordKind::kName},
    // Market House is not to be Market Place.
    {.kind = WordKind::kBuilding, .is_qualifier = false},
    {.kind = WordKind::kNumberedRoad, .equal = Use::Equal::kIfShortened},
    {.kind = WordKind::kNumeral, .is_qualifier = false},
    {.kind = WordKind::kRegion, .equal = Use::Equal::kIfShortened, .is_qualifier = false},
    {.kind = WordKind::kUnit,
     .equal = Use::Equal::kIfShortened,
     .is_qualifier = false,
     .premise = ""},
    {.kind = WordKind::kFloor,
     .equal = Use::Equal::kIfShortened,
     .is_qualifier = false,
     .premise = ",SF"},
    {.kind = WordKind::kPlot,
     .equal = Use::Equal::kIfShortened,
     .is_qualifier = false,
     .premise = ""},
};

constexpr const char* kState = "State ";  // who owns "VT Route 12"

std::vector<std::string> LinesOfList(const std::string& value) {
  std::vector<std::string> rows;
  for (const std::string_view row : kernel::Split(value, '\n')) {
    rows.emplace_back(row.substr(row.starts_with('+') ? 1 : 0));
  }
  return rows;
}

std::string_view WithoutStop(std::string_view word) {
  if (word.size() > 1 && word.ends_with('.')) word.remove_suffix(1);
  return word;
}

// A list of the settings: made rows go before those by hand, since of two rows with one short form
// the first has it. "St" is a street, and then a saint.
class List {
 public:
  List(SettingsText& settings, const char* section, const char* key)
      : settings_(settings), section_(section), key_(key) {
    for (const std::string& row : LinesOfList(settings.Value(section, key))) {
      for (const std::string_view field : kernel::Split(row, ',')) {
        known_.insert(kernel::Upper(WithoutStop(field)));
      }
    }
  }
  ~List() {
    const std::string by_hand = settings_.Value(section_, key_);
    if (rows_.empty()) return;
    if (!by_hand.empty()) rows_.append("\n+").append(by_hand);
    settings_.Set(section_, key_, rows_);
  }

  bool Has(std::string_view word) const {
    return known_.contains(kernel::Upper(WithoutStop(word)));
  }
  // The word has a row now, and gets no second one.
  void Add(std::string_view word, const std::string& row) {
    rows_.append(rows_.empty() ? "" : "\n+").append(row);
    known_.insert(kernel::Upper(WithoutStop(word)));
  }

 private:
  SettingsText& settings_;
  const char *section_, *key_;
  std::set<std::string> known_;
  std::string rows_;
};

std::string Joined(const Forms& forms) { return kernel::Join(forms, ","); }

class WordLists {
 public:
  explicit WordLists(SettingsText& settings)
      : filters_(settings, "Brenvik", "Filters"),
        street_types_(settings, "VelmoraShared", "StreetDesc"),
        equivalences_(settings, "Velmora", "Equivalences"),
        qualifiers_(settings, "Dictionary", "Qualifier"),
        abbreviations_(settings, "Velmora", "Abbreviations"),
        locators_(settings, "Brenvik", "Locators"),
        premise_(settings, "VelmoraShared", "Premise"),
        parts_(settings, "Common", "USASubPremDesc"),
        retained_(settings, "Velmora", "ExtendedRetentionResource1"),
        ignored_(settings, "Dictionary", "Ignore"),
        has_retained_(!settings.Value("Velmora", "ExtendedRetentionResourceCount").empty()),
        states_(LinesOfList(settings.Value("Common", "USStateList"))) {
    for (const auto& [kind, name] : settings::kWordKinds) {
      for (const std::string& row : LinesOfList(settings.Value("Words", name))) {
        words_.Add(kind, row);
      }
    }
    const std::string short_in_data = settings.Value("Words", "ShortInData");
    for (const std::string_view kind : kernel::Split(short_in_data, ',')) {
      // A misspelt one is refused with the other settings.
      if (const auto* known = settings::WordKindOf(kind)) words_.SetShortInData(known->kind);
    }
  }

  void Make() {
    for (const WordRow& row : words_.Rows()) {
      if (row.kind == WordKind::kLeftOut) {
        ignored_.Add(row.forms.front(), kernel::Lower(Joined(row.forms)));
      }
      const auto use = std::ranges::find(kUses, row.kind, &Use::kind);
      if (use != std::end(kUses)) Make(row, *use);
    }
    MakeRoadsByOwner();
  }

 private:
  void Make(const WordRow& row, const Use& use) {
    const std::string& full = row.forms.front();
    const std::string& in_data = words_.InData(row);
    const bool is_short = in_data != full;
    const Forms forms = FormsFrom(in_data, row);

    if (row.kind == WordKind::kTypeEnding) {
      MakeFilterOfEnding(forms);
    } else if (use.filter != nullptr) {
      MakeFilter(forms, use);
    }
    if (use.is_street_type) MakeStreetTypes(forms);
    if (use.premise != nullptr) MakePremise(row, use.premise);
    if (row.kind == WordKind::kDirection) MakeLocators(row);
    const bool is_equal = use.equal == Use::Equal::kAlways ||
                          (use.equal == Use::Equal::kIfShortInData && is_short) ||
                          (use.equal == Use::Equal::kIfShortened && forms.size() > 1);
    if (is_equal && !equivalences_.Has(full)) MakeEquivalence(row, use);
    // Chapel Row has a type, too, though nobody shortens it.
    const bool is_alike = row.kind == WordKind::kType || forms.size() > 1;
    const bool is_qualifier = use.is_qualifier && (row.kind != WordKind::kNameEnding || is_short);
    if (is_qualifier && is_alike && !qualifiers_.Has(full)) {
      // The full form first, or "S Main" would be the beginning of "Main St".
      qualifiers_.Add(full, kernel::Lower(Joined(WithoutStops(FormsFrom(full, row)))));
    }
    if (is_short && use.abbreviation != nullptr && !abbreviations_.Has(full)) {
      abbreviations_.Add(
          full, kernel::Upper(std::string("S11,") + use.abbreviation + "," + in_data + "," + full));
    }
  }

  // "Highway 12" may be State Highway 12 or US Highway 12, but neither of these is the other one.
  // State Road 12 is State Highway 12 too, but nobody calls it Highway 12.
  void MakeRoadsByOwner() {
    struct Owned {
      Forms highways, roads;
    };
    std::map<std::string, Owned> owners;
    std::set<std::string> plain;
    for (const WordRow& row : words_.Rows()) {
      const std::string& full = row.forms.front();
      const size_t type = full.rfind(' ') + 1;
      if (row.kind != WordKind::kNumberedRoad || type == 0) continue;
      const WordRow* highway = words_.Find(row.kind, full.substr(type));
      const bool is_highway = highway != nullptr && highway != &row;
      if (is_highway) plain.insert(highway->forms.begin(), highway->forms.end());
      Owned& owned = owners[full.substr(0, type)];
      Forms& forms = is_highway ? owned.highways : owned.roads;
      forms.insert(forms.end(), row.forms.begin(), row.forms.end());
    }
    for (const std::string& state : states_) {
      for (const std::string_view name : kernel::Split(state, ',')) {
        for (const std::string& type : plain) {
          const std::string form = std::string(name) + " " + type;
          // Co Hwy is the County's, and not Colorado's.
          const bool is_of_other = words_.Has(WordKind::kNumberedRoad, form);
          if (!is_of_other) owners[kState].highways.push_back(form);
        }
      }
    }
    for (auto& [owner, owned] : owners) {
      if (owned.highways.empty()) continue;
      if (!owned.roads.empty()) AddQualifier(owned.roads, owned.highways);
      AddQualifier(owned.highways, plain);
    }
  }

  template <typename Others>
  void AddQualifier(Forms forms, const Others& others) {
    forms.insert(forms.end(), others.begin(), others.end());
    qualifiers_.Add(forms.front(), kernel::Lower(Joined(forms)));
  }

  // All that the row has, each once.
  static Forms FormsFrom(const std::string& first, const WordRow& row) {
    Forms forms = {first};
    for (const std::string& form : row.forms) {
      if (std::ranges::count(forms, form) == 0) forms.push_back(form);
    }
    return forms;
  }

  // A text is searched with the form that the data have. "R." and "Ch." are initials behind another
  // word. In Canada "Ave" ends English streets, and "Dr" is no doctor.
  void MakeFilter(const Forms& forms, const Use& use) {
    if (filters_.Has(forms.front())) return;
    Forms written = {forms.front()}, initials = {forms.front()};
    const bool is_type = use.kind == WordKind::kType || use.kind == WordKind::kNameEnding;
    bool ends_others = false;
    for (size_t i = 1; i < forms.size(); ++i) {
      const std::string& form = forms[i];
      const bool has_type = !is_type && words_.Has(WordKind::kType, form);
      if (has_type && use.kind == WordKind::kTitle) continue;
      ends_others |= has_type;
      const bool is_initial = use.kind == WordKind::kLeadingType && form.ends_with('.');
      (is_initial ? initials : written).push_back(form);
      if (use.kind == WordKind::kLeadingType) {
        (is_initial ? initials : written)
            .push_back(is_initial ? std::string(WithoutStop(form)) : form + ".");
      }
    }
    const std::string place = std::string("S0,") + (ends_others ? "S" : use.filter) + ",";
    filters_.Add(forms.front(), place + Joined(written));
    if (initials.size() > 1) filters_.Add(forms.front(), "S0,S," + Joined(initials));
  }

  // "straße,str.,str": the ending of a longer word, from which some part it. A letter is one only
  // with its full stop, and by itself an initial.
  void MakeFilterOfEnding(const Forms& forms) {
    if (filters_.Has(forms.front())) return;
    std::string joined = "S0,D," + kernel::Lower(forms.front()), apart = "S0,SEM," + forms.front();
    const size_t without_forms = apart.size();
    for (const std::string& form : std::span(forms).subspan(1)) {
      joined += "," + kernel::Lower(form) + ".";
      if (form.size() == 1) continue;
      joined += "," + kernel::Lower(form);
      apart += "," + form + ".," + form;
    }
    if (forms.size() > 1) filters_.Add(forms.front(), joined);
    if (apart.size() > without_forms) filters_.Add(forms.front(), apart);
  }

  void MakeStreetTypes(const Forms& forms) {
    constexpr size_t kFewestForSlip = 6;
    for (const std::string& form : forms) {
      const std::string word(WithoutStop(form));
      if (word.size() == 1 || street_types_.Has(word)) continue;
      street_types_.Add(word, word + (word.size() >= kFewestForSlip ? ",S,1" : ""));
    }
  }

  void MakeLocators(const WordRow& row) {
    const std::string& full = row.forms.front();
    if (row.forms.size() == 1) locators_.Add(full, full);
    for (const std::string& form : std::span(row.forms).subspan(1)) {
      if (!locators_.Has(form)) locators_.Add(form, full + "," + form);
    }
    for (const std::string& form : row.forms) {
      if (has_retained_ && !retained_.Has(form)) retained_.Add(form, form + ",,0");
    }
  }

  void MakePremise(const WordRow& row, const std::string& rest) {
    const Forms words = Words(row);
    for (std::string word : words) {
      std::ranges::transform(word, word.begin(), kernel::FoldUpper);
      if (!premise_.Has(word)) premise_.Add(word, word + rest);
    }
    if (!parts_.Has(words.front())) parts_.Add(words.front(), Joined(words));
  }

  // The S of "S 2" is a suite, but elsewhere it is a direction, or an initial. What has no longer
  // name keeps its letter.
  static Forms Words(const WordRow& row) {
    Forms words = WithoutStops(row.forms);
    const auto is_letter = [](const std::string& word) { return word.size() == 1; };
    words.erase(std::remove_if(words.begin() + 1, words.end(), is_letter), words.end());
    return words;
  }

  // A common word weighs as one letter, so that Holly Cottage is not taken for Ivy Cottage. No
  // blank may stand within one: "E St" is no Estate. A word of three letters must be exact, as
  // others are near to it.
  void MakeEquivalence(const WordRow& row, const Use& use) {
    if (row.kind == WordKind::kTypeEnding) return MakeEquivalenceOfEnding(row);
    if (row.kind == WordKind::kNumeral) {
      // "5e" is near to "5" and "5th", which "cinquième" is not.
      if (kernel::HasLetter(row.Short())) return;
      return equivalences_.Add(row.forms.front(), kernel::Upper(Joined(row.forms)));
    }
    if (row.kind == WordKind::kRegion) {
      const std::string forms = kernel::Upper(Joined(row.forms));
      const bool has_blanks = forms.find(' ') != forms.npos;
      return equivalences_.Add(row.forms.front(), (has_blanks ? "[8192]," : "[12288],") + forms);
    }
    constexpr uint32_t kNoBlankWithin = 4096, kByLetters = 8192, kFurtherMeanings = 16384;
    constexpr size_t kFewestByLetters = 4;
    const Forms forms =
        use.premise != nullptr ? Words(row) : WithoutStops(FormsFrom(row.forms.front(), row));
    uint32_t flags = kNoBlankWithin;
    if (row.forms.front().size() >= kFewestByLetters) flags |= kByLetters;
    // "St" is a street, and then a saint.
    const std::span earlier(words_.Rows().data(), &row);
    const bool has_further_meanings = std::ranges::any_of(forms, [&](const std::string& form) {
      return form.size() == 1 || std::ranges::any_of(earlier, [&](const WordRow& other) {
               return other.forms.front() != row.forms.front() &&
                      std::ranges::count(other.forms, form) > 0;
             });
    });
    if (has_further_meanings) flags |= kFurtherMeanings;
    equivalences_.Add(row.forms.front(),
                      "[" + std::to_string(flags) + "]," + kernel::Upper(Joined(forms)));
  }

  // So that Dorfstraße is not taken for Bahnhofstraße.
  void MakeEquivalenceOfEnding(const WordRow& row) {
    constexpr size_t kShortest = 2;
    std::string endings = "[8192]";
    for (const std::string& form : row.forms) {
      if (form.size() >= kShortest) endings += ",+" + kernel::Upper(form);
    }
    equivalences_.Add(row.forms.front(), endings);
  }

  static Forms WithoutStops(Forms forms) {
    for (std::string& form : forms) form = WithoutStop(form);
    return forms;
  }

  List filters_, street_types_, equivalences_, qualifiers_, abbreviations_, locators_, premise_,
      parts_, retained_, ignored_;
  const bool has_retained_;  // verification keeps what is left over, by rules with lists of words
  const Forms states_;       // "VT,Vermont"
  Vocabulary words_;
};

}  // namespace

void AddWordLists(SettingsText& settings) {
  WordLists(settings).Make();
  settings.AddRegions();  // which the data of these countries have in full too
  const bool number_follows =
      settings.Value("Words", "Habits").find("NumberFollowsStreet") != std::string::npos;
  if (number_follows) settings.Set("VelmoraShared", "NumberAssociation", "P");
}

}  // namespace lldbuild
