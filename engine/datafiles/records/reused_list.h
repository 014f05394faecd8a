// A list whose removed entries keep their memory for the next ones: a record that is filled again
// and again allocates nothing once it has grown. Entries need a Clear() that makes them as new.
#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

namespace datafiles {

template <typename T>
class ReusedList {
 public:
  ReusedList() = default;
  ReusedList(const ReusedList& other) : slots_(other.begin(), other.end()), size_(other.size_) {}
  ReusedList(ReusedList&& other) noexcept
      : slots_(std::move(other.slots_)), size_(std::exchange(other.size_, 0)) {}
  ReusedList& operator=(const ReusedList& other) {
    if (this != &other) Assign(other);
    return *this;
  }
  // The lists change places, so that neither loses its memory.
  ReusedList& operator=(ReusedList&& other) noexcept {
    slots_.swap(other.slots_);
    size_ = std::exchange(other.size_, 0);
    return *this;
  }

  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  T* begin() { return slots_.data(); }
  T* end() { return slots_.data() + size_; }
  const T* begin() const { return slots_.data(); }
  const T* end() const { return slots_.data() + size_; }
  T& operator[](size_t index) { return slots_[index]; }
  const T& operator[](size_t index) const { return slots_[index]; }
  T& front() { return slots_[0]; }
  const T& front() const { return slots_[0]; }
  T& back() { return slots_[size_ - 1]; }
  const T& back() const { return slots_[size_ - 1]; }

  // Memory for so many entries. Short lists grow often, as vectors do.
  void Reserve(size_t size) { slots_.reserve(size); }
  // A new entry at the end. As with a vector, references to other entries end here.
  T& Add() {
    if (size_ == slots_.size()) {
      slots_.emplace_back();
    } else {
      slots_[size_].Clear();
    }
    return slots_[size_++];
  }
  void Assign(std::span<const T> source) {
    if (source.size() > slots_.size()) slots_.resize(source.size());
    std::ranges::copy(source, slots_.begin());
    size_ = source.size();
  }
  void Remove(T* entry) {
    std::rotate(entry, entry + 1, end());
    --size_;
  }
  template <typename Test>
  void RemoveIf(Test test) {
    size_t kept = 0;
    for (size_t i = 0; i < size_; ++i) {
      if (test(slots_[i])) continue;
      if (i != kept) std::swap(slots_[i], slots_[kept]);
      ++kept;
    }
    size_ = kept;
  }
  // Stable, and without a move where the order is right.
  template <typename Less>
  void Sort(Less less) {
    for (T* entry = begin(); entry != end(); ++entry) {
      std::rotate(std::upper_bound(begin(), entry, *entry, less), entry, entry + 1);
    }
  }
  void Clear() { size_ = 0; }

 private:
  std::vector<T> slots_;
  size_t size_ = 0;
};

}  // namespace datafiles
