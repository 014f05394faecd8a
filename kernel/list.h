// The list that crosses module boundaries: of texts, or of items of one fixed size. Positions count
// from 0. Not locked: one thread at a time. Inside a module a std::vector serves better.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kernel/types.h"

inline constexpr size_t kListTexts = 0;  // as item size

struct KXList;

KXList* KXListCreate(size_t item_size);
void KXListDestroy(KXList* list);
void KXListClear(KXList* list);
uint32_t KXListCount(const KXList* list);

// Copies the item to the end.
[[nodiscard]] KXStatus KXListAdd(KXList* list, const void* item);
[[nodiscard]] KXStatus KXListSetItem(KXList* list, uint32_t position, const void* item);
[[nodiscard]] KXStatus KXListDelete(KXList* list, uint32_t position);

// Copies the item out; without a size the buffer must hold the longest item.
[[nodiscard]] KXStatus KXListGetItem(const KXList* list, uint32_t position, void* buffer,
                                     size_t size = SIZE_MAX);
// Valid until the list changes.
void* KXListItemPtr(KXList* list, uint32_t position);
void KXListItemRelease(KXList* list, uint32_t position);

enum class KXListAction { kCount = 0, kFetch = 1, kRelease = 2 };
// Serves a list that has no items of its own. For kCount the result is the count.
using KXListCallback = int32_t (*)(KXList* list, KXListAction action, uint32_t position,
                                   void** item, void* context);
void KXListSetCallback(KXList* list, KXListCallback callback, void* context);

namespace kernel {

struct DestroyList {
  void operator()(KXList* list) const { KXListDestroy(list); }
};
// A list with an owner.
using List = std::unique_ptr<KXList, DestroyList>;

// Text lists to and from vectors, for callers that need no kernel list. A new list is whole, or
// null for want of memory.
std::vector<std::string> ListTexts(KXList* list);
KXList* NewTextList(const std::vector<std::string>& texts = {});

}  // namespace kernel
