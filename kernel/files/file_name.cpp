// Full names from directory, name and extension. Only texts: nothing here looks at the disk.
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using kernel::OrEmpty;

namespace {

constexpr size_t kLongestName = 4095;  // of this system's paths

// A dot counts only behind the first character of the last part: the one in "C:\data.d\gbr"
// belongs to the directory, and ".ini" has no extension. "gbr." has an empty one, so with "dts"
// the dot is cut off and nothing is added.
void SetExtension(std::string_view extension, std::string* name) {
  const bool replace = extension.starts_with('!');
  if (replace) extension.remove_prefix(1);
  if (extension.starts_with('.')) extension.remove_prefix(1);
  if (replace && kernel::EqualNoCase(extension, "DLL")) extension = "so";

  const size_t start = static_cast<size_t>(KXFileNamePart(name->c_str()) - name->c_str());
  const size_t dot = name->rfind('.');
  const bool has_one = dot != std::string::npos && dot > start && name->substr(start) != "..";
  if (has_one && (replace || dot + 1 == name->size())) name->resize(dot);
  if (!extension.empty() && (replace || !has_one)) name->append(".").append(extension);
}

}  // namespace

KXStatus KXFileMakeName(std::string* out, const char* directory, const char* name,
                        const char* extension) {
  std::string_view rest = OrEmpty(name);
  if (rest.empty()) return kInvalidFileName;
  if (kernel::IsDeviceName(rest)) {
    *out = std::string(rest);
    return 0;
  }
  // Built apart from `out`, since `name` or `directory` may point into it and a failure has to
  // leave it as it was.
  std::string full;
  if (rest[0] == '!' || rest[0] == '$') {
    full = OrEmpty(rest[0] == '!' ? KXHomeDir() : KXDataDir());
    do {
      rest.remove_prefix(1);
    } while (!rest.empty() && kernel::IsSeparator(rest[0]));
  } else if (!kernel::IsAbsolutePath(rest)) {
    // A relative directory goes through this method itself, with no directory of its own, so it
    // ends there: "sub" comes below the current directory and "!" becomes the home.
    if (*OrEmpty(directory) == 0) {
      full = kernel::CurrentDirectory();
    } else
      RETURN_IF_ERROR(KXFileMakeName(&full, nullptr, directory, nullptr));
  }
  // Nothing is left of "!" or "$" alone, which then stands for the directory itself.
  if (!rest.empty()) full = kernel::JoinPath(full, rest);
  if (extension != nullptr) SetExtension(extension, &full);
  if (kernel::HasDriveLetter(full) && !kernel::FindDrive(full)) return kInvalidDrive;
  if (full.size() > kLongestName) return kInvalidFileName;
  *out = std::move(full);
  return 0;
}

// The result points into `path`, so SetExtension can take its distance from the start as an index.
const char* KXFileNamePart(const char* path) {
  std::string_view text = OrEmpty(path);
  size_t before = text.find_last_of("/\\");
  if (before == std::string_view::npos) before = kernel::HasDriveLetter(text) ? 1 : before;
  return text.data() + (before + 1);  // npos + 1 is 0
}
