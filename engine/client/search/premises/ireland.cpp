// Irish addresses end with a county, "Co. Cork", or with a district, "Dublin 6W", which is often
// typed behind the town without a comma.
#include "engine/client/search/premises/countries.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using kernel::CharAt;

std::optional<size_t> CountyStart(std::string_view text) {
  constexpr std::string_view kCounty = "CO";
  for (size_t at = 0; (at = kernel::FindNoCase(text, kCounty, at)) != std::string_view::npos;
       ++at) {
    const size_t end = at + kCounty.size();
    if (kernel::IsAlnum(CharAt(text, at - 1)) || kernel::IsAlnum(CharAt(text, end))) continue;
    const size_t name = kernel::IsSpace(CharAt(text, end + 1)) ? end + 2 : end + 1;
    if (kernel::IsAnyLetter(CharAt(text, name))) return at;
  }
  return std::nullopt;
}

std::optional<size_t> DublinDistrictStart(std::string_view text) {
  constexpr std::string_view kDublin = "DUBLIN ";
  constexpr size_t kLongestDistrict = 2;
  const size_t start = kernel::WordStart(text, text.size());
  const std::string_view district = text.substr(start);
  const bool is_district = kernel::EqualNoCase(district, "6W") ||
                           (!district.empty() && district.size() <= kLongestDistrict &&
                            std::ranges::all_of(district, kernel::IsDigit));
  if (!is_district || start < kDublin.size()) return std::nullopt;
  const size_t dublin = start - kDublin.size();
  return kernel::StartsWithNoCase(text.substr(dublin), kDublin) ? std::optional(dublin)
                                                                : std::nullopt;
}

}  // namespace

void SLCPrepareIrlTokens(SLCInstance& instance) {
  TOKTokenBlock& block = instance.Block();
  for (size_t index = block.tokens.size(); index-- > 0;) {
    const TOKToken& token = block.tokens[index];
    const bool may_be_county = token.user.items.empty() || token.user.Holds({datafiles::kPlace, 0});
    if (token.consumed || !may_be_county) continue;

    std::optional<size_t> start = CountyStart(token.text);
    if (!start) start = DublinDistrictStart(token.text);
    if (start > 0u) TOKSplitToken(block, {index, *start});
    return;
  }
}

}  // namespace search_client
