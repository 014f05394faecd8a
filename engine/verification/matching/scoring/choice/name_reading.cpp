/*
 * Cuts the tokens of a typed name into words and files each as a title, as a word of the name or
 * as a mark of a generation or of several people. TypedNameOf starts this once and keeps the
 * result in the search state. NameReader takes the tokens in order, and how it judges a word
 * depends on what it stored before, so the words must be added in the order typed. A sign such as
 * "&" is remembered until the next word takes it up.
 */
#include "engine/verification/matching/scoring/choice/name_reading.h"

#include <algorithm>
#include <optional>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// An apostrophe continues a word but cannot begin one, since TakeNameWord skips ahead to a letter
// or digit.
bool IsOfWord(char c) { return kernel::IsAlnum(c) || c == '\'' || c == '\x92'; }

class NameReader {
 public:
  NameReader(const Tables& tables, const Tokens& tokens, TypedName& typed)
      : settings_(*tables.settings),
        words_(tables.habits->words),
        tokens_(tokens),
        typed_(typed),
        has_capitals_(std::ranges::any_of(tokens, [](const SLGToken& token) {
          return std::ranges::any_of(token.text, [](char c) { return c != kernel::ToLower(c); });
        })) {}

  void Read() {
    for (token_ = 0; token_ < tokens_.size(); ++token_) {
      const std::string_view text = tokens_[token_].text;
      for (size_t at = 0; at < text.size();) {
        const size_t behind = at;
        // The dotted title is tried first, as TakeNameWord would cut "Ph.D." into Ph and D. Where
        // there is none, the place has not moved and the second try starts from it.
        std::string_view word = TakeDottedTitle(text, at);
        if (word.empty()) word = TakeNameWord(text, at);
        if (word.empty()) break;
        const std::string_view between = text.substr(behind, word.data() - text.data() - behind);
        names_another_ |= between.find_first_of("&+/;") != between.npos;
        Add(word);
      }
    }
  }

 private:
  using Kind = NameWord::Kind;
  using WordKind = settings::WordKind;

  bool MayBe(const DDFElementCode& element) const {
    const auto agrees = [&](const DDFElementCode& item) {
      return kernel::ElementsAgree(item, element);
    };
    // The answer is for the whole token, so all words in it share it.
    const SLGToken& token = tokens_[token_];
    return std::ranges::any_of(token.user.items, agrees) ||
           std::ranges::any_of(token.determined.items, agrees);
  }

  // "O.B.E." and "Ph.D." are one word, "J.A." are two.
  std::string_view TakeDottedTitle(std::string_view text, size_t& at) const {
    const size_t first = kernel::SkipBlanks(text, at);
    const std::string_view dotted = text.substr(first, kernel::WordEnd(text, first) - first);
    if (dotted.find('.') == dotted.npos) return {};
    std::string letters;
    AppendLetters(dotted, letters);
    if (!GenderOfTitle(letters)) return {};
    at = first + dotted.size();
    return dotted;
  }

  // None if the word is no listed title. "John Specimen MA" has one, "MA Specimen" has initials.
  std::optional<char> GenderOfTitle(std::string_view word) const {
    if (word.size() < 2) return std::nullopt;
    if (const auto* title = settings_.titles.Find(word)) return title->gender;
    // Such letters count only behind two stored words: at MA in "John Specimen MA" there are John
    // and Specimen, in "MA Specimen" none. They give kAnyGender, which still means a title, unlike
    // nullopt.
    const bool are_letters = typed_.words.size() > 1 && words_.Has(WordKind::kLetters, word);
    return are_letters ? std::optional(kAnyGender) : std::nullopt;
  }

