#include "gui/framework/base/texts.h"

#include <mutex>
#include <utility>

#include "kernel/lasting.h"
#include "kernel/text/scanning.h"

namespace gui {
namespace {

struct DisplayTexts {
  std::mutex lock;
  Translation translation;
};

// The length of the place that begins at the "%", form included: "%1!u!" has five characters.
size_t NumberedPlaceLength(std::string_view place) {
  const size_t form_end = kernel::CharAt(place, 2) == '!' ? place.find('!', 3) : place.npos;
  const bool has_form = form_end != place.npos && place.find(' ') > form_end;
  return has_form ? form_end + 1 : 2;
}

}  // namespace

std::string FillIn(std::string_view pattern, std::initializer_list<Insert> inserts) {
  std::string filled;
  size_t next_insert = 0;
  for (size_t at = 0; at < pattern.size();) {
    const char kind = pattern[at] == '%' ? kernel::CharAt(pattern, at + 1) : '\0';
    if (kind == '0') break;

    const bool numbered = kernel::IsDigit(kind);
    if (numbered || kernel::IsAmong(kind, "sdu")) {
      const size_t insert = numbered ? static_cast<size_t>(kind - '1') : next_insert++;
      const size_t length = numbered ? NumberedPlaceLength(pattern.substr(at)) : 2;
      filled += insert < inserts.size() ? inserts.begin()[insert].text : pattern.substr(at, length);
      at += length;
    } else {
      filled += pattern[at];
      at += kind == '%' ? 2 : 1;
    }
  }
  return filled;
}

std::string Pattern(TextId id) {
  DisplayTexts& texts = kernel::OfProcess<DisplayTexts>();
  std::lock_guard guard(texts.lock);
  const auto found = texts.translation.find(id.number);
  return found != texts.translation.end() ? found->second : kernel::FromUtf8(id.english);
}

void SetTranslation(Translation translation) {
  DisplayTexts& texts = kernel::OfProcess<DisplayTexts>();
  std::lock_guard guard(texts.lock);
  texts.translation = std::move(translation);
}

}  // namespace gui
