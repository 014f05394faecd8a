/*
 * Builds the table of address layouts for a selected data map, and lists, describes and switches
 * them on request. LoadLayouts puts the data set's standard layout at index 0 and then adds an
 * entry for each configuration section that loads for the map, with [KXDefault] becoming the
 * active one. The UFDispatch functions reach the table through the instance's Selection, sharing
 * its `layouts` and the `active_layout` index into them. The selection needs its formatter first,
 * since layouts are loaded through it. Standard and default entries have translated names, so a
 * search knows them by their opening bracket.
 */
#include "engine/framework/layout_table.h"

#include <algorithm>

#include "engine/framework/base/texts.h"
#include "engine/framework/road/road.h"
#include "kernel/ini/layout_keys.h"
#include "kernel/program/start.h"
#include "kernel/text/accents.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace kernel::literals;

constexpr char kDefaultSection[] = "KXDefault";
constexpr char kPreviewSection[] = "KXFormatPreview";  // the editor's scratch copy of a layout
// Longer names and texts are cut, not refused. FindLayout compares with the name as it was cut.
constexpr size_t kLongestLayoutName = 79, kLongestLayoutText = 255;

// A name that was stored in one language still finds its layout in another.
constexpr const char* kDefaultNames[] = {"",
                                         "< Default >",
                                         "< Standaard >",
                                         "< Predeterminado >",
                                         u"< Par défaut >"_w,
                                         "< Standard >",
                                         kDefaultSection};
// Kept apart from the default names because a match here looks for the standard layout alone, with
// nothing to fall back on.
constexpr const char* kStandardNames[] = {
    "( Orvo standard layout )", "( Orvo-standaard-lay-out )", u"(Diseño estándar de Orvo)"_w,
    "( format d'adresse Orvo standard )", "( Orvo-Standard-Layout )"};

// The data set's own layouts besides its standard one.
struct OwnLayout {
  FMTPurpose purpose;
  const char* prefix;
  // Names the member of Selection that owns the layout, so that one function can fill any of them.
  std::unique_ptr<FMTLayoutSpec> Selection::*layout;
};
// A purpose needs a row here before it may be passed to LoadOwnLayout, which uses the row it finds
// without a check.
constexpr OwnLayout kOwnLayouts[] = {
    {FMTPurpose::kPartial, "Partial", &Selection::partial_layout},
    {FMTPurpose::kExtra, "Extra", &Selection::extra_layout},
    {FMTPurpose::kPicklist, "Picklist", &Selection::picklist_layout},
    {FMTPurpose::kAddenza, "", &Selection::addenza_layout},
    {FMTPurpose::kSagora, "Sagora", &Selection::sagora_layout}};

KXStatus LoadFromDataSet(const Selection& data, const char* prefix, FMTPurpose purpose,
                         std::unique_ptr<FMTLayoutSpec>* layout) {
  FMTLoadVariationLayout load{
      .instance = data.formatter.get(), .prefix = prefix, .purpose = purpose};
  // The caller's pointer is replaced whatever the status, so a layout it held before is gone even
  // after a failure.
  const KXStatus status = FMTDispatch(load);
  *layout = std::move(load.layout);
  return status;
}

// The sections among which the layouts for these data are.
KXIni LayoutSections(const UFInstance& instance, const Selection& data) {
  // This is a copy, so the mode and prefix set below do not touch the instance. A layout
  // configuration replaces the server's as a whole; the two are not merged.
  KXIni ini = instance.layout_configuration.value_or(instance.server_configuration);
  KXIniSetMode(ini, kIniNoDefault | kIniPlainKeysToo);
  // With the prefix GBR, a question for InitialEngine also finds GBRInitialEngine. Plain keys
  // still count because of the mode above.
  KXIniSetKeyPrefix(ini, data.country.code.c_str());
  return ini;
}