  void Add(std::string_view as_typed) {
    const std::string_view text = tokens_[token_].text;
    // The word must be a view into the token's text, as its place is found from the pointers. The
    // last character is stored inclusively.
    const size_t first = as_typed.data() - text.data();
    NameWord word = {
        .token = static_cast<uint8_t>(token_),
        .characters = {static_cast<uint8_t>(first),
                       static_cast<uint8_t>(first + as_typed.size() - 1)},
        .may_be_surname = MayBe(kSurname),
        .may_be_forename = MayBe(kForename) || MayBe(kMiddleName),
        .in_capitals = std::ranges::all_of(
            as_typed, [](char c) { return !kernel::IsDigit(c) && c == kernel::ToUpper(c); }),
        .is_joined = IsJoined(text, as_typed),
        .follows_comma = !typed_.words.empty() && typed_.words.back().token != token_ &&
                         tokens_[typed_.words.back().token].line == tokens_[token_].line};
    AppendLetters(as_typed, word.text);
    if (words_.Has(WordKind::kAnd, word.text)) {
      names_another_ = true;
      return;
    }
    // Taken before the word is sorted, so that in "Mr & Mrs Specimen" the mark goes to Mrs and not
    // on to Specimen.
    word.is_another = std::exchange(names_another_, false);
    typed_.several_people |= word.is_another;
    const bool may_be_title = MayBe(kTitle);
    const std::optional<char> gender = may_be_title ? GenderOfTitle(word.text) : std::nullopt;
    // In a column of titles any other word tells somebody from a namesake: "Master", "Parents of".
    const bool is_no_title = may_be_title && !word.may_be_surname && !word.may_be_forename;
    const bool is_generation =
        words_.Has(WordKind::kGeneration, word.text) && !typed_.words.empty();  // but "JR Specimen"
    if (gender) {
      word.gender = *gender;
      AddTitle(std::move(word));
    } else if (is_no_title || is_generation) {
      typed_.has_generation = true;
    } else {
      word.kind = KindOf(word);
      // A second title behind a name makes two people only when another name word follows. "Mr J
      // Specimen Esq" ends before that happens.
      typed_.several_people |= begins_another_;
      typed_.words.push_back(std::move(word));
    }
  }

  // "Mr Mrs" and "Mrs Miss" are two people, "Mr J Specimen Esq" is one.
  void AddTitle(NameWord title) {
    for (const NameWord& other : typed_.titles) {
      // A title that goes with any gender never speaks for a second person.
      const bool have_gender = title.gender != kAnyGender && other.gender != kAnyGender;
      const bool are_together = typed_.words.empty() && title.text != other.text;
      typed_.several_people |= have_gender && (title.gender != other.gender || are_together);
    }
    // Worked out before the title is stored, or the first title would already count as a second
    // one.
    begins_another_ = !typed_.words.empty() && !typed_.titles.empty();
    typed_.titles.push_back(std::move(title));
  }

  // "Di Specimen" has a forename, "Maria di Specimen" a particle; and so has "Jan v. Specimen",
  // unless the whole name is in small letters.
  Kind KindOf(NameWord& word) const {
    const settings::GenderWord* forename = settings_.forenames.Find(word.text);
    const bool is_particle = words_.Has(WordKind::kParticle, word.text);
    if (is_particle && (forename == nullptr || !typed_.words.empty())) return Kind::kParticle;
    if (forename != nullptr) {
      word.gender = forename->gender;
      return Kind::kForename;
    }
    // In capitals, up to two letters are initials, as in "JA Specimen". A single small letter is
    // one only if the name has no capital at all: "j specimen", but not "j Specimen". Listed
    // forenames have returned before this.
    const size_t most_initials = word.in_capitals ? 2 : has_capitals_ ? 0 : 1;
    const bool are_initials = word.text.size() <= most_initials;
    return are_initials ? Kind::kInitials : Kind::kUnknown;
  }

  const DDFVelmoraSettings& settings_;
  const settings::Vocabulary& words_;
  const Tokens& tokens_;
  TypedName& typed_;
  const bool has_capitals_;
  size_t token_ = 0;
  bool names_another_ = false;   // the next word does
  bool begins_another_ = false;  // a second title does, if a name follows: "Mr John Dr Peter"
};

}  // namespace

std::string_view TakeNameWord(std::string_view text, size_t& at) {
  // Anne-Marie gives Anne and leaves the place at 4; the next call skips the hyphen and gives
  // Marie.
  const size_t first = kernel::SkipWhile(text, at, [](char c) { return !kernel::IsAlnum(c); });
  at = kernel::SkipWhile(text, first, IsOfWord);
  return text.substr(first, at - first);
}

bool IsJoined(std::string_view text, std::string_view word) {
  // The word must be a view into the text; the first test keeps the second from reading in front
  // of it.
  return word.data() > text.data() && word.data()[-1] == '-';
}

// Appends to what the string already holds, so a caller who wants this word alone passes an empty
// one.
void AppendLetters(std::string_view text, std::string& letters) {
  for (const char c : text) {
    if (kernel::IsAlnum(c)) letters += kernel::FoldUpper(c);
  }
}

// A word that is not listed gives the same answer as one listed for any gender.
char GenderOf(const settings::GenderWords& list, std::string_view word) {
  const settings::GenderWord* listed = list.Find(word);
  return listed != nullptr ? listed->gender : kAnyGender;
}

const TypedName& TypedNameOf(SLGInstance& instance) {
  NameState& state = instance.search.name;
  if (!state.is_read) {
    state.is_read = true;
    // NameReader only adds to what it is given, so it has to start from an empty name.
    state.typed = {};
    NameReader(instance.tables, instance.request.name_tokens, state.typed).Read();
  }
  return state.typed;
}

}  // namespace matching
