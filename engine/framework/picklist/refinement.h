// Refining on the client: the entries of a list that fit a typed text are copied into its
// refinement, with the premise that the text chooses in a range, and scored anew.
#pragma once

#include <optional>

#include "engine/framework/picklist/list_context.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace framework {

// Adds what fits of the entries of `list`, of their merged duplicates and of the premises below
// their ranges to `refined`, whose matched elements are left out of the comparison. The caller
// sorts and formats it, and sets its counts.
void RefineEntries(const ListContext& context, const UFPicklist& list, std::string_view text,
                   UFPicklist& refined);

// The text without what is known of the address: "200 Apt 5" for "200 Main St Apt 5" where that is
// its street, and nothing for "main". None where it names nothing of it. Its last word may
// be the beginning of a name, unless only whole names are wanted. A blank at the end says that more
// was typed behind: the b of "12 b Main St" begins no other name.
std::optional<std::string> WithoutKnownNames(const ListContext& context,
                                             std::span<const DDFElementCode> known,
                                             const LL2Data& address, std::string_view text,
                                             bool whole_names = false);

// "12" is a house, though a postcode may begin so.
bool MayBePostcode(std::string_view text);

// "12", "12A" or "5-7" when further words follow it; else empty. "25 flat 9" may fit nothing in a
// street, but its number leads the way.
std::string_view LeadingPremise(const house_numbers::Habits& habits, std::string_view text);
// Keeps of a list that is whole what has the house and units of the text, and chooses in runs the
// members that it names: the 2 of "Apt 2" has found house 25 with its Flats 1 to 4.
void KeepNamedPremises(const ListContext& context, std::string_view text, UFPicklist& list);

}  // namespace framework
