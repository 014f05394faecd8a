#include "tools/lldbuild/indexes/dictionary_words.h"

#include <algorithm>
#include <tuple>

#include "engine/datafiles/records/range.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/dictionary/data_record.h"
#include "engine/indexes/dictionary/term_words.h"
#include "engine/indexes/dictionary/word_forms.h"
#include "kernel/program/language.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/element_names.h"

namespace lldbuild {

namespace {

using dialling::kEnglish;
using dialling::kGerman;
using dictionary::Qualifier;

// What ends a word becomes white space other than itself: a character that stays as it is would
// count as one of the trie.
BKSCharMap MakeCharMap() {
  BKSCharMap map = {};
  for (unsigned c = 0; c < map.size(); ++c) {
    const char base = kernel::ToLower(static_cast<char>(KXCharFoldTable[c]));
    const bool is_letter = kernel::IsLetter(base) && base != kernel::kUnknownLetter;
    if (is_letter || kernel::IsDigit(base)) map[c] = static_cast<uint8_t>(base);
  }
  for (const uint8_t c : {'\0', ' ', ',', '-', '/'}) map[c] = '\t';
  map['\t'] = ' ';
  map[dictionary::kSeparator] = dictionary::kSeparator;
  return map;
}

// In the dictionary's characters, sorted, each once, and those of one word marked.
std::vector<Qualifier> SortedQualifiers(const DictionaryRules& rules, const BKSCharMap& map) {
  auto mapped = [&](const std::string& text) {
    std::string word;
    dictionary::AppendMapped(map, kernel::Fold(0, kEnglish, text), word);
    std::erase(word, '?');
    return word.substr(0, dictionary::kLongestTerm);
  };
  std::vector<Qualifier> all;
  for (const Qualifier& written : rules.qualifiers) {
    Qualifier qualifier{mapped(written.text), mapped(written.replacement), written.flags};
    if (written.text.find(' ') != std::string::npos) qualifier.flags |= Qualifier::kSpansWords;
    if (!qualifier.text.empty()) all.push_back(std::move(qualifier));
  }
  auto key = [](const Qualifier& q) { return std::tie(q.text, q.replacement, q.flags); };
  std::ranges::sort(all, {}, key);
  auto same = [&](const Qualifier& a, const Qualifier& b) { return key(a) == key(b); };
  all.erase(std::unique(all.begin(), all.end(), same), all.end());
  for (size_t i = 1; i < all.size(); ++i) {
    if (all[i - 1].text == all[i].text) all[i - 1].flags |= Qualifier::kHasAlternative;
  }
  return all;
}

class WordGatherer {
 public:
  WordGatherer(const DictionaryRules& rules, const WordMaker& maker, bool only_places)
      : rules_(rules), maker_(maker), only_places_(only_places) {
    lists_[kKeywords].flags |= dictionary::kForKeywords;
  }

  std::vector<WordList> Gather(const StoreTree& tree) {
    for (position_ = tree.First(); position_ < tree.End(); ++position_) {
      // What stands for a base node is in the base set's dictionary.
      if ((tree.Node(position_).flags & datafiles::kLevelMerged) != 0) continue;
      tree.ForEachElement(position_, [this](const DDFElementCode& code, std::string_view text) {
        if (IsWanted(code)) AddElement(code, text, 0);
      });
      tree.ForEachRun(position_, [this](const DDFElementCode& code, std::string_view pattern,
                                        const LL2RangeItem& run, uint32_t members) {
        if (IsWanted(code)) AddRun(code, pattern, run, members);
      });
    }
    std::vector<WordList> lists;
    for (WordList& list : lists_) {
      if (lists.empty() || !list.occurrences.empty()) lists.push_back(std::move(list));
    }
    return lists;
  }

 private:
  enum List : char { kMain, kApart, kKeywords };
  enum class Form : char { kName, kStreet, kPlain, kPostcode, kEachWord };
  static constexpr size_t kShortestKeyword = 3;

