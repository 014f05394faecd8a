// Settings from texts that a test writes. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>

#include "engine/settings/settings.h"

namespace settings {

// A failure is only noted and the test goes on, because the fatal assertions cannot stand in a
// function that returns a value.
inline std::shared_ptr<const DDFInstance> OpenSettings(std::string_view data,
                                                       std::string_view overrides = {}) {
  DDFCreateInstance create{.data = kernel::IniFromText(data)};
  // Without overrides the member keeps no text at all, which the door takes as having no
  // configuration.
  if (!overrides.empty()) create.overrides = kernel::IniFromText(overrides);
  EXPECT_EQ(DDFDispatch(create), 0);
  return create.instance;
}

template <typename Record>
std::shared_ptr<const Record> LoadRecord(const std::shared_ptr<const DDFInstance>& instance,
                                         const std::string& name = {}) {
  // The request holds a bare pointer, which is enough: the caller's pointer, even a temporary one,
  // lives until this call returns, and the record does not need the instance afterwards.
  DDFGetRecord<Record> request{.instance = instance.get(), .name = name};
  EXPECT_EQ(DDFDispatch(request), 0);
  return request.record;
}

// Everything that the matching settings must have, for two stages.
inline constexpr char kStages[] = R"(
[Velmora]
SearchStageCount=2
SearchModes=VFE
+FE
Engines=BKSi,sp
+TDi
Terms=A
+A
TermFilters=BF,
+BF,
EditDistance=DEF:1;POSTCODE:0
+DEF:0
NecessaryTerms=NULL
+
TermsNotPresent=NULL
+NULL
MinTerms=2
+1
StoppingConfidence=9
+9
StopAt=P11M.S11M
+
)";

}  // namespace settings
