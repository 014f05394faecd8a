/*
 * The choices for a layout's element separator and conditional format are read from its data
 * mapping, as pairs of a name to show and a value to store. An OfferedSettings settles once which
 * data set's section is read, and its lists of values and names then come from that same place.
 * ElementSeparators returns at least one choice, whereas ConditionalFormatsOf may return none.
 */
#include "apps/zelsetup/pages/format_choices.h"

#include <algorithm>

#include "apps/zelsetup/model/data_map.h"
#include "apps/zelsetup/texts.h"

namespace zelsetup {
namespace {

using SettingLines = KXDataMap::Lines;

// The settings of a data mapping. Those of an additional set for names or businesses stand in that
// set's section, of the base set or else of the subsidiary one.
class OfferedSettings {
 public:
  OfferedSettings(const KXDataMap& mapping, const char* additional_set, const char* telling_key)
      : mapping_(mapping), section_(additional_set) {
    // List still reads the base set here, since whose_ has its initial value. The subsidiary set
    // is taken only if the base set has nothing under the telling key.
    if (!section_.empty() && mapping.HasSubsidiaryDataSet() && List(telling_key).empty()) {
      whose_ = KXDataMap::DataSet::kFirstSubsidiary;
    }
  }

  SettingLines List(const char* key) const {
    return mapping_.ReadDataSetList(section_, key, whose_);
  }

 private:
  const KXDataMap& mapping_;
  const std::string section_;
  KXDataMap::DataSet whose_ = KXDataMap::DataSet::kBase;
};

// A value that the data do not name stands for itself.
void AppendChoices(const SettingLines& values, const SettingLines& names,
                   std::vector<FormatChoice>& choices) {
  // With three values and two names, the third choice shows its value. Surplus names are ignored.
  for (size_t i = 0; i < values.size(); ++i) {
    choices.push_back({i < names.size() ? names[i] : values[i], values[i]});
  }
}

}  // namespace

std::vector<FormatChoice> ElementSeparators(const KXLayout& layout) {
  const KXDataMap& mapping = *layout.owner;
  // The index counts from 0 and the sections from 1, so index 0 reads "Variation1".
  const SettingLines usual = mapping.ReadDataSetList(
      "Variation" + std::to_string(layout.variation_index + 1), "ElementSeparator");
  // The name stays empty until the number of choices is known.
  std::vector<FormatChoice> choices = {{{}, usual.empty() ? " " : usual.front()}};

  const OfferedSettings offered(mapping, mapping.HasNameDataSet() ? "GBRNAM" : "",
                                "UIElementSeparators");
  AppendChoices(offered.List("UIElementSeparators"), offered.List("UIElementSeparatorNames"),
                choices);
  // Without this entry a separator that the data do not offer could not be shown as the current
  // one.
  if (std::ranges::count(choices, layout.element_separator, &FormatChoice::value) == 0) {
    choices.push_back({gui::Text(text::kCustomSeparator), layout.element_separator});
  }
  choices.front().name =
      gui::Text(choices.size() > 1 ? text::kDefaultChoice : text::kNoSeparatorOptions);
  return choices;
}

ConditionalFormats ConditionalFormatsOf(const KXLayout& layout) {
  const KXDataMap& mapping = *layout.owner;
  const OfferedSettings offered(mapping, mapping.HasBusinessDataSet() ? "GBRBUS" : "",
                                "UIConditionalFormats");
  SettingLines values = offered.List("UIConditionalFormats");
  if (values.empty()) values = offered.List("UIConditionalFormatsv2");

  const SettingLines title = offered.List("UIConditionalFormatsTitlev2");
  // A title whose first line is empty counts as none. The title also decides which list of names
  // is read.
  const bool has_title = !title.empty() && !title.front().empty();
  ConditionalFormats formats{has_title ? title.front() : gui::Text(text::kOrganisationFormLabel),
                             {}};
  AppendChoices(values,
                offered.List(has_title ? "UIConditionalFormatNamesv2" : "UIConditionalFormatNames"),
                formats.choices);
  return formats;
}

}  // namespace zelsetup
