// The requests of LL2Dispatch that concern records alone and need no opened data; the others stand
// in dispatch.h. The functions behind them may be called directly where speed counts.
#pragma once

#include <string>
#include <string_view>

#include "engine/datafiles/messages.h"
#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/records/transfer.h"

class LL2Search;

// Appends a record, or an empty one for none, in transfer form.
struct LL2PackRequest {
  ByteWriter* buffer;
  const LL2Data* data;
  uint32_t object_mask = 0;  // bit n: objects of type n; 0: all
};
[[nodiscard]] KXStatus LL2Dispatch(LL2PackRequest& request);

// The same for the entries of a list; levels that the receiver has got already travel as
// references.
struct LL2PackReusingRequest {
  datafiles::LevelReuse* reuse;
  ByteWriter* buffer;
  const LL2Data* data;
  uint32_t object_mask = 0;
};
[[nodiscard]] KXStatus LL2Dispatch(LL2PackReusingRequest& request);

struct LL2RestartReuseRequest {
  datafiles::LevelReuse* reuse;
};
[[nodiscard]] KXStatus LL2Dispatch(LL2RestartReuseRequest& request);

// Whether a text is a member of a range, or, when there is a record, one of its elements.
struct LL2InRangeRequest {
  const LL2Range* range;
  std::string_view text;
  const LL2Data* data = nullptr;
  DDFElementCode element = {};  // limits what the range may stand for

  bool inside = false;
};
[[nodiscard]] KXStatus LL2Dispatch(LL2InRangeRequest& request);

// A new record from one or two others.
struct LL2MergeRequest {
  const LL2Data* source;
  const LL2Data* other = nullptr;
  uint32_t cut = 0;  // levels of the source beyond this position are left out; 0: none
  // Its psMatch names the member of a range that becomes ordinary elements.
  const LL2RangeItem* expand = nullptr;

  LL2Data data = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2MergeRequest& request);

// The code of an address, for printing or scanning. Without a record it is that of the instance's
// current position.
struct LL2CodeTextRequest {
  const LL2Data* data;
  datafiles::CodeScheme scheme;
  uint16_t variant = datafiles::kWholeCode;
  uint32_t parameter = 0;
  LL2Search* search = nullptr;

  std::string text = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2CodeTextRequest& request);

// Ancillary bytes of a level from the code of its address.
struct LL2AncillaryRequest {
  LL2Level* level;
  std::string_view code;
  datafiles::CodeScheme scheme;
  uint32_t parameter = 0;
};
[[nodiscard]] KXStatus LL2Dispatch(LL2AncillaryRequest& request);
