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
[[nodiscard]] KXStatus RefineEntries(const ListContext& context, const UFPicklist& list,
                                     std::string_view text, UFPicklist& refined);

// The text without what all of the list has in common: "200 Apt 5" for "200 Main St Apt 5" in the
// list of that street, and nothing for "main". None where it names nothing of it. Its last word may
// be the beginning of a name, unless only whole names are wanted. A blank at the end says that more
// was typed behind: the b of "12 b Main St" begins no other name.
std::optional<std::string> WithoutKnownNames(const ListContext& context, const UFPicklist& list,
                                             const LL2Data& address, std::string_view text,
                                             bool whole_names = false);

// The text without a last word that says nothing yet: "flat" has no number, the tc of "9 castle tc"
// will be Terrace, and the hs of "rose hs" House.
std::string_view WithoutBegunWord(const ListContext& context, std::string_view text);

// "12", "12A" or "5-7" when further words follow it; else empty. "25 flat 9" may fit nothing in a
// street, but its number leads the way.
std::string_view LeadingPremise(const house_numbers::Habits& habits, std::string_view text);
// Leaves out of a list that is whole what lacks the house or unit of the text.
void KeepNamedPremises(const house_numbers::TypedNumbers& numbers, UFPicklist& list);
// Chooses in the runs of such a list the members that the text names: the 2 of "Apt 2" has found
// house 25 with its Flats 1 to 4.
void ChooseNamedMembers(const ListContext& context, std::string_view text, UFPicklist& list);

}  // namespace framework
