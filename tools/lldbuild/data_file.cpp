#include "tools/lldbuild/data_file.h"

#include <fstream>
#include <iterator>
#include <optional>

#include "kernel/error.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/dictionary_listing.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

using datafiles::FileImage;
using datafiles::FileKind;

namespace {

std::string Extension(const std::filesystem::path& file) {
  return kernel::Lower(file.extension().string());
}

std::optional<FileKind> KindOf(const std::filesystem::path& file) {
  constexpr std::pair<const char*, FileKind> kKinds[] = {
      {".tpx", FileKind::kWords}, {".dts", FileKind::kTree}, {".ads", FileKind::kAdditional}};
  for (const auto& [extension, kind] : kKinds) {
    if (Extension(file) == extension) return kind;
  }
  return std::nullopt;
}

}  // namespace

bool IsStore(const std::filesystem::path& file) { return KindOf(file).has_value(); }

bool IsExtraData(const std::filesystem::path& file) {
  return Extension(file) == ".dap" || Extension(file) == ".sdp";
}

ListIndex ListingOf(const std::filesystem::path& file) {
  constexpr std::pair<const char*, ListIndex> kListings[] = {{".kfx", ListKeyFile},
                                                             {".bkx", ListDictionary},
                                                             {".bkb", ListDictionary},
                                                             {".abk", ListAddressBook}};
  for (const auto& [extension, list] : kListings) {
    if (Extension(file) == extension) return list;
  }
  return nullptr;
}

KXStatus ReadWholeFile(const std::filesystem::path& file, std::vector<uint8_t>* bytes) {
  std::ifstream stream(file, std::ios::binary);
  if (!stream) return ReadingFailure(file);
  bytes->assign(std::istreambuf_iterator<char>(stream), {});
  return stream.bad() ? kReadFailed : 0;
}

KXStatus MapStore(const std::filesystem::path& file, std::unique_ptr<const FileImage>* image) {
  std::optional<FileKind> kind = KindOf(file);
  if (!kind) return datafiles::kOtherFormat;
  return FileImage::Map(file.parent_path().c_str(), file.filename().c_str(), *kind, image);
}

}  // namespace lldbuild
