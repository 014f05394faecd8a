// Finds the postcode among the tokens and gives it a token of its own.
//
// Tokens are tried from the last one, each against all formats at each of its words. With
// PostcodeScanning a match may run on into the tokens behind, so "AB1, 2CD" is found too. The first
// token with a full postcode ends the walk; a partial one is kept in case none follows.
#include <functional>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/habits.h"
#include "engine/tokeniser/postcode_pattern.h"
#include "engine/tokeniser/regions.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

struct PostcodeCandidate : PostcodeMatch {
  const settings::PostcodeFormat* format = nullptr;
  size_t token =
      0;  // in which it starts; the offsets count from there, with a blank between tokens

  bool IsPartial() const { return marker || !format->full; }
  bool IsPerfect() const { return !IsPartial() && mistakes == 0; }
};

bool IsBetterPostcode(const PostcodeCandidate& match, const PostcodeCandidate& best) {
  if (match.IsPartial() != best.IsPartial()) return best.IsPartial();
  if (match.marker != best.marker) return best.marker;
  if (match.marker && match.consumed > best.consumed) return true;
  return match.mistakes < best.mistakes || (match.clean && !best.clean);
}

// Of "Anytown AB1 2" the 2 belongs to the half of the postcode before it. But that of "Anytown AB1
// 2 High Street" is a house.
size_t EndOfSector(std::string_view text, size_t end) {
  const size_t digit = kernel::SkipBlanks(text, end);
  const bool is_sector = digit > end && kernel::IsDigit(kernel::CharAt(text, digit)) &&
                         kernel::SkipBlanks(text, digit + 1) == text.size();
  return is_sector ? digit + 1 : end;
}

class PostcodeLocator {
 public:
  explicit PostcodeLocator(TOKInstance& instance)
      : instance_(instance),
        record_(*instance.record),
        block_(instance.block),
        patterns_(record_, instance.kind) {}

  KXStatus Locate() {
    std::optional<PostcodeCandidate> best;
    for (size_t token = block_.tokens.size(); token-- > 0 && (!best || best->IsPartial());) {
      std::optional<PostcodeCandidate> match;
      RETURN_IF_ERROR(BestIn(token, match));
      if (!match || (best && instance_.kind == DataSetKind::kUsa && IsRejected(*match))) continue;
      if (!best || !match->IsPartial() || match->mistakes < best->mistakes) best = match;
    }
    if (!best) return 0;

    TOKPostcodeInfo& info = block_.postcode;
    info = CutOut(*best);
    instance_.trace.Write("\nPostcode located: %s\n", info.located.c_str());
    if (!info.token) return 0;
    RETURN_IF_ERROR(Reformat(*best, info));
    AddPartialTokens(*info.token);
    return record_.postcodeFindMultiples && !info.partial ? LocateFurther() : 0;
  }

 private:
  // The first token of a longer address is its house and street, whose numbers mislead.
  bool TakesPart(size_t token) const {
    const TOKToken& it = block_.tokens[token];
    return !it.consumed && it.MayBe(datafiles::kPostcode) &&
           (token > 0 || block_.tokens.size() < 3 || record_.postcodeScanAllTokensExact);
  }

  std::string ScanText(size_t token) const {
    std::string text = block_.tokens[token].text;
    while (record_.postcodeScanning && ++token < block_.tokens.size() && TakesPart(token)) {
      text.append(" ").append(block_.tokens[token].text);
    }
    return text;
  }

  // Punctuation is passed singly, so that the postcode of "(AB1 2CD)" starts a word. That of
  // "Anytown NY12395" and "Sampleton NSW-2998" stands right behind its state.
  size_t NextStart(std::string_view text, size_t at) const {
    if (!kernel::IsAlnum(text[at])) return kernel::SkipBlanks(text, at + 1);
    const size_t end = kernel::SkipWhile(text, at, kernel::IsLetter);
    const size_t next = kernel::CharAt(text, end) == '-' ? end + 1 : end;
    const bool is_state =
        kernel::IsDigit(kernel::CharAt(text, next)) && IsState(text.substr(at, end - at));
    return is_state ? next : kernel::SkipBlanks(text, kernel::WordEnd(text, at));
  }

  bool IsState(std::string_view word) const {
    return instance_.kind == DataSetKind::kUsa
               ? instance_.common && !FindShortRegion(*instance_.common, word).empty()
               : settings::IsKnownAnywhere(settings::WordKind::kRegion, word);
  }

