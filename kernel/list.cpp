#include "kernel/list.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "kernel/error.h"
#include "kernel/memory.h"
#include "kernel/text/text.h"

struct KXList {
  // The bytes of an item, of a text without its NUL.
  using Item = std::basic_string<char, std::char_traits<char>, kernel::Allocator<char>>;

  explicit KXList(size_t size) : item_size(size) {}

  const size_t item_size;
  std::vector<Item, kernel::Allocator<Item>> items;
  KXListCallback callback = nullptr;
  void* callback_context = nullptr;

  int32_t Call(KXListAction action, uint32_t position, void** item) {
    return callback(this, action, position, item, callback_context);
  }

  uint32_t Count() {
    void* none = nullptr;
    return callback != nullptr ? static_cast<uint32_t>(Call(KXListAction::kCount, 0, &none))
                               : static_cast<uint32_t>(items.size());
  }

  // Release the item after use.
  void* Fetch(uint32_t position) {
    if (callback == nullptr) return items[position].data();
    void* item = nullptr;
    Call(KXListAction::kFetch, position, &item);
    return item;
  }
  void Release(uint32_t position) {
    void* none = nullptr;
    if (callback != nullptr) Call(KXListAction::kRelease, position, &none);
  }

  size_t SizeOf(const void* item) const {
    return item_size != kListTexts ? item_size : std::strlen(static_cast<const char*>(item));
  }
  bool HasOwn(uint32_t position) { return callback == nullptr && position < items.size(); }
};

KXList* KXListCreate(size_t item_size) {
  if (KXStressFailure(gtStressMemAlloc)) return nullptr;
  try {
    return std::make_unique<KXList>(item_size).release();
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
  list->items.clear();
}

uint32_t KXListCount(const KXList* list) {
  return list != nullptr ? const_cast<KXList*>(list)->Count() : 0;
}

KXStatus KXListAdd(KXList* list, const void* item) {
  if (list == nullptr) return kOutOfMemory;
  if (list->callback != nullptr) return kNoSuchItem;
  try {
    // A copy first: the item may be one of this very list, which moves while room is made.
    list->items.push_back(KXList::Item(static_cast<const char*>(item), list->SizeOf(item)));
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

KXStatus KXListSetItem(KXList* list, uint32_t position, const void* item) {
  if (list == nullptr || !list->HasOwn(position)) return kNoSuchItem;
  try {
    list->items[position].assign(static_cast<const char*>(item), list->SizeOf(item));
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

KXStatus KXListDelete(KXList* list, uint32_t position) {
  if (list == nullptr || !list->HasOwn(position)) return kNoSuchItem;
  list->items.erase(list->items.begin() + position);
  return 0;
}

KXStatus KXListGetItem(const KXList* list, uint32_t position, void* buffer, size_t size) {
  if (position >= KXListCount(list)) return kNoSuchItem;
  auto* source = const_cast<KXList*>(list);
  const void* item = source->Fetch(position);
  if (source->item_size == kListTexts) {
    KXStrCopy(static_cast<char*>(buffer), static_cast<const char*>(item), size);
  } else {
    std::memcpy(buffer, item, std::min(size, source->item_size));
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

void KXListSetCallback(KXList* list, KXListCallback callback, void* context) {
  KXListClear(list);
  list->callback = callback;
  list->callback_context = context;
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
  List list(KXListCreate(kListTexts));
  for (const std::string& text : texts) {
    if (KXListAdd(list.get(), text.c_str()) != 0) return nullptr;
  }
  return list.release();
}

}  // namespace kernel
