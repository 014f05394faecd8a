// Objects in a list: places stay valid while others are removed.
#pragma once

#include "kernel/classlib/zitems.h"

class ZList : public ZItems<std::list<ZObject*>> {
 public:
  using ZItems::ZItems;
  using Place = std::list<ZObject*>::const_iterator;

  // Takes the item at a place out, no longer owned, and gives the next place.
  Place DetachAt(Place place) { return items_.erase(place); }
};
