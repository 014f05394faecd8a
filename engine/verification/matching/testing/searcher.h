// A TestEngine with its data open, for whole searches. Only tests include this.
#pragma once

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/driver/search.h"
#include "engine/verification/matching/testing/test_engine.h"

namespace matching {

// Adds the opening of the map's data to the set-up of TestEngine, so that Find can run a whole
// search and sum up its best match as one line.
class Searcher : public TestEngine {
 public:
  explicit Searcher(std::string_view map_name = "GBR", std::string_view overrides = {},
                    const Configure& configure = {})
      : TestEngine(map_name, overrides, configure) {
    // Checked before the data is opened, since that builds on the instance the base class has set
    // up.
    EXPECT_EQ(status, 0);
    EXPECT_EQ(SLGOpenInstanceData(instance, map), 0);
  }

  // "9 12|High Street|AB1 2CD": the confidence, "partial" if so, and some elements of the best
  // match.
  std::string Find(std::string_view input) {
    Type(input);
    instance.search.start_tick = KXTickCount();
    EXPECT_EQ(SLGFindMatches(instance), 0) << input;
    const SLGMatch& best = instance.search.best;
    if (!best.HasRecord()) return "none";

    std::string found = std::to_string(best.figures.confidence);
    if ((best.result_flags & ResultFlags::kPartial) != 0) found += " partial";
    const LL2Data address = datafiles::WithChosenMembers(best.data);
    char separator = ' ';
    for (const char* element : {"B11", "P21", "P12", "P11", "S21", "S11", "C11", "C21"}) {
      DDFElementCode code;
      DDFParseElement(element, code);
      std::string name(datafiles::ElementName(address, code));
      std::ranges::replace(name, datafiles::kNextItem, ' ');
      // The first name found follows a blank and later ones a bar, as the exchange leaves '|'
      // behind. Empty names are skipped without using up the blank.
      if (!name.empty()) found += std::exchange(separator, '|') + std::string(kernel::Trim(name));
    }
    return found;
  }

  std::string TraceOf(std::string_view input) {
    std::string text;
    instance.trace.CopyTo(&text);
    KXTraceFlags = Trace::kSearch | Trace::kDetail;
    // The trace fills `text` while Find runs, so the summary ends up after it.
    text += Find(input);
    KXTraceFlags = 0;
    // `text` is local, so the trace must drop it before the return.
    instance.trace.CopyTo(nullptr);
    return text;
  }
};

}  // namespace matching