  bool IsWanted(const DDFElementCode& code) const {
    using namespace datafiles;
    const bool is_plus_four = code.object == kPostcode && code.level > 0;
    // Titles and dates follow the forenames.
    const bool is_no_name = code.object == kName && code.tag > 1;
    return std::ranges::count(dictionary::kObjectsByCode, code.object) != 0 &&
           code.level < dictionary::Group::kLevels && !is_plus_four && !is_no_name &&
           (!only_places_ || code.object == kPlace || code.object == kPostcode) &&
           !DDFElementInList(rules_.omitted, code);
  }

  // "Flat" of "Flat 3", nothing of "3" or "A"; any other name as it is.
  std::string_view WithoutNumber(std::string_view premise) const {
    if (maker_.IsNumber(premise) || BKSIsLoneLetter(premise)) return {};
    const size_t blank = premise.rfind(' ');
    const bool has_number =
        blank != std::string_view::npos && maker_.IsNumber(premise.substr(blank + 1));
    return has_number ? premise.substr(0, blank) : premise;
  }

  void AddRun(const DDFElementCode& code, std::string_view pattern, const LL2RangeItem& run,
              uint32_t members) {
    if (code.object == datafiles::kPoBox) return AddElement(code, "", 0);
    if (code.object == datafiles::kPremise && pattern.size() <= 1) return;
    auto text_of = [&](uint32_t member) {
      const datafiles::MemberText number(run, member);
      return pattern.empty() ? std::string(number.View())
                             : datafiles::FillTemplate(pattern, number.View());
    };
    bool is_numbered = code.object == datafiles::kPremise;
    ForEachName(text_of(0), [&](std::string_view name) {
      is_numbered = is_numbered && WithoutNumber(name).size() < name.size();
    });
    if (is_numbered) return AddElement(code, text_of(0), 0);
    for (uint32_t member = 0; member < members; ++member) {
      AddElement(code, text_of(member), member + 1);
    }
  }

  void AddElement(const DDFElementCode& code, std::string_view text, uint32_t member) {
    using namespace datafiles;
    const List list = DDFElementInList(rules_.apart, code) ? kApart : kMain;
    if (code.object == kPoBox) {
      const bool is_named = code.tag < rules_.box_types.size();
      return Add(list, Form::kPlain, is_named ? rules_.box_types[code.tag] : "PO Box", code, 0);
    }
    ForEachName(text, [&](std::string_view name) {
      if (code.object == kPremise) name = WithoutNumber(name);
      // The state CT is no court.
      const bool is_plain =
          code.object == kName || (code.object != kStreet && name.find_first_of(" -") == name.npos);
      const Form form = code.object == kPostcode ? (only_places_ ? Form::kPlain : Form::kPostcode)
                        : is_plain               ? Form::kPlain
                        : code.object == kStreet ? Form::kStreet
                                                 : Form::kName;
      Add(list, form, name, code, member);
      if (!only_places_ && DDFElementInList(rules_.keywords, code)) {
        Add(kKeywords, Form::kEachWord, name, code, member);
      }
    });
  }

  std::vector<std::string> WordsOf(Form form, std::string_view name) const {
    std::vector<std::string> words;
    if (form == Form::kEachWord) {
      const auto split =
          dictionary::SplitTerm(maker_.Form().map, kernel::Fold(0, kEnglish, name), nullptr);
      for (const dictionary::TermWord& word : split.words) {
        if (word.text.size() >= kShortestKeyword) maker_.AddWords(word.text, false, words);
      }
      return words;
    }
    maker_.AddWords(name, false, words);
    if (form == Form::kName || form == Form::kStreet) {
      maker_.AddWords(name, true, words);
      for (const std::string& full : maker_.SpeltOut(name)) maker_.AddWords(full, false, words);
      maker_.AddWords(maker_.WithFullEnds(name), false, words);
      for (const std::string& firm : maker_.FormsOfFirm(name)) {
        maker_.AddWords(firm, false, words);
      }
    }
    const std::string surname = form == Form::kStreet ? maker_.SurnameOf(name) : "";
    if (!surname.empty()) words.push_back(surname);
    if (form == Form::kPostcode) maker_.AddWords(name.substr(0, name.find(' ')), false, words);
    return words;
  }

