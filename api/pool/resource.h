// What a pool knows of each thing that it lends out.
#pragma once

#include <cstdint>

template <typename Resource>
class CResourceStore;

namespace api {

inline constexpr uint32_t kLingerForEver = UINT32_MAX;

}  // namespace api

// The public fields belong to the only borrower while there is one, and otherwise to whoever holds
// the lock of the store.
template <typename SignatureType>
class CResource {
 public:
  using Signature = SignatureType;

  CResource() = default;
  CResource(const CResource&) = delete;
  CResource& operator=(const CResource&) = delete;

  // That of the group in which it is filed.
  const Signature& GetSignature() const { return *signature_; }
  bool IsInUse() const { return borrowers_ > 0; }

  bool valid = true;        // false: it is freed when it comes back
  bool persistent = false;  // it is neither expired nor minimised away
  uint32_t linger = 0;      // milliseconds for which it is kept idle; 0: it is not pooled at all
  uint32_t idle_since = 0;  // a tick; it means nothing while the resource is lent

 protected:
  ~CResource() = default;

 private:
  template <typename Resource>
  friend class CResourceStore;

  const Signature* signature_ = nullptr;
  uint32_t borrowers_ = 0;
};
