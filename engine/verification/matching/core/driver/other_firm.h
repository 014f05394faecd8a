// Firms with nearly the same name.
#pragma once

struct LL2Data;
struct SLGInstance;
struct SLGMatch;

namespace matching {

// Whether another firm was typed, which only shares a word with that of the match, or is called
// nearly like it: Example Shipping for "Sample Shipping", the Housing Department for "Planning
// Department", and the Sample Bakery for "Sample Brewery".
// Also whether none was typed and the building has several.
bool HasOtherFirm(const SLGInstance& instance, const SLGMatch& match);

// Whether the firm that was typed has another letter than that of the match: "Example Shopping" may
// be a misspelt Example Shipping or another firm.
bool MayNameOtherFirm(SLGInstance& instance);

// Whether there are firms at the record's house, and the record has none of them.
bool LeavesFirmsOut(const SLGInstance& instance, const LL2Data& record);

}  // namespace matching
