#include "engine/verification/client/search/results/building.h"

#include "engine/format/layouts/layout.h"
#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/premises/unused_premise.h"
#include "engine/verification/client/search/results/comparison.h"
#include "engine/verification/client/search/results/extra_data.h"
#include "engine/verification/client/search/results/final_address.h"
#include "engine/verification/client/search/results/match_information.h"
#include "engine/verification/client/search/results/unused_input.h"
#include "engine/verification/client/search/results/us_names.h"
#include "engine/verification/client/search/text_search.h"
#include "engine/verification/client/support/messages.h"
#include "engine/verification/client/support/word_pool.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::ResultStatus;

// The percentage of its word score that an interactive match keeps.
constexpr uint16_t kDoubtfulShare = 70, kRefusedShare = 20;

bool IsPartial(const SLCMatch& match) { return (match.result_flags & ResultFlags::kPartial) != 0; }

bool HasPostcode(const LL2Data& data) {
  auto has_text = [](const LL2Level& level) {
    return !level.tags.empty() && kernel::IsAlnum(kernel::CharAt(level.tags[0].sTagData, 0));
  };
  const LL2Object* postcodes = data.FindObject(datafiles::kPostcode);
  const LL2Range* range = LL2GetRangeOfData(data);
  return (postcodes != nullptr && std::ranges::any_of(postcodes->levels, has_text)) ||
         (range != nullptr &&
          std::ranges::count(range->items, datafiles::kPostcode, &LL2RangeItem::wObjType) > 0);
}

void SLCAdjustMatchCode(SLCMatch& match) {
  if (!match.HasRecord()) return;
  constexpr uint32_t kWithoutPostcode =
      ResultFlags::kPostcodeNotCounted | ResultFlags::kPostcodeRemoved;
  const bool postcode = (match.result_flags & kWithoutPostcode) == 0 && HasPostcode(match.data);
  if ((match.result_flags & ResultFlags::kAmbiguous) != 0) {
    match.code = postcode ? MatchCode::kAmbiguousWithPostcode : MatchCode::kAmbiguous;
  } else if (IsPartial(match)) {
    match.code = postcode ? MatchCode::kPartialWithPostcode : MatchCode::kPartial;
  } else {
    match.code = postcode ? MatchCode::kFullWithPostcode : MatchCode::kFull;
  }
}

// Where the text stands in what was typed, as whole words if it does: the "A" of "Late John A" is
// not that of "Late".
size_t PlaceOf(std::string_view text, std::string_view typed) {
  const size_t at = kernel::FindWords(typed, text);
  return at != typed.npos ? at : kernel::FindNoCase(typed, text);
}

// The engine knows the input without accents, and with short forms written out; the caller gets the
// words back as they were typed.
std::string TextAsTyped(const SLCInstance& instance, uint16_t token, std::string text) {
  std::string typed = instance.Tokens()[token].raw;
  std::erase(typed, '"');  // the end of a list's field
  const std::vector<protocol::Token>& tokens = instance.request.tokens;
  const auto sent = std::ranges::find(tokens, token, &protocol::Token::index);
  // It knows a box by its number alone.
  const bool is_box = instance.Tokens()[token].Objects() == ObjectBit(datafiles::kPoBox);
  if (is_box && sent != tokens.end() && text == sent->text) return typed;
  const size_t at_once = PlaceOf(text, typed);
  if (at_once != std::string::npos) return typed.substr(at_once, text.size());
  if (sent == tokens.end()) return text;

  const uint16_t language = instance.settings.common->language;
  const std::string folded = kernel::Fold(0, language, sent->text);
  // The "3e" of "3e étage" is two words, as the filters may have parted it.
  const std::vector<std::string_view> raw = support::PartsOf(typed),
                                      known = support::PartsOf(folded),
                                      words = support::PartsOf(text);
  const auto at =
      std::search(known.begin(), known.end(), words.begin(), words.end(), kernel::EqualNoCase);
  if (words.empty() || at == known.end()) return text;

  // "RD 7" has become three words, "Route Departementale 7", but those beside them are the same.
  const auto before = at - known.begin();
  const auto behind = known.end() - at - static_cast<ptrdiff_t>(words.size());
  const auto size = static_cast<ptrdiff_t>(raw.size());
  const bool are_same =
      before + behind < size && std::equal(known.begin(), at, raw.begin(), kernel::EqualFold) &&
      std::equal(known.end() - behind, known.end(), raw.end() - behind, kernel::EqualFold);
  if (raw.size() != known.size() && !are_same) return text;
  const std::string_view first = raw[before], last = raw[size - behind - 1];
  // The hyphen of "-9" is no part of a word.
  text.resize(static_cast<size_t>(words.front().data() - text.data()));
  return text.append(first.data(), last.data() + last.size());
}

