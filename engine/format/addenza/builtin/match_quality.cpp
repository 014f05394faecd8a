// Built-in sets that say in one character each how much of an address and of its postcode the
// post's own data know: USAQAL for the United States and GBRQAL for the United Kingdom. They look
// at which elements the address has, and whether each comes from the post's data or an additional
// set.
#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/format/addenza/builtin/builtin_sets.h"

namespace addenza {
namespace {

bool HasText(const LL2Tag& tag) { return !tag.sTagData.empty(); }
bool HasAnyText(const LL2Level& level) { return std::ranges::any_of(level.tags, HasText); }
// Looks at the first tag that is there, whatever its number.
bool HasFirstText(const LL2Level& level) {
  return !level.tags.empty() && HasText(level.tags.front());
}
// Data without places have an empty one.
bool HasPlace(const LL2Level& level) {
  return level.number > 0 || level.tags.size() > 1 || HasFirstText(level) ||
         (!level.tags.empty() && level.tags.front().number > 0);
}

// --- United States, with names: addresses that only the names' data know are told from others.

struct AmericanFindings {
  bool plus4 = false;
  bool additional_premise = false;
  bool merged_premise = false;  // of the additional set, but known to the post
  bool additional_person = false;
  bool street = false;
  bool additional_street = false;
};

// Numbers and names of buildings, and everything about units.
bool TellsPremise(uint16_t level, uint16_t tag) { return level == 1 || (level == 0 && tag < 2); }

// The level comes from the item, but the tags come from the first item of the range. Their numbers
// count from its wTagNumber: with 1 there, a tag 1 stands for tag 2, which at level 0 does not
// tell the premise. The range must not be empty.
bool StandsForPremise(const LL2Range& range, const LL2RangeItem& item) {
  if (item.wObjType != datafiles::kPremise) return false;
  const LL2RangeItem& first = range.items.front();  // has the texts of all
  if (first.ptTag.empty()) return TellsPremise(item.wLevelNum, first.wTagNumber);
  return std::ranges::any_of(first.ptTag, [&](const LL2Tag& tag) {
    return TellsPremise(item.wLevelNum, static_cast<uint16_t>(first.wTagNumber + tag.number));
  });
}

void Inspect(uint16_t object, const LL2Level& level, AmericanFindings& found) {
  const bool additional = (level.wAdsFlags & datafiles::kLevelAdditional) != 0;
  const bool merged = (level.wAdsFlags & datafiles::kLevelMerged) != 0;
  switch (object) {
    case datafiles::kPremise:
      for (const LL2Tag& tag : level.tags) {
        // Premises of the post's own data leave no finding, as they need no special grade.
        if (!additional || !HasText(tag) || !TellsPremise(level.number, tag.number)) continue;
        (merged ? found.merged_premise : found.additional_premise) = true;
      }
      break;
    case datafiles::kRange:
      for (const LL2RangeItem& item : level.range.items) {
        // A +4 code may still be a member of a range here, so an item of the postcode is as good
        // as a postcode level with text.
        if (item.wObjType == datafiles::kPostcode) found.plus4 = true;
        if (additional && StandsForPremise(level.range, item)) found.additional_premise = true;
      }
      break;
    case datafiles::kStreet:
      for (const LL2Tag& tag : level.tags) {
        if (!HasText(tag) || tag.number > 1) continue;
        // Only tag 0 can make a street additional. Text in tag 1 counts as a street of the post
        // even on an additional level.
        const bool only_additional = tag.number == 0 && additional && !merged;
        (only_additional ? found.additional_street : found.street) = true;
      }
      break;
    case datafiles::kPostcode:
      if (level.number == 1 && HasFirstText(level)) found.plus4 = true;
      break;
    case datafiles::kName:
      if (additional) found.additional_person = true;
      break;
  }
}

KXStatus AnswerAmerican(AddenzaComputeRequest& request) {
  AmericanFindings found;
  datafiles::ForEachLevel(
      request.data, [&](uint16_t object, const LL2Level& level) { Inspect(object, level, found); });
  std::string& address = request.line.values[0].text;
  std::string& zip = request.line.values[1].text;
  // A +4 code settles the ZIP with "0", and the address is then graded by the strongest finding:
  // an additional premise gives 4, a merged premise or additional person 3, nothing of these 0.
  // Without a +4 code, an additional premise needs a known street for 5, and an additional street
  // gives 6. In other cases both values stay as they are.
  if (found.plus4) {
    zip = "0";
    const bool further = found.merged_premise || found.additional_person;
    address = found.additional_premise ? "4" : further ? "3" : "0";
  } else if (found.street && found.additional_premise) {
    zip = "2";
    address = "5";
  } else if (found.additional_street) {
    zip = "2";
    address = "6";
  }
  return 0;
}

// --- United Kingdom. Positions behind those of the post's data belong to additional sets.

// Marks that the data give to levels of additional sets.
constexpr uint16_t kKnownOrganisation = 0x2;  // the post knows its name
// Read only from levels of names, as the mark above is only from levels of organisations.
constexpr uint16_t kConfirmedName = 0x1;

struct BritishFindings {
  bool place = false;  // of the post's data, as are the next three
  bool premise = false;
  bool street = false;
  bool postcode = false;
  bool additional_premise = false;
  bool additional_detail = false;  // a unit, or an organisation that the post does not know
  bool additional_street = false;
  bool additional_postcode = false;
  bool po_box = false;
  bool confirmed_name = false;
  bool organisation = false;  // known to the post
  bool second_organisation = false;
  // Views into the texts of the address, so the findings must not outlive the data of the request.
  std::string_view organisation_name, second_name;
};

// Level 0 is the building and level 1 a unit in it; deeper levels do not count. An additional
// premise that the post knows sets both findings, so it is a delivery point and still gets graded
// as additional detail.
void InspectPremise(uint16_t level, bool additional, bool known, BritishFindings& found) {
  if (level > 1) return;
  if (additional) (level == 0 ? found.additional_premise : found.additional_detail) = true;
  if (!additional || known) found.premise = true;
}

void InspectOrganisation(const LL2Level& level, bool additional, BritishFindings& found) {
  // An additional organisation without the mark is mere detail, at whatever level it stands, and
  // its name is not kept for the comparison.
  if (additional && (level.wAdsFlags & kKnownOrganisation) == 0) {
    if (HasAnyText(level)) found.additional_detail = true;
    return;
  }
  if (level.number != 0) return;
  for (const LL2Tag& tag : level.tags) {
    if (!HasText(tag)) continue;
    const std::string_view name = datafiles::FirstName(tag.sTagData);
    if (tag.number == 0) {
      found.organisation = true;
      // Tag 0 may come from the post's data or from a known additional level, while the second
      // name is taken from additional levels only.
      found.organisation_name = name;
    } else if (tag.number == 1 && additional) {
      found.second_organisation = true;
      found.second_name = name;
    }
  }
}

void InspectRange(const LL2Range& range, bool additional, BritishFindings& found) {
  for (const LL2RangeItem& item : range.items) {
    if (item.wObjType == datafiles::kPostcode) {
      (additional ? found.additional_postcode : found.postcode) = true;
    } else if (item.wObjType == datafiles::kPremise) {
      // Items of a range carry no mark that the post knows them, so additional ones never count as
      // a premise of the post.
      InspectPremise(item.wLevelNum, additional, false, found);
    }
  }
}

void Inspect(uint16_t object, const LL2Level& level, bool additional, BritishFindings& found) {
  const bool merged = (level.wAdsFlags & datafiles::kLevelMerged) != 0;
  switch (object) {
    case datafiles::kPremise:
      if (HasAnyText(level)) {
        // A merged premise counts as the post's own although its position belongs to an additional
        // set. Postcodes are treated likewise, but streets are not.
        InspectPremise(level.number, additional && !merged,
                       (level.wAdsFlags & datafiles::kLevelKnownPremise) != 0, found);
      }
      break;
    case datafiles::kRange:
      InspectRange(level.range, additional, found);
      break;
    case datafiles::kOrganisation:
      InspectOrganisation(level, additional, found);
      break;
    case datafiles::kStreet:
      if (HasAnyText(level)) (additional ? found.additional_street : found.street) = true;
      break;
    case datafiles::kPostcode:
      if (HasAnyText(level)) {
        (additional && !merged ? found.additional_postcode : found.postcode) = true;
      }
      break;
    case datafiles::kPoBox:
      if (HasAnyText(level)) found.po_box = true;
      break;
    case datafiles::kPlace:
      if (!additional && HasPlace(level)) found.place = true;
      break;
    case datafiles::kName:
      if ((level.wAdsFlags & kConfirmedName) != 0) found.confirmed_name = true;
      break;
  }
}

// The tests go from the worst gap to the finest difference, and their order matters: each relies
// on the ones before it. No place gives 9 whatever else was found.
const char* GradeAddress(const BritishFindings& found) {
  const bool delivery_point = found.premise || found.organisation || found.po_box;
  // An additional building is only detail when the post has a delivery point to add it to. With
  // nothing but a street of the post, it leaves the grade at 5.
  const bool detail = found.additional_detail || (found.additional_premise && delivery_point);
  if (!found.place) return "9";
  // A place alone gives 6, and so does an additional street, even beside a premise that the post
  // knows.
  if (found.additional_street || (!delivery_point && !found.street)) return "6";
  if (!delivery_point) return "5";
  // From here on there is a delivery point. Additional detail gives 4 and outweighs a confirmed
  // name, which gives 3.
  if (!found.second_organisation) return detail ? "4" : found.confirmed_name ? "3" : "0";
  if (!found.organisation) return detail ? "4" : "3";
  // With two organisations only their names decide: 1 if they are equal, 2 if not. Additional
  // detail no longer has a say.
  return found.organisation_name == found.second_name ? "1" : "2";
}

KXStatus AnswerBritishQuality(AddenzaComputeRequest& request) {
  BritishFindings found;
  datafiles::ForEachLevel(request.data, [&](uint16_t object, const LL2Level& level) {
    // The data come from an additional set when the position has reached the limit. With a limit
    // of 100, position 99 is the post's and 100 is not.
    Inspect(object, level, level.dwPos >= request.data.position_limit, found);
  });
  request.line.values[0].text = GradeAddress(found);
  // A postcode of the post wins if both kinds were found, and without any the text is empty.
  request.line.values[1].text = found.postcode ? "0" : found.additional_postcode ? "1" : "";
  return 0;
}

// The order is fixed by AnswerAmerican, which writes the address grade to value 0 and the ZIP
// grade to value 1.
constexpr BuiltinItem kAmericanItems[] = {{"Address", "Quality of Address", 1},
                                          {"ZIP", "Quality of ZIP", 1}};
constexpr BuiltinItem kBritishQualityItems[] = {{"Address", "PAF Quality of Address", 1},
                                                {"Postcode", "PAF Quality of Postcode", 1}};

}  // namespace

constinit const BuiltinSet kUSAQAL = {"USAQAL", "Address Match Quality", kAmericanItems,
                                      AnswerAmerican};
// Grades every address, if only with 9, whereas USAQAL may leave both of its values unfilled.
constinit const BuiltinSet kGBRQAL = {"GBRQAL", "PAF Match Quality", kBritishQualityItems,
                                      AnswerBritishQuality};

}  // namespace addenza