  KXStatus BestIn(size_t token, std::optional<PostcodeCandidate>& best) const {
    if (!TakesPart(token)) return 0;
    const std::string text = ScanText(token);
    for (const settings::PostcodeFormat& format : record_.postcodeFormats) {
      if (!(instance_.certified ? format.certified : format.uncertified)) continue;
      for (size_t at = 0; at < block_.tokens[token].text.size(); at = NextStart(text, at)) {
        if (format.pattern.starts_with('/') && MayBelongToHouse(text, at)) continue;
        std::optional<PostcodeMatch> found;
        RETURN_IF_ERROR(patterns_.Match(format, text, at, found));
        if (!found) continue;

        PostcodeCandidate match = {*found, &format, token};
        TraceMatch(match, text);
        if ((token == 0 && !match.IsPerfect()) || CountsHouse(match)) continue;
        if (IsPartOfBritishPremise(match) || TakesWordForHalf(match, text)) continue;
        if (TakesWordOfHouse(match, text)) continue;
        if (!format.full) match.end = EndOfSector(block_.tokens[token].text, match.end);
        if (!best || IsBetterPostcode(match, *best)) best = match;
        if (best->IsPerfect()) return 0;
      }
    }
    return 0;
  }

  void TraceMatch(const PostcodeCandidate& match, const std::string& text) const {
    instance_.trace.Write("Matched %s postcode '%.*s' [Mistakes: %d, Can reformat: %s]\n",
                          !match.format->full ? "partial"
                          : match.marker      ? "marker"
                                              : "full",
                          static_cast<int>(match.end - match.start), text.c_str() + match.start,
                          match.mistakes, match.clean ? "Yes" : "No");
  }

  // The 10856 of "10856 Main St, 2 Fl" and "10856, Main St" is no ZIP code; that of "10856, 12 Main
  // St" and "10856 Anytown, 12 Main St" is. Elsewhere houses have no such numbers, or the postcode
  // leads its town.
  bool CountsHouse(const PostcodeCandidate& match) const {
    const bool has_long_numbers =
        IsOneOf(instance_.kind, DataSetKind::kUsa, DataSetKind::kAus, DataSetKind::kAug,
                DataSetKind::kAue, DataSetKind::kNzl, DataSetKind::kNzg);
    if (!has_long_numbers || match.start > 0) return false;

    const std::string& text = block_.tokens[match.token].text;
    const bool is_first = match.token == 0, is_last = match.token + 1 == block_.tokens.size();
    const auto is_type = [](std::string_view word) {
      return settings::IsKnownAnywhere(settings::WordKind::kType, word);
    };
    const auto names_house = [&](const TOKToken& token) {
      return !token.consumed && kernel::IsDigit(kernel::CharAt(token.text, 0)) &&
             !house_numbers::StartsWithOrdinal(token.text) &&
             std::ranges::any_of(kernel::Split(token.text, ' '), is_type);
    };
    const auto behind = std::span(block_.tokens).subspan(match.token + 1);
    if (kernel::SkipBlanks(text, match.end) < text.size())
      return (is_first || !is_last) && std::ranges::none_of(behind, names_house);
    const auto has_number = [](const TOKToken& token) {
      return !token.consumed && kernel::HasDigit(token.text);
    };
    return is_first && std::ranges::none_of(behind, has_number);
  }

  // "Unit B2", "21st Century House" and "Flat B2, 1st Floor" hold what looks like a postcode, and
  // would lose it. So where street and town can still follow, a British postcode must be perfect
  // and must not stand between other words.
  bool IsPartOfBritishPremise(const PostcodeCandidate& match) const {
    const std::span<const TOKToken> tokens = std::span(block_.tokens).subspan(match.token);
    const bool is_british = IsOneOf(instance_.kind, DataSetKind::kGbr, DataSetKind::kLpg);
    if (!is_british || tokens.front().Kind() == ItemKind::kUser) return false;

    size_t parts_behind = 0, end = match.end;
    bool between_words = false;
    const TOKToken* last = nullptr;
    for (const TOKToken& token : tokens) {
      const std::string_view text = token.text;
      if (!token.consumed && end < text.size() && kernel::HasAlnum(text.substr(end))) {
        // A long note has several tokens, but is one part.
        const bool is_rest = last != nullptr && last->line == token.line && !last->open_quote;
        parts_behind += !is_rest;
        last = &token;
        if (match.start > 0 && end > 0) between_words = true;
      }
      end -= std::min(end, text.size() + 1);
    }
    return parts_behind > 1 && (between_words || !match.IsPerfect());
  }

