// Working memory of scans. A thread keeps it from one scan to the next, whatever instance they are
// for, so that the many short ones allocate nothing; a scan started by the callback of another gets
// memory of its own.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/datafiles/scans/match.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/search_instance.h"
#include "kernel/lasting.h"

namespace datafiles {

struct ScanMemory {
  // What was found out about a text of the data in scan number `scan`.
  struct KnownFit {
    uint32_t text, element, scan, bits;
  };
  std::array<KnownFit, 2048> known{};
  uint32_t scan = 0;
  StoredRecord record;
  LL2Data node, data;
  std::array<LL2MatchItem, 256> found;  // of one text, level or record; repeated ones included
  std::vector<LL2MatchItem> items;      // of a hit

  // For a scan with several texts. A SearchText cannot move, so each has a room of its own.
  std::vector<std::unique_ptr<std::optional<SearchText>>> texts;
  std::vector<std::string> stop_words;
  std::vector<uint32_t> matched;  // nodes of the stretch being read
};

// Lends the thread's memory to one scan, and puts the instance back to its position afterwards.
class ScanLoan {
 public:
  explicit ScanLoan(LL2Search& search)
      : search_(search), position_(search.position_), memory_(std::move(Spare())) {
    if (memory_ == nullptr) memory_ = std::make_unique<ScanMemory>();
  }
  ~ScanLoan() {
    search_.position_ = position_;
    Spare() = std::move(memory_);
  }
  ScanLoan(const ScanLoan&) = delete;
  ScanLoan& operator=(const ScanLoan&) = delete;

  ScanMemory& Memory() { return *memory_; }

 private:
  static std::unique_ptr<ScanMemory>& Spare() {
    struct OfScans {
      std::unique_ptr<ScanMemory> memory;
    };
    return kernel::OfThread<OfScans>().memory;
  }

  LL2Search& search_;
  uint32_t position_;
  std::unique_ptr<ScanMemory> memory_;
};

}  // namespace datafiles