// Null for a section that is no layout for these data. A mistake in one that is meant for them is
// reported, since the section will be missing among the layouts.
std::unique_ptr<FMTLayoutSpec> LoadSection(const Selection& data, const KXIni& ini,
                                           const std::string& section, const std::string& prefix,
                                           FMTPurpose purpose, std::string* objection = nullptr) {
  FMTLoadLayout load{.instance = data.formatter.get(),
                     .configuration = &ini,
                     .name = section,
                     .prefix = prefix,
                     .purpose = purpose,
                     .quiet = true};
  // The first attempt runs silently because its failure may only mean that the section is for
  // something else. The suppression ends with this block, so that a second attempt can be heard.
  KXStatus status;
  {
    const KXErrorSuppression quiet;
    status = FMTDispatch(load);
  }
  // The function returns only a pointer, and null would pass for "no layout here", so lack of
  // memory has to leave as an exception.
  if (status == kOutOfMemory) throw std::bad_alloc();
  // These two results are the normal way for a section to be no layout for these data, so they go
  // unreported.
  const bool is_no_layout = status == format::kNoLines || status == format::kOtherCountry;
  if (status != 0 && !is_no_layout) (void)FMTDispatch(load);  // loading it again reports it
  if (objection != nullptr) *objection = std::move(load.objection);
  return std::move(load.layout);
}

// Only the first letter decides, in either case: "key finder" and "K" mean the same. A missing key
// gives an empty string, whose first character is a null, and so ends at the fallback.
uint16_t ReadInitialEngine(KXIni& ini, const char* section, uint16_t fallback) {
  switch (kernel::ToUpper(kernel::IniValue(ini, section, "InitialEngine")[0])) {
    case 'K':
      return kKeyFinderEngine;
    case 'S':
      return kSingleLineEngine;
    case 'T':
      return kTypedownEngine;
    case 'V':
      return kVerificationEngine;
    default:
      return fallback;
  }
}

// The three belong together: one that the section does not mention is off, rather than taken from
// elsewhere.
void ReadPasteOptions(KXIni& ini, const char* section, UFLayoutOptions& options) {
  options.PasteQuery = KXIniGetBool(ini, section, "PasteQuery", false);
  options.DirectSearch = KXIniGetBool(ini, section, "DirectSearch", false);
  options.DirectAccept = KXIniGetBool(ini, section, "DirectAccept", false);
}

// `general` is what the run-time section says for all layouts.
UFLayoutOptions ReadOptions(KXIni& ini, const char* section, const UFLayoutOptions& general) {
  UFLayoutOptions options = general;
  // Without PasteQuery=Yes the section's DirectSearch and DirectAccept are ignored and the general
  // three stay.
  if (KXIniGetBool(ini, section, "PasteQuery", false)) ReadPasteOptions(ini, section, options);
  options.InitialEngine = ReadInitialEngine(ini, section, general.InitialEngine);
  // From here on the general options play no part: a key that the section lacks gets the fixed
  // default given here.
  options.editable = !KXIniGetBool(ini, section, "ReadOnlyAddress", false);
  options.AllowPartialAddress = KXIniGetBool(ini, section, "AllowPartialAddress", true);
  options.InvalidateAncillary = KXIniGetBool(ini, section, "InvalidateAncillary", false);
  // The setting is a character code, so 32 stands for a space.
  options.PaddingCharacter = static_cast<char>(KXIniGetLong(ini, section, "PaddingCharacter", 0));
  return options;
}

// A layout's own text, also an empty one, holds for it alone; that of [KXDefault] for all others.
std::string ReadCustomerInformation(KXIni ini, const std::string& section) {
  // Leaving out kIniNoDefault lets a missing key be answered by [KXDefault]. The ini is taken by
  // value, so the caller's stays in the mode that its other reads need.
  KXIniSetMode(ini, kIniPlainKeysToo);
  return kernel::IniValue(ini, section.c_str(), "CustomerInformation")
      .substr(0, kLongestLayoutText);
}

// A section that gives no layout is no failure: the function returns 0 and adds nothing.
KXStatus AddSection(const UFInstance& instance, Selection& data, KXIni& ini,
                    const std::string& section, const UFLayoutOptions& general) {
  const bool is_default = kernel::EqualNoCase(section, kDefaultSection);
  UFLayoutEntry entry{.name = section.substr(0, kLongestLayoutName)};
  entry.layout =
      LoadSection(data, ini, section, data.country.code, FMTPurpose::kAddress, &entry.objection);
  // Who does not want that hears that there is none.
  const bool may_stand_in = (instance.dwStartupFlags & startup_flag::kNoStandardLayout) == 0;
  // A faulty [KXDefault] is replaced by the data set's standard layout, and the entry keeps the
  // objection so that SetLayout can pass it on. One without an objection, because it merely has no
  // lines, gets no replacement.
  if (is_default && may_stand_in && !entry.objection.empty()) {
    RETURN_IF_ERROR(LoadFromDataSet(data, "", FMTPurpose::kAddress, &entry.layout));
  }
  if (entry.layout == nullptr) return 0;
  // Asking for the key first avoids loading, and perhaps reporting, a second layout that the
  // section never meant to have.
  if (!kernel::IniValue(ini, section.c_str(), "SagoraAddressLineCount").empty()) {
    entry.sagora_layout = LoadSection(data, ini, section, "Sagora", FMTPurpose::kSagora);
  }
  entry.options = ReadOptions(ini, section.c_str(), general);
  entry.customer_information = ReadCustomerInformation(ini, section);
  if (is_default) {
    entry.name = TextOf(Text::kDefaultLayout);
    // The size before the push is the index that this entry is about to get, so this must come
    // before push_back. With only the standard layout in the list it is 1.
    data.active_layout = data.layouts.size();
  }
  data.layouts.push_back(std::move(entry));
  return 0;
}

