// Reads the sample sets of a folder in every way there is, to see what damaged files do. Only tests
// and fuzz targets include this.
#pragma once

#include <string>
#include <vector>

#include "engine/datafiles/scans/scan.h"
#include "engine/datafiles/scans/word_lookup.h"
#include "engine/datafiles/search_instance.h"
#include "kernel/text/text.h"

namespace sample {

// No status of the engine: a walk went on for longer than the files can hold nodes.
inline constexpr KXStatus kEndless = 1;

// Makes the sums of header and section table right again, so that a change behind them is met.
inline void RepairSums(std::string& file) {
  if (file.size() < sizeof(datafiles::FileHeader)) return;
  auto* header = reinterpret_cast<datafiles::FileHeader*>(file.data());
  size_t table = std::min(header->section_count * sizeof(datafiles::SectionEntry),
                          file.size() - sizeof(datafiles::FileHeader));
  header->sections_crc = kernel::Crc32(file.data() + sizeof(datafiles::FileHeader), table);
  header->header_crc = kernel::Crc32(header, offsetof(datafiles::FileHeader, header_crc));
}

// Keeps the first error.
class FirstError {
 public:
  void Add(KXStatus status) {
    if (status_ == 0 && status != datafiles::kNoSuchPosition) status_ = status;
  }
  KXStatus Status() const { return status_; }

 private:
  KXStatus status_ = 0;
};

// Down, on, and back up until the walk is over.
inline KXStatus WalkAll(LL2Search& search, uint32_t most_steps) {
  bool down = true;
  for (uint32_t step = 0; step < most_steps; ++step) {
    KXStatus status = down ? search.FirstChild() : search.NextSibling();
    if (status == 0) {
      down = true;
    } else if (status != datafiles::kNoSuchPosition) {
      return status;
    } else if (down) {
      down = false;
    } else if ((status = search.Parent()) != 0) {
      return status;
    }
  }
  return kEndless;
}

inline KXStatus ReadPostings(const datafiles::JoinedTree::Part& part) {
  for (const datafiles::WordEntry& word : part.words.All()) {
    std::span<const datafiles::ListEntry> lists;
    RETURN_IF_ERROR(part.words.Lists(word, &lists));
    for (const datafiles::ListEntry& list : lists) {
      datafiles::Postings postings(part.words, list);
      KXStatus status = postings.SkipTo(0);
      while (status == 0 && postings.Position() != datafiles::kNoPosition) status = postings.Next();
      if (status != 0) return status;
    }
  }
  return 0;
}

// As scans do in sets that are too large for a walk.
inline KXStatus LookUpWord(const datafiles::JoinedTree::Part& part) {
  datafiles::WordHits hits;
  KXStatus status = hits.LookUp(part.words, datafiles::SearchText("s"), 0);
  if (status == 0) status = hits.Begin(part.store.First());
  uint32_t found = 0;
  for (uint32_t own = part.store.First(); own < part.store.End() && status == 0; own += 3) {
    status = hits.SkipTo(own, &found);
  }
  return status;
}

inline KXStatus ScanAll(LL2Search& search) {
  FirstError error;
  auto go_on = [](const LL2ScanHit&) { return 0; };
  for (const char* text : {"", "12 high street", "example"}) {
    for (auto kind : {datafiles::ScanKind::kAddresses, datafiles::ScanKind::kEntries,
                      datafiles::ScanKind::kMatches}) {
      LL2ScanRequest scan{.search = &search, .kind = kind, .text = text, .callback = go_on};
      error.Add(LL2Dispatch(scan));
    }
  }
  const LL2ScanText texts[] = {{"rose", {}}, {"12", {}}};
  LL2MultiScanRequest scan{.search = &search, .texts = texts, .callback = go_on};
  error.Add(LL2Dispatch(scan));
  return error.Status();
}

// Opens GBR with GBRNAM and GBRMOR and gives the first error that anything in them leads to.
inline KXStatus ReadEveryWay(const std::string& folder) {
  std::unique_ptr<LL2Search> opened;
  RETURN_IF_ERROR(LL2Search::Open("GBR", folder.c_str(), nullptr, &opened));
  LL2Search& search = *opened;
  FirstError error;
  for (const char* name : {"GBRNAM", "GBRMOR"}) error.Add(search.AddSet(name, folder.c_str()));
  const datafiles::JoinedTree& tree = search.Tree();
  uint32_t nodes = tree.Base().store.End();
  error.Add(ReadPostings(tree.Base()));
  error.Add(LookUpWord(tree.Base()));
  for (const auto& part : tree.AdditionalParts()) {
    nodes += part.store.End() - part.store.First();
    error.Add(ReadPostings(part));
    error.Add(LookUpWord(part));
  }
  error.Add(WalkAll(search, 3 * nodes));

  LL2Data data, related;
  bool flag = false;
  std::vector<datafiles::LinkedSet> linked;
  std::span<const uint32_t> shown;
  for (uint32_t position = 0; position < std::min(nodes, 100u); ++position) {
    error.Add(search.GetDataAt(position, &data));
    error.Add(search.GetRelatedData(data, datafiles::kRelatedLinkedSets, &related, &flag));
    error.Add(search.IsComplete(position, &flag));
    error.Add(search.GetLinkedSets(position, &linked));
    error.Add(search.CollectItemPositions(position, &shown));
  }
  error.Add(ScanAll(search));
  return error.Status();
}

}  // namespace sample
