#include "kernel/classlib/zstring.h"

#include <new>

#include "kernel/text/text.h"

KXStatus ZString::Assign(const char* text) {
  try {
    text_ = kernel::OrEmpty(text);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

KXStatus ZString::Append(const char* text) {
  try {
    text_ += kernel::OrEmpty(text);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

void ZString::Trim() { text_ = std::string(kernel::Trim(text_)); }
void ZString::MakeUpper() { text_ = kernel::Upper(text_); }
int ZString::Compare(const char* text) const { return text_.compare(kernel::OrEmpty(text)); }
int ZString::CompareNoCase(const char* text) const {
  return kernel::CompareNoCase(text_, kernel::OrEmpty(text));
}