// Tries the known default names, then the standard ones, and only then the names in the list.
std::optional<size_t> FindLayout(const UFInstance& instance, const UFSetLayout& request) {
  const std::vector<UFLayoutEntry>& layouts = instance.data->layouts;
  const std::string name(request.name);
  auto is_name = [&](const char* known) { return kernel::EqualNoCase(name, known); };
  auto first_that = [&](auto fits) -> std::optional<size_t> {
    const auto found = std::ranges::find_if(layouts, fits, &UFLayoutEntry::name);
    if (found == layouts.end()) return std::nullopt;
    return found - layouts.begin();
  };
  auto first_with = [&](char bracket) {
    return first_that([&](const std::string& own) { return own.starts_with(bracket); });
  };

  if (std::ranges::any_of(kDefaultNames, is_name)) {
    // With kNoStandardLayout, "KXDefault" finds nothing if there is no default layout, while an
    // empty name still gets the standard one.
    const bool falls_back =
        name.empty() || (instance.dwStartupFlags & startup_flag::kNoStandardLayout) == 0;
    const std::optional<size_t> found = first_with('<');
    return found || !falls_back ? found : first_with('(');
  }
  if (std::ranges::any_of(kStandardNames, is_name)) return first_with('(');
  // The layout's own name is the pattern, not the requested one: "Form *" is found by "form 7",
  // but "L*" does not find "Letter". `exact` does not narrow this; it adds plain equality as
  // another way to match.
  return first_that([&](const std::string& own) {
    return (request.exact && own == name) || KXStrMatch(own.c_str(), name.c_str());
  });
}

// A section that is refused is missing in the list. Loading it again says what is wrong in it.
std::string ObjectionTo(const UFInstance& instance, const std::string& name) {
  const KXIni ini = LayoutSections(instance, *instance.data);
  std::string objection;
  for (const std::string& section : kernel::IniSections(ini)) {
    // Section names are patterns here as in FindLayout, so several may fit; the first with an
    // objection is the answer.
    if (!KXStrMatch(section.c_str(), name.c_str())) continue;
    LoadSection(*instance.data, ini, section, instance.data->country.code, FMTPurpose::kAddress,
                &objection);
    if (!objection.empty()) break;
  }
  return objection;
}

KXStatus SetLayout(UFInstance& instance, UFSetLayout& request) {
  Selection& data = *instance.data;
  std::optional<size_t> index = request.index;
  // An index, if given, takes precedence, and the name is then not looked at.
  if (index && *index >= data.layouts.size()) return KXReportError(kLayoutOutOfRange, "Set layout");
  if (!index) index = FindLayout(instance, request);
  if (!index) {
    const std::string name(request.name);
    request.objection = ObjectionTo(instance, name);
    return KXReportError(kNoSuchLayout, name);
  }

  // Also set on success, since a default layout may be the standard one standing in for a faulty
  // section.
  request.objection = data.layouts[*index].objection;
  // Stores the new index and compares the old one with it in one step, so choosing the active
  // layout again costs nothing below.
  const bool changed = std::exchange(data.active_layout, *index) != *index;
  if (!changed || !Verifies(instance.dwCurrentEngineID)) return 0;
  // ActiveLayout() is the new layout already. The engine must have it before the details are
  // renewed.
  RETURN_IF_ERROR(UFEngineDispatch(instance, UFEngineSetLayout{data.ActiveLayout().layout.get()}));
  return RenewDetails(instance);
}

