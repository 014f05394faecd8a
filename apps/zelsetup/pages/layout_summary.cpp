#include "apps/zelsetup/pages/layout_summary.h"

#include "apps/zelsetup/model/layout.h"
#include "apps/zelsetup/texts.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

using gui::Text;
using Summary = std::vector<std::string>;

std::string OnOrOff(bool on) { return Text(on ? text::kSummaryOn : text::kSummaryOff); }
std::string YesOrNo(bool yes) { return Text(yes ? text::kSummaryYes : text::kSummaryNo); }

std::string TextOr(const std::string& value, gui::TextId instead) {
  return value.empty() ? Text(instead) : value;
}

std::string NamesWith(const KXLayout& layout, uint32_t flag) {
  std::vector<std::string> names;
  for (const KXAddrElem& element : layout.elements) {
    if ((element.flags & flag) != 0) names.push_back(element.name);
  }
  return kernel::Join(names, ", ");
}

void SummariseLines(const auto& lines, gui::TextId pattern, Summary& summary) {
  for (size_t i = 0; i < lines.size(); ++i) {
    std::vector<std::string> names;
    for (const KXAddrElem& element : lines[i].Elements()) names.push_back(element.DisplayText());
    summary.push_back(Text(pattern, i + 1, lines[i].width) + " " + kernel::Join(names, ", "));
  }
}

void SummariseFormat(const KXLayout& layout, Summary& summary) {
  const std::string excluded = NamesWith(layout, KXAddrElem::kExclude);
  summary.insert(
      summary.end(),
      {Text(text::kSummaryAbbreviate) +
           TextOr(NamesWith(layout, KXAddrElem::kAbbreviate), text::kSummaryNone),
       Text(text::kSummaryCapitalise) +
           TextOr(NamesWith(layout, KXAddrElem::kCapitalise), text::kSummaryNone),
       Text(text::kAutoFormattingNode) + ":\t" +
           (excluded.empty() ? Text(text::kDefaultChoice) : Text(text::kSummaryExclude) + excluded),
       Text(text::kSummarySeparate, OnOrOff(layout.separate_elements)),
       Text(text::kSummaryPunctuate, OnOrOff(layout.terminate_lines)),
       Text(text::kSummaryPad, OnOrOff(layout.padding)),
       Text(text::kSummaryFlatten, YesOrNo(layout.flatten_diacritics)),
       Text(text::kSummaryEditing, YesOrNo(layout.address_editing_allowed)),
       Text(text::kSummaryPartial, YesOrNo(layout.allow_partial_address)),
       Text(text::kSummaryInvalidate, YesOrNo(layout.invalidate_ancillary)),
       Text(text::kSummaryRetention, YesOrNo(layout.extended_retention))});
}

std::string PasteModeInWords(const KXLayout& layout) {
  switch (layout.paste_mode) {
    case PasteMode::kKeypress:
      return Text(text::kSummaryKeypress);
    case PasteMode::kFile:
      return Text(layout.overwrite_paste_file ? text::kSummaryOverwrite : text::kSummaryAppend,
                  layout.paste_file);
    case PasteMode::kClipboard:
      return Text(text::kSummaryClipboard);
    case PasteMode::kNone:
      break;
  }
  return Text(text::kSummaryNone);
}

void SummariseLineKeys(const auto& lines, gui::TextId pattern, Summary& summary) {
  for (size_t i = 0; i < lines.size(); ++i) {
    summary.push_back(Text(pattern, i + 1, TextOr(lines[i].before.text, text::kSummaryDefaultKeys),
                           i + 1, TextOr(lines[i].after.text, text::kSummaryDefaultKeys)));
  }
}

void SummarisePasting(const KXLayout& layout, Summary& summary) {
  summary.insert(summary.end(), {Text(text::kSummaryPasteMode) + PasteModeInWords(layout),
                                 Text(text::kSummaryDelay, layout.paste_speed),
                                 Text(text::kSummaryKeysBefore, layout.paste_key_begin.text),
                                 Text(text::kSummaryHeader, layout.paste_header.text),
                                 Text(text::kSummaryPasteDefault,
                                      TextOr(layout.paste_select.text, text::kSummaryNoKeys),
                                      TextOr(layout.paste_line.text, text::kSummaryNoKeys))});
  SummariseLineKeys(layout.address_lines, text::kSummaryPasteLine, summary);
  SummariseLineKeys(layout.addenza_lines, text::kSummaryAddenzaPasteLine, summary);
  summary.push_back(Text(text::kSummaryFooter, layout.paste_footer.text));
  summary.push_back(Text(text::kSummaryKeysAfter, layout.paste_key_end.text));
}

}  // namespace

std::vector<std::string> BuildSummary(const KXLayout& layout) {
  Summary summary;
  SummariseLines(layout.address_lines, text::kSummaryAddressLine, summary);
  SummariseLines(layout.addenza_lines, text::kSummaryAddenzaLine, summary);
  SummariseFormat(layout, summary);
  SummarisePasting(layout, summary);
  return summary;
}

}  // namespace zelsetup
