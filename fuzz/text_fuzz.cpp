// Texts as people and files give them: conversions undo each other, comparisons agree with the
// tables letter by letter, and nothing reads beyond a text's end.
#include <cstdlib>

#include "kernel/date.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

// The input is cut at its first line end into two texts, which are put through pairs of functions
// that must agree. Conversions run on the whole input, comparisons on the two parts.
std::string FoldEach(std::string text) {
  for (char& c : text) c = kernel::FoldUpper(c);
  return text;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string whole(reinterpret_cast<const char*>(data), size);
  const std::string first = whole.substr(0, whole.find('\n'));
  // Without a line end the second text is empty. Starting at size is still allowed, while size + 1
  // would make substr throw.
  const std::string second = whole.substr(first.size() == size ? size : first.size() + 1);
  const char *a = first.c_str(), *b = second.c_str();

  std::string text;
  if (kernel::FromUtf8(kernel::ToUtf8(whole)) != whole) abort();
  if (kernel::FromUtf8Exactly(whole, &text) && kernel::ToUtf8(text) != whole) abort();

  // Both sides get the C strings, so a zero byte ends the text for each of them alike.
  const int order = FoldEach(a).compare(FoldEach(b));
  const int result = KXStrCompareFold(a, b);
  // Only the signs have to agree, as the functions may return different amounts.
  if ((order < 0) != (result < 0) || (order > 0) != (result > 0)) abort();

  const int by_case = kernel::Upper(first).compare(kernel::Upper(second));
  const int without_case = kernel::CompareNoCase(first, second);
  if ((by_case < 0) != (without_case < 0) || (by_case > 0) != (without_case > 0)) abort();

  char folded[16];
  if (KXStrFoldDiacritics(3, 49, folded, sizeof(folded), a) > sizeof(folded)) abort();
  KXStrMatch(a, b);
  const char* end = nullptr;
  KXStrToLongSep(a, &end);
  // The end may lie just behind the last character, but must have been set.
  if (end < a || end > a + first.size()) abort();
  KXDate date;
  // A date that parses must parse again from its own text.
  if (KXDateParse(a, "dd/mm/yyyy", &date) == 0 &&
      (KXDateParse(kernel::DateText("dd/mm/yyyy", date).c_str(), "dd/mm/yyyy", &date) != 0)) {
    abort();
  }
  return 0;
}