// Input that the engine has put into an element of the address stands there as it was typed, too.
void RestoreTypedText(const SLCInstance& instance, const protocol::UnusedItem& item,
                      LL2Data& data) {
  const std::string typed = TextAsTyped(instance, item.token, item.text);
  if (typed == item.text) return;
  auto restore = [&](LL2Tag& tag) {
    const size_t at = tag.sTagData.find(item.text);
    if (at != std::string::npos) tag.sTagData.replace(at, item.text.size(), typed);
    return at != std::string::npos;
  };
  // Where the engine has found out what the text is, it wrote streets and boxes as the data do.
  const uint32_t in_usual_form = instance.settings.Traits().leftovers_are_classified
                                     ? ObjectBits(datafiles::kStreet, datafiles::kPoBox)
                                     : 0;
  for (LL2Object& object : data.objects) {
    if ((in_usual_form & ObjectBit(object.type)) != 0) continue;
    for (LL2Level& level : object.levels) {
      if (std::ranges::any_of(level.tags, restore)) return;
      for (LL2RangeItem& item_of_range : level.range.items) {
        if (std::ranges::any_of(item_of_range.ptTag, restore)) return;
      }
    }
  }
}

void DecodeMatch(const SLCInstance& instance, SLCMatch& match,
                 std::vector<protocol::UnusedItem>& unmatched) {
  for (protocol::UnusedItem& item : match.unused) {
    const TOKToken& token = instance.Tokens()[item.token];
    if (!item.text.empty()) {
      if (IsConsumed(item)) RestoreTypedText(instance, item, match.data);
      item.text = TextAsTyped(instance, item.token, item.text);
      continue;
    }
    item.text = token.raw.substr(0, protocol::kLongestTokenText);
    std::erase(item.text, '"');
    item.text.resize(item.text.find_last_not_of("/- ") + 1);  // the 2 of "2/14 Queen Street"
  }
  unmatched.insert(unmatched.end(), match.unused.begin(), match.unused.end());
  std::ranges::copy_if(match.unused, std::back_inserter(match.joined), IsConsumed);
  std::erase_if(match.unused, IsConsumed);

  if (instance.settings.AreCertifiedElsewhere()) {
    SLCTranslateUSNames(instance.settings, match.data);
  } else if (!IsPartial(match)) {
    SLCRetainUnusedPremise(instance.settings, match);
  }
  if (match.HasRecord()) match.address_action = AddressAction::kReformatted;
  SLCAdjustMatchCode(match);
}

KXStatus SLCDecodeResultBlock(SLCInstance& instance) {
  KXAllocating what("SLC: Unable to allocate matches");
  SearchState& search = instance.search;
  ByteReader bytes(search.block);
  RETURN_IF_ERROR(search.result.Read(bytes, instance.agreement, instance.Tokens().size()));

  for (protocol::Match& sent : search.result.matches) {
    SLCMatch& match = search.matches.emplace_back();
    static_cast<protocol::Match&>(match) = std::move(sent);
    DecodeMatch(instance, match, search.unmatched);
  }
  search.result.matches.clear();
  if (search.matches.size() > 1) search.unmatched.clear();  // which of them is meant is open
  if (!search.matches.empty()) {
    SLCMatch& best = search.matches.front();
    best.forwards_abroad = search.result.foreign;
    if (search.result.redirected)
      best.forwarding_data = std::move(search.result.forwarding_address);
  }
  return 0;
}

