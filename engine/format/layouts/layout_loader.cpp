/*
 * Turns the keys of one section into a finished FMTLayoutSpec. AllocateSpec checks the country,
 * the variation and the number of lines before it makes a spec, and then Build runs the readers
 * over it. They write into that one spec, and later ones depend on what earlier ones left there:
 * first the retention and the form of premises, then the items. The spec has its own copy of the
 * variation, so the readers may change it. The caller's pointer stays empty until Build has
 * returned 0.
 */
#include "engine/format/layouts/layout_loader.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "engine/format/layouts/layout_grammar.h"
#include "engine/format/layouts/layout_item_keys.h"
#include "engine/format/layouts/layout_keys.h"
#include "engine/format/layouts/layout_lines.h"
#include "engine/format/layouts/layout_sets.h"
#include "engine/format/messages.h"
#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/list.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using settings::SubPremiseFormat;

// Every client makes room for the lines of all layouts, also for those that say nothing.
constexpr int32_t kMostLines = 500;

// Whether the layout is for the data map. CountryBase names those it is for.
bool ServesDataMap(LayoutKeys& keys, const std::string& map) {
  // A missing key and an empty one differ: without the key the layout serves any data map, while
  // an empty CountryBase names none and so refuses them all. "XYZ tst" serves the map TST, as case
  // does not count.
  if (!keys.Has("CountryBase")) return true;
  const std::string countries = keys.Text("CountryBase", 255);
  const std::vector<std::string_view> names = kernel::Split(countries, ' ');
  return std::ranges::any_of(names,
                             [&](std::string_view name) { return kernel::EqualNoCase(name, map); });
}

// The first letter decides, so "S" and "separate" mean the same. An unknown letter is reported,
// but the layout still loads as if the key were not there.
SubPremiseFormat ReadSubPremiseFormat(LayoutKeys& keys) {
  const std::string text = keys.Text("SubPremiseFormat", 49);
  switch (text.empty() ? ' ' : kernel::ToUpper(text[0])) {
    case ' ':
      return SubPremiseFormat::kNone;
    case 'P':
      return SubPremiseFormat::kPrepend;
    case 'S':
      return SubPremiseFormat::kSeparate;
    default:
      KXReportError(kInvalidSetting, "Invalid SubPremiseFormat: " + text);
      return SubPremiseFormat::kNone;
  }
}

// What the lines are read by, and the layout's single values.
void ReadOptions(LayoutKeys& keys, FMTLayoutSpec& layout) {
  const settings::Variation& variation = *layout.variation;
  const bool picklist = layout.purpose == FMTPurpose::kPicklist;
  layout.TabSeparatePostcode = keys.Flag("TabSeparatePostcode");
  if (!picklist || variation.retentionInPicklist) {
    layout.retention = keys.Flag("UseExtendedRetention");
  }
  layout.LocalCountryName = keys.Text("LocalCountryName", 63, variation.countryName);
  layout.Comment = keys.Text("Comment", 255, variation.comment);
  layout.sub_premise_format = ReadSubPremiseFormat(keys);
  // Either form of premises switches retention on, whatever UseExtendedRetention says, except in
  // pick lists. ReadItemKeys and SeparatorText go by this value later.
  if (layout.sub_premise_format != SubPremiseFormat::kNone && !picklist) layout.retention = true;

  // The only key that KXDefault may answer.
  LayoutKeys general = keys.Has("VerifyInputRetain") ? keys : keys.In(KXDefaultSection());
  layout.VerifyInputRetain = general.CheckedFlag("VerifyInputRetain", true) ? 'E' : 'A';

  layout.FlattenDiacritics = keys.Flag("FlattenDiacritics");
  layout.AbbreviateAddr = keys.Flag("AbbreviateAddr");
  layout.UniqueZipFormatOnly = keys.CheckedFlag("UniqueZipFormatOnly", false);
  const std::string separator = keys.Text("MultiValueDPSeparator", 1);
  const char value_separator = separator.empty() ? '|' : separator[0];
  // A letter or digit is not taken, so MultiValueDPSeparator=A gives '|' just as a missing key
  // does.
  const bool usable = !kernel::IsAnyLetter(value_separator) && !kernel::IsDigit(value_separator);
  layout.MultiValueDPSeparator = usable ? value_separator : '|';

  layout.ConditionalFormat = kernel::Upper(keys.Text("ConditionalFormat", 255));
  // Keeps the conditions whose word occurs somewhere in ConditionalFormat: "x long" becomes "X
  // LONG" and keeps an entry with LONG. An entry with an empty word stays in any case, since an
  // empty text is found in every text.
  std::erase_if(layout.variation->conditional, [&](const settings::ConditionalFormat& entry) {
    return layout.ConditionalFormat.find(entry.word) == std::string::npos;
  });
}

