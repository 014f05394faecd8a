// The order of a pick list: by kind of entry, then by score, then by the elements of the address in
// the data set's order, with numbers compared as numbers.
#pragma once

#include "engine/framework/picklist/list_context.h"

// Compares the official names of two texts of an object: negative when `a` comes first. Postcodes
// go by their characters; all else word by word, a word's leading digits as a number: 2, 2A, 10.
int CompareTags(const KXLocale* locale, std::string_view a, std::string_view b, uint16_t object);

namespace framework {

// The part of the text by which the data set's rules sort the element: of "Rue de la Gare", "Gare".
std::string_view SortedPart(const settings::PickListRecord& settings, const DDFElementCode& element,
                            std::string_view text);

struct SortOptions {
  // Afterwards merges neighbours that stand for the same member of a range, unless ranges expand.
  bool merge = false;
  // Among equal scores puts bordering localities and other names than the official ones last.
  bool second_pass = false;
};
// Equal entries keep their order.
void SortPicklist(const ListContext& context, UFPicklist& list, SortOptions options = {});

}  // namespace framework
