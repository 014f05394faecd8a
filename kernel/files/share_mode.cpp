#include "kernel/files/share_mode.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <iterator>

#include "kernel/files/patience.h"

namespace kernel {

namespace {

// Bytes that an open locks to set a mark, and how. Whoever may only read a file can set read locks
// alone. So marks of readers are read locks, which many have on one byte; what tells of a writer is
// a write lock, and each writer finds a byte of his own for it.
struct MarkBytes {
  off_t first, count;
  short own;     // the lock that sets the mark
  short others;  // the lock that cannot be had while others have it set
};
constexpr off_t kWriters = 4096;  // the workers of a service may all write one log
constexpr MarkBytes kMarks[] = {{0, 1, F_RDLCK, F_WRLCK},         // kReads
                                {8, kWriters, F_WRLCK, F_RDLCK},  // kWrites
                                {1, 1, F_WRLCK, F_RDLCK},         // kKeepsReadersOut
                                {2, 1, F_RDLCK, F_WRLCK}};        // kKeepsWritersOut
constexpr off_t kFirstByte = off_t{1} << 62;
constexpr off_t kAllBytes = 8 + kWriters;
// An open holds this byte while it sets its marks and looks at those of others. Writers hold it
// alone, so two opens that stand against each other never both fail.
constexpr off_t kGate = 3;

struct flock Range(short type, off_t byte, off_t count = 1) {
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = kFirstByte + byte;
  lock.l_len = count;
  return lock;
}

bool Lock(int file, short type, off_t byte, off_t count = 1) {
  struct flock lock = Range(type, byte, count);
  return fcntl(file, F_OFD_SETLK, &lock) == 0;
}

// Who keeps this open from having a byte. Programs outside the suite lock whole files, which covers
// these bytes too, and for as long as they like.
enum class Holder { kNobody, kSuite, kStranger };

Holder HolderOf(int file, short type, off_t byte, off_t count = 1) {
  struct flock lock = Range(type, byte, count);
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

bool Set(int file, const MarkBytes& mark) {
  for (off_t byte = mark.first; byte < mark.first + mark.count; ++byte) {
    if (Lock(file, mark.own, byte)) return true;
  }
  return false;
}

// False when another open stands against the marks.
bool Mark(int file, bool writing, unsigned marks) {
  const short gate = writing ? F_WRLCK : F_RDLCK;
  if (HolderOf(file, gate, kGate) == Holder::kStranger) return false;
  bool has_locks = true;
  const bool passes = TryForSomeSeconds([&] {
    if (Lock(file, gate, kGate)) return true;
    has_locks = errno == EAGAIN || errno == EACCES;
    return !has_locks;
  });
  if (!passes || !has_locks) return passes;
  bool free = true;
  for (unsigned bit = 0; bit < std::size(kMarks); ++bit) {
    const MarkBytes& mark = kMarks[bit];
    if (marks & 1U << bit && !Set(file, mark)) free = false;
    // A stranger who has let this open pass the gate only reads, and so does this open.
    if (StandingAgainst(marks) & 1U << bit &&
        HolderOf(file, mark.others, mark.first, mark.count) == Holder::kSuite) {
      free = false;
    }
  }
  if (!(marks & kReplaces)) Lock(file, F_UNLCK, kGate);
  return free;
}

// A named pipe is opened without waiting for its other end, a terminal without becoming the
// program's own, and a file that another program has on lease once that has given it back.
int OpenAtOnce(const std::string& host_path, int flags, unsigned access) {
  int file = -1;
  const bool is_answered = TryForSomeSeconds([&] {
    file = open(host_path.c_str(), flags | O_CLOEXEC | O_NONBLOCK | O_NOCTTY, access);
    return file != -1 || errno != EWOULDBLOCK;
  });
  if (!is_answered) errno = EBUSY;
  return file;
}

}  // namespace

int OpenShared(const std::string& host_path, int flags, unsigned marks, unsigned access) {
  for (int attempt = 1;; ++attempt) {
    int file = OpenAtOnce(host_path, flags, access);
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
  Lock(file, F_UNLCK, 0, kAllBytes);
  close(file);
}

}  // namespace kernel