KXStatus ReadLines(const FMTInstance& instance, LayoutKeys& keys, FMTLayoutSpec& layout) {
  // AllocateSpec has refused more than kMostLines, so the number fits in 16 bits.
  const auto count = static_cast<uint16_t>(layout.lines.size());
  std::vector<std::string> texts = LayoutLineTexts(keys, *instance.data_map, layout.purpose, count);
  LineParser parser(instance, layout);
  for (uint16_t line = 0; line < count; ++line) {
    RETURN_IF_ERROR(parser.ParseLine(line, texts[line]));
    layout.lines[line].text = std::move(texts[line]);
  }
  RETURN_IF_ERROR(parser.Finish());
  // Without a single fixed item evenFill goes off, whatever the variation says. This changes the
  // layout's copy alone.
  if (std::ranges::none_of(layout.items, &FMTLayoutItem::IsFixed)) {
    layout.variation->evenFill = false;
  }
  return 0;
}

// A layout for extra data has no lines, but all sets that there are.
KXStatus TakeAllSets(const FMTInstance& instance, FMTLayoutSpec& layout) {
  RETURN_IF_ERROR(PrepareSets(instance, layout));
  if (layout.addenza == nullptr) return 0;
  for (const AddenzaSetDef& set : layout.addenza->Definitions()) layout.sets.push_back(set.code);
  return 0;
}

// The text for the layout's form of premises goes before that for retained premises, and this one
// before the usual one. Of one kind, the layout's own text goes before that of the data set.
std::string SeparatorText(LayoutKeys& keys, const FMTLayoutSpec& layout) {
  // The places in this list are the numbers that first_of gets, and they must match those of the
  // variation's separators. A text without braces counts as missing, so that the next source is
  // asked.
  constexpr const char* kKeys[] = {"ElementSeparator", "RetentionElementSeparator",
                                   "PrependElementSeparator", "SeparateElementSeparator"};
  auto first_of = [&](std::initializer_list<size_t> kinds) -> std::string {
    for (size_t kind : kinds) {
      if (std::string text = keys.Text(kKeys[kind]); IsBraceForm(text)) return text;
    }
    for (size_t kind : kinds) {
      const std::string& text = layout.variation->separators[kind];
      if (IsBraceForm(text)) return text;
    }
    return {};
  };
  std::string text;
  if (layout.sub_premise_format == SubPremiseFormat::kPrepend) text = first_of({2});
  if (layout.sub_premise_format == SubPremiseFormat::kSeparate) text = first_of({3});
  if (!text.empty()) return text;
  // Also reached when the form of premises has no text of its own. With retention, first_of({1,
  // 0}) asks both keys of the layout before both texts of the data set, so a layout's
  // ElementSeparator={ - } beats a RetentionElementSeparator={; } of the data set.
  return layout.retention ? first_of({1, 0}) : first_of({0});
}

KXStatus ReadSeparators(const FMTInstance& instance, LayoutKeys& keys, FMTLayoutSpec& layout) {
  settings::Variation& variation = *layout.variation;
  variation.separateElements = keys.CheckedFlag("SeparateElements", true);
  if (variation.separateElements) {
    const std::string text = SeparatorText(keys, layout);
    RETURN_IF_ERROR(text.empty() ? 0 : ReadElementSeparator(instance, text, layout));
  }
  variation.terminateLines = keys.Flag("TerminateLines");
  // LineTerminator is read only when TerminateLines is on, so a wrong text there cannot refuse the
  // layout while it is off.
  if (!variation.terminateLines) return 0;
  std::string text = keys.Text("LineTerminator");
  if (!IsBraceForm(text)) text = variation.lineTerminator;
  return IsBraceForm(text) ? ReadLineTerminator(instance, text, layout) : 0;
}

