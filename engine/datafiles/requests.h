// What can be asked of data-file access: LL2Dispatch is overloaded, and the type of its request
// says which operation is meant. Arguments come first, results after them. The functions behind the
// requests may be called directly where speed counts.
#pragma once

#include <string>
#include <string_view>

#include "engine/datafiles/code_text.h"
#include "engine/datafiles/element_data.h"
#include "engine/datafiles/transfer.h"

class LL2Search;

namespace datafiles {

inline constexpr KXStatus kNotStarted = -2401;  // no data set has been opened

}  // namespace datafiles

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
  datafiles::LevelReuse* reuse;
  ByteWriter* buffer;
  const LL2Data* data;
  uint32_t object_mask = 0;
};
KXStatus LL2Dispatch(LL2PackReusingRequest& request);

struct LL2RestartReuseRequest {
  datafiles::LevelReuse* reuse;
};
KXStatus LL2Dispatch(LL2RestartReuseRequest& request);

// Whether a text is a member of a range, or, when there is a record, one of its elements.
struct LL2InRangeRequest {
  const LL2Range* range;
  std::string_view text;
  const LL2Data* data = nullptr;
  DDFElementCode element = {};  // limits what the range may stand for

  bool inside = false;
};
KXStatus LL2Dispatch(LL2InRangeRequest& request);

// A new record from one or two others.
struct LL2MergeRequest {
  const LL2Data* source;
  const LL2Data* other = nullptr;
  uint32_t cut = 0;  // levels of the source beyond this position are left out; 0: none
  // Its psMatch names the member of a range that becomes ordinary elements.
  const LL2RangeItem* expand = nullptr;

  LL2Data data;
};
KXStatus LL2Dispatch(LL2MergeRequest& request);

// The code of an address, for printing or scanning. Without a record it is that of the instance's
// current position.
struct LL2CodeTextRequest {
  const LL2Data* data;
  datafiles::CodeScheme scheme;
  uint16_t variant = datafiles::kWholeCode;
  uint32_t parameter = 0;
  LL2Search* search = nullptr;

  std::string text;
};
KXStatus LL2Dispatch(LL2CodeTextRequest& request);

// Ancillary bytes of a level from the code of its address.
struct LL2AncillaryRequest {
  LL2Level* level;
  std::string_view code;
  datafiles::CodeScheme scheme;
  uint32_t parameter = 0;
};
KXStatus LL2Dispatch(LL2AncillaryRequest& request);
