/*
 * Derives the text of a match's postcode, classes it against the typed one, and compares the
 * finished lines with the whole input. SLCPostcodeStatus reads the text that
 * SLCSetMatchPostcodeText stores in the match, so the text has to be set first.
 * SLCCompareOutputWithInput reads the resulting postcode action and dereferences the address
 * lines, so it needs both in place. French data takes its own route through the comparison, with
 * another list of harmless flags and a stricter test of the text.
 */
#include "engine/verification/client/search/results/comparison.h"

#include "engine/datafiles/records/range.h"
#include "engine/format/layouts/layout.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "kernel/error.h"
#include "kernel/program/language.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

constexpr size_t kLongestPostcode = 19;

// The flags that the client sets itself are no faults of the input.
constexpr uint32_t kFlagsOfClient = MatchFlags::kUnusedPlaced | MatchFlags::kOutputDiffers |
                                    MatchFlags::kInputWasRight | MatchFlags::kLayoutMismatch |
                                    MatchFlags::kTruncated | MatchFlags::kOverflowed |
                                    MatchFlags::kAddenzaFailed | MatchFlags::kUnusedDidNotFit;
// A missing place is harmless here but not in the French list, which excuses text before the
// premise and a leading number instead.
constexpr uint32_t kHarmlessFlags = kFlagsOfClient | MatchFlags::kNoPlace;
constexpr uint32_t kHarmlessFrenchFlags =
    kFlagsOfClient | MatchFlags::kTextBeforePremise | MatchFlags::kLeadingNumber;

// With zip codes, "12345" and "6789" become "12345-6789". If either part is empty, or the kind has
// no zip codes, the first part is returned alone.
std::string PostcodeOf(DataSetKind kind, const LL2Data& data) {
  std::string postcode(datafiles::ElementName(data, {datafiles::kPostcode, 0, 0}));
  const std::string_view plus_four = datafiles::ElementName(data, {datafiles::kPostcode, 1});
  if (support::TraitsOf(kind).has_zip_codes && !postcode.empty() && !plus_four.empty()) {
    postcode.append("-").append(plus_four);
  }
  return postcode;
}

// Postcodes of two parts may have been typed with something else between them, or with nothing.
bool IsSamePostcode(DataSetKind kind, std::string_view found, std::string_view typed) {
  const bool is_zip = support::TraitsOf(kind).has_zip_codes;
  if (!is_zip && !support::TraitsOf(kind).postcodes_have_two_parts) return found == typed;

  // The first part of the found code is measured and must open the typed text. For "12345-6789" it
  // is five characters long, so typed "12345 6789" leaves " 6789" for the steps below.
  const size_t first = kernel::SkipWhile(found, 0, is_zip ? kernel::IsDigit : kernel::IsAlnum);
  if (!typed.starts_with(found.substr(0, first))) return false;
  // A found code without a second part is satisfied by its first: found "12345" accepts typed
  // "12345-9999".
  if (kernel::CharAt(found, first) != (is_zip ? '-' : ' ')) return true;

  typed.remove_prefix(first);
  const bool has_separator =
      is_zip ? !typed.empty() && !kernel::IsAlnum(typed[0]) : typed.starts_with(' ');
  if (has_separator) typed.remove_prefix(1);
  // A zip code needs some separator, so "123456789" is not the same as "12345-6789", while a
  // two-part code may be run together, as "AB1 2CD" and "AB12CD". Typed text behind the second
  // part is ignored.
  return (has_separator || !is_zip) && typed.starts_with(kernel::Trim(found.substr(first + 1)));
}

// Lines are joined by commas, empty ones included. With until_extra_data the first extra data line
// ends the text, and ordinary lines below it are left out too.
std::string JoinedLines(const KXFAddr& address, bool until_extra_data) {
  std::string text;
  for (const KXFAddr::Line& line : address.lines) {
    if (until_extra_data && line.flags == FMTLayoutLine::kHasAddenza) break;
    if (&line != address.lines.data()) text += ',';
    text += line.text;
  }
  return text;
}

