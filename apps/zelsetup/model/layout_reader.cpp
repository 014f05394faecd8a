// Fills a layout from its section, or from the defaults of its data set.
#include <algorithm>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/layout.h"
#include "apps/zelsetup/model/texts.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using zelsetup::PasteMode;

// Fills one KXLayout through the read functions of the model. Whether values come from the section
// or from the data set's defaults is settled once, in the constructor, and from_section_ then also
// decides several fallbacks and whether unknown codes and further lines are kept.
class KXLayout::Reader {
 public:
  Reader(const CCfgConfiguration& model, KXLayout& layout)
      : model_(model),
        layout_(layout),
        mapping_(*layout.owner),
        from_section_(model.GetReadSource() == zelsetup::ReadSource::kConfiguration) {}

  // The form of address goes before the flags and lines, since it may change the catalogue in
  // which both look up their elements. If ReadLines fails, the steps after it are skipped and
  // their fields stay as they were.
  KXStatus Read() {
    ReadIdentity();
    ReadFormOfAddress();
    ReadElementFlags();
    RETURN_IF_ERROR(ReadLines());
    ReadSeparators();
    ReadFormatOptions();
    ReadPasteMode();
    ReadSequences();
    return 0;
  }

 private:
  // A higher count is taken for damage.
  static constexpr int32_t kMostLinesOfAll = 1000;

  // An empty value counts as a missing one, so a key that is present but blank gives the fallback
  // too.
  std::string Value(const std::string& key, const std::string& fallback = {}) const {
    const std::string value = model_.ReadLayoutKey(layout_, key);
    return value.empty() ? fallback : value;
  }
  bool Flag(const char* key, bool fallback) const {
    return model_.ReadLayoutBool(layout_, key, fallback);
  }
  int32_t Number(const char* key, int32_t fallback) const {
    return model_.ReadLayoutLong(layout_, key, fallback);
  }

  // Every line of a value, where Value gives the first. The defaults of data sets have only that.
  zelsetup::Lines AllLines(const std::string& key) const {
    return from_section_ ? model_.Keys(layout_.name, mapping_.Name()).All(key) : zelsetup::Lines();
  }
  void ReadSequence(KXKeySequence& sequence, int line_index = -1, const char* usual = "") const {
    const std::string key = sequence.Key(line_index);
    sequence.SetFromValue(Value(key, usual));
    const zelsetup::Lines lines = AllLines(key);
    // The first line is already in the sequence, so only the rest is kept here. With {Tab} and a
    // second line {Tab}, one further line remains. The test for an empty list keeps the start from
    // passing the end.
    sequence.further_lines.assign(lines.begin() + (lines.empty() ? 0 : 1), lines.end());
  }

  // The defaults are those of the layout's form of address, and do not choose another. To the
  // formatter 0 is the first form too.
  void ReadFormOfAddress() {
    if (!from_section_) return;
    // The key counts from 1 and the index from 0: 2 gives 1, while 0 and negative numbers give 0.
    const int index = std::max(Number("CDFVariation", 1), 1) - 1;
    if (index == layout_.variation_index) return;
    layout_.variation_index = index;
    // For a form that the data set does not have, the elements of the last one stay on offer.
    (void)layout_.owner->GiveCatalogues(layout_);
  }

  void ReadIdentity() {
    layout_.comment = Value("Comment");
    layout_.hot_key =
        from_section_ ? model_.GetLayoutHotKey(layout_.name, mapping_.Name()) : zelsetup::HotKey();
    layout_.popup = {.paste_query = Flag("PasteQuery", false),
                     .direct_search = Flag("DirectSearch", false),
                     .direct_accept = Flag("DirectAccept", false),
                     .initial_engine = zelsetup::EngineNamed(Value("InitialEngine")),
                     .query_lines = zelsetup::ReadQueryLines(
                         [&](const std::string& key) { return Value(key); })};
  }

  void ReadElementFlags() {
    const std::string excluded = Value("ExcludeItem");
    for (KXAddrElem& element : layout_.elements) {
      // The layout may have been read before, so old flags are taken off first.
      element.flags &= ~(KXAddrElem::kCapitalise | KXAddrElem::kAbbreviate | KXAddrElem::kExclude);
      // This looks for the code anywhere in the text, not as a whole word. "S112 L11" therefore
      // excludes S11 as well as S112. Only standard elements are matched this way.
      const bool is_excluded = (element.kind & KXAddrElem::kStandard) != 0 &&
                               excluded.find(element.code) != excluded.npos;
      if (is_excluded) element.flags |= KXAddrElem::kExclude;
    }
    // Emptied before the three calls below, which all add to it. A second read would otherwise
    // double the codes.
    layout_.foreign_codes_.clear();
    FlagElements("CapitaliseItem", KXAddrElem::kCapitalise);
    FlagElements("AbbreviateItem", KXAddrElem::kAbbreviate);
    FlagElements("ExcludeItem", KXAddrElem::kExclude, KXAddrElem::kStandard);
  }

