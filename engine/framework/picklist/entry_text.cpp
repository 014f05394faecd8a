/*
 * Writes the line that an entry of a pick list shows. Entries that already have a text are passed
 * over; those without an address, and dummies outside a flattened list, get what was typed, and
 * the rest go through the formatter. The layouts for that are made once per list, after a survey
 * of its entries, and live only as long as the call. A formatted line may then gain an odd or even
 * mark and the unmatched input, or give way to a fallback when the formatter leaves it empty.
 */
#include "engine/framework/picklist/entry_text.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/format/formatter.h"
#include "engine/framework/base/texts.h"
#include "kernel/error.h"

namespace framework {
namespace {

using namespace datafiles;

// Bit n of the premiseDisplay setting switches on object n, for n from 0 to 12: a value of 5,
// binary 101, shows objects 0 and 2.
constexpr uint16_t kPremiseDisplaySwitches = 13;

// What the addresses of a list have among them.
struct ListSurvey {
  bool premises = false;
  bool matched_street = false;
  bool persons = false;
  bool open_place = false;  // one that the layout shows and that is not known already
  bool postcodes = false;
};

bool HasOpenPlace(const FMTLayoutSpec& layout, const UFPicklist& list, const LL2Data& address) {
  return AnyText(address, [&](const DDFElementCode& code, std::string_view text) {
    return code.object == kPlace && !text.empty() && !DDFElementInList(list.ptMatchedElem, code) &&
           FMTLayoutShowsElement(layout, code, /*use_mappings=*/false);
  });
}

// Each field becomes true as soon as one entry calls for it. Entries without an address say
// nothing about the list and are skipped before their data are read.
ListSurvey Survey(const FMTLayoutSpec& layout, const UFPicklist& list) {
  ListSurvey found;
  for (const auto& held : list.entries) {
    if (held->Is(entry::kSpecial | entry::kForced) || held->ptData == nullptr) continue;
    const LL2Data& address = *held->ptData;
    found.premises |= held->Is(entry::kDummy | entry::kBottom) || HasPremiseLevel(address);
    found.matched_street |= HasMatchedTag(address, kStreet);
    found.persons |= held->Is(entry::kPerson);
    // The test stands before the call, unlike with |=, so the texts are no longer walked once an
    // open place is found.
    found.open_place = found.open_place || HasOpenPlace(layout, list, address);
    found.postcodes |= address.FindObject(kPostcode) != nullptr;
  }
  return found;
}

// The layouts of one list, made when its first entry needs them.
class ListLayouts {
 public:
  KXStatus Build(const ListContext& context, const UFPicklist& list);
  // True also after a Build that failed halfway, so a caller must give up on its error, as
  // FormatTexts does.
  bool Built() const { return usual_ != nullptr; }
  FMTLayoutSpec* For(const UFMatch& held) const {
    return (of_persons_ != nullptr && held.Is(entry::kPerson) ? of_persons_ : usual_).get();
  }