  // The halves of "AB1 Top 2CD" are AB1 and 2CD, though with a slip T0P 2CD would be a postcode; so
  // are those of "AB1 3rd Floor 2CD". In Britain and Canada both halves have a digit.
  bool TakesWordForHalf(const PostcodeCandidate& match, std::string_view text) const {
    const bool has_such_halves =
        IsOneOf(instance_.kind, DataSetKind::kGbr, DataSetKind::kLpg, DataSetKind::kCan);
    if (!has_such_halves) return false;
    const auto is_second_half = [](std::string_view word) {
      return std::ranges::any_of(word, kernel::IsLetter) && kernel::IsDigit(word[0]) &&
             !house_numbers::StartsWithOrdinal(word);
    };
    const std::string_view typed = text.substr(match.start, match.end - match.start);
    const size_t blank = std::min(typed.find(' '), typed.size());
    const std::string_view second = kernel::Trim(typed.substr(blank)),
                           before = kernel::Trim(text.substr(0, match.start)),
                           behind = kernel::Trim(text.substr(match.end));
    const bool may_be_word = match.mistakes > 0 || house_numbers::StartsWithOrdinal(second);
    if (!may_be_word) return false;

    if (kernel::HasDigit(typed.substr(0, blank)) && kernel::HasDigit(second)) {
      constexpr size_t kLength = 3;
      const std::string_view last = kernel::LastWord(behind);
      return last.size() == kLength && is_second_half(last);
    }
    const std::string_view first = kernel::LastWord(before);
    return (kernel::HasDigit(first) && kernel::IsLetter(first[0])) ||
           is_second_half(behind.substr(0, behind.find(' ')));
  }

  // "Plein 1944 nr 7" holds no Dutch postcode.
  static bool TakesWordOfHouse(const PostcodeCandidate& match, std::string_view text) {
    const size_t word = kernel::WordStart(text, match.end);
    const size_t next = kernel::SkipWhile(text, match.end, std::not_fn(kernel::IsAlnum));
    return kernel::IsDigit(kernel::CharAt(text, next)) &&
           settings::IsKnownAnywhere(settings::WordKind::kNumber,
                                     text.substr(word, match.end - word)) &&
           !house_numbers::EndsDutchPostcode(text, word);
  }

  // "Box 12345" holds no ZIP code.
  bool IsRejected(const PostcodeCandidate& match) const {
    const std::string text = ScanText(match.token);
    const std::string_view before = kernel::Trim(std::string_view(text).substr(0, match.start));
    const std::string_view after = kernel::Trim(std::string_view(text).substr(match.end));
    return std::ranges::any_of(record_.rejects, [&](const settings::PostcodeReject& reject) {
      const size_t length = std::min(reject.text.size(), before.size());
      return (reject.before && kernel::StartsWithNoCase(after, reject.text)) ||
             (reject.after &&
              kernel::EqualNoCase(before.substr(before.size() - length), reject.text));
    });
  }

  // Without a token in the result the block had no room, and the postcode stays where it is.
  TOKPostcodeInfo CutOut(const PostcodeCandidate& match) {
    TOKPostcodeInfo info;
    size_t first = match.token, last = first, start = match.start, end = match.end;
    std::string typed;  // with blanks between the tokens
    for (; end > block_.tokens[last].text.size(); ++last, start = 0) {
      const std::string part = block_.tokens[last].text.substr(start);
      info.located += part;
      typed += part + " ";
      end -= block_.tokens[last].text.size() + 1;
    }
    const std::string_view last_text = block_.tokens[last].text;
    info.located += last_text.substr(start, end - start);
    typed += last_text.substr(start, end - start);
    const size_t splits =
        (kernel::HasAlnum(last_text.substr(end)) ? 1 : 0) + (match.start > 0 ? 1 : 0);
    if (block_.tokens.size() + splits > kMostTokens) return info;

    if (TOKSplitToken(block_, {last, end})) {
      info.split = true;
      info.flags |= PostcodeFlags::kSplitOff;
    }
    if (match.start > 0 && TOKSplitToken(block_, {first, match.start})) {
      LeaveBefore(block_.tokens[first++]);
      ++last;
      info.split = true;
    }

    TOKToken& token = block_.tokens[first];
    for (size_t next = first + 1; next <= last; ++next) TakeOver(token, block_.tokens[next]);
    if (last > first) {
      token.text = info.located;
      token.raw = typed;
    }
    if (!match.marker) GiveElements(token, match.format->elements);

    info.token = first;
    info.partial = match.IsPartial();
    if (match.marker) info.flags |= PostcodeFlags::kMarker;
    return info;
  }

  // The code of a French commune looks like a postcode, so what stands before one is neither.
  void LeaveBefore(TOKToken& token) const {
    token.consumed = !kernel::HasAlnum(token.text);
    if (IsOneOf(instance_.kind, DataSetKind::kFra, DataSetKind::kFrp)) {
      token.determined.Remove({datafiles::kPostcode, 0, 1});
    } else if (IsOneOf(instance_.kind, DataSetKind::kFrx, DataSetKind::kFrc)) {
      token.determined.Remove({datafiles::kPlace, 1, 6});
    }
  }

  static void TakeOver(TOKToken& postcode, TOKToken& rest) {
    if (postcode.Kind() == ItemKind::kUser) {
      for (const DDFElementCode& code : rest.user.items) postcode.user.Add(code);
    }
    rest.text.clear();
    rest.raw.clear();
    rest.consumed = true;
  }