  // Sets the flag on each listed element that has all bits of required_kind; 0 asks for none.
  void FlagElements(const char* key, uint32_t flag, uint32_t required_kind = 0) {
    std::string codes = Value(key);
    std::replace(codes.begin(), codes.end(), ',', ' ');  // The formatter takes either.
    for (const std::string_view code : kernel::Split(codes, ' ')) {
      KXAddrElem* const element = layout_.elements.FindByCode(code);
      if (element != nullptr && (element->kind & required_kind) == required_kind) {
        element->flags |= flag;
      } else if (from_section_ && !code.empty()) {
        // A code that the catalogue lacks, or that is of the wrong kind, is remembered with its
        // flag, so that it can go back under the same key. CapitaliseItem=S,C11 keeps its S like
        // this.
        layout_.foreign_codes_.emplace_back(std::string(code), 0, flag);
      }
    }
  }

  KXStatus ReadLines() {
    const int32_t count = Number("AddressLineCount", -1);
    // A missing count arrives as -1 and is an error, like one above the limit. A count of 0 passes
    // and is read as one line.
    if (count < 0 || count > kMostLinesOfAll) {
      return CErrorLog::Instance().Report(kConfigurationUnreadable,
                                          gui::Text(text::kCannotReadLayout), true);
    }
    const int32_t addenza_count = std::clamp(Number("AddenzaLines", 0), 0, kMostLines);
    const int32_t address_count = std::clamp(count - addenza_count, 1, kMostLines);

    layout_.address_lines.clear();
    layout_.addenza_lines.clear();
    for (int32_t index = 0; index < std::max(count, 1); ++index) {
      const std::string value = Value("AddressLine" + std::to_string(index + 1));
      if (index < address_count) {
        ReadLine(layout_.address_lines.emplace_back(), index, value, layout_.elements);
      } else {
        ReadLine(layout_.addenza_lines.emplace_back(), index, value, layout_.addenza_elements);
      }
    }
    return 0;
  }

  // Both kinds of line share one numbering, so the first addenza line after four address lines
  // reads AddressLine5 and the keys numbered 5. The two kinds differ in type and in the catalogue
  // they look in.
  template <typename Line>
  void ReadLine(Line& line, int index, const std::string& value, const KXAddrElemPList& catalogue) {
    line.Read(value, catalogue);
    ReadSequence(line.before, index);
    ReadSequence(line.after, index);
    for (size_t key = 0; key < KXAddrLine::kUnshownKeys.size(); ++key) {
      line.unshown_values[key] =
          AllLines(KXAddrLine::kUnshownKeys[key] + std::to_string(index + 1));
    }
  }

  std::string ElementSeparator() const {
    std::string usual = mapping_.settings.element_separator;
    if (mapping_.HasNameDataSet() && mapping_.HasSubsidiaryDataSet()) {
      // The base set does not say how names are separated.
      const zelsetup::Lines offered = mapping_.ReadDataSetList(
          "GBRNAM", "UIElementSeparators", KXDataMap::DataSet::kFirstSubsidiary);
      // The first separator that the name set offers replaces the one of the base set. When
      // defaults are read it is the answer at once; a section may still override it with its own
      // key.
      if (!offered.empty()) usual = offered.front();
      if (!from_section_) return usual;
    }
    return Value("ElementSeparator", usual);
  }

  void ReadSeparators() {
    const KXDataMapSettings& usual = mapping_.settings;
    // For a section that leaves this out the editor shows what the formatter will do.
    layout_.separate_elements = Flag("SeparateElements", from_section_);
    layout_.element_separator = ElementSeparator();
    layout_.retention_element_separator =
        Value("RetentionElementSeparator", usual.retention_element_separator);
    layout_.prepend_element_separator =
        Value("PrependElementSeparator", usual.prepend_element_separator);
    layout_.separate_element_separator =
        Value("SeparateElementSeparator", usual.separate_element_separator);
  }

