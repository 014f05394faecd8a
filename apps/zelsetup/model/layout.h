// One layout of one data mapping while it is edited. Pages change its members; WriteSection puts
// them into the model's private copy of the configuration, which only a save sends anywhere.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "apps/zelsetup/model/addr_line.h"
#include "apps/zelsetup/model/options.h"
#include "kernel/types.h"

class CCfgConfiguration;
class KXDataMap;

namespace zelsetup {

enum class PasteMode { kNone = 0, kKeypress = 1, kFile = 2, kClipboard = 3 };
const char* PasteModeName(PasteMode mode);

struct SectionLine {
  std::string key, value;
  std::vector<std::string> further_lines = {};
  friend bool operator==(const SectionLine&, const SectionLine&) = default;
};
using SectionLines = std::vector<SectionLine>;

}  // namespace zelsetup

class KXLayout {
 public:
  static constexpr int32_t kMostLines = 50;  // of either kind
  static constexpr int32_t kSlowestPasteSpeed = 2000;

  // The name "KXDefault" becomes "< Default >". Layouts are made by their KXDataMap.
  KXLayout(KXDataMap& its_owner, const std::string& its_name, int32_t variation);

  bool IsDefault() const;
  std::string SectionName() const;

  // Fills the layout from its section, or from the data set's defaults while these are the model's
  // read source. -1031, shown, when it has no AddressLineCount.
  [[nodiscard]] KXStatus ReadSection(CCfgConfiguration& model);
  // All "key=value" lines of the layout. Empty values that have a default are given it first.
  std::vector<std::string> GetSectionLines();
  // A new layout is written whole. Of one that was read only the keys that have changed since are
  // written, and LastEdited with them: the rest may say more than the editor can show.
  KXStatus WriteSection(CCfgConfiguration& model);
  // Takes the data set's defaults and has no hot key then; name, comment and form of address stay.
  // After a failure the layout is as it was.
  [[nodiscard]] KXStatus RestoreDefaults(CCfgConfiguration& model);

  std::unique_ptr<KXLayout> Clone() const { return std::make_unique<KXLayout>(*this); }
  // Whether the two have one name and would write the same.
  bool IsSameAs(const KXLayout& other) const;
  // What the layout would write, but for the date.
  zelsetup::SectionLines Contents() const;

  // The hot key moves with the layout, but is not copied.
  [[nodiscard]] KXStatus Rename(CCfgConfiguration& model, const std::string& new_name);
  [[nodiscard]] KXStatus CopyTo(CCfgConfiguration& model, const std::string& new_name) const;

  // Behind the line with that index: first for a negative one, last for one beyond the list.
  void InsertAddressLine(KXAddrLine line, int index);
  // The value of CapitaliseItem, AbbreviateItem or ExcludeItem, by the bit of KXAddrElem::flags.
  std::string CodesWith(uint32_t flag) const;

  KXDataMap* owner;
  std::string name, comment;
  zelsetup::HotKey hot_key;
  zelsetup::PopupOptions popup;
  int32_t variation_index;  // the form of address, from 0

  std::vector<KXAddrLine> address_lines;
  std::vector<CAddenzaLine> addenza_lines;
  // What can be put on them. The flags of `elements` say which are capitalised, abbreviated and
  // excluded; those of the copies on the lines do not count.
  KXAddrElemPList elements, addenza_elements;

  bool separate_elements = false;
  std::string element_separator, retention_element_separator, prepend_element_separator,
      separate_element_separator;
  std::string conditional_format, element_extras, multi_value_separator;
  std::string secondary_postcode, secondary_result_display;
  std::string expand_all_prompt, expand_secondary_prompt;
  bool terminate_lines = false, flatten_diacritics = false, padding = false;
  bool address_editing_allowed = true, allow_partial_address = true;
  bool invalidate_ancillary = true, extended_retention = true;

  zelsetup::PasteMode paste_mode = zelsetup::PasteMode::kKeypress;
  int32_t paste_speed = 0;  // milliseconds between keys
  std::string paste_file;
  bool overwrite_paste_file = false;
  KXKeySequence paste_header{KXKeySequence::kPasteHeader};
  KXKeySequence paste_footer{KXKeySequence::kPasteFooter};
  KXKeySequence paste_select{KXKeySequence::kPasteSelect};
  KXKeySequence paste_line{KXKeySequence::kPasteLine};
  KXKeySequence paste_key_begin{KXKeySequence::kPasteKeyBegin};
  KXKeySequence paste_key_end{KXKeySequence::kPasteKeyEnd};

 private:
  class Reader;

  // The values that Contents() puts in the place of empty ones become the layout's own.
  void SettleEmptyValues();
  std::vector<KXAddrLine::UnshownValues> UnshownValuesOfLines() const;
  [[nodiscard]] KXStatus WriteUnshownValues(CCfgConfiguration& model);
  [[nodiscard]] KXStatus StopInheriting(CCfgConfiguration& model,
                                        const zelsetup::SectionLine& coming) const;

  // Contents() as the section stood for them last; empty for a layout that has no section yet.
  zelsetup::SectionLines in_section_;
  std::vector<KXAddrLine::UnshownValues> unshown_in_section_;
  // Codes of CapitaliseItem, AbbreviateItem and ExcludeItem that no element of the catalogue can
  // stand for, such as "S" for all streets. Only their flags are set.
  KXAddrElemPList foreign_codes_;
};
