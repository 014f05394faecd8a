// The server's state as HTML pages for developers.
#include "engine/datafiles/records/dump.h"

#include "engine/framework/server/glue_instance.h"
#include "kernel/logs/dump.h"

namespace framework {
namespace {

// Level and tag count from 0 in memory but are printed from 1 in hexadecimal, so level 0 and tag 1
// give 12 behind the object's letter. The casts let 0xFFFF wrap to 0, and an object past the end
// of the letter table prints a question mark.
void DumpElement(KXFileHandle page, uint16_t object, uint16_t level, uint16_t tag) {
  KXDumpChar(page, "%c", object < kObjectLetters.size() ? kObjectLetters[object] : '?');
  KXDumpWord(page, "%x", static_cast<uint16_t>(level + 1));
  KXDumpWord(page, "%x ", static_cast<uint16_t>(tag + 1));
}

// The number goes on as a signed 32-bit value, so a larger one is cut to its low 32 bits:
// 4294967295 is passed as -1.
void DumpNumber(KXFileHandle page, const char* format, size_t number) {
  KXDumpLong(page, format, static_cast<int32_t>(number));
}

void DumpRequest(KXFileHandle page, const UFGlueInstance& glue) {
  // This counts from the clock's epoch, not from the start of the request, and in 32 bits it comes
  // round again after some 49.7 days.
  const auto due =
      std::chrono::duration_cast<std::chrono::milliseconds>(glue.dwCallbackTime.time_since_epoch());
  // The mapping must be set by now, which USGHandleTransaction sees to before it serves a request.
  KXDumpStr(page, "MapRef: %s, ", glue.mapping->view.data_map->name.c_str());
  DumpNumber(page, "dwThreshold: %ld, ", glue.dwThreshold);
  KXDumpBool(page, "bStepIn: %c, ", glue.bStepIn);
  DumpNumber(page, "dwCallbackTime: %ld, ", static_cast<size_t>(due.count()));
  DumpNumber(page, "dwStartPos: %ld<br>\n", glue.dwStartPos);
  KXDumpWord(page, "wSearchUnder: %d, ", glue.wSearchUnder);
  KXDumpBool(page, "bHierarchical: %c<br>\n", glue.bHierarchical);
  for (size_t i = 0; i < glue.pwSortOrder.size(); ++i) {
    KXDumpInt(page, "pwSortOrder[%d]: ", static_cast<int>(i));
    KXDumpWord(page, "%d, ", glue.pwSortOrder[i]);
  }

  KXDumpText(page, glue.ptItemOrder.empty() ? "ptItemOrder: -" : "ptItemOrder:");
  for (const DDFElementCode& code : glue.ptItemOrder) {
    DumpElement(page, code.object, code.level, code.tag);
  }
  const std::span<const uint32_t> premises = glue.found.PrimPoints();
  KXDumpText(page, premises.empty() ? "pdwPrimPoints: -" : "pdwPrimPoints:");
  for (uint32_t position : premises) DumpNumber(page, "%ld ", position);
  // This is the number of positions held, whereas dwAllocated further down gives a vector's
  // capacity.
  DumpNumber(page, "dwPrimPointsAllocated: %ld<br><br>\n", premises.size());
}

void DumpMatches(KXFileHandle page, const MatchList& found) {
  KXDumpText(page, "UFGlueMatch_t array:");
  KXDumpTableBegin(page);
  for (const UFGlueMatch_t& match : found.Matches()) {
    KXDumpRowBegin(page);
    DumpNumber(page, "dwDataPos: %ld ", match.dwDataPos);
    KXDumpStr(page, "psMatch: %s ", match.psMatch.c_str());
    KXDumpWord(page, "wRangeMatchObjType: %d ", match.wRangeMatchObjType);
    KXDumpWord(page, "wScore: %d ", match.wScore);
    DumpNumber(page, "dwFlags: %08x ", match.dwFlags);
    KXDumpText(page, "ptMatchItem:");
    for (const LL2MatchItem& item : found.ItemsOf(match)) {
      DumpElement(page, item.object, item.level, item.tag);
    }
    KXDumpRowEnd(page);
  }
  KXDumpTableEnd(page);
  DumpNumber(page, "dwMatchCount: %ld, ", found.Count());
  DumpNumber(page, "dwExactMatches: %ld, ", found.ExactCount());
  DumpNumber(page, "dwAllocated: %ld<br><br>\n", found.Matches().capacity());
}

}  // namespace

// A page that does not open is passed over quietly, so the search does not depend on it. One that
// opened must reach KXDumpPageEnd, hence no return in between.
void USGDumpSearch(uint16_t level, const UFGlueInstance& glue, const char* caller) {
  KXFileHandle page = -1;
  if (KXDumpOpen("USG", level, nullptr, caller, 0, &page) != 0) return;
  DumpRequest(page, glue);
  DumpMatches(page, glue.found);
  KXDumpPageEnd(page);
}

// The hit must carry its record, because hit.data is dereferenced. KXDumpOpen gets the caller's
// number here, where USGDumpSearch passes a fixed 0.
void DumpHit(uint16_t level, const LL2ScanHit& hit, uint32_t number, const char* caller) {
  KXFileHandle page = -1;
  if (KXDumpOpen("USG", level, "hit", caller, number, &page) != 0) return;
  LL2DumpMatchItemsHtml(page, hit.items, *hit.data);
  KXDumpPageEnd(page);
}

}  // namespace framework
