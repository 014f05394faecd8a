#include "engine/indexes/keyfinder/key_file.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/keyfinder/key_finder.h"
#include "kernel/bytes.h"
#include "kernel/error.h"
#include "kernel/program/chains.h"

namespace keyfinder {
namespace {

constexpr uint32_t kKeysAreScrambled = 0x10;
constexpr uint8_t kMemberSizeBits = 0x07;
constexpr size_t kShortestListEntry = 5;
constexpr size_t kOffsetOfRestrictionSize = 28;

KXStatus ReportUnreadable(const std::string& name) { return KXReportError(kReadFailed, name); }

std::optional<DDFElementCode> UnpackElement(uint32_t packed) {
  const int object = DDFObjectFromLetter(static_cast<char>(packed >> 24));
  if (object < 0) return std::nullopt;
  // A byte of 0 becomes kAnyElement.
  auto from_one = [&](int shift) { return static_cast<uint16_t>((packed >> shift & 0xFF) - 1); };
  return DDFElementCode{static_cast<uint16_t>(object), from_one(16), from_one(8),
                        static_cast<uint8_t>(packed)};
}

const KXModuleTexts kModuleTexts([](KXStatus code, uint16_t) -> const char* {
  return code == kUnusableIndex ? "Data file is damaged, or needs a newer version of the program"
                                : nullptr;
});

KXStatus KFSReadStrategy(ByteReader& reader, uint16_t version, SubIndex& index) {
  const size_t start = reader.Position();
  reader.Skip(version < 3 ? 4 : 8);
  const uint32_t kind = reader.U32();
  reader.Seek(start + kOffsetOfRestrictionSize);
  const uint32_t size = reader.U32();
  if (kind == 0 || !reader.Ok()) return 0;
  index.restriction.emplace();
  if (size == 0) return 0;
  if (kind != kRestrictedToElements) {
    return KXReportError(kUnusableIndex, "KFS: Unknown strategy type");
  }

  KXAllocating what("KFs: Allocate strategy element restrictions");
  uint16_t count = reader.U16();
  if (size < sizeof count + count * sizeof(uint32_t)) reader.Fail();
  for (; count > 0 && reader.Ok(); --count) {
    if (const auto code = UnpackElement(reader.U32())) index.restriction->push_back(*code);
  }
  return 0;
}

void KFSReadReturn(ByteReader& reader, uint16_t version, SubIndex& index) {
  index.return_kind = reader.U32();
  index.keys.has_values =
      index.return_kind == kReturnsPosition || index.return_kind == kReturnsAddress;
  reader.Skip(reader.U32());
  if (version < 3) return;
  reader.Skip(2 * sizeof(uint32_t));
  index.key_element = UnpackElement(reader.U32());
}

KXStatus KFSSetupEntry(std::span<const uint8_t> file, ByteReader header, uint16_t version,
                       SubIndex& index) {
  const auto name = header.Bytes(kLongestIndexName + 1).first(kLongestIndexName);
  index.name.assign(name.begin(), std::ranges::find(name, 0));
  index.strategy = header.U16();
  index.keys_offset = header.U32();
  index.keys.levels = header.U16();
  header.U16();
  index.keys.fan_out = header.U16();
  header.U16();
  index.keys.is_scrambled = (header.U32() & kKeysAreScrambled) != 0;
  const uint32_t strategy_block = header.U32(), return_block = header.U32();
  index.keys_size = header.U32();
  const uint32_t data_area = header.U32();

  ByteReader reader(file);
  reader.Seek(strategy_block);
  RETURN_IF_ERROR(KFSReadStrategy(reader, version, index));
  if (index.strategy != kFindsEveryKey && index.strategy != kFindsKeysWithValue) {
    return KXReportError(kUnusableIndex, index.name);
  }
  reader.Seek(return_block);
  KFSReadReturn(reader, version, index);
  const bool is_sound = reader.Ok() && index.keys.levels <= indexes::kMaxTreeLevels &&
                        uint64_t{index.keys_offset} + index.keys_size <= file.size() &&
                        data_area <= file.size();
  if (!is_sound) return kReadFailed;
  index.keys.bytes = file.subspan(index.keys_offset);
  index.data_area = file.subspan(data_area);
  return 0;
}

}  // namespace

KXStatus ReadKeyFile(std::span<const uint8_t> file, const std::string& name,
                     std::vector<SubIndex>* sub_indexes) {
  if (file.size() < kFileHeaderSize) return ReportUnreadable(name);
  ByteReader reader(file);
  const uint16_t version = reader.U16(), engine = reader.U16();
  const uint32_t old_count = reader.U32(), sub_headers = reader.U32(), new_count = reader.U32();
  const uint32_t count = version >= 2 && new_count != 0 ? new_count : old_count;
  if (engine > kEngineVersion) {
    return KXReportError(kUnusableIndex,
                         "KFS: KeyFinder engine too old for \"" + name + "\" data.");
  }
  reader.Seek(sub_headers);
  if (count == 0 || !reader.Fits(count, kSubHeaderSize)) return ReportUnreadable(name);

  KXAllocating what("KFS: Allocate sub-header read buffer");
  sub_indexes->assign(count, {});
  for (SubIndex& index : *sub_indexes) {
    const KXStatus status =
        KFSSetupEntry(file, ByteReader(reader.Bytes(kSubHeaderSize)), version, index);
    if (status != 0) return KXReportError(status, name);
  }
  return 0;
}

bool KFSGetPositions(const SubIndex& index, uint32_t value, std::vector<uint32_t>* positions,
                     std::vector<uint32_t>* members) {
  KXAllocating what("KFS: GetDTSAndRangeInfo");
  positions->assign(1, value);
  members->assign(1, datafiles::kNoMember);
  if ((value & kValueIsList) == 0) return true;

  ByteReader reader(index.data_area);
  reader.Seek(value & ~kValueIsList);
  size_t count = 1;
  if ((ByteReader(reader).U8() & kListHasCount) != 0) {
    const uint8_t first = reader.U8();
    count = first & (kCountGoesOn - 1);
    if ((first & kCountGoesOn) != 0) count |= size_t{reader.U8()} << kBitsInFirstCount;
  }
  if (count == 0 || !reader.Fits(count, kShortestListEntry)) return false;

  positions->resize(count);
  members->resize(count, datafiles::kNoMember);
  for (size_t i = 0; i < count; ++i) {
    const uint8_t flags = reader.U8();
    (*positions)[i] = reader.U32();
    if ((flags & kEntryHasMember) == 0) continue;
    const unsigned size = flags & kMemberSizeBits;
    if (size > sizeof(uint32_t)) return false;
    (*members)[i] = 0;
    for (unsigned byte = 0; byte < size; ++byte) (*members)[i] |= uint32_t{reader.U8()} << 8 * byte;
  }
  return reader.Ok();
}

}  // namespace keyfinder