void DescribeActiveLayout(const Selection& data, UFActiveLayout& request) {
  const UFLayoutEntry& entry = data.ActiveLayout();
  const FMTLayoutSpec& layout = *entry.layout;
  request.index = static_cast<uint32_t>(data.active_layout);
  request.name = entry.name;
  request.comment = FMTGetLayoutComment(layout).substr(0, kLongestLayoutText);
  request.objection = entry.objection;
  request.separator = FMTGetLayoutElementSeparator(layout)[0];
  request.terminator = FMTGetLayoutLineTerminator(layout)[0];
  request.options = entry.options;

  KXAllocating what("Layout info");
  request.lines.clear();
  for (uint16_t line = 0; line < FMTGetLineCount(layout); ++line) {
    const uint16_t kind = FMTGetLineKind(layout, line);
    // Only lines of these kinds can be marked, and only if the layout asks for it with
    // InvalidateAncillary.
    const bool is_derived = kind == FMTLayoutLine::kAddenza || kind == FMTLayoutLine::kCodeText;
    request.lines.push_back({.description = FMTGetLineDescription(layout, line),
                             .item_list = FMTGetLineItemList(layout, line),
                             .fixed = FMTLineHasFixedItem(layout, line),
                             .invalidate = entry.options.InvalidateAncillary && is_derived,
                             .width = FMTGetLineWidth(layout, line),
                             .kind = kind});
  }
}

}  // namespace

KXStatus LoadLayouts(const UFInstance& instance, Selection& data) {
  KXAllocating what("Reallocating layout block");
  // The general options are read without a country prefix; the sections are read afterwards
  // through a fresh copy that has one.
  KXIni ini = instance.layout_configuration.value_or(instance.server_configuration);
  KXIniSetMode(ini, 0);
  KXIniSetKeyPrefix(ini, "");
  UFLayoutOptions general;
  ReadPasteOptions(ini, KXRunTimeSection(), general);
  general.InitialEngine = ReadInitialEngine(ini, KXRunTimeSection(), kNoEngine);

  // The standard layout must be the first entry, as the lines below reach it as layouts[0]. It
  // takes the general options unchanged.
  data.layouts.push_back({.name = TextOf(Text::kStandardLayout), .options = general});
  RETURN_IF_ERROR(LoadFromDataSet(data, "", FMTPurpose::kAddress, &data.layouts[0].layout));
  RETURN_IF_ERROR(LoadOwnLayout(data, FMTPurpose::kPartial));
  RETURN_IF_ERROR(LoadOwnLayout(data, FMTPurpose::kPicklist));

  ini = LayoutSections(instance, data);
  data.layouts[0].customer_information = ReadCustomerInformation(ini, KXDefaultSection());
  for (const std::string& section : kernel::IniSections(ini)) {
    // The standard layout does not count towards the limit: with it, the list may hold
    // kMostLayouts + 1 entries.
    if (data.layouts.size() > kernel::kMostLayouts) break;
    if (kernel::EqualNoCase(section, kPreviewSection)) continue;
    RETURN_IF_ERROR(AddSection(instance, data, ini, section, general));
  }
  return 0;
}

KXStatus LoadOwnLayout(Selection& data, FMTPurpose purpose) {
  const auto* own = std::ranges::find(kOwnLayouts, purpose, &OwnLayout::purpose);
  std::unique_ptr<FMTLayoutSpec>& layout = data.*own->layout;
  return layout != nullptr ? 0 : LoadFromDataSet(data, own->prefix, purpose, &layout);
}

}  // namespace framework

KXStatus UFDispatch(UFListLayouts& request) {
  using namespace framework;
  return WithInstance(request.instance, Needs::kInstance, [&](UFInstance& instance) {
    // WithInstance is asked only for an instance here, so the missing data map has to be caught
    // before the loop.
    if (instance.data == nullptr) return KXReportError(kOutOfSequence, "GetLayoutCount");
    request.layouts.clear();
    // Each entry has a layout to dereference, since AddSection adds none without one.
    for (const UFLayoutEntry& entry : instance.data->layouts) {
      request.layouts.push_back(
          {entry.name, FMTGetLayoutComment(*entry.layout).substr(0, kLongestLayoutText)});
    }
    return 0;
  });
}

KXStatus UFDispatch(UFActiveLayout& request) {
  using namespace framework;
  return WithInstance(request.instance, Needs::kInstance, [&](UFInstance& instance) {
    if (instance.data == nullptr) return KXReportError(kOutOfSequence, "Layout info");
    DescribeActiveLayout(*instance.data, request);
    return 0;
  });
}

KXStatus UFDispatch(UFSetLayout& request) {
  // Needs::kData is what lets SetLayout use the instance's data without a test of its own.
  return WithInstance(request, framework::Needs::kData, framework::SetLayout);
}