  // Most names come many times, and are made into words once.
  void Add(List which, Form form, std::string_view name, const DDFElementCode& code,
           uint32_t member) {
    if (name.empty()) return;
    WordList& list = lists_[which];
    (key_ = {which, static_cast<char>(form)}) += name;
    const uint32_t number = names_.Add(key_);
    if (number + 1 == first_words_.size()) {
      for (const std::string& word : WordsOf(form, name)) words_.push_back(list.words.Add(word));
      first_words_.push_back(static_cast<uint32_t>(words_.size()));
    }
    const auto object_code =
        static_cast<uint32_t>(std::ranges::find(dictionary::kObjectsByCode, code.object) -
                              dictionary::kObjectsByCode.begin());
    for (uint32_t i = first_words_[number]; i < first_words_[number + 1]; ++i) {
      list.occurrences.push_back(
          {words_[i], position_, member, object_code * dictionary::Group::kLevels + code.level});
    }
    kernel::InsertElement(list.elements, code);
  }

  const DictionaryRules& rules_;
  const WordMaker& maker_;
  const bool only_places_;
  std::array<WordList, 3> lists_;
  uint32_t position_ = 0;
  std::string key_;
  TextTable names_;
  std::vector<uint32_t> first_words_ = {0};  // of each name, in words_
  std::vector<uint32_t> words_;
};

}  // namespace

WordMaker::WordMaker(const DictionaryRules& rules) : typed_(rules.typed), habits_(rules.habits) {
  form_.flags = dictionary::kNumbersStay;
  form_.map = MakeCharMap();
  form_.qualifiers = SortedQualifiers(rules, form_.map);
  std::vector<TrieWord> words;
  for (uint32_t number = 0; const Qualifier& qualifier : form_.qualifiers) {
    if (words.empty() || words.back().text != qualifier.text) {
      words.push_back({qualifier.text, number});
    }
    ++number;
    if ((qualifier.flags & Qualifier::kSpansWords) != 0) {
      form_.qualifiers_span_words = true;
      continue;
    }
    std::string& longest = longest_forms_[qualifier.replacement];
    if (qualifier.text.size() > longest.size()) longest = qualifier.text;
  }
  form_.qualifier_trie.alphabet = dictionary::Alphabet(form_.map);
  qualifier_trie_ = WriteTrie(words, form_.qualifier_trie.alphabet);
  form_.qualifier_trie.bytes = qualifier_trie_.bytes;
}

bool WordMaker::IsNumber(std::string_view text) const {
  return dictionary::IsBareNumber(habits_ != nullptr ? *habits_ : settings::HabitsOf({}), text);
}

std::vector<std::string> WordMaker::SpeltOut(std::string_view name) const {
  constexpr size_t kMostSpellings = 4;
  dictionary::TermWords term = dictionary::SplitTerm(form_.map, name, nullptr);
  if (dictionary::BKSSearchQualifiers(form_, nullptr, term.words) != 0) return {};
  std::vector<std::string> spellings = {""};
  bool is_longer = false;
  for (const dictionary::TermWord& word : term.words) {
    std::vector<std::string> longer;
    for (const BKSQualifierMatch& match : word.qualifiers) {
      // None for a road that has only forms of several words, as "Town Hwy".
      const auto full = longest_forms_.find(match.qualifier->replacement);
      const bool is_short = full != longest_forms_.end() && !full->first.empty() &&
                            full->second.size() > word.text.size();
      if (!is_short || match.words > 1) continue;
      for (const std::string& start : spellings) longer.push_back(start + full->second);
    }
    if (longer.empty()) {
      for (std::string& start : spellings) start += word.text;
      continue;
    }
    is_longer = true;
    longer.resize(std::min(longer.size(), kMostSpellings));
    spellings = std::move(longer);
  }
  return is_longer ? spellings : std::vector<std::string>();
}

std::string WordMaker::WithFullEnds(std::string_view name) const {
  std::string full(name);
  for (const settings::TextFilter& rule : typed_.filters) {
    if (framework::ShortensEndOfStreet(rule)) framework::ApplyTextFilter(typed_, rule, full);
  }
  return full;
}

std::vector<std::string> WordMaker::FormsOfFirm(std::string_view name) const {
  std::vector<std::string> names;
  if (habits_ == nullptr) return names;
  for (size_t end = name.find(' '); end != name.npos; end = name.find(' ', end + 1)) {
    const settings::WordRow* row =
        habits_->words.Find(settings::WordKind::kCompany, name.substr(end + 1));
    if (row == nullptr) continue;
    for (const std::string& form : row->forms) {
      names.push_back(std::string(name.substr(0, end + 1)) + form);
    }
  }
  return names;
}

std::string WordMaker::SurnameOf(std::string_view street) const {
  using settings::WordKind;
  constexpr size_t kShortest = 4;  // the La of "La Fontaine" is no given name
  constexpr WordKind kOthers[] = {WordKind::kTitle, WordKind::kName, WordKind::kNumeral};
  if (habits_ == nullptr || !habits_->type_leads) return {};
  const size_t start = kernel::WordStart(street, street.size());
  const std::string_view surname = street.substr(start);
  const std::string_view before =
      street.substr(0, kernel::SkipBackWhile(street, start, kernel::IsSpace));
  const std::string_view given = kernel::LastWord(before);
  const auto is_name = [&](std::string_view word) {
    return word.size() >= kShortest && kernel::IsAnyLetter(word.front()) &&
           kernel::ToUpper(word.front()) == word.front() && !kernel::HasDigit(word) &&
           std::ranges::none_of(kOthers,
                                [&](WordKind kind) { return habits_->words.Has(kind, word); });
  };
  // Without a type in front, "Grand Chemin" is nobody.
  if (given.size() == before.size() || !is_name(given) || !is_name(surname)) return {};
  std::string word;
  dictionary::AppendMapped(form_.map, kernel::Fold(0, kEnglish, surname), word);
  word += dictionary::kSeparator;
  dictionary::AppendMapped(form_.map, kernel::Fold(0, kEnglish, given), word);
  std::erase(word, '?');
  return word.substr(0, dictionary::kLongestTerm - 1);
}

void WordMaker::AddWords(std::string_view name, bool with_qualifiers,
                         std::vector<std::string>& words) const {
  // Names that hold many words with several meanings would have thousands of readings.
  constexpr size_t kMostReadings = 8;
  const dictionary::TermRules rules{.habits = habits_.get(),
                                    .with_qualifiers = with_qualifiers,
                                    .sets_numbers_aside = false,
                                    .every_qualifier = true,
                                    .most_readings = kMostReadings};
  std::string text(name);
  std::erase_if(text, [](char c) { return c == '*' || c == '?'; });
  std::vector<BKSDictTerm> readings;
  auto prepare = [&](std::string_view spelling) {
    if (BKSPrepareTermWords(form_, spelling, rules, &readings) != 0) {
      throw InputError("the qualifiers cannot be read back");
    }
  };
  if (kernel::HasAccents(text)) {
    prepare(kernel::Fold(0, kEnglish, text));
    prepare(kernel::Fold(0, kGerman, text));
  } else {
    prepare(text);
  }
  for (BKSDictTerm& reading : readings) {
    if (reading.text.ends_with('*')) reading.text.pop_back();
    if (std::ranges::count(words, reading.text) == 0) words.push_back(std::move(reading.text));
  }
}

std::vector<WordList> GatherWords(const StoreTree& tree, const DictionaryRules& rules,
                                  const WordMaker& maker, bool only_places) {
  return WordGatherer(rules, maker, only_places).Gather(tree);
}

}  // namespace lldbuild
