/*
 * Finds a data file by name, maps it, checks its container and shares the result within the
 * process. OpenImage makes a key from the file's identity with LL2ImageKey and requests an object
 * for it from the shared registry. MakeImage and DropImage, handed over with that request, map the
 * file for the first user and delete the image after the last. FileImage::Map hands out an image
 * only after Check and then CheckSections have passed, so whoever holds one can rely on the header
 * and the section table, both kept as copies.
 */
#include "engine/datafiles/tree/file_image.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "engine/datafiles/messages.h"
#include "engine/datafiles/records/element_data.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/shared_registry.h"
#include "kernel/text/text.h"

namespace datafiles {
namespace {

constexpr unsigned kInTree = 1u << static_cast<unsigned>(FileKind::kTree);
constexpr unsigned kInWords = 1u << static_cast<unsigned>(FileKind::kWords);
constexpr unsigned kInAdditional = 1u << static_cast<unsigned>(FileKind::kAdditional);

// CheckSections goes by these entries. A section whose required_in has the bit of the file's kind
// must be there; any other may be missing, but its entry size is checked if it is present. A
// section with a name not listed here only has to lie within bounds.
struct KnownSection {
  const char* name;
  uint32_t entry_size;
  unsigned required_in;  // kIn... bits
};
constexpr KnownSection kSections[] = {
    {"NODE", sizeof(NodeEntry), kInTree | kInAdditional},
    {"RECS", 1, kInTree | kInAdditional},
    {"TOFF", 4, kInTree | kInAdditional},
    {"TEXT", 1, kInTree | kInAdditional},
    {"WORD", sizeof(WordEntry), kInWords | kInAdditional},
    {"WTXT", 1, kInWords | kInAdditional},
    {"LIST", sizeof(ListEntry), kInWords | kInAdditional},
    {"SKIP", sizeof(SkipEntry), kInWords | kInAdditional},
    {"POST", 1, kInWords | kInAdditional},
    {"SPAN", 1, 0},
    {"SOFF", 4, 0},
    {"TIXI", 1, 0},
    {"GBIT", 1, kInAdditional},
    {"GRNK", 4, kInAdditional},
    {"GRFT", 4, kInAdditional},
    {"MERG", sizeof(MergeEntry), kInAdditional},
};

bool SameName(const SectionEntry& section, const char* name) {
  return std::memcmp(section.name, name, sizeof section.name) == 0;
}

// The field needs no terminating zero: the text ends at the first zero byte or, when there is
// none, after size characters. A name that fills all 8 bytes is therefore read whole.
std::string HeaderText(const char* field, size_t size) { return {field, strnlen(field, size)}; }

// Replaces whatever extension the name has.
const char* Extension(FileKind kind) {
  return kind == FileKind::kTree ? "!dts" : kind == FileKind::kWords ? "!tpx" : "!ads";
}

}  // namespace

KXStatus FileImage::Map(const char* directory, const char* name, FileKind kind,
                        std::unique_ptr<const FileImage>* image) {
  RegisterModule();
  std::unique_ptr<FileImage> opened(new FileImage);
  KXStatus status = kernel::MappedFile::Open(directory, name, Extension(kind), &opened->file_);
  if (status != 0) return status;
  // Must come before the header is read, since a shorter file would be read past its end.
  if (opened->Bytes().size() < sizeof(FileHeader)) return opened->Damaged("header");
  opened->header_ = *reinterpret_cast<const FileHeader*>(opened->Bytes().data());
  status = opened->Check(kind);
  if (status != 0) return status;
  // The date is a decimal number, split here into day, month and year: 20240315 gives 15, 3 and
  // 2024.
  const uint32_t date = opened->Header().date;
  kernel::NoteOpenedData(opened->DataSet(), {static_cast<uint16_t>(date % 100),
                                             static_cast<uint16_t>(date / 100 % 100),
                                             static_cast<uint16_t>(date / 10000)});
  *image = std::move(opened);
  return 0;
}

std::string FileImage::DataSet() const { return HeaderText(Header().name, 8); }
std::string FileImage::Key() const { return HeaderText(Header().key, 3); }

KXStatus FileImage::Check(FileKind kind) {
  const FileHeader& header = Header();
  // Asked before the checksum, so that a file of another format or kind is reported as such and
  // not as damaged.
  if (std::memcmp(header.magic, kMagic, sizeof kMagic) != 0 || header.major != kFormatMajor ||
      header.kind != kind) {
    return KXReportError(kOtherFormat, FullName().c_str());
  }
  // The checksum covers the header's bytes in front of the checksum field itself. The two bounds
  // on payload_length then make sure that the whole section table lies inside the mapping, which
  // the copying below depends on.
  if (header.header_crc != kernel::Crc32(&header, offsetof(FileHeader, header_crc)) ||
      header.section_count > kMaxSections || header.payload_length > Bytes().size() ||
      header.payload_length < sizeof(FileHeader) + header.section_count * sizeof(SectionEntry)) {
    return Damaged("header");
  }
  // An additional file numbers its nodes from the base data's position_limit on, the others from
  // 0. With a limit of 1000 an additional file has to start at 1000, and a tree file must have
  // exactly 1000 nodes.
  uint32_t first = header.kind == FileKind::kAdditional ? header.position_limit : 0;
  bool whole = header.kind == FileKind::kAdditional || header.node_count == header.position_limit;
  // The sum is taken in 64 bits, because in 32 it could wrap round and pass the comparison.
  if (header.position_limit == 0 || header.first_position != first || !whole ||
      uint64_t{header.first_position} + header.node_count > kPositionMark) {
    return Damaged("header");
  }
  const auto* sections = reinterpret_cast<const SectionEntry*>(Bytes().data() + sizeof(FileHeader));
  sections_.assign(sections, sections + header.section_count);
  // Computed over the copy and not the mapping, so that the entries checked are the very ones used
  // later.
  if (header.sections_crc != kernel::Crc32(Sections().data(), Sections().size_bytes())) {
    return Damaged("section table");
  }
  return CheckSections();
}

KXStatus FileImage::CheckSections() const {
  std::vector<const SectionEntry*> by_offset;
  for (const SectionEntry& section : Sections()) by_offset.push_back(&section);
  // An empty section has the offset of the next one.
  std::ranges::sort(by_offset, {}, [](auto* one) { return std::pair(one->offset, one->length); });
  uint64_t free_from = sizeof(FileHeader) + Sections().size_bytes();
  // The sections have to follow the table and each other without overlap. Sorting by length as
  // well puts an empty section before the one that shares its offset: with lengths 0 and 100 at
  // offset 4096, free_from stays 4096 after the first. In the other order it would be 4196, and
  // the empty section would be refused.
  for (const SectionEntry* section : by_offset) {
    if (section->offset < free_from || section->offset % kSectionAlignment != 0 ||
        section->offset > Header().payload_length ||
        section->length > Header().payload_length - section->offset) {
      return Damaged("section table");
    }
    free_from = section->offset + section->length;
  }
  for (const KnownSection& known : kSections) {
    const SectionEntry* section = FindSection(known.name);
    bool required = (known.required_in & (1u << static_cast<unsigned>(Header().kind))) != 0;
    if (section == nullptr && !required) continue;
    // A length that is a multiple of the entry size lets Entries divide without a remainder.
    if (section == nullptr || section->entry_size != known.entry_size ||
        section->length % known.entry_size != 0) {
      return Damaged(known.name);
    }
  }
  return 0;
}

const SectionEntry* FileImage::FindSection(const char* name) const {
  for (const SectionEntry& section : Sections()) {
    if (SameName(section, name)) return &section;
  }
  return nullptr;
}

void FileImage::ReadAhead(const char* section_name) const {
  const SectionEntry* section = FindSection(section_name);
  if (section == nullptr || section->length == 0) return;
  file_.ReadAhead(section->offset, section->length);
}

KXStatus FileImage::Damaged(const char* section) const {
  return KXReportError(kDamaged, FullName() + ": " + section);
}

namespace {

struct ImageFile {
  const char* directory;
  const char* name;
  FileKind kind;
};

KXStatus MakeImage(void** slot_object, uint32_t count, SHRAcquire& request) {
  // The slot already holds an image when the count is not 0, and the file is not mapped again.
  if (count != 0) return 0;
  const auto& file = *static_cast<const ImageFile*>(request.argument);
  std::unique_ptr<const FileImage> image;
  KXStatus status = FileImage::Map(file.directory, file.name, file.kind, &image);
  // From here the slot owns the image, until DropImage takes it back into a unique_ptr and deletes
  // it.
  if (status == 0) *slot_object = const_cast<FileImage*>(image.release());
  return status;
}

void DropImage(void** slot_object, void*, uint32_t remaining) {
  if (remaining != 0) return;
  std::unique_ptr<const FileImage>(static_cast<const FileImage*>(*slot_object)).reset();
  *slot_object = nullptr;
}

}  // namespace

KXStatus OpenImage(const char* directory, const char* name, FileKind kind, SharedImage* image) {
  ImageFile file{directory, name, kind};
  SHRAcquire acquire;
  acquire.slot = kSlotDataFile;
  acquire.key = LL2ImageKey(directory, name, kind);
  // An empty key stands for a file that cannot be found or read. It is returned without a report,
  // because the caller may go on to try another kind.
  if (acquire.key.empty()) return kFileNotFound;
  // Once the number of losses has changed, the key differs too, and the next request does not get
  // an image made before.
  acquire.key += "." + std::to_string(kernel::MappedFile::Losses());
  acquire.constructor = MakeImage;
  acquire.destructor = DropImage;
  acquire.argument = &file;
  RETURN_IF_ERROR(SHRRequest(acquire));
  // The deleter keeps its own copy of this request. All copies of the SharedImage share one
  // deleter, so each successful OpenImage is matched by one release, when the last copy goes.
  SHRRelease release;
  release.slot = acquire.slot;
  release.key = acquire.key;
  release.object = acquire.object;
  *image = SharedImage(static_cast<const FileImage*>(acquire.object),
                       [release](const FileImage*) mutable { (void)SHRRequest(release); });
  kernel::FilesInUse::Note({*image, &(*image)->file_});
  return 0;
}

}  // namespace datafiles

std::string LL2ImageKey(const char* directory, const char* name, datafiles::FileKind kind) {
  std::string full_name, host_path;
  struct stat file;
  // A directory or a file without read permission counts as absent, just like a name that cannot
  // be resolved.
  if (KXFileMakeName(&full_name, directory, name, datafiles::Extension(kind)) != 0 ||
      KXHostPath(full_name.c_str(), &host_path) != 0 || stat(host_path.c_str(), &file) != 0 ||
      S_ISDIR(file.st_mode) || access(host_path.c_str(), R_OK) != 0) {
    return {};
  }
  // Device and inode are the same for every path or link to one file; the modification time tells
  // apart contents written at different times under the same inode.
  return kernel::Format("%llx:%llx:%llx.%lx", static_cast<unsigned long long>(file.st_dev),
                        static_cast<unsigned long long>(file.st_ino),
                        static_cast<unsigned long long>(file.st_mtim.tv_sec),
                        static_cast<unsigned long>(file.st_mtim.tv_nsec));
}
