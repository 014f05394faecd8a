#include "engine/datafiles/node_fit.h"

namespace datafiles {

NodeFit::NodeFit(ScanMemory& memory, TextFit text, RangeFit range)
    : memory_(memory), text_(std::move(text)), range_(std::move(range)) {
  if (++memory_.scan == 0) {
    memory_.known = {};
    memory_.scan = 1;
  }
}

KXStatus NodeFit::Find(const JoinedTree::Part& part, uint32_t own, uint32_t* bits) {
  *bits = 0;
  KXStatus status = part.store.ReadRecord(own, &memory_.record);
  if (status != 0) return status;
  bool ranges = false;
  for (const StoredLevel& level : memory_.record.levels) {
    ranges = ranges || level.items.count != 0;
    for (const StoredTag& tag : memory_.record.Tags(level.tags)) {
      uint32_t element = static_cast<uint32_t>(level.object) << 24 |
                         static_cast<uint32_t>(level.level) << 16 |
                         static_cast<uint32_t>(tag.number) << 8 | part.number;
      ScanMemory::KnownFit& known =
          memory_.known[(tag.text * 2654435761u ^ element * 40503u) % memory_.known.size()];
      if (known.text != tag.text || known.element != element || known.scan != memory_.scan) {
        std::string_view text;
        if (!part.store.Text(tag.text, &text)) return part.store.Damaged("TEXT");
        known = {tag.text, element, memory_.scan,
                 text_({level.object, level.level, tag.number}, text)};
      }
      *bits |= known.bits;
    }
  }
  return ranges && range_ ? FindRanges(part, own, bits) : 0;
}

KXStatus NodeFit::FindRanges(const JoinedTree::Part& part, uint32_t own, uint32_t* bits) {
  memory_.node.Clear();
  KXStatus status = part.store.AddLevels(own, own, 0, memory_.record, &memory_.node);
  if (status != 0) return status;
  for (const LL2Object& object : memory_.node.objects) {
    for (const LL2Level& level : object.levels) {
      if (!level.range.empty()) *bits |= range_(level);
    }
  }
  return 0;
}

}  // namespace datafiles