bool SLCIsEmptyMatch(const SLCMatch& match) { return !match.IsAccepted(); }

// Nobody should have to choose among refusals, or from a list that is not whole.
KXStatus SLCFilterVerificationMatches(SearchState& search) {
  if (!search.matches.empty() && (search.matches[0].match_flags & MatchFlags::kTimedOut) != 0) {
    return KXReportError(support::kSearchTimedOut);
  }
  if (search.result.maximum_reached) return KXReportError(support::kTooManyMatches);
  std::erase_if(search.matches, SLCIsEmptyMatch);
  return 0;
}

// Certified addresses of the United States get their extra data by the place of their ZIP+4.
KXStatus LookUpPositions(SLCInstance& instance) {
  SearchState& search = instance.search;
  auto needs_position = [](const std::string& set) { return !kernel::EqualNoCase(set, "USABAR"); };
  const bool is_needed = instance.settings.AreCertifiedElsewhere() && search.matches.size() == 1 &&
                         search.matches[0].WasFound() &&
                         std::ranges::any_of(instance.layout->sets, needs_position);
  if (!is_needed) return 0;
  if (search.looked_up.empty()) RETURN_IF_ERROR(SLCSendLookup(instance, search.matches[0].data));
  search.matches[0].positions = search.looked_up;
  return 0;
}

bool IsPickList(const SearchState& search) {
  const SLCMatch& best = search.matches.front();
  const ResultStatus status = search.result.status;
  const bool was_partial = !best.IsFull() || status == ResultStatus::kPremisePartial ||
                           status == ResultStatus::kStreetPartial;
  return search.matches.size() > 1 || IsPartial(best) || (search.result.flattened && was_partial);
}

ResultStatus VerifyLevel(const SLCInstance& instance) {
  const std::vector<SLCMatch>& matches = instance.search.matches;
  if (matches.size() > 1) return ResultStatus::kSeveral;
  const SLCMatch& match = matches.front();
  if (IsPartial(match) || !match.IsFull()) return ResultStatus::kNone;

  // Boxes of the same number exist under many ZIP codes.
  const bool is_box_elsewhere = instance.settings.Traits().has_zip_codes &&
                                (match.check_flags & CheckFlags::kZip) != 0 &&
                                instance.request.box_types != 0;
  return match.confidence == kFullConfidence && !is_box_elsewhere ? ResultStatus::kVerified
                                                                  : ResultStatus::kToBeConfirmed;
}

bool HasData(const SLCMatch& match, const protocol::ResultMessage& result) {
  return match.HasRecord() ||
         std::ranges::any_of(result.suppression,
                             [](const auto& it) { return !it.match.objects.empty(); }) ||
         std::ranges::any_of(result.keys, [](const auto& it) { return !it.data.objects.empty(); });
}

KXStatus RebuildInputLines(SLCInstance& instance, SLCMatch& match) {
  TOKBuildAddressLines build{instance.tokeniser.get(), match.postcode, match.postcode_token_free,
                             instance.settings.PostcodeInPlace};
  RETURN_IF_ERROR(TOKDispatch(build));
  KXFAddr& address = match.address.lines.emplace();
  for (std::string& line : build.lines) address.lines.push_back({std::move(line)});
  match.unused.clear();
  return 0;
}