  std::string UsualConditionalFormat() const {
    std::string offered =
        zelsetup::SectionKeys(mapping_.Remote().ServedText(), zelsetup::kDefaultSection)
            .Text("UIConditionalFormats");
    // The first entry of the comma-separated list is dropped, and the second is the usual format.
    KXMfcNextToken(offered, ",");
    return KXMfcNextToken(offered, ",");
  }

  void ReadFormatOptions() {
    layout_.conditional_format = Value("ConditionalFormat", UsualConditionalFormat());
    layout_.terminate_lines = Flag("TerminateLines", false);
    layout_.flatten_diacritics = Flag("FlattenDiacritics", false);
    // Only whether there is a padding character is kept here, not which one.
    layout_.padding = !Value("PaddingCharacter").empty();
    layout_.address_editing_allowed = !Flag("ReadOnlyAddress", false);
    layout_.allow_partial_address = Flag("AllowPartialAddress", true);
    // The engine takes these two for off in a section that leaves them out.
    layout_.invalidate_ancillary = Flag("InvalidateAncillary", !from_section_);
    // A Yes in the section counts only if the layout has an element for retained objects;
    // otherwise the option reads as off.
    layout_.extended_retention =
        Flag("UseExtendedRetention", !from_section_) &&
        std::any_of(layout_.elements.begin(), layout_.elements.end(), [](const auto& element) {
          return element.object_type == KXAddrElem::kRetainedObject;
        });

    layout_.secondary_postcode = Value("UseSecondaryPostcode");
    layout_.secondary_result_display = Value("SecondaryResultDisplay");
    layout_.expand_all_prompt = Value("ExpandAllDatasetsPrompt");
    layout_.expand_secondary_prompt = Value("ExpandSecondaryDataSetPrompt");
    layout_.element_extras = Value("ElementExtras");
    layout_.multi_value_separator = Value("MultiValueDPSeparator", "|");
  }

  void ReadPasteMode() {
    const int32_t speed = Number("PasteSpeed", 0);
    // Negative speeds become the slowest one, and higher speeds are cut to it: with a limit of
    // 2000, both -5 and 3000 give 2000.
    layout_.paste_speed = speed < 0 ? kSlowestPasteSpeed : std::min(speed, kSlowestPasteSpeed);

    const std::string value = Value("PasteMode");
    const std::string word = value.substr(0, kernel::WordEnd(value, 0));
    // Stays in force for a missing or unknown word. "Files" is not "File", since whole words are
    // compared.
    layout_.paste_mode = PasteMode::kKeypress;
    for (const PasteMode mode : {PasteMode::kNone, PasteMode::kFile, PasteMode::kClipboard}) {
      if (kernel::EqualNoCase(word, zelsetup::PasteModeName(mode))) layout_.paste_mode = mode;
    }
    if (layout_.paste_mode != PasteMode::kFile) return;
    const std::string_view file = kernel::Trim(std::string_view(value).substr(word.size()));
    // In "file  + a b" the rest after the word is "+ a b". The plus sign turns overwriting off and
    // is cut away, which leaves the file name "a b".
    layout_.overwrite_paste_file = !file.starts_with('+');
    layout_.paste_file = kernel::Trim(file.substr(layout_.overwrite_paste_file ? 0 : 1));
  }

  void ReadSequences() {
    for (KXKeySequence* sequence :
         {&layout_.paste_header, &layout_.paste_footer, &layout_.paste_select,
          &layout_.paste_key_begin, &layout_.paste_key_end}) {
      ReadSequence(*sequence);
    }
    // The one sequence with a usual value: without the key, a line ends with Enter.
    ReadSequence(layout_.paste_line, -1, "{Enter}");
  }

  const CCfgConfiguration& model_;
  KXLayout& layout_;
  const KXDataMap& mapping_;
  const bool from_section_;
};

KXStatus KXLayout::ReadSection(CCfgConfiguration& model) {
  const KXStatus status = Reader(model, *this).Read();
  // Runs even after a failed read, and before Contents() below, so the remembered contents hold
  // the settled values. After reading defaults they are empty, since nothing came from the
  // section.
  SettleEmptyValues();
  const bool from_section = model.GetReadSource() == zelsetup::ReadSource::kConfiguration;
  in_section_ = from_section ? Contents() : zelsetup::SectionLines();
  if (from_section) unshown_in_section_ = UnshownValuesOfLines();
  return status;
}
