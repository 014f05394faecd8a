/*
 * Collects, for one node, the bits of the words or texts that fit it. Each text of the node is
 * looked up in a table kept in the scan's memory, and the caller's function judges it only when
 * the table has no answer from this scan. A node with a range is also read as a record and judged
 * level by level.
 */
#include "engine/datafiles/scans/node_fit.h"

namespace datafiles {

NodeFit::NodeFit(ScanMemory& memory, TextFit text, LevelFit level)
    : memory_(memory), text_(std::move(text)), level_(std::move(level)) {
  // A new number makes older entries stale without clearing the table. When it wraps to 0 it would
  // equal that of unused entries, so the table is emptied and counting resumes at 1.
  if (++memory_.scan == 0) {
    memory_.known = {};
    memory_.scan = 1;
  }
}

KXStatus NodeFit::Find(const JoinedTree::Part& part, uint32_t own, uint32_t* bits) {
  *bits = 0;
  bool ranges = false;
  KXStatus status = part.store.VisitTexts(
      own, &ranges, [&](uint32_t object, uint32_t level, uint32_t tag, uint32_t text) -> KXStatus {
        uint32_t element = object << 24 | level << 16 | tag << 8 | part.number;
        // Text 5000 at object 2, level 1 goes to slot (5000 ^ 513) % 2048 = 393. Tag and part do
        // not choose the slot but are compared, and a clash merely replaces the entry.
        ScanMemory::KnownFit& known = memory_.known[(text ^ element >> 16) % memory_.known.size()];
        if (known.text != text || known.element != element || known.scan != memory_.scan) {
          std::string_view content;
          if (!part.store.Text(text, &content)) return part.store.Damaged("TEXT");
          DDFElementCode code{static_cast<uint16_t>(object), static_cast<uint16_t>(level),
                              static_cast<uint16_t>(tag)};
          known = {text, element, memory_.scan, text_(code, content)};
        }
        *bits |= known.bits;
        return 0;
      });
  return status == 0 && ranges ? FindAll(part, own, bits) : status;
}

// Compares all levels of the node, which has a range among them.
KXStatus NodeFit::FindAll(const JoinedTree::Part& part, uint32_t own, uint32_t* bits) {
  // The scan's level function may read this record too, so it is filled before any level is
  // judged.
  memory_.node.Clear();
  KXStatus status = part.store.AddLevels(own, own, 0, memory_.record, &memory_.node);
  for (const LL2Object& object : memory_.node.objects) {
    for (const LL2Level& level : object.levels) *bits |= level_(object.type, level);
  }
  return status;
}

}  // namespace datafiles
