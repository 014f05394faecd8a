#include "api/exported_call.h"

#include <algorithm>

#include "api/zelcore.h"

namespace api {
namespace {

constexpr int32_t kTextRoom = 1024;  // in both directions, with the NUL
constexpr const char* kNegative = "Negative values are not allowed";

}  // namespace

void ExportedCall::Handle(int32_t handle) {
  In("Handle (viHandle)", handle);
  CheckHandle(handle);
}

std::string ExportedCall::In(const char* display_name, const char* text) {
  char own[kTextRoom];
  KXApiArgTextInNull(display_name, text, own, sizeof own);
  return own;
}

void ExportedCall::CheckHandle(int32_t handle) {
  NotNegative(handle, "viHandle");
  if (handle == 0) Fail(KX_ERR_BAD_HANDLE, "viHandle", "Invalid handle passed");
}

void ExportedCall::Check(bool holds, const char* name, const char* complaint) {
  if (!holds) Fail(KX_ERR_BAD_PARAMETER, name, complaint);
  next_decides_ = false;
}

void ExportedCall::NotNegative(int32_t value, const char* name) {
  Check(value >= 0, name, kNegative);
}

void ExportedCall::NotNull(const Buffer& buffer, const char* complaint) {
  Check(buffer.target != nullptr || buffer.length == 0, buffer.name, complaint);
}

void ExportedCall::Fail(KXStatus code, const char* name, const char* complaint) {
  KXReportError(code, std::string(name) + ": " + complaint);
  if (IsGood() || next_decides_) status_ = code;
}

void ExportedCall::Out(const char* display_name, Buffer& buffer) {
  const int32_t room = std::clamp(buffer.length, 0, kTextRoom);
  if (room > 0 && buffer.text.size() >= static_cast<size_t>(room) && buffer.name != nullptr) {
    KXReportError(KX_ERR_TRUNCATED,
                  std::string(buffer.name) + ": Buffer too small, truncation occurred");
  }
  KXApiArgTextOutEx(display_name, buffer.target, 0, buffer.text.c_str(), room);
}

}  // namespace api
