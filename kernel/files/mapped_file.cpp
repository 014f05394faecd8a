/*
 * Maps files for reading and keeps a list of their ranges that a SIGBUS handler walks without a
 * lock. Open installs the handler, maps the file and enters its range. When a read then touches a
 * page that the file no longer backs, the handler puts empty pages there, marks the range and
 * raises a count. HasChanged looks at the mark, and FilesInUse at the count, to learn whether it
 * must look at its files at once.
 */
#include "kernel/files/mapped_file.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <mutex>
#include <utility>

#include "kernel/date.h"
#include "kernel/error.h"

namespace kernel {

// Where a file lies in memory, for the signal handler. Ranges are never freed, since a handler may
// be looking at them: one without a size waits for the next file. A range gets its size last and
// loses it first.
struct MappedRange {
  std::atomic<uintptr_t> begin = 0;
  std::atomic<size_t> size = 0;
  // True from the start, so that no other thread can take a new range between its entry in the
  // list and its first use.
  std::atomic<bool> is_taken = true;
  std::atomic<bool> is_lost = false;  // bytes of the file were gone when somebody read them
  MappedRange* next = nullptr;
};

namespace {

std::atomic<MappedRange*> all_ranges = nullptr;
std::atomic<uint32_t> losses = 0;
struct sigaction other_action;  // what the program does about SIGBUS otherwise

int64_t ChangeOf(const struct stat& file) {
  return int64_t{file.st_mtim.tv_sec} * 1'000'000'000 + file.st_mtim.tv_nsec;
}

MappedRange* AddRange(std::span<const uint8_t> bytes) {
  MappedRange* range = all_ranges;
  while (range != nullptr && range->is_taken.exchange(true)) range = range->next;
  if (range == nullptr) {
    range = std::make_unique<MappedRange>().release();
    range->next = all_ranges;
    // A failed exchange stores the current head in range->next, so the next try needs no further
    // step.
    while (!all_ranges.compare_exchange_weak(range->next, range)) {
    }
  }
  range->is_lost = false;
  range->begin = reinterpret_cast<uintptr_t>(bytes.data());
  range->size = bytes.size();
  return range;
}

void FreeRange(MappedRange* range) {
  range->size = 0;
  range->is_taken = false;
}

// Puts empty pages where those of a file are gone. Only calls that are safe in a signal handler.
bool Replace(uintptr_t address) {
  for (MappedRange* range = all_ranges; range != nullptr; range = range->next) {
    const size_t size = range->size;
    const uintptr_t begin = range->begin;
    // The size is read a second time because the range may have been freed while begin was read.
    const bool is_here = address >= begin && address - begin < size && range->size == size;
    if (!is_here) continue;
    // The mark comes before the count, so that whoever sees the new count also finds the range
    // marked.
    range->is_lost = true;
    ++losses;
    // With pages of 4096 bytes, a file of 100,000 cut to 5000 first faults at offset 8192; the
    // 91,808 bytes from there to its end are replaced in one go.
    const uintptr_t page = address & ~(static_cast<uintptr_t>(sysconf(_SC_PAGESIZE)) - 1);
    return mmap(reinterpret_cast<void*>(page), begin + size - page, PROT_READ,
                MAP_FIXED | MAP_PRIVATE | MAP_ANONYMOUS, -1, 0) != MAP_FAILED;
  }
  return false;
}

void OnBusError(int number, siginfo_t* about, void* context) {
  // The interrupted code may be about to look at errno, which the calls in Replace can alter.
  const int error = errno;
  const bool is_replaced = Replace(reinterpret_cast<uintptr_t>(about->si_addr));
  errno = error;
  if (is_replaced) return;
  if ((other_action.sa_flags & SA_SIGINFO) != 0) {
    other_action.sa_sigaction(number, about, context);
  } else if (other_action.sa_handler != SIG_DFL && other_action.sa_handler != SIG_IGN) {
    other_action.sa_handler(number);
  } else {
    signal(number, SIG_DFL);
    raise(number);
  }
}

void HandleBusErrors() {
  static std::once_flag once;
  std::call_once(once, [] {
    struct sigaction action = {};
    action.sa_sigaction = OnBusError;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_RESTART;
    // Fetched before the new action is set, since OnBusError may need it from then on.
    sigaction(SIGBUS, nullptr, &other_action);
    sigaction(SIGBUS, &action, nullptr);
  });
}

}  // namespace

uint32_t MappedFile::Losses() { return losses; }

KXStatus MappedFile::Open(const char* directory, const char* name, const char* extension,
                          MappedFile* file) {
  HandleBusErrors();
  MappedFile opened;
  KXFileHandle handle = -1;
  RETURN_IF_ERROR(KXFileOpen(&opened.full_name_, directory, name, extension, kFileRead, &handle));
  opened.file_ = File(handle);
  struct stat found;
  if (fstat(handle, &found) != 0) return KXReportError(kReadFailed, opened.full_name_.c_str());
  opened.id_ = {found.st_dev, found.st_ino, ChangeOf(found)};
  // mmap refuses a length of zero, so an empty file gets neither bytes nor a range.
  if (found.st_size > 0) {
    const auto size = static_cast<size_t>(found.st_size);
    void* bytes = mmap(nullptr, size, PROT_READ, MAP_SHARED, handle, 0);
    if (bytes == MAP_FAILED) return KXReportError(kReadFailed, opened.full_name_.c_str());
    opened.bytes_ = {static_cast<const uint8_t*>(bytes), size};
    opened.range_ = AddRange(opened.bytes_);
  }
  *file = std::move(opened);
  return 0;
}

MappedFile& MappedFile::operator=(MappedFile&& other) noexcept {
  if (this == &other) return *this;
  Unmap();
  full_name_ = std::move(other.full_name_);
  file_ = std::move(other.file_);
  id_ = other.id_;
  bytes_ = std::exchange(other.bytes_, {});
  range_ = std::exchange(other.range_, nullptr);
  return *this;
}

void MappedFile::Unmap() {
  // The range goes first: after munmap the system may give these addresses to something else,
  // which the handler must not cover with empty pages.
  if (range_ != nullptr) FreeRange(std::exchange(range_, nullptr));
  if (!bytes_.empty()) munmap(const_cast<uint8_t*>(bytes_.data()), bytes_.size());
  bytes_ = {};
}

bool MappedFile::HasChanged() const {
  if (range_ != nullptr && range_->is_lost) return true;
  struct stat now;
  return fstat(file_.Get(), &now) != 0 || ChangeOf(now) != id_.changed ||
         static_cast<size_t>(now.st_size) != bytes_.size();
}

void MappedFile::ReadAhead(uint64_t offset, uint64_t length) const {
  const auto page = static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
  // madvise wants the start of a page: with pages of 4096 bytes, offset 5000 and length 100 become
  // 4096 and 1004.
  const uint64_t begin = offset / page * page;
  madvise(const_cast<uint8_t*>(bytes_.data()) + begin, offset + length - begin, MADV_WILLNEED);
}

void FilesInUse::Note(std::shared_ptr<const MappedFile> file) {
  if (noted_ == nullptr) return;
  std::vector<std::weak_ptr<const MappedFile>>& files = noted_->files_;
  std::erase_if(files, [](const auto& known) { return known.expired(); });
  files.push_back(std::move(file));
}

std::shared_ptr<const MappedFile> FilesInUse::LookForChanged() {
  constexpr int64_t kBetweenLooks = 10;  // milliseconds
  const int64_t now = SteadyMilliseconds();
  if (losses_known_ == losses && now < looked_at_ + kBetweenLooks) return nullptr;
  // Noted before the files are looked at, so that a loss during the look makes the next call look
  // again.
  losses_known_ = losses;
  looked_at_ = now;
  for (const auto& noted : files_) {
    std::shared_ptr<const MappedFile> file = noted.lock();
    if (file != nullptr && file->HasChanged()) return file;
  }
  return nullptr;
}

}  // namespace kernel
