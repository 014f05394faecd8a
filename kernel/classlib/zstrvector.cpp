#include "kernel/classlib/zstrvector.h"

#include <algorithm>
#include <new>

#include "kernel/text/text.h"

int ZStrVector::Compare(const std::string& a, const char* b) const {
  return no_case_ ? kernel::CompareNoCase(a, b) : a.compare(b);
}

bool ZStrVector::Find(const char* text, uint32_t* position) const {
  auto place = std::find_if(texts_.begin(), texts_.end(), [&](const std::string& present) {
    return Compare(present, kernel::OrEmpty(text)) == 0;
  });
  if (place == texts_.end()) return false;
  if (position != nullptr) *position = static_cast<uint32_t>(place - texts_.begin());
  return true;
}

KXStatus ZStrVector::Add(const char* text) {
  if (text == nullptr) text = "";
  if ((flags_ & kZUnique) != 0 && Find(text)) return 1;
  auto place = texts_.end();
  if ((flags_ & kZSorted) != 0) {
    place = std::find_if(texts_.begin(), texts_.end(),
                         [&](const std::string& present) { return Compare(present, text) > 0; });
  }
  try {
    texts_.emplace(place, text);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

const char* ZStrVector::Get(uint32_t position) const {
  return position < texts_.size() ? texts_[position].c_str() : nullptr;
}

void ZStrVector::Delete(uint32_t position) {
  if (position < texts_.size()) texts_.erase(texts_.begin() + position);
}
