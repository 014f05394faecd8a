#include "engine/framework/server/abbreviated_words.h"

#include "engine/datafiles/scans/charmap.h"
#include "kernel/text/text.h"

namespace framework {

KXStatus AbbreviatedWords::Read(const DDFInstance* settings) {
  DDFRawValues lines{settings, "Common", "Abbreviations"};
  RETURN_IF_ERROR(DDFDispatch(lines));
  auto normalised = [&](std::string_view word) -> std::string_view {
    LL2NormaliseText(words_.emplace_back(word), datafiles::TextKind::kData);
    return words_.back();
  };
  for (const std::string& line : lines.values) {
    const auto fields = kernel::Split(line, ',');
    const bool cuts_at_length = fields.size() > 1 && fields[1].find('X') != std::string_view::npos;
    if (fields.size() < 4 || cuts_at_length) continue;
    pairs_.push_back({normalised(fields[3]), normalised(fields[2])});
  }
  return 0;
}

}  // namespace framework