KXStatus ReadItemKeys(const FMTInstance& instance, LayoutKeys& keys, FMTLayoutSpec& layout) {
  if (layout.retention && keys.Has("SplitExtendedRetentionItems")) {
    SplitRetainedItems(keys.Lines("SplitExtendedRetentionItems", 9), layout);
  }
  KXStatus status = ExcludeItems(instance, keys.Text("ExcludeItem"), layout);
  struct FlagKey {
    const char* key;
    uint32_t flag;
    const char* detail;
  };
  for (const FlagKey& entry :
       {FlagKey{"AbbreviateItem", FMTLayoutItem::kAbbreviate, "AbbreviateItem"},
        FlagKey{"CapitaliseItem", FMTLayoutItem::kCapitals, "CapitaliseI"},
        FlagKey{"LowerCaseItem", FMTLayoutItem::kSmallLetters, "InvCapitaliseI"}}) {
    // Ends at the first failure; without this test the next call would overwrite the status and
    // the error would be lost.
    if (status != 0) return status;
    status = FlagItems(instance, keys.Text(entry.key), entry.flag, entry.detail, layout);
  }
  if (status == 0) {
    status =
        LoadAbbreviations(keys.View(), instance.rules->variations.size(), &layout.abbreviations);
  }
  if (status == 0) status = LoadSubstitutions(keys.View(), &layout.substitutions);
  if (status == 0) status = ReadElementExtras(instance, keys.Text("ElementExtras"), layout);
  if (layout.abbreviations == nullptr) layout.abbreviations = instance.abbreviations;
  return status;
}

// Special abbreviations, when enabled, switch off AbbreviateItem for every item.
KXStatus ReadSpecialAbbreviations(const FMTInstance& instance, LayoutKeys& keys,
                                  FMTLayoutSpec& layout) {
  const settings::FormatRecord& rules = *instance.format;
  const bool available = !rules.ruleSets.empty() && !rules.groups.empty();
  const bool standard = keys.Flag("SpecialAbbreviations");
  if (standard && !available) {
    return RefuseLayout("Cannot enable AFNOR formatting - no special abreviations found");
  }
  layout.special_abbreviations32 = keys.Flag("SpecialAbbreviations32");
  if (layout.special_abbreviations32 && (!available || rules.groups32.empty())) {
    return RefuseLayout(
        "Cannot enable 32-character AFNOR formatting - no special abreviations found");
  }
  // The 32-character form switches on the general flag as well, which is the one that LineBuilder
  // asks before it lets a line grow.
  layout.special_abbreviations = standard || layout.special_abbreviations32;
  if (!layout.special_abbreviations) return 0;
  for (FMTLayoutItem& item : layout.items) item.flags &= ~FMTLayoutItem::kAbbreviate;
  return 0;
}

// Addresses in the United States are checked against the delivery points, when these are installed.
void ActivateDeliveryPoints(const FMTInstance& instance, LayoutKeys& keys, FMTLayoutSpec& layout) {
  constexpr char kSet[] = "USADPV";
  const HKHDataSet& base = *instance.data_map->base;
  // The layout goes without the delivery points if they are switched off, the country is another
  // one, KXDefault has a CRC key, the instance has no extra data, or the layout uses the set
  // already.
  if (!keys.CheckedFlag("DPVEnabled", true) || !kernel::EqualNoCase(base.name, "USA") ||
      keys.In(KXDefaultSection()).Has("CRC") || instance.addenza == nullptr ||
      std::ranges::find(layout.sets, kSet) != layout.sets.end()) {
    return;
  }
  // Failures from here on are reported but do not refuse the layout, which then works without the
  // set.
  if (!KXFileExists(base.directory.c_str(), "usadpv", HKHFileKindName(HKHDataSet::kAddenza))) {
    KXReportError(kFileNotFound, "usadpv.dap not found in " + base.directory);
    return;
  }
  // OpenSet needs layout.addenza, which may still be null when the lines use no extra data. As
  // instance.addenza was tested above, success here means that it is there.
  KXStatus status = PrepareSets(instance, layout);
  if (status == 0) status = OpenSet(layout, kSet);
  if (status != 0) {
    KXReportError(status, "FMT: Unable to activate DPV");
    return;
  }
  AddSet(layout, kSet);
  layout.item_names.push_back(std::string(kSet) + ".");
}

