// What can be asked of data-file access: LL2Dispatch is overloaded, and the type of its request
// says which operation is meant. Arguments come first, results after them. The functions behind the
// requests may be called directly where speed counts.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/datafiles/code_text.h"
#include "engine/datafiles/element_data.h"
#include "engine/datafiles/transfer.h"

class LL2Search;

// --- Requests that concern records alone. They need no open data.

// Appends a record, or an empty one for none, in transfer form.
struct LL2PackRequest {
  ByteWriter* buffer;
  const LL2Data* data;
  uint32_t object_mask = 0;  // bit n: objects of type n; 0: all
};
KXStatus LL2Dispatch(LL2PackRequest& request);

// The same for the entries of a list; levels that the receiver has got already travel as
// references.
struct LL2PackReusingRequest {
  LL2LevelReuse* reuse;
  ByteWriter* buffer;
  const LL2Data* data;
  uint32_t object_mask = 0;
};
KXStatus LL2Dispatch(LL2PackReusingRequest& request);

struct LL2RestartReuseRequest {
  LL2LevelReuse* reuse;
};
KXStatus LL2Dispatch(LL2RestartReuseRequest& request);

// Whether a text is a member of a range, or, without a text, one of the record's elements.
struct LL2InRangeRequest {
  const LL2Range* range;
  std::string_view text;
  const LL2Data* data = nullptr;
  DDFElementCode element = {};  // limits the items of the range

  bool inside = false;
};
KXStatus LL2Dispatch(LL2InRangeRequest& request);

// A new record from one or two others.
struct LL2MergeRequest {
  const LL2Data* source;
  const LL2Data* other = nullptr;
  uint32_t cut = 0;           // levels of the source beyond this position are left out; 0: none
  bool expand_range = false;  // the chosen member of a range becomes ordinary elements

  LL2Data data;
};
KXStatus LL2Dispatch(LL2MergeRequest& request);

// The code of an address, for printing or scanning; the current position's when there is no record.
struct LL2CodeTextRequest {
  const LL2Data* data;
  LL2CodeScheme scheme;
  uint16_t variant = kWholeCode;
  uint32_t parameter = 0;
  std::span<char> text;
  LL2Search* search = nullptr;
};
KXStatus LL2Dispatch(LL2CodeTextRequest& request);

// Ancillary bytes of a level from the code of its address.
struct LL2AncillaryRequest {
  LL2Level* level;
  std::string_view code;
  LL2CodeScheme scheme;
  uint32_t parameter = 0;
};
KXStatus LL2Dispatch(LL2AncillaryRequest& request);
