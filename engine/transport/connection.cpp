/*
 * Keeps the address and the user data of a connection under one lock, and arranges that stored
 * objects are destroyed only after that lock is released.
 */
#include "engine/transport/connection.h"

#include <algorithm>
#include <utility>

// Members are set in the order of their declaration: numeric_address_ copies the string before
// address_ moves it away. The other way round it would copy a moved-from string.
COMConnection::COMConnection(std::string_view prefix, std::string address, uint32_t number)
    : prefix_(prefix), number_(number), numeric_address_(address), address_(std::move(address)) {}

COMConnection::~COMConnection() { ClearUserData(); }

std::string COMConnection::PlainAddress() const {
  std::lock_guard guard(lock_);
  return address_;
}

void COMConnection::SetAddress(std::string address) {
  std::lock_guard guard(lock_);
  address_.swap(address);
}

std::shared_ptr<void> COMConnection::FindUserData(const void* key) const {
  std::lock_guard guard(lock_);
  for (const Slot& slot : user_data_) {
    if (slot.key == key) return slot.data;
  }
  return nullptr;
}

void COMConnection::StoreUserData(const void* key, std::shared_ptr<void> data) {
  // Declared before the lock, so that the old object goes after it.
  std::shared_ptr<void> old;
  std::lock_guard guard(lock_);
  auto slot = std::ranges::find(user_data_, key, &Slot::key);
  if (slot == user_data_.end()) {
    if (data != nullptr) user_data_.push_back({key, std::move(data)});
    return;
  }
  old = std::move(slot->data);
  if (data == nullptr || data == old) {
    user_data_.erase(slot);
  } else {
    // The new object takes over the old one's place, and with it its turn in ClearUserData.
    slot->data = std::move(data);
  }
}

void COMConnection::ClearUserData() {
  // One by one: a destructor may still look for the data of an older module.
  for (;;) {
    // Declared before the guard, so the object goes after unlocking and its destructor can call
    // FindUserData.
    std::shared_ptr<void> newest;
    std::lock_guard guard(lock_);
    if (user_data_.empty()) return;
    newest = std::move(user_data_.back().data);
    user_data_.pop_back();
  }
}
