#include "apps/zelhook/shared_area.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <new>
#include <optional>
#include <sstream>

#include "apps/zelhook/log.h"

namespace hook {
namespace {

// Part of the area's name: libraries that disagree about its fields must not meet.
constexpr int kAreaVersion = 2;

// None for a process that has ended, even if nobody has collected it yet.
std::optional<uint64_t> StartTimeOf(uint32_t id) {
  constexpr int kFieldsBetweenStateAndStart = 18;
  std::string line;
  std::getline(std::ifstream("/proc/" + std::to_string(id) + "/stat"), line, '\0');

  // The program's name stands in brackets before the state, and may hold anything.
  std::istringstream fields(line.substr(line.rfind(')') + 1));
  std::string state, skipped;
  fields >> state;
  for (int i = 0; i < kFieldsBetweenStateAndStart; ++i) fields >> skipped;
  uint64_t start_time = 0;
  return fields >> start_time && state != "Z" ? std::optional(start_time) : std::nullopt;
}

// These locks belong to the open file, and change from exclusive to shared without a gap.
bool LockFile(int file, short type, int command) {
  struct flock whole = {};
  whole.l_type = type;
  while (fcntl(file, command, &whole) != 0) {
    if (errno != EINTR) return false;
  }
  return true;
}

bool IsPrivateToUser(int file) {
  struct stat status = {};
  return fstat(file, &status) == 0 && status.st_uid == geteuid() &&
         (status.st_mode & (S_IRWXG | S_IRWXO)) == 0;
}

void MakeRobust(pthread_mutex_t& lock) {
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
  pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
  pthread_mutex_init(&lock, &attributes);
  pthread_mutexattr_destroy(&attributes);
}

}  // namespace

Process Process::Own() {
  const auto own_id = static_cast<uint32_t>(getpid());
  return {own_id, StartTimeOf(own_id).value_or(0)};
}

bool Process::IsAlive() const { return StartTimeOf(id) == start_time; }

std::string SharedAreaName() {
  const char* variable = std::getenv("DISPLAY");
  std::string display = variable != nullptr ? variable : "";
  // ":0.0" and ":0" are one display.
  display = display.substr(0, display.find('.', display.rfind(':')));
  std::ranges::replace(display, '/', '_');
  return "/zelhook" + std::to_string(kAreaVersion) + "-" + std::to_string(geteuid()) + "-" +
         display;
}

SharedMemory::SharedMemory(const std::string& name) : block_(name.empty() ? nullptr : Map(name)) {
  if (block_ != nullptr) return;
  if (!name.empty()) {
    Log(kHookLogError, "Unable to share %s: other programs cannot pop this one up", name.c_str());
  }
  // The process that listens for hot keys is forked from this one, and shares the area still.
  void* memory =
      mmap(nullptr, sizeof(Block), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) throw std::bad_alloc();
  block_ = static_cast<Block*>(memory);
  MakeRobust(block_->lock);
}

// Everybody holds a shared lock on the file, so whoever gets an exclusive one is alone.
SharedMemory::Block* SharedMemory::Map(const std::string& name) {
  file_ = shm_open(name.c_str(), O_RDWR | O_CREAT, S_IRUSR | S_IWUSR);
  if (file_ < 0 || !IsPrivateToUser(file_)) return nullptr;

  const bool is_alone = LockFile(file_, F_WRLCK, F_OFD_SETLK);
  if (!is_alone && !LockFile(file_, F_RDLCK, F_OFD_SETLKW)) return nullptr;

  const bool is_cleared = !is_alone || ftruncate(file_, 0) == 0;
  void* memory = MAP_FAILED;
  if (is_cleared && posix_fallocate(file_, 0, sizeof(Block)) == 0) {
    memory = mmap(nullptr, sizeof(Block), PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
  }
  Block* block = memory == MAP_FAILED ? nullptr : static_cast<Block*>(memory);
  if (is_alone && block != nullptr) MakeRobust(block->lock);
  LockFile(file_, block != nullptr ? F_RDLCK : F_UNLCK, F_OFD_SETLK);
  return block;
}

SharedMemory::~SharedMemory() {
  munmap(block_, sizeof(Block));
  if (file_ >= 0) close(file_);
}

SharedMemory::Locked::Locked(SharedMemory& memory) : block_(*memory.block_) {
  if (pthread_mutex_lock(&block_.lock) == EOWNERDEAD) pthread_mutex_consistent(&block_.lock);
}

}  // namespace hook
