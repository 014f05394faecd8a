// ZIP+4 codes of the United States. They are not in the index: the ZIP Code is looked up there, and
// the data below it are scanned for the four further characters.
#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/typing/typedown/names.h"
#include "engine/typing/typedown/server_instance.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"

namespace typedown {
namespace {

// Handles what is typed behind a ZIP Code. SplitPlusFour cuts the text in two, and FindPlusFours
// scans below the ZIP Codes found for the second part, reduces the hits to one per position and
// has MakePlusFourResult turn each into an entry. ChoosePlusFour applies the same characters to a
// record that has been read, so that its run stands at one member.
constexpr size_t kZipLength = 5, kPlusFourLength = 4;
constexpr DDFElementCode kZipCode = {datafiles::kPostcode, 0};
constexpr DDFElementCode kPlusFourCode = {datafiles::kPostcode, 1};

struct PlusFour {
  uint32_t position;
  std::string member;  // of a run, if the text names one
};

}  // namespace

KXStatus MakePlusFourResult(TIGInstance& instance, uint32_t position, const std::string& member,
                            TIXStageResult& result) {
  LL2Data data;
  RETURN_IF_ERROR(ReadNode(instance, position, data));
  LL2MergeRangeLevels(data);
  result.objects.push_back({.position = position, .text = member});
  result.flags = kIsPlusFour;
  result.text = ShownName(datafiles::ElementName(data, kZipCode)) + "-";

  const LL2RangeItem* run = datafiles::RunOf(data, kPlusFourCode);
  if (run == nullptr) {
    result.text += ShownName(datafiles::ElementName(data, kPlusFourCode));
  } else if (!member.empty()) {
    result.text += member;
  } else {
    result.text.append(datafiles::MemberText(*run, 0).View()).append(" ... ");
    // A count of 0 is taken as 1, since count - 1 would otherwise wrap round to a huge member
    // number.
    const uint32_t count = std::max(LL2GetRangeOfData(data)->dwCount, 1u);
    result.text += datafiles::MemberText(*run, count - 1).View();
    result.flags |= framework::entry::kCantSelect | framework::entry::kRange;
  }

  const LL2Object& deepest = data.objects.front();
  uint32_t child = 0;
  if (deepest.type == datafiles::kRange) {
    // A run of delivery points is the bottom only once a member is named; without one the user
    // still has to choose, so it stays a range.
    const bool is_address =
        (deepest.levels.front().wAdsFlags & datafiles::kLevelDeliveryPoint) != 0;
    result.flags |= is_address && !member.empty() ? kBottom : framework::entry::kRange;
  } else if (instance.data->Tree().FirstChild(position, &child) != 0) {
    result.flags |= kBottom;
  }

  ParentTable parents(instance.settings);
  parents.Add(data);
  result.parent_position = parents.AppendTo(result.text);
  return 0;
}

std::optional<std::string_view> SplitPlusFour(std::string_view& text) {
  // Lengths 6 to 10 pass, the longest being 5 + 1 + 4. A bare "12395" gives nothing and stays
  // whole.
  if (text.size() <= kZipLength || text.size() > kZipLength + 1 + kPlusFourLength) return {};
  for (size_t i = 0; i < text.size(); ++i) {
    // A +4 code that ends in "ND" is one to which nothing is delivered.
    const char c = kernel::ToUpper(text[i]);
    const bool fits = kernel::IsDigit(c) || (c == '-' && i == kZipLength) ||
                      (c == 'N' && i > kZipLength) || (c == 'D' && i > kZipLength + 1);
    if (!fits) return {};
  }
  // Taken before the text is cut, which would lose it. "12395-1003" and "123951003" both give
  // "1003"; "12395-" gives an empty rest, which still counts as a +4 search.
  const std::string_view rest = text.substr(kZipLength + (text[kZipLength] == '-' ? 1 : 0));
  text = text.substr(0, kZipLength);
  return rest.substr(0, kPlusFourLength);
}

KXStatus FindPlusFours(Task& task, std::string_view plus_four,
                       std::vector<TIXStageResult>& results) {
  KXAllocating what("allocating plus four matches");
  std::vector<PlusFour> found;
  auto take = [&](const LL2ScanHit& hit) {
    // Fewer than four characters may fit several members of a run, so the member is left empty and
    // the run is shown as a whole.
    const bool names_member = plus_four.size() == kPlusFourLength;
    found.push_back({hit.items.front().position, std::string(names_member ? hit.text : "")});
    return 0;
  };
  for (const TIXStageResult& result : results) {
    for (const TIXDataObject& zip : result.objects) {
      RETURN_IF_ERROR(task.Scan(zip.position, take, plus_four, {&kPlusFourCode, 1}));
    }
  }
  // Equal positions must be neighbours for std::unique. The stable order makes it keep the hit
  // that the scan met first, with that hit's member.
  std::ranges::stable_sort(found, {}, &PlusFour::position);
  auto same = [](const PlusFour& a, const PlusFour& b) { return a.position == b.position; };
  found.erase(std::unique(found.begin(), found.end(), same), found.end());

  results.clear();
  // Set before the limit is tested, so that a client whose list stays empty still learns how many
  // codes there are.
  task.reply.total = static_cast<uint32_t>(found.size());
  if (found.size() > task.request.limit) return 0;
  for (const PlusFour& one : found) {
    RETURN_IF_ERROR(
        MakePlusFourResult(task.instance, one.position, one.member, results.emplace_back()));
  }
  return 0;
}

void ChoosePlusFour(LL2Data& data, std::string_view plus_four) {
  if (plus_four.empty()) return;
  KXAllocating what("Unable to store range match");
  LL2MergeRangeLevels(data);
  const LL2RangeItem* run = datafiles::RunOf(data, kPlusFourCode);
  if (run == nullptr) return;
  LL2Range& range = *LL2GetRangeOfData(data);
  const uint32_t member = datafiles::MemberOfText(range, *run, plus_four);
  // A code that is not in the run leaves the choice in the record as it was.
  if (member != datafiles::kNoMember) datafiles::ChooseMember(range, member);
}

}  // namespace typedown
