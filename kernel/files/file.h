// Files by name, with share modes that hold between programs too, and one position a handle. Reads
// and writes are whole or fail; they report nothing, since only the caller can say what was being
// read. Threads that share a handle use KXFileReadAt.
#pragma once

#include <string>
#include <string_view>

#include "kernel/date.h"
#include "kernel/types.h"

// Flags of KXFileOpen. Without a share flag a reader keeps writers out and a writer keeps everybody
// out.
inline constexpr uint32_t kFileRead = 0;
inline constexpr uint32_t kFileUpdate = 0x1;  // read and write a file that exists
inline constexpr uint32_t kFileCreate = 0x2;  // create, or empty it
inline constexpr uint32_t kFileSequential = 0x20;
inline constexpr uint32_t kFileWrite = 0x40;  // a name beginning "+" appends, any other replaces
inline constexpr uint32_t kFileOwnerOnly = 0x1000;  // nobody else may open a file made by this call
inline constexpr uint32_t kFileShareRead = 0x200000;
inline constexpr uint32_t kFileShareAll = 0x400000;
inline constexpr uint32_t kFileCheckDate = 0x40000000;  // see KXDataVersionText
inline constexpr uint32_t kFileLoadSettings =
    0x80000000;  // its settings become the kernel's current

// What a data file says of itself.
struct KXDataFileInfo {
  std::string date_text;  // `Date` of its settings block
  KXDate date;
  std::string full_name;
};

// Builds a full name: "!" leads to the home, "$" to the data directory; an absolute name ignores
// the directory, and none is the current one; the extension is added to a name without one, "!ext"
// replaces the one it has, and a name that ends in "." stays without. `out` may hold one of the
// parts.
[[nodiscard]] KXStatus KXFileMakeName(std::string* out, const char* directory, const char* name,
                                      const char* extension);
const char* KXFileNamePart(const char* path);

// On failure *handle is -1. Failures are reported with the full name, except -1010: callers look in
// several places. With `info` or a flag for it the file must end in a settings block; `info` then
// says what the block does.
[[nodiscard]] KXStatus KXFileOpen(std::string* full_name, const char* directory, const char* name,
                                  const char* extension, uint32_t flags, KXFileHandle* handle,
                                  KXDataFileInfo* info = nullptr);
[[nodiscard]] inline KXStatus KXFileOpenEx(std::string* full_name, const char* directory,
                                           const char* name, const char* extension, uint32_t flags,
                                           KXFileHandle* handle, KXDataFileInfo* info = nullptr) {
  return KXFileOpen(full_name, directory, name, extension, flags, handle, info);
}
void KXFileClose(KXFileHandle handle);

bool KXFileExists(std::string* full_name, const char* directory, const char* name,
                  const char* extension);
bool KXFileExists(const char* directory, const char* name, const char* extension);
// -1016 while another program writes it or counts on it.
[[nodiscard]] KXStatus KXFileDelete(const char* name);

[[nodiscard]] KXStatus KXFileRead(KXFileHandle handle, void* buffer, size_t count);
size_t KXFileReadAvail(KXFileHandle handle, void* buffer, size_t count);
// Does not use the handle's position.
[[nodiscard]] KXStatus KXFileReadAt(KXFileHandle handle, uint64_t position, void* buffer,
                                    size_t count);
// 1 when a line was read, cut at the size; negative at the end of the file.
[[nodiscard]] KXStatus KXFileReadLn(KXFileHandle handle, char* buffer, size_t size);
[[nodiscard]] KXStatus KXFileWrite(KXFileHandle handle, const void* buffer, size_t count);
// Writes each line feed as CR LF.
[[nodiscard]] KXStatus KXFilePrint(KXFileHandle handle, const char* text);
[[nodiscard]] KXStatus KXFileSeek(KXFileHandle handle, uint64_t position);
uint64_t KXFileSeekEnd(KXFileHandle handle);
uint64_t KXFileTell(KXFileHandle handle);

// The release of the data opened so far: of files opened with kFileCheckDate, which share it, in
// the form "15 March 2006 (Release 2)", else of each data set, "GBR 15 March 2006, USA 2 May 2006".
// Empty before the first. Valid until the thread's next call.
const char* KXDataVersionText();
void KXDataVersionReset();

namespace kernel {

// For KXDataVersionText.
void NoteOpenedData(const std::string& set, const KXDate& date);

// Closes the file when it goes.
class File {
 public:
  File() = default;
  explicit File(KXFileHandle handle) : handle_(handle) {}
  ~File() { KXFileClose(handle_); }
  File(File&& other) noexcept : handle_(other.Release()) {}
  File& operator=(File&& other) noexcept {
    if (this != &other) {
      KXFileClose(handle_);
      handle_ = other.Release();
    }
    return *this;
  }
  KXFileHandle Get() const { return handle_; }
  explicit operator bool() const { return handle_ != -1; }
  KXFileHandle Release() {
    KXFileHandle handle = handle_;
    handle_ = -1;
    return handle;
  }

 private:
  KXFileHandle handle_ = -1;
};

uint64_t FileSize(KXFileHandle handle);
// Every byte of the file, wherever the handle stands.
[[nodiscard]] KXStatus ReadWholeFile(KXFileHandle handle, std::string* content);

// Replaces a file as a whole: writes beside it, syncs and renames. Until that has succeeded the old
// file stays as it is. -1016 while another program writes the file or keeps writers out.
[[nodiscard]] KXStatus ReplaceFile(const std::string& full_name, std::string_view content);
// The same for a file that this program has open to write it, with these flags of KXFileOpen.
// `file` is then the new one, from its start; nobody whom it keeps out gets in between.
[[nodiscard]] KXStatus ReplaceOpenFile(const std::string& full_name, std::string_view content,
                                       uint32_t flags, File* file);
// Removes what programs that were killed while they replaced the file have left beside it, as the
// next one to replace it does.
void RemoveLeftovers(const std::string& full_name);

// The text with its line feeds written as CR LF, as text files hold them.
std::string FileLines(std::string_view text);

}  // namespace kernel
