#include "kernel/logs/engine_log.h"

#include <openssl/crypto.h>
#include <sys/stat.h>

#include <memory>
#include <mutex>
#include <set>
#include <string_view>

#include "kernel/bytes.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/files/append_file.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/cipher.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

std::atomic<uint32_t> KXTraceFlags = 0;

namespace {

constexpr KXStatus kLogNotOpened = -13002;
constexpr KXStatus kNoKey = -13003;
constexpr KXStatus kNotSent = -13004;
constexpr KXStatus kBadHandle = -13005;

constexpr std::string_view kHead = "KXELG001";
constexpr size_t kRecordExtra = kernel::Cipher::kNonceSize + kernel::Cipher::kTagSize;

// The key of a file that nobody but its owner may read; null when there is none.
std::unique_ptr<kernel::Cipher> ReadKey(const std::string& name) {
  KXFileHandle handle = -1;
  if (name.empty() ||
      KXFileOpen(nullptr, "!", name.c_str(), nullptr, kFileShareRead, &handle) < 0) {
    return nullptr;
  }
  kernel::File file(handle);
  struct stat facts;
  if (fstat(handle, &facts) != 0 || (facts.st_mode & 077) != 0) return nullptr;
  char digits[80];
  size_t length = KXFileReadAvail(handle, digits, sizeof digits);
  auto cipher = kernel::Cipher::FromDigits({digits, length});
  OPENSSL_cleanse(digits, sizeof digits);
  return cipher;
}

struct EngineLog {
  std::mutex mutex;
  std::set<uint32_t> handles;
  uint32_t last_handle = 0;
  std::atomic<bool> failure_reported = false;
  bool in_clear = false;  // to the kernel log, as the settings ask for
  std::unique_ptr<kernel::Cipher> cipher;
  kernel::AppendFile file;

  // After a failure all is as before.
  KXStatus Open(KXIni& settings, std::string* detail);
  // Reports nothing: a report calls the log's callback, which must not find the lock held.
  KXStatus Register(KXELGRegister& request, std::string* detail);
};

EngineLog& TheEngineLog() { return kernel::OfProcess<EngineLog>(); }

KXStatus EngineLog::Open(KXIni& settings, std::string* detail) {
  std::string name = kernel::IniValue(settings, KXRunTimeSection(), "EngineLogFile", "kxelg.enc");
  in_clear = name.empty();
  if (in_clear) return 0;

  *detail = kernel::IniValue(settings, KXRunTimeSection(), "EngineLogKey");
  std::unique_ptr<kernel::Cipher> key = ReadKey(*detail);
  if (!key) {
    if (detail->empty()) *detail = "EngineLogKey";
    *detail += ": expected 64 hexadecimal digits, in a file that only you may read (chmod 600)";
    return kNoKey;
  }
  if (KXFileMakeName(detail, "!", name.c_str(), nullptr) < 0 ||
      file.Open(detail->c_str(), kHead) < 0) {
    return kLogNotOpened;
  }
  cipher = std::move(key);
  return 0;
}

KXStatus EngineLog::Register(KXELGRegister& request, std::string* detail) {
  const KXErrorSuppression reported_by_caller;
  std::lock_guard guard(mutex);
  if (handles.empty()) {
    KXIni settings;
    RETURN_IF_ERROR(kernel::LogSettings(request.settings, &settings));
    RETURN_IF_ERROR(Open(settings, detail));
  }
  request.handle = *handles.insert(++last_handle).first;
  return 0;
}

std::atomic<KXELGSender> sender = nullptr;

}  // namespace

KXStatus KXELG_Request(KXELGRegister& request) {
  request.handle = 0;
  KXRegisterLibrary("KXELGLD", "1.00", "1.60-");
  return kernel::AtDoor([&] {
    std::string detail;
    const KXStatus failure = TheEngineLog().Register(request, &detail);
    if (failure != 0 && !TheEngineLog().failure_reported.exchange(true)) {
      KXReportError(failure, detail.c_str());
    }
    return 0;  // searches go on
  });
}

