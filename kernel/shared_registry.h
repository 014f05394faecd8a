// Objects that the whole process shares by name, made at the first use and destroyed at the last:
// data files, outside libraries. Each of the 128 slots has a lock of its own, re-entrant, held
// while constructors and destructors run: they may use the same slot.
#pragma once

#include <string>

#include "kernel/types.h"

inline constexpr uint16_t kSlotDataFile = 1;
inline constexpr uint16_t kSlotDictionary = 3;
inline constexpr uint16_t kSlotCountryTable = 5;
inline constexpr uint16_t kSlotKeyFinder = 10;
inline constexpr uint16_t kSlotDeliveryPoint = 13;
inline constexpr uint16_t kSlotExtraData = 20;
inline constexpr uint16_t kSlotAddressBook = 21;

struct SHRAcquire {
  uint16_t slot = 0;
  std::string key;  // compared exactly
  // The slot keeps the functions of the request that finds it unused. Called at every acquire with
  // the number of holders so far; 0 means that *slot_object must be made. What it leaves in
  // request.object goes to the caller; left empty, the caller gets the slot's object.
  KXStatus (*constructor)(void** slot_object, uint32_t count, SHRAcquire& request) = nullptr;
  // Called at every release with the number of holders left.
  void (*destructor)(void** slot_object, void* released, uint32_t remaining) = nullptr;
  void* argument = nullptr;
  bool mustExist = false;

  void* object = nullptr;
};

struct SHRRelease {
  uint16_t slot = 0;
  std::string key;
  void* object = nullptr;
};

[[nodiscard]] KXStatus SHRRequest(SHRAcquire& request);
[[nodiscard]] KXStatus SHRRequest(SHRRelease& request);