 private:
  std::unique_ptr<FMTLayoutSpec> usual_, of_persons_;
};

// The order matters: the layout for persons is copied from the usual one, so whatever is switched
// on for both has to be done before that copy.
KXStatus ListLayouts::Build(const ListContext& context, const UFPicklist& list) {
  KXAllocating what("Building Picklist Spec");
  auto show = [](auto& layout, uint16_t object) {
    return FMTDispatch(FMTUseInPicklist{.layout = layout.get(), .object = object});
  };
  usual_ = format::CopyLayout(*context.picklist_layout, list.ptMatchedElem, true);
  if ((context.search_flags & search_flag::kNoTabs) != 0) usual_->TabSeparatePostcode = false;
  const uint16_t switches = FMTGetCommonSettings(*context.formatter).premiseDisplay;
  for (uint16_t object = 0; object < kPremiseDisplaySwitches; ++object) {
    if ((switches >> object & 1) != 0) RETURN_IF_ERROR(show(usual_, object));
  }

  const ListSurvey found = Survey(*context.picklist_layout, list);
  if (context.IsTypedownsOwn(list) &&
      (found.matched_street || !(found.premises || found.postcodes))) {
    RETURN_IF_ERROR(show(usual_, kPostcode));
  }
  // A place between what is shown and what is known would look as if there were no street.
  if (found.open_place) RETURN_IF_ERROR(show(usual_, kStreet));

  if (found.persons &&
      context.settings->config == settings::PickListRecord::kPremiseGroupingExtra) {
    of_persons_ = format::CopyLayout(*usual_, {}, false);
    for (uint16_t object : {kPremise, kPoBox, kOrganisation, kStreet}) {
      RETURN_IF_ERROR(show(of_persons_, object));
    }
  }
  return 0;
}

// "2 ... 20   [even]", in front of the postcode's column when the line has one.
void MarkOddOrEven(const LL2Data& address, std::string& line) {
  const LL2RangeItem* run = OpenRun(address);
  if (run == nullptr || !run->bIsNumeric || run->dwStep != 2) return;
  const std::string mark =
      std::string("   ") + TextOf(run->dwNum % 2 != 0 ? Text::kOdd : Text::kEven);
  if (line.size() + mark.size() > kLongestEntryText) return;

  const auto tabs = std::ranges::count(line, '\t');
  // With one tab the mark goes before it, with three or more before the third, and with none or
  // two at the end. In "a\tb\tc\td" the tabs are at 1, 3 and 5, so it goes in at 5.
  size_t place = tabs == 1 || tabs >= 3 ? line.find('\t') : line.size();
  if (tabs >= 3) place = line.find('\t', line.find('\t', place + 1) + 1);
  line.insert(place, mark);
}

// For an entry of which everything is known already: the deepest text that it has.
void SetFallbackText(UFMatch& held) {
  const LL2Data address = WithChosenMembers(*held.ptData);
  const LL2Object* street = address.FindObject(kStreet);
  if (street != nullptr && std::ranges::none_of(street->levels, HasText) &&
      address.FindObject(kPlaceholder) == nullptr) {
    held.sPicklist = TextOf(Text::kNoStreet);
    held.dwFlags |= entry::kNoStreet;
    return;
  }
  // A house is known by its number, also where its own postcode stands below it.
  const bool has_house = HasPremiseLevel(address);
  const LL2Level* deepest =
      datafiles::DeepestLevel(address, [&](uint16_t object, const LL2Level& level) {
        return HasText(level) && (object != kPostcode || !has_house);
      });
  // The entry then stays without a text, and a later FormatTexts tries it again.
  if (deepest == nullptr) return;
  const LL2Tag* first =
      std::ranges::find_if(deepest->tags, [](const LL2Tag& tag) { return !tag.sTagData.empty(); });
  held.sPicklist = DisplayCopy(first->sTagData).substr(0, kLongestEntryText);
}

// The runs beside a resident's house number, such as its +4 codes, are to show that house's too.
void ChooseSpeltOutMember(LL2Data& address) {
  // Needs an address with a range object; FormatEntry makes sure of it through FirstRun. The
  // choice changes the levels, which is why it is given a copy.
  for (LL2Level& range : address.FindObject(kRange)->levels) {
    const uint32_t member = MemberMeant(address, range);
    if (member != kNoMember) ChooseMember(range.range, member);
  }
}

// The entry's own address is never changed for display: `address` points to it until a change is
// needed, and from then on to the copy in with_input.
KXStatus FormatEntry(const ListContext& context, FMTLayoutSpec* layout, UFMatch& held) {
  // Input that was kept stands in the address, unless the caller has a format of his own for it.
  LL2Data with_input;
  LL2Data* address = held.ptData.get();
  if (FirstRun(*address) != nullptr && SpellsOutMember(*address)) {
    address = &(with_input = *address);
    ChooseSpeltOutMember(with_input);
  }
  if (!held.sExtraText.empty() && context.unmatched_text_format.empty()) {
    // A copy made above is kept, or the member chosen in it would be lost.
    if (address != &with_input) address = &(with_input = *address);
    FMTPushInvalidText push{
        .instance = context.formatter, .data = address, .text = held.sExtraText};
    RETURN_IF_ERROR(FMTDispatch(push));
  }
  auto formatted = std::make_shared<KXFAddr>();
  RETURN_IF_ERROR(FMTDispatch(FMTFormatAddress{.instance = context.formatter,
                                               .layout = layout,
                                               .data = address,
                                               .address = formatted.get()}));
  if (!formatted->lines.empty()) {
    // Only the first line is shown, but the whole formatted address stays with the entry.
    held.sPicklist.assign(formatted->lines.front().text, 0, kLongestEntryText);
  }
  held.pvFormattedAddress = std::move(formatted);
  if (held.sPicklist.empty()) {
    SetFallbackText(held);
    return 0;
  }
  MarkOddOrEven(*held.ptData, held.sPicklist);
  // Without a format the input is already part of the address, and WithUnmatchedText returns the
  // line as it is.
  if (!held.sExtraText.empty()) {
    held.sPicklist = WithUnmatchedText(context.unmatched_text_format, held.sPicklist,
                                       FirstName(held.sExtraText));
  }
  return 0;
}

}  // namespace

KXStatus FormatTexts(const ListContext& context, UFPicklist& list) {
  const bool flattened = (context.search_flags & search_flag::kFlattened) != 0;
  ListLayouts layouts;
  for (const auto& held : list.entries) {
    if (!held->sPicklist.empty()) continue;
    if (held->ptData == nullptr || (held->Is(entry::kDummy) && !flattened)) {
      SetPlainText(context, list, *held);
      continue;
    }
    // A list whose entries all have texts, or get plain ones, never pays for layouts.
    if (!layouts.Built()) RETURN_IF_ERROR(layouts.Build(context, list));
    RETURN_IF_ERROR(FormatEntry(context, layouts.For(*held), *held));
  }
  return 0;
}

void SetPlainText(const ListContext& context, const UFPicklist& list, UFMatch& held) {
  std::string line = list.sSearch.empty() ? TextOf(Text::kEnterBuildingDetails) : list.sSearch;
  const std::string_view postcode =
      held.ptData != nullptr ? ElementName(*held.ptData, {kPostcode, 0, 0}) : std::string_view();
  if (!postcode.empty()) {
    line += (context.search_flags & search_flag::kNoTabs) != 0 ? ' ' : '\t';
    line += postcode;
  }
  // Runs after the postcode is added, so that item separators in either part become spaces.
  std::ranges::replace(line, kNextItem, ' ');
  held.sPicklist = line.substr(0, kLongestEntryText);
}

std::string WithUnmatchedText(std::string_view format, std::string_view line,
                              std::string_view unmatched) {
  if (format.empty() || unmatched.empty()) return std::string(line);
  // The first mark that fits wins, so "##" must stand before "#", which drops a single one. With
  // the line "2 Oak" and the input "Flat", "#PICKLIST# (#UNMATCHED#) ##1" gives "2 Oak (Flat) #1".
  const std::pair<std::string_view, std::string_view> marks[] = {
      {"#PICKLIST#", line}, {"#UNMATCHED#", unmatched}, {"##", "#"}, {"#", ""}};
  std::string text;
  while (!format.empty()) {
    const auto* mark =
        std::ranges::find_if(marks, [&](const auto& one) { return format.starts_with(one.first); });
    const bool plain = mark == std::end(marks);
    // What is put in is not searched for marks again, and each turn takes at least one character
    // off the format, so the loop ends.
    text += plain ? format.substr(0, 1) : mark->second;
    format.remove_prefix(plain ? 1 : mark->first.size());
  }
  return text.substr(0, kLongestEntryText);
}

}  // namespace framework
