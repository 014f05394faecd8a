#include "kernel/files/share_mode.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace kernel {

namespace {

// One byte for each mark, and one that an open holds while it sets its marks and looks at those of
// others. Writers hold that one alone, so two opens that stand against each other never both fail.
constexpr off_t kFirstByte = off_t{1} << 62;
constexpr off_t kGate = 4;
constexpr off_t kAllBytes = 5;

struct flock Range(short type, off_t byte, off_t count = 1) {
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = kFirstByte + byte;
  lock.l_len = count;
  return lock;
}

bool Lock(int file, int command, short type, off_t byte, off_t count = 1) {
  struct flock lock = Range(type, byte, count);
  int result;
  do {
    result = fcntl(file, command, &lock);
  } while (result != 0 && errno == EINTR);
  return result == 0;
}

// Who keeps this open from having a byte. Programs outside the suite lock whole files, which covers
// these bytes too, and for as long as they like.
enum class Holder { kNobody, kSuite, kStranger };

Holder HolderOf(int file, short type, off_t byte) {
  struct flock lock = Range(type, byte);
  if (fcntl(file, F_OFD_GETLK, &lock) != 0 || lock.l_type == F_UNLCK) return Holder::kNobody;
  return lock.l_start >= kFirstByte ? Holder::kSuite : Holder::kStranger;
}

unsigned StandingAgainst(unsigned marks) {
  unsigned against = 0;
  if (marks & kReads) against |= kKeepsReadersOut;
  if (marks & kWrites) against |= kKeepsWritersOut;
  if (marks & kKeepsReadersOut) against |= kReads;
  if (marks & kKeepsWritersOut) against |= kWrites;
  if (marks & kReplaces) against |= kWrites | kKeepsWritersOut;
  return against;
}

// False when another open stands against the marks.
bool Mark(int file, bool writing, unsigned marks) {
  const short gate = writing ? F_WRLCK : F_RDLCK;
  if (HolderOf(file, gate, kGate) == Holder::kStranger) return false;
  if (!Lock(file, F_OFD_SETLKW, gate, kGate)) return true;  // no such locks
  bool free = true;
  for (unsigned bit = 0; bit < 4; ++bit) {
    if (marks & 1U << bit) Lock(file, F_OFD_SETLK, F_RDLCK, bit);
  }
  for (unsigned bit = 0; bit < 4; ++bit) {
    // A stranger who has let this open pass the gate only reads, and so does this open.
    if (StandingAgainst(marks) & 1U << bit && HolderOf(file, F_WRLCK, bit) == Holder::kSuite) {
      free = false;
    }
  }
  if (!(marks & kReplaces)) Lock(file, F_OFD_SETLK, F_UNLCK, kGate);
  return free;
}

}  // namespace

int OpenShared(const std::string& host_path, int flags, unsigned marks, unsigned access) {
  for (int attempt = 1;; ++attempt) {
    int file = open(host_path.c_str(), flags | O_CLOEXEC, access);
    struct stat info;
    if (file == -1 || fstat(file, &info) != 0 || !S_ISREG(info.st_mode)) return file;
    if (!Mark(file, (flags & O_ACCMODE) != O_RDONLY, marks)) {
      CloseShared(file);
      errno = EBUSY;
      return -1;
    }
    // Without a name it was replaced or removed since it was opened: what is written now would be
    // lost. Some file systems never count names, so this is not tried for ever.
    if (fstat(file, &info) != 0 || info.st_nlink > 0 || attempt == 3) return file;
    CloseShared(file);
  }
}

void CloseShared(int file) {
  Lock(file, F_OFD_SETLK, F_UNLCK, 0, kAllBytes);
  close(file);
}

}  // namespace kernel
