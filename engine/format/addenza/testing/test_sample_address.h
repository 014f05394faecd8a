// Addresses of the sample data sets, as a search finds them. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include "engine/datafiles/scans/scan.h"
#include "engine/datafiles/search_instance.h"

// The only address of a base set that fits the text.
inline UFElementData FindAddress(std::string_view text, const char* base = "GBR",
                                 const char* additional = nullptr) {
  std::unique_ptr<LL2Search> search;
  EXPECT_EQ(LL2Search::Open(base, ZEL_SAMPLE_DATA, nullptr, &search), 0);
  if (additional != nullptr) {
    EXPECT_EQ(search->AddSet(additional, ZEL_SAMPLE_DATA), 0);
  }
  std::vector<UFElementData> found;
  LL2ScanRequest scan{
      .search = search.get(), .kind = datafiles::ScanKind::kAddresses, .text = text};
  scan.callback = [&](const LL2ScanHit& hit) {
    found.push_back(*hit.data);
    return 0;
  };
  EXPECT_EQ(LL2Dispatch(scan), 0);
  EXPECT_EQ(found.size(), 1U) << text;
  return found.at(0);
}
