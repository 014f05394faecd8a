#include "kernel/list.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <span>

#include "kernel/error.h"
#include "kernel/memory.h"
#include "kernel/text/text.h"

int KXCompareText(const void* a, const void* b, void*) {
  return std::strcmp(static_cast<const char*>(a), static_cast<const char*>(b));
}

int KXCompareTextNoCase(const void* a, const void* b, void*) {
  return kernel::CompareNoCase(static_cast<const char*>(a), static_cast<const char*>(b));
}

int KXCompareTextFold(const void* a, const void* b, void*) {
  return KXStrCompareFold(static_cast<const char*>(a), static_cast<const char*>(b));
}

// Items of a fixed size stand one after another in `fixed`, so that short lists of them are quick
// to search and change. Texts and length-prefixed items are blocks of their own.
struct KXList {
  using Block = std::basic_string<char, std::char_traits<char>, kernel::Allocator<char>>;

  KXList(uint32_t list_flags, KXCompare list_compare, size_t size, void* compare_context)
      : flags(list_flags), compare(list_compare), item_size(size), context(compare_context) {}

  const uint32_t flags;
  const KXCompare compare;
  const size_t item_size;  // 0 for items that each have their own
  void* const context;
  std::vector<char, kernel::Allocator<char>> fixed;
  std::vector<Block, kernel::Allocator<Block>> blocks;
  KXListCallback callback = nullptr;
  void* callback_context = nullptr;

  bool Has(uint32_t flag) const { return (flags & flag) != 0; }
  bool Sorted() const { return compare != nullptr && !Has(kListUnsorted); }

  bool Holds(const char* item) const {
    return !std::less()(item, fixed.data()) && std::less()(item, fixed.data() + fixed.size());
  }

  uint32_t Count() {
    if (callback != nullptr) {
      void* none = nullptr;
      return static_cast<uint32_t>(
          callback(this, KXListAction::kCount, 0, &none, callback_context));
    }
    return static_cast<uint32_t>(item_size != 0 ? fixed.size() / item_size : blocks.size());
  }

  // The item as callers and compare functions see it. Release it after use.
  void* Fetch(uint32_t position) {
    void* item = nullptr;
    if (callback != nullptr) {
      callback(this, KXListAction::kFetch, position, &item, callback_context);
    } else if (item_size == 0) {
      item = blocks[position].data();
    } else if (Has(kListPointers)) {
      std::memcpy(&item, &fixed[position * item_size], sizeof(item));
    } else {
      item = &fixed[position * item_size];
    }
    return item;
  }
  void Release(uint32_t position) {
    void* none = nullptr;
    if (callback != nullptr) {
      callback(this, KXListAction::kRelease, position, &none, callback_context);
    }
  }

  // The bytes that stand for an item of a caller.
  std::span<const char> Bytes(const void* const& item) const {
    if (Has(kListPointers)) return {reinterpret_cast<const char*>(&item), item_size};
    const auto* bytes = static_cast<const char*>(item);
    if (item_size != 0) return {bytes, item_size};
    if (!Has(kListLengthPrefixed)) return std::string_view(kernel::OrEmpty(bytes));
    uint16_t length;
    std::memcpy(&length, bytes, sizeof(length));
    return {bytes, sizeof(length) + length};
  }

  int Order(const void* key, uint32_t position) {
    const void* item = Fetch(position);
    int order = Has(kListDescending) ? compare(item, key, context) : compare(key, item, context);
    Release(position);
    return order;
  }

  // The first position whose item stands behind the key, or is equal to it when not `after_equal`.
  uint32_t Bound(const void* key, uint32_t count, bool after_equal) {
    uint32_t first = 0, last = count;
    while (first < last) {
      uint32_t middle = first + (last - first) / 2;
      int order = Order(key, middle);
      if (order > 0 || (order == 0 && after_equal)) {
        first = middle + 1;
      } else {
        last = middle;
      }
    }
    return first;
  }

  bool Find(const void* key, uint32_t count, uint32_t* position) {
    *position = count;
    if (compare == nullptr) return false;
    if (Sorted()) {
      *position = Bound(key, count, false);
      return *position < count && Order(key, *position) == 0;
    }
    for (uint32_t i = 0; i < count; ++i) {
      if (Order(key, i) != 0) continue;
      *position = i;
      return true;
    }
    return false;
  }
};

KXList* KXListCreate(uint32_t flags, KXCompare compare, int32_t item_size, void* context) {
  size_t size = item_size > 0 ? static_cast<size_t>(item_size) : 0;
  if ((flags & kListPointers) != 0) size = sizeof(void*);
  if ((flags & kListLengthPrefixed) != 0) size = 0;
  if (KXStressFailure(gtStressMemAlloc)) return nullptr;
  try {
    return std::make_unique<KXList>(flags, compare, size, context).release();
  } catch (const std::bad_alloc&) {
    return nullptr;
  }
}

void KXListDestroy(KXList* list) {
  kernel::NoStress while_deleting;
  std::unique_ptr<KXList> owned(list);
}

void KXListClear(KXList* list) {
  if (list == nullptr) return;
  kernel::NoStress while_emptying;
  list->fixed.clear();
  list->blocks.clear();
}

uint32_t KXListCount(const KXList* list) {
  return list != nullptr ? const_cast<KXList*>(list)->Count() : 0;
}

