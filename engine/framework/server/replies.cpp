// The matches of a request as entries of its reply.
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/transfer.h"
#include "engine/framework/server/glue_instance.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"

namespace framework {
namespace {

// In bytes, head included. It is tested after each entry, so the buffer can pass it by one entry
// before the reply is cut back.
constexpr size_t kLongestReply = 256 * 1024;

// Nodes that only hold the tree together give way to what is below them.
KXStatus ShowPositions(UFGlueInstance& glue) {
  std::vector<UFGlueMatch_t>& matches = glue.found.Matches();
  // Fixed before the loop, which appends to the same vector: positions added below are final and
  // must not be expanded again.
  const size_t count = matches.size();
  for (size_t i = 0; i < count; ++i) {
    std::span<const uint32_t> shown;
    RETURN_IF_ERROR(glue.Data().CollectItemPositions(matches[i].dwDataPos, &shown));
    // A node with nothing to show is only marked here and erased after the loop, so that the
    // indexes stay valid.
    matches[i].dwDataPos = shown.empty() ? datafiles::kNoPosition : shown.front();
    // A node that gives way to 40, 41 and 43 moves to 40 and gets two copies, at 41 and 43, with
    // the same score, flags and items.
    for (size_t next = 1; next < shown.size(); ++next) glue.found.AddLike(matches[i], shown[next]);
  }
  std::erase_if(matches, [](auto& match) { return match.dwDataPos == datafiles::kNoPosition; });
  // Different nodes can give way to the same position, so duplicates may have arisen even in a
  // settled list.
  glue.found.Settle();
  return 0;
}

void ChooseTypedMember(LL2Data& address, const UFGlueMatch_t& match) {
  LL2Object* ranges = address.FindObject(datafiles::kRange);
  if (ranges == nullptr || match.psMatch.empty()) return;
  for (LL2Level& level : ranges->levels) {
    for (LL2RangeItem& run : level.range.items) {
      // An address can hold runs of several types; only those of the type that was matched get the
      // typed text.
      if (run.wObjType == match.wRangeMatchObjType) run.psMatch = match.psMatch;
    }
  }
}

void NoteMatchedNames(LL2Data& address, std::span<const LL2MatchItem> items) {
  for (const LL2MatchItem& item : items) {
    LL2Tag* tag = LL2FindTag(address, {item.object, item.level, item.tag});
    if (tag != nullptr) tag->wMatchNum = item.match_number;
  }
}

}  // namespace

// Many matches may lie in few premises: with a threshold of 50, 80 matches in 30 premises do not
// exceed it, and USGWriteMatches then lists them all.
bool PremisesExceedThreshold(const UFGlueInstance& glue) {
  return glue.bHierarchical && glue.found.Count() > glue.dwThreshold &&
         glue.found.PrimPointCount() > glue.dwThreshold;
}

KXStatus USGWriteMatches(UFGlueInstance& glue, bool show_all, wire::ReplyHead& head) {
  KXAllocating what("Couldn't reallocate return buffer");
  // Must come before anything is counted, since it can both add and remove matches.
  RETURN_IF_ERROR(ShowPositions(glue));
  const MatchList& found = glue.found;
  // A count of 0 means that no premises were noted, which must not pass for few.
  const bool few_premises = glue.bHierarchical && found.PrimPointCount() > 0 &&
                            found.PrimPointCount() <= glue.dwThreshold;
  const bool all = found.Count() <= glue.dwThreshold || few_premises;

  // The caller has already written the head, so this is where the entries begin and what an
  // overlong reply is cut back to.
  const size_t head_size = glue.reply.Size();
  datafiles::LevelReuse reuse;
  head.total = found.Count();
  for (const UFGlueMatch_t& match : found.Matches()) {
    // Above the threshold only matches with kExact are written, while head.total still tells the
    // full number.
    if (!all && (match.dwFlags & wire::kExact) == 0) continue;
    RETURN_IF_ERROR(glue.Data().GetDataAt(match.dwDataPos, &glue.record));
    ChooseTypedMember(glue.record, match);
    if (!show_all) NoteMatchedNames(glue.record, found.ItemsOf(match));
    glue.reply.U32(match.dwFlags);
    glue.reply.U16(match.wScore);
    reuse.PackData(glue.reply, &glue.record);
    ++head.returned;

    if (glue.reply.Size() > kLongestReply) {
      // Only the head goes out.
      const std::vector<uint8_t> overlong = glue.reply.Take();
      glue.reply.Clear();
      glue.reply.Bytes(std::span(overlong).first(head_size));
      head.total = wire::kTooMany;
      head.returned = 0;
      return 0;
    }
  }
  // An empty result counts as all, so it too is marked as having entries, with none returned.
  head.with_entries = head.with_entries || all || head.returned > 0;
  return 0;
}

KXStatus SendMatches(UFGlueInstance& glue, wire::Message code, const wire::ReplyHead& head) {
  // The head was written before its counts were known, so they are put in now, just before
  // sending.
  wire::PatchCounts(head, glue.reply);
  return SendReply(glue, code);
}

KXStatus SendReply(UFGlueInstance& glue, wire::Message code) {
  return COMDispatch(COMReply{.connection = glue.connection,
                              .code = code,
                              .parameter = wire::kVersion,
                              .bytes = glue.reply.View()});
}

}  // namespace framework