KXStatus KXELG_Request(KXELGEnd& request) {
  if (request.handle == 0) return 0;  // of a registration that found no key
  EngineLog& log = TheEngineLog();
  {
    std::lock_guard guard(log.mutex);
    if (log.handles.erase(request.handle) != 0) {
      if (log.handles.empty()) {
        log.file.Close();
        log.cipher.reset();
      }
      return 0;
    }
  }
  return KXReportError(kBadHandle);
}

void KXELG_Log(uint32_t handle, const char* text) try {
  if (handle == 0) return;
  EngineLog& log = TheEngineLog();
  std::unique_lock lock(log.mutex);
  if (!log.handles.contains(handle)) return;
  if (log.in_clear) {
    lock.unlock();
    KXLogWrite(text);
    return;
  }
  char time[32];
  KXTimeStampText(time);
  auto sealed = log.cipher->Seal(std::string(time) + " " + std::to_string(handle) + " " +
                                 kernel::OrEmpty(text));
  if (!sealed) return;
  ByteWriter record;
  record.U32(static_cast<uint32_t>(sealed->size() - kRecordExtra));
  record.Bytes({reinterpret_cast<const uint8_t*>(sealed->data()), sealed->size()});
  (void)log.file.Append({reinterpret_cast<const char*>(record.View().data()), record.Size()});
} catch (const std::bad_alloc&) {
  // The search that logs goes on.
}

KXStatus KXELG_Read(const char* file, const char* key,
                    const std::function<void(const char*)>& line) {
  auto cipher = kernel::Cipher::FromDigits(kernel::OrEmpty(key));
  if (!cipher) return KXReportError(kNoKey);
  KXFileHandle handle = -1;
  KXStatus status = KXFileOpen(nullptr, "!", file, nullptr, kFileShareAll, &handle);
  if (status < 0) return status;
  kernel::File opened(handle);
  uint64_t left = KXFileSeekEnd(handle);
  RETURN_IF_ERROR(KXFileSeek(handle, 0));

  char head[kHead.size()];
  if (KXFileReadAvail(handle, head, sizeof head) != sizeof head ||
      std::string_view(head, sizeof head) != kHead) {
    return KXReportError(kDataFileDamaged, file);
  }
  left -= sizeof head;
  while (left > 0) {
    uint8_t length_bytes[4];
    size_t read = KXFileReadAvail(handle, length_bytes, sizeof length_bytes);
    uint64_t length = ByteReader(length_bytes, read).U32() + uint64_t{kRecordExtra};
    if (read != sizeof length_bytes || length > left - read) {
      return KXReportError(kDataFileDamaged, file);
    }
    std::string sealed(length, '\0');
    status = KXFileRead(handle, sealed.data(), sealed.size());
    if (status < 0) return status;
    auto text = cipher->Open(sealed);
    if (!text) return KXReportError(kDataFileDamaged, file);
    line(text->c_str());
    left -= read + length;
  }
  return 0;
}

KXStatus KXELG_TraceAppend(KXELGTrace& trace, const char* text) {
  constexpr size_t kRoom = sizeof trace.text - 1;
  std::string_view rest = kernel::OrEmpty(text);
  while (!rest.empty()) {
    if (trace.used > 0 && rest.size() > kRoom - trace.used) {
      KXStatus status = KXELG_SendTrace(trace);
      trace.used = 0;
      if (status < 0) return KXReportError(kNotSent);
    }
    size_t length = rest.copy(trace.text + trace.used, kRoom - trace.used);
    trace.used += static_cast<uint32_t>(length);
    trace.text[trace.used] = '\0';
    rest.remove_prefix(length);
  }
  return 0;
}

KXStatus KXELG_SendTrace(KXELGTrace& trace) {
  KXELGSender send = sender;
  if (trace.connection == nullptr || send == nullptr) return 0;
  trace.text[trace.used] = '\0';  // the caller may have emptied it
  return send(trace.connection, kTraceMessage, 0x80000000, trace.text, trace.used + 1);
}

void KXELG_SetSender(KXELGSender new_sender) { sender = new_sender; }
