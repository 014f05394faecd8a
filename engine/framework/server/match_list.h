// What a request to the framework's server has found so far. Scans report in ascending runs, so
// matches are appended as they come and put in order once; the list keeps its memory from request
// to request.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/scans/match.h"

struct UFGlueMatch_t {
  uint32_t dwDataPos = 0;
  std::string psMatch = {};  // the member that was typed, of a range
  uint16_t wRangeMatchObjType = 0;
  uint16_t wScore = 0;
  uint32_t dwFlags = 0;                     // those of search_wire.h
  uint32_t first_item = 0, item_count = 0;  // among the items that the list keeps
};

namespace framework {

class MatchList {
 public:
  void Clear();

  // Appends the match with those of the items that matched something.
  void Add(UFGlueMatch_t match, std::span<const LL2MatchItem> items = {});
  // Appends a match like one of the list, at another position and with further flags.
  void AddLike(UFGlueMatch_t match, uint32_t position, uint32_t flags = 0);
  // Orders the matches by position and text, and makes one of those in which both are equal.
  void Settle();

  std::vector<UFGlueMatch_t>& Matches() { return matches_; }
  const std::vector<UFGlueMatch_t>& Matches() const { return matches_; }
  std::span<const LL2MatchItem> ItemsOf(const UFGlueMatch_t& match) const {
    return std::span(items_).subspan(match.first_item, match.item_count);
  }
  uint32_t Count() const { return static_cast<uint32_t>(matches_.size()); }
  uint32_t ExactCount() const;

  // The distinct premises among the matches, by which hierarchical lists are measured.
  void AddPrimPoint(uint32_t position);
  std::span<const uint32_t> PrimPoints() const { return prim_points_; }
  uint32_t PrimPointCount() const { return static_cast<uint32_t>(prim_points_.size()); }

 private:
  std::vector<UFGlueMatch_t> matches_;
  std::vector<LL2MatchItem> items_;
  std::vector<uint32_t> prim_points_;  // ascending
};

}  // namespace framework
