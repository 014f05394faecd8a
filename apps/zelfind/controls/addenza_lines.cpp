#include "apps/zelfind/controls/addenza_lines.h"

#include <algorithm>
#include <utility>

#include "apps/zelfind/texts.h"
#include "kernel/text/scanning.h"

namespace {

constexpr char kBetweenItems = 0x12;

// Empty parts count.
std::vector<std::string> PartsOf(const std::string& whole, char separator) {
  std::vector<std::string> parts;
  CTokeniser fields(whole, separator);
  for (std::string part; fields.GetField(parts.size(), part);) parts.push_back(part);
  return parts;
}

const CAddenzaGroup& GroupNamed(const std::vector<CAddenzaGroup>& groups, const std::string& name) {
  return *std::ranges::find(groups, name, &CAddenzaGroup::name);
}

}  // namespace

std::string CAddenzaGroup::Caption() const {
  constexpr std::pair<std::string_view, gui::TextId> kCaptions[] = {
      {"GBRGAS", text::kGasMeterGroup},
      {"GBRELC", text::kElectricityMeterGroup},
      {"LPGREF", text::kCrossReferenceGroup}};
  for (const auto& [group, caption] : kCaptions) {
    if (group == name) return gui::Text(caption);
  }
  return {};
}

CAddenzaLine::CAddenzaLine(const std::string& formatted, const std::string& items,
                           const XLineInfo& info, const XLayoutInfo& layout)
    : caption(info.caption),
      formatted_(formatted),
      value_separator_(layout.value_separator),
      terminator_(layout.line_terminator),
      longest_(info.width) {
  if (layout.element_separator != 0 && layout.element_separator != ' ') {
    joiner_ += layout.element_separator;
  }
  joiner_ += ' ';

  CTokeniser names(ReadOptions(info.options));
  size_t place = 0;
  for (const std::string& part : PartsOf(items, kBetweenItems)) {
    XAddenzaItemInfo item{names.Field(place++), {part}};
    if (part.empty()) continue;
    if (!item.name.empty()) {
      item.values = PartsOf(part, value_separator_);
      for (std::string& one : item.values) one.erase(0, kernel::SkipBlanks(one, 0));
    }
    items_.push_back(std::move(item));
  }
}

// The options read "g=GBRGAS,,GBRELC;f=Courier;b". Returns the names of the groups.
std::string CAddenzaLine::ReadOptions(const std::string& options) {
  std::string names;
  for (const std::string& field : PartsOf(options, ';')) {
    if (field.empty()) break;
    const size_t sign = field.find('=');
    const std::string setting = sign != field.npos ? field.substr(sign + 1) : "";
    const char key = field.front();
    if (key == 'g' || key == 'G') names = setting;
    if (key == 'f') faces.insert(faces.begin(), setting);
    if (key == 'F') faces.push_back(setting);
    if (key == 'b' || key == 'B') bold = true;
  }
  return names;
}

void CAddenzaLine::AddGroups(std::vector<CAddenzaGroup>& groups) const {
  for (const XAddenzaItemInfo& item : items_) {
    if (item.name.empty()) continue;
    auto group = std::ranges::find(groups, item.name, &CAddenzaGroup::name);
    if (group == groups.end()) group = groups.insert(group, CAddenzaGroup{item.name, {}});
    group->returned.resize(std::max(group->returned.size(), item.values.size()), true);
  }
}

bool CAddenzaLine::IsMultiValued() const {
  return std::ranges::any_of(items_, [](const auto& item) { return item.values.size() > 1; });
}

std::string CAddenzaLine::Terminated(std::string text, bool is_last) const {
  if (!is_last && !text.empty() && terminator_ != 0) text += terminator_;
  return text;
}

std::string CAddenzaLine::DisplayText(const std::vector<CAddenzaGroup>& groups,
                                      bool is_last) const {
  if (!IsMultiValued()) return formatted_.substr(0, longest_);
  std::string shown;
  for (const XAddenzaItemInfo& item : items_) {
    const size_t page = item.name.empty() ? 0 : GroupNamed(groups, item.name).page;
    if (&item != &items_.front()) shown += joiner_;
    if (page < item.values.size()) shown += item.values[page];
  }
  return Terminated(shown, is_last);
}

std::string CAddenzaLine::ReturnText(const std::vector<CAddenzaGroup>& groups, bool is_last) const {
  if (!IsMultiValued()) return formatted_.substr(0, longest_);
  std::string returned;
  for (const XAddenzaItemInfo& item : items_) {
    if (!returned.empty()) returned += joiner_;
    const std::vector<bool> ticks =
        item.name.empty() ? std::vector{true} : GroupNamed(groups, item.name).returned;
    bool is_first = true;
    for (size_t page = 0; page < std::min(item.values.size(), ticks.size()); ++page) {
      if (!ticks[page]) continue;
      if (!std::exchange(is_first, false)) returned += value_separator_;
      returned += item.values[page];
    }
  }
  return Terminated(returned, is_last).substr(0, longest_);
}
