// The list that crosses module boundaries: sorted or not, unique or not, of fixed-size items,
// texts, length-prefixed blocks or pointers. Positions count from 0. Not locked: one thread at a
// time. Inside a module a std::vector serves better.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kernel/types.h"

inline constexpr uint32_t kListUnique = 1;
inline constexpr uint32_t kListDescending = 2;
inline constexpr uint32_t kListLengthPrefixed = 4;  // a u16 length in front of the bytes
inline constexpr uint32_t kListUnsorted = 8;        // set by itself without a compare function
inline constexpr uint32_t kListPointers = 0x10;
inline constexpr int32_t kListTexts = -1;  // as item size

struct KXList;
using KXCompare = int (*)(const void* a, const void* b, void* context);
int KXCompareText(const void* a, const void* b, void* context);
int KXCompareTextNoCase(const void* a, const void* b, void* context);
int KXCompareTextFold(const void* a, const void* b, void* context);

KXList* KXListCreate(uint32_t flags, KXCompare compare, int32_t item_size, void* context = nullptr);
void KXListDestroy(KXList* list);
void KXListClear(KXList* list);
uint32_t KXListCount(const KXList* list);

// Copies the item in: by its order, or at the end. In a unique list an equal item is success and
// gives the position of the one present.
[[nodiscard]] KXStatus KXListAdd(KXList* list, const void* item, uint32_t* position = nullptr);
[[nodiscard]] KXStatus KXListInsert(KXList* list, uint32_t position, const void* item);
[[nodiscard]] inline KXStatus KXListInsertAt(KXList* list, uint32_t position, const void* item) {
  return KXListInsert(list, position, item);
}
[[nodiscard]] KXStatus KXListSetItem(KXList* list, uint32_t position, const void* item);
[[nodiscard]] KXStatus KXListDelete(KXList* list, uint32_t position);

// Copies the item out; without a size the buffer must hold the longest item.
[[nodiscard]] KXStatus KXListGetItem(const KXList* list, uint32_t position, void* buffer,
                                     size_t size = SIZE_MAX);
// Valid until the list changes.
void* KXListItemPtr(KXList* list, uint32_t position);
void KXListItemRelease(KXList* list, uint32_t position);

// Position of the first equal item, or where it would be inserted. `count` limits the items
// searched; -1 means all.
[[nodiscard]] KXStatus KXListFind(KXList* list, const void* key, int32_t count, int32_t* position,
                                  bool* found);

// Adds each line of a text, without its line end.
[[nodiscard]] KXStatus KXListAddLines(KXList* list, const char* text);

enum class KXListAction { kCount = 0, kFetch = 1, kRelease = 2 };
// Serves a list that has no items of its own. For kCount the result is the count.
using KXListCallback = int32_t (*)(KXList* list, KXListAction action, uint32_t position,
                                   void** item, void* context);
void KXListSetCallback(KXList* list, KXListCallback callback, void* context);

// Stable, in place; needs memory for a copy of the items and throws std::bad_alloc without it.
void KXQuickSort(void* base, size_t count, size_t size, KXCompare compare, void* context = nullptr);
void* KXBinarySearch(const void* key, const void* base, size_t count, size_t size,
                     KXCompare compare, void* context = nullptr);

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