// Capitals without accents, digits, commas, and the blanks between the words of a line.
std::string FrenchComparisonText(std::string_view text) {
  std::string kept;
  for (char c : kernel::Fold(0, dialling::kFrench, text)) {
    if (c == ',' || kernel::IsAlnum(c)) {
      // A blank before a comma is taken back, and one after a comma, or after another blank, is
      // not added. So "12 rue  Haute , Lyon" becomes "12 RUE HAUTE,LYON".
      if (c == ',' && kept.ends_with(' ')) kept.pop_back();
      kept += kernel::ToUpper(c);
    } else if (kernel::IsSpace(c) && !kept.empty() && kernel::IsAlnum(kept.back())) {
      kept += ' ';
    }
  }
  kernel::TrimInPlace(kept);
  return kept;
}

// Only as far as the shorter goes: the input may lack the last lines.
bool DiffersBeyondBlanks(std::string output, std::string input) {
  // Quotes go as well as blanks, but case and commas still count. "1 High St,Leeds" agrees with "1
  // High St, Leeds, UK", because one is then the beginning of the other; an empty text agrees with
  // everything.
  for (std::string* text : {&output, &input}) {
    std::erase_if(*text, [](char c) { return kernel::IsSpace(c) || c == '"'; });
  }
  return !output.starts_with(input) && !input.starts_with(output);
}

}  // namespace

void SLCSetMatchPostcodeText(DataSetKind kind, SLCMatch& match) {
  // Postcodes may stand in a run beside the house numbers.
  match.postcode = LL2GetRangeOfData(match.data) == nullptr
                       ? PostcodeOf(kind, match.data)
                       : PostcodeOf(kind, datafiles::WithChosenMembers(match.data));
  kernel::CutAt(match.postcode, kLongestPostcode);
  // Each replaced character gives one blank, so the length set by the cut stays. IsSamePostcode
  // looks for that blank between the parts of a code without zip.
  std::ranges::replace_if(
      match.postcode, [](char c) { return !kernel::IsAlnum(c) && c != '-'; }, ' ');
}

// For zip codes, an ambiguous match or none gets no status, whatever was typed. Otherwise an empty
// typed text means that the postcode was added.
PostcodeAction SLCPostcodeStatus(DataSetKind kind, const SLCMatch& match, std::string_view typed) {
  constexpr uint32_t kWithoutStatus =
      ResultFlags::kPostcodeRemoved | ResultFlags::kNoPostcodeStatus;
  const bool is_vague = match.code == MatchCode::kAmbiguous || match.code == MatchCode::kNoMatch;
  if ((support::TraitsOf(kind).has_zip_codes && is_vague) ||
      (match.result_flags & kWithoutStatus) != 0 || match.postcode.empty()) {
    return PostcodeAction::kNone;
  }
  if (typed.empty()) return PostcodeAction::kAdded;
  return IsSamePostcode(kind, match.postcode, typed) ? PostcodeAction::kKept
                                                     : PostcodeAction::kCorrected;
}

void SLCCompareOutputWithInput(const ClientSettings& settings, std::string_view input,
                               SLCMatch& match) {
  KXAllocating what("SLC: Allocating output storage for comparison against input");
  const bool french = settings.Traits().leftovers_are_classified;
  // Depends on the order of PostcodeAction: values up to kKept count as leaving the postcode
  // alone. One match flag outside the harmless list is enough to deny that the input was right.
  const bool was_right =
      settings.search_mode != protocol::SearchMode::kFromPostcode && match.IsFull() &&
      match.confidence == kFullConfidence && match.postcode_action <= PostcodeAction::kKept &&
      (match.match_flags & ~(french ? kHarmlessFrenchFlags : kHarmlessFlags)) == 0;
  // Set before the texts are compared and not withdrawn afterwards, so a match can carry both this
  // flag and kOutputDiffers.
  if (was_right) match.match_flags |= MatchFlags::kInputWasRight;

  std::string output = JoinedLines(*match.address.lines, french);
  const bool differs = french ? FrenchComparisonText(output) != FrenchComparisonText(input)
                              : DiffersBeyondBlanks(std::move(output), std::string(input));
  if (!differs) return;
  match.match_flags |= MatchFlags::kOutputDiffers;
  using Flags = ElementFlags::Frx;
  // The reliable mark is exchanged for its changed form, so the two do not stand together through
  // this step. Other element flags are kept.
  if (french && (match.element_flags & Flags::kReliable) != 0) {
    match.element_flags = (match.element_flags & ~Flags::kReliable) | Flags::kReliableChanged;
  }
}

}  // namespace search_client
