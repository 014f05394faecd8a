// The order of a pick list: by kind of entry, then by score, then by the elements of the address in
// the data set's order, with numbers compared as numbers.
#pragma once

#include "engine/framework/picklist/list_context.h"
#include "engine/framework/picklist/text_order.h"

namespace framework {

struct SortOptions {
  // Afterwards merges neighbours that stand for the same member of a range, unless ranges expand.
  bool merge = false;
  // Among equal scores puts bordering localities and other names than the official ones last.
  bool second_pass = false;
};
// Equal entries keep their order.
void SortPicklist(const ListContext& context, UFPicklist& list, SortOptions options = {});

}  // namespace framework