KXStatus BuildFinalAddress(SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  const std::string barcode = StepsOf(settings.kind).read_barcode(instance.Block(), match);
  if (HasData(match, instance.search.result)) {
    AddFindings(instance, barcode, match);
    RETURN_IF_ERROR(SLCFinishMatch(instance, match));
    // An address that was refused corrects no postcode.
    if (settings.search_mode == protocol::SearchMode::kPostcode && match.confidence == 0) {
      match.postcode.clear();
      match.postcode_token_free = false;
    }
    match.postcode_action =
        SLCPostcodeStatus(settings.kind, match, instance.Block().postcode.located);
  }

  if (KeepsInputLines(settings)) return RebuildInputLines(instance, match);
  if (!match.address.lines)
    match.address.lines.emplace().lines.resize(instance.layout->lines.size());
  return 0;
}

KXStatus BuildMatch(SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (!instance.search.list_mode) {
    RETURN_IF_ERROR(BuildFinalAddress(instance, match));
  } else {
    RETURN_IF_ERROR(SLCFinishMatch(instance, match));
    match.postcode_action =
        SLCPostcodeStatus(settings.kind, match, instance.Block().postcode.located);
  }

  // A postcode that many addresses share is no ambiguity when only the postcode was asked.
  if (settings.search_mode == protocol::SearchMode::kFromPostcode) {
    if (match.code == MatchCode::kAmbiguous) match.code = MatchCode::kPartial;
    if (match.code == MatchCode::kAmbiguousWithPostcode)
      match.code = MatchCode::kPartialWithPostcode;
  }
  if (match.address.lines && match.WasFound()) {
    SLCCompareOutputWithInput(settings, instance.Block().joined, match);
  }
  if (instance.Block().layout_mismatch) match.match_flags |= MatchFlags::kLayoutMismatch;
  return 0;
}

void DescribeMatch(const SLCInstance& instance, SLCMatch& match) {
  const bool verification = instance.settings.verification;
  SLCBuildMatchInformation(
      verification ? std::optional(instance.search.result.status) : std::nullopt, match);
  ListUnusedInput(match);

  if (!verification) {
    match.word_score = match.confidence == kFullConfidence ? 100 : match.confidence * 10;
    match.text = kernel::Format("Match type '%c', confidence '%u'", static_cast<char>(match.code),
                                match.confidence);
  } else if (match.confidence == 0 || match.confidence == kDoubtfulConfidence) {
    const uint16_t share = match.confidence == 0 ? kRefusedShare : kDoubtfulShare;
    match.word_score = static_cast<uint16_t>(match.word_score * share / 100);
  }
}

KXStatus SLCBuildResults(SLCInstance& instance) {
  SearchState& search = instance.search;
  const bool verification = instance.settings.verification;
  if (verification) RETURN_IF_ERROR(SLCFilterVerificationMatches(search));
  if (search.matches.empty()) search = {};
  if (search.matches.empty() || instance.layout == nullptr) return 0;

  RETURN_IF_ERROR(LookUpPositions(instance));
  search.list_mode = verification && IsPickList(search);
  if (search.fuzzy_street) search.matches[0].check_flags |= CheckFlags::kStreet;
  for (SLCMatch& match : search.matches) RETURN_IF_ERROR(BuildMatch(instance, match));

  ResultStatus& status = search.result.status;
  if (verification && status == ResultStatus::kNone) status = VerifyLevel(instance);
  if (verification && status == ResultStatus::kNone) search.matches.clear();
  for (SLCMatch& match : search.matches) DescribeMatch(instance, match);
  return 0;
}

}  // namespace

KXStatus MakeMatches(SLCInstance& instance) {
  SearchState& search = instance.search;
  search.matches.clear();
  search.unmatched.clear();
  const KXStatus status = kernel::AtDoor([&]() -> KXStatus {
    if (search.has_block) {
      RETURN_IF_ERROR(SLCDecodeResultBlock(instance));
    } else if (search.placeholder) {
      search.matches.push_back(*search.placeholder);
    }
    return SLCBuildResults(instance);
  });
  if (status != 0) search = {};
  return status;
}

}  // namespace search_client