KXStatus Build(const FMTInstance& instance, LayoutKeys& keys, FMTLayoutSpec& layout) {
  // The order matters: the lines are parsed under the options, the item keys need the items from
  // the lines, and the special abbreviations clear a flag that the item keys set.
  ReadOptions(keys, layout);
  const bool has_lines = layout.purpose != FMTPurpose::kAddenza;
  RETURN_IF_ERROR(has_lines ? ReadLines(instance, keys, layout) : TakeAllSets(instance, layout));
  RETURN_IF_ERROR(ReadItemKeys(instance, keys, layout));
  RETURN_IF_ERROR(ReadSeparators(instance, keys, layout));
  RETURN_IF_ERROR(ReadSpecialAbbreviations(instance, keys, layout));
  ActivateDeliveryPoints(instance, keys, layout);
  return 0;
}

// The line that this thread has just reported.
std::string NewestError() {
  KXList* history = nullptr;
  if (KXErrorHistoryList(0, &history) != 0) return {};
  const kernel::List owner(history);
  const std::vector<std::string> lines = kernel::ListTexts(history);
  return lines.empty() ? "" : lines.back().substr(lines.back().find_first_not_of("> "));
}

}  // namespace

KXStatus AllocateSpec(const FMTInstance& instance, const LayoutSource& source,
                      std::unique_ptr<FMTLayoutSpec>* layout, std::string* objection) {
  layout->reset();
  // Copies the newest reported line into the objection and passes the status through. It serves
  // for too many lines and for errors from Build; the other refusals leave the objection alone.
  const auto refuse = [&](KXStatus status) {
    if (objection != nullptr) *objection = NewestError();
    return status;
  };
  const std::vector<settings::Variation>& variations = instance.rules->variations;
  // 0 and 1 both give index 0, and 3 gives 2. The test against the size uses the full number:
  // 65537 gives 65536, which the 16 bits of variation_index would turn into 0.
  const size_t index = source.variation == 0 ? 0 : source.variation - size_t{1};
  const bool known = index < variations.size();
  const std::string name = source.name.empty() && known ? variations[index].name : source.name;

  LayoutKeys keys(source.configuration, name, source.prefix);
  if (!ServesDataMap(keys, instance.data_map->name)) {
    return KXReportError(kOtherCountry, "FMT: Unable to load layout (" + name + ")");
  }
  if (!known) return RefuseLayout("Supplied variation invalid value");

  const int32_t lines = LayoutLineCount(keys, *instance.data_map, !source.prefix.empty());
  if (lines == 0) {
    if (source.quiet) return kNoLines;
    const std::string detail = "The '" + name +
                               "' section in kxwserve.ini is missing a specification for " +
                               source.prefix + " ";
    return KXReportError(kNoLines, detail.c_str());
  }
  if (lines > kMostLines) return refuse(KXReportError(kTooManyLines, name.c_str()));

  KXAllocating what("fmtspec::AllocateSpec");
  auto spec = std::make_unique<FMTLayoutSpec>();
  spec->lines.resize(static_cast<size_t>(lines));
  spec->purpose = source.purpose;
  spec->variation_index = static_cast<uint16_t>(index);
  // A copy, because Build changes evenFill, separateElements, terminateLines and the conditions,
  // which other layouts of the instance must still find as the rules have them.
  spec->variation = std::make_shared<settings::Variation>(variations[index]);
  if (KXStatus status = Build(instance, keys, *spec); status != 0) {
    // Called for the objection alone, and before the report below becomes the newest line.
    refuse(status);
    return KXReportError(status, "Layout: " + name);
  }
  *layout = std::move(spec);
  return 0;
}

}  // namespace format