KXStatus KXListAdd(KXList* list, const void* item, uint32_t* position) {
  if (list == nullptr) return kOutOfMemory;
  uint32_t count = list->Count(), place = count;
  bool present = list->Has(kListUnique) && list->Find(item, count, &place);
  if (!present && list->Sorted()) {
    place = list->Bound(item, count, !list->Has(kListDescending));
  }
  if (position != nullptr) *position = place;
  return present ? 0 : KXListInsert(list, place, item);
}

KXStatus KXListInsert(KXList* list, uint32_t position, const void* item) {
  if (list == nullptr) return kOutOfMemory;
  if (list->callback != nullptr || position > list->Count()) return kNoSuchItem;
  std::span<const char> bytes = list->Bytes(item);
  try {
    if (list->item_size != 0) {
      std::string own;  // an item of this very list moves while room is made for its copy
      if (list->Holds(bytes.data())) bytes = own.assign(bytes.begin(), bytes.end());
      auto place = list->fixed.begin() + static_cast<ptrdiff_t>(position * list->item_size);
      list->fixed.insert(place, bytes.begin(), bytes.end());
    } else {
      list->blocks.emplace(list->blocks.begin() + position, bytes.data(), bytes.size());
    }
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

KXStatus KXListSetItem(KXList* list, uint32_t position, const void* item) {
  if (list == nullptr || list->callback != nullptr || position >= list->Count()) return kNoSuchItem;
  std::span<const char> bytes = list->Bytes(item);
  try {
    if (list->item_size != 0) {
      std::memmove(&list->fixed[position * list->item_size], bytes.data(), bytes.size());
    } else {
      list->blocks[position].assign(bytes.data(), bytes.size());
    }
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

KXStatus KXListDelete(KXList* list, uint32_t position) {
  if (list == nullptr || list->callback != nullptr || position >= list->Count()) return kNoSuchItem;
  if (list->item_size != 0) {
    auto first = list->fixed.begin() + static_cast<ptrdiff_t>(position * list->item_size);
    list->fixed.erase(first, first + static_cast<ptrdiff_t>(list->item_size));
  } else {
    list->blocks.erase(list->blocks.begin() + position);
  }
  return 0;
}

KXStatus KXListGetItem(const KXList* list, uint32_t position, void* buffer, size_t size) {
  if (position >= KXListCount(list)) return kNoSuchItem;
  auto* source = const_cast<KXList*>(list);
  const void* item = source->Fetch(position);
  std::span<const char> bytes = source->Bytes(item);
  if (source->item_size == 0 && !source->Has(kListLengthPrefixed)) {
    KXStrCopy(static_cast<char*>(buffer), bytes.data(), size);
  } else {
    std::memcpy(buffer, bytes.data(), std::min(size, bytes.size()));
  }
  source->Release(position);
  return 0;
}

void* KXListItemPtr(KXList* list, uint32_t position) {
  return position < KXListCount(list) ? list->Fetch(position) : nullptr;
}

void KXListItemRelease(KXList* list, uint32_t position) {
  if (list != nullptr) list->Release(position);
}

KXStatus KXListFind(KXList* list, const void* key, int32_t count, int32_t* position, bool* found) {
  *position = -1;
  *found = false;
  if (list == nullptr) return 0;
  uint32_t searched = std::min(static_cast<uint32_t>(count), list->Count()), place;
  *found = list->Find(key, searched, &place);
  *position = static_cast<int32_t>(place);
  return 0;
}

KXStatus KXListAddLines(KXList* list, const char* text) {
  constexpr size_t kLongestLine = 199;
  char line[kLongestLine + 1];
  for (const char* rest = text; rest != nullptr && *rest != 0;) {
    rest = KXStrToken(line, rest, sizeof line, '\n');
    *std::remove(line, line + std::strlen(line), '\r') = 0;
    RETURN_IF_ERROR(KXListAdd(list, line));
  }
  return 0;
}

void KXListSetCallback(KXList* list, KXListCallback callback, void* context) {
  KXListClear(list);
  list->callback = callback;
  list->callback_context = context;
}

void KXQuickSort(void* base, size_t count, size_t size, KXCompare compare, void* context) {
  auto* items = static_cast<char*>(base);
  std::vector<const char*> order(count);
  for (size_t i = 0; i < count; ++i) order[i] = items + i * size;
  std::stable_sort(order.begin(), order.end(),
                   [&](const char* a, const char* b) { return compare(a, b, context) < 0; });
  std::vector<char> sorted;
  sorted.reserve(count * size);
  for (const char* item : order) sorted.insert(sorted.end(), item, item + size);
  std::copy(sorted.begin(), sorted.end(), items);
}

void* KXBinarySearch(const void* key, const void* base, size_t count, size_t size,
                     KXCompare compare, void* context) {
  const auto* items = static_cast<const char*>(base);
  while (count > 0) {
    const char* middle = items + count / 2 * size;
    int order = compare(key, middle, context);
    if (order == 0) return const_cast<char*>(middle);
    if (order > 0) {
      items = middle + size;
      --count;
    }
    count /= 2;
  }
  return nullptr;
}

namespace kernel {

std::vector<std::string> ListTexts(KXList* list) {
  std::vector<std::string> texts;
  for (uint32_t i = 0; i < KXListCount(list); ++i) {
    texts.emplace_back(static_cast<const char*>(KXListItemPtr(list, i)));
    KXListItemRelease(list, i);
  }
  return texts;
}

KXList* NewTextList(const std::vector<std::string>& texts) {
  List list(KXListCreate(kListUnsorted, nullptr, kListTexts));
  for (const std::string& text : texts) {
    if (KXListAdd(list.get(), text.c_str()) != 0) return nullptr;
  }
  return list.release();
}

}  // namespace kernel
