// The order of two element texts, and where in a street's name it begins.
#pragma once

#include <string_view>

#include "engine/settings/records/picklist_record.h"

struct KXLocale;

// Compares the official names of two texts of an object: negative when `a` comes first. Postcodes
// go by their characters; all else word by word, a word's leading digits as a number: 2, 2A, 10.
int CompareTags(const KXLocale* locale, std::string_view a, std::string_view b, uint16_t object);

namespace framework {

// The part of the text by which the data set's rules sort the element: of "Rue de la Gare", "Gare".
std::string_view SortedPart(const settings::PickListRecord& settings, const DDFElementCode& element,
                            std::string_view text);

}  // namespace framework
