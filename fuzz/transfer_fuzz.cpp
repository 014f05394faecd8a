// Records from a message, and everything that is then done with them: whatever can be read must be
// sound enough to match, cut, merge, expand and send on. What follows the records is the typed
// text.
#include "engine/datafiles/records/transfer.h"

#include <cstdlib>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/data_ref.h"
#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  ByteReader reader(bytes, size);
  LL2Data first, data;
  std::vector<UFLevelEntry> levels;
  if (LLDUnpackData(reader, first) != 0) return 0;
  UFCollectLevelsByPosition(levels, first, false);
  if (LLDUnpackDataOnto(reader, data, levels) != 0) data = first;

  auto typed = reader.Bytes(reader.Remaining());
  std::string_view text(reinterpret_cast<const char*>(typed.data()), typed.size());
  LL2MatchItem items[64];
  size_t count = 0;
  LL2MatchDataWithOptions(data, text, items, &count, {.word_tolerance = 1});
  for (const LL2MatchItem& item : std::span(items, count)) {
    if (item.start + item.length > text.size()) std::abort();
  }
  LL2DataRef reference;
  LL2BuildDataRef(data, reference);
  std::string code;
  datafiles::CodeText(data, datafiles::CodeScheme::kIdentifier, 0, 0, &code);
  datafiles::DescribeData(data);

  datafiles::MergeData(first, data);
  LL2MergeRangeLevels(first);
  datafiles::CutData(first, reference.positions[0]);
  if (const LL2Range* range = LL2GetRangeOfData(first)) {
    LL2RangeItem chosen = range->items.front();
    chosen.psMatch = datafiles::MemberText(chosen, 1).View();
    datafiles::ExpandRange(first, chosen);
  }

  ByteWriter sent, again;
  datafiles::PackData(sent, &data);
  ByteReader back(sent.View());
  if (LLDUnpackData(back, data) != 0) std::abort();
  datafiles::PackData(again, &data);
  if (sent.Take() != again.Take()) std::abort();
  return 0;
}