  static void GiveElements(TOKToken& token, const settings::ElementList& elements) {
    if (token.Kind() == ItemKind::kUser) {
      token.user.RemoveIf([&](const auto& code) { return !DDFElementInList(elements, code); });
    } else {
      ChangeItems(token.determined, ReplaceBy(elements));
    }
  }

  KXStatus Reformat(const PostcodeCandidate& match, TOKPostcodeInfo& info) {
    if (match.format->output.empty() || !match.clean) return 0;
    std::string& text = block_.tokens[*info.token].text;
    RETURN_IF_ERROR(patterns_.Reformat(match.format->output, text));
    info.reformatted = true;
    instance_.trace.Write("\nPostcode reformatted: %s\n\n", text.c_str());
    return 0;
  }

  // These tokens were never typed, so they have no raw text.
  void AddPartialTokens(size_t postcode) {
    for (const settings::PartialPostcode& part : record_.partialParts) {
      const TOKToken& whole = block_.tokens[postcode];
      const bool exists =
          part.first > 0 && part.first <= std::min<size_t>(part.last, whole.text.size());
      if (!exists || block_.Full()) continue;

      TOKToken token;
      token.line = whole.line;
      token.piece = whole.piece;
      token.text = whole.text.substr(part.first - 1u, part.last - part.first + 1u);
      token.determined.Add(part.element);
      block_.tokens.push_back(std::move(token));
    }
  }

  KXStatus LocateFurther() {
    for (size_t token = *block_.postcode.token; token-- > 0;) {
      std::optional<PostcodeCandidate> match;
      RETURN_IF_ERROR(BestIn(token, match));
      if (!match || match->IsPartial() || match->end > block_.tokens[token].text.size()) continue;

      const bool repeats = kernel::EqualNoCase(block_.tokens[token].text,
                                               block_.tokens[*block_.postcode.token].text);
      if (match->mistakes > 0 && !repeats) continue;
      if (const auto further = CutOut(*match).token) AddPartialTokens(*further);
    }
    return 0;
  }

  const TOKInstance& instance_;
  const settings::TokeniserRecord& record_;
  TOKTokenBlock& block_;
  PostcodePatterns patterns_;
};

bool HasKnownArea(const settings::TokeniserRecord& record, std::string_view postcode) {
  constexpr size_t kLongestArea = 2;
  const size_t letters = kernel::SkipWhile(postcode.substr(0, kLongestArea), 0, kernel::IsLetter);
  return std::ranges::any_of(record.areaCodes, [&](const std::string& area) {
    return kernel::EqualNoCase(area, postcode.substr(0, letters));
  });
}

bool DiffersBeyondBlanks(std::string a, std::string b) {
  std::erase_if(a, kernel::IsSpace);
  std::erase_if(b, kernel::IsSpace);
  return !kernel::EqualNoCase(a, b);
}

KXStatus CheckPostcode(const settings::TokeniserRecord& record, TOKCheckPostcode& request) {
  const std::string typed = request.postcode;
  request.found = request.changed = false;
  request.known_area = HasKnownArea(record, typed);
  if (!request.known_area) return 0;

  const PostcodePatterns patterns(record, request.instance->kind);
  const size_t missing_blank = std::ranges::any_of(typed, kernel::IsSpace) ? 0 : 1;
  uint16_t fewest = UINT16_MAX;
  settings::PostcodeFormat format;
  format.maxMistakes = request.most_mistakes;
  format.maxSubs = request.most_substitutions;
  for (const settings::PostcodeFormat& stored : record.postcodeFormats) {
    format.pattern = kernel::Upper(stored.pattern);
    format.merge = stored.merge;
    std::optional<PostcodeMatch> match;
    RETURN_IF_ERROR(patterns.Match(format, typed, 0, match));
    const bool is_whole = match && match->consumed + missing_blank == format.pattern.size();
    if (!is_whole || match->mistakes >= fewest) continue;

    std::string standard = typed;
    if (match->clean && match->mistakes > 0 && !stored.output.empty()) {
      RETURN_IF_ERROR(patterns.Reformat(stored.output, standard));
    }
    if (!HasKnownArea(record, standard)) continue;
    fewest = match->mistakes;
    request.found = true;
    request.changed = DiffersBeyondBlanks(standard, typed);
    request.postcode = request.changed ? standard : typed;
  }
  return 0;
}

}  // namespace
}  // namespace tokeniser

KXStatus TOKDispatch(TOKLocatePostcode& request) {
  return kernel::AtDoor([&] { return tokeniser::PostcodeLocator(*request.instance).Locate(); });
}

KXStatus TOKDispatch(TOKCheckPostcode& request) {
  return kernel::AtDoor(
      [&] { return tokeniser::CheckPostcode(*request.instance->record, request); });
}
