/*
 * Turns a file of extra data into text through the engine's own resource for it. The constructor
 * reads the file and opens that resource; when either fails, resource_ stays empty and both
 * ForEachRecord and FindRecord return false. ForEachRecord walks the blocks of items, following
 * jumps by recursion, while FindRecord asks the engine for one position. Both end in ReadItem,
 * which puts the bits of a record together and has ReadRecord look up their text.
 */
#include "tools/lldbuild/addenza/addenza_reader.h"

#include "engine/format/addenza/resources/generic_resource.h"

namespace lldbuild {

using namespace addenza;

namespace {

constexpr unsigned kMaxIndexDepth = 16;

// Libraries that complete a set stay out of it: only what the file holds is wanted.
std::unique_ptr<AddenzaLookupResource> MakePlainResource(const std::string& name) {
  if (name.starts_with("3PT-")) return std::make_unique<GenericResource>();
  return MakeResource(name);
}

}  // namespace

AddenzaReader::AddenzaReader(std::span<const uint8_t> file) {
  if (file_.Read(file, "") != 0) return;
  resource_ = MakePlainResource(file_.resource);
  if (resource_ != nullptr && resource_->Open(Context(), definition_) != 0) resource_.reset();
}

SetContext AddenzaReader::Context() const {
  static const HKHDataSet kNoDataSet;
  static const std::string kAnyLanguage;
  static const KXIni kNoConfiguration;
  return {file_, kNoDataSet, kAnyLanguage, kNoConfiguration};
}

bool AddenzaReader::ForEachRecord(const Visit& visit) {
  // Eight items for each element of file_.items bound the walk, so jumps in a circle end in false.
  items_left_ = file_.items.size() * 8;
  return resource_ != nullptr && ReadBlock(0, 0, 0, visit);
}

bool AddenzaReader::FindRecord(uint32_t position, const Visit& visit) {
  FoundItem found;
  if (resource_ == nullptr || FindItem(file_, position, &found) != 0) return false;
  if (!found.item) return true;
  std::string text;
  if (!ReadItem(*found.item, &text)) return false;
  visit(position, text);
  return true;
}

bool AddenzaReader::ReadBlock(uint32_t block, uint32_t position, unsigned depth,
                              const Visit& visit) {
  if (depth > kMaxIndexDepth) return false;
  ItemReader items(file_, block);
  // The step of an item leads to the next one, and 0 marks the last, which is still handled before
  // the loop ends. The starting step of 1 just lets the loop begin.
  for (SetItem item{.step = 1}; item.step != 0; position += item.step) {
    if (items_left_-- == 0 || !items.Next(&item)) return false;
    std::string text;
    if (item.mark == kJumpItem) {
      if (item.target != kNowhere && !ReadBlock(item.target, position, depth + 1, visit)) {
        return false;
      }
    } else {
      if (!ReadItem(item, &text)) return false;
      visit(position, text);
    }
  }
  return true;
}

bool AddenzaReader::ReadItem(const SetItem& item, std::string* text) {
  if (item.mark == kEmptyItem) return true;
  if (item.mark == kMembersItem) return ReadMembers(item, text);
  BitWriter record;
  AppendBits(file_, item.bits, record);
  return ReadRecord(record, text);
}

bool AddenzaReader::ReadMembers(const SetItem& item, std::string* text) {
  std::vector<BitRange> own;  // by member; empty for those without a record
  SetMembers members;
  const auto keep = [&](uint32_t member, BitRange record) {
    // Fills the gap before this member with empty ranges, so that its index is its number: with
    // records for 0 and 3, members 1 and 2 become empty. Members must come in ascending order, or
    // resize would drop some.
    own.resize(member);
    own.push_back(record);
  };
  if (!addenza::ReadMembers(file_, item, keep, &members)) return false;
  // Without records of their own the members share one text, made of the common bits.
  own.resize(members.have_own ? members.count : 1);
  for (const BitRange& bits : own) {
    // The separator comes before the skip below, so a member without a record still keeps its
    // place in the text.
    if (&bits != own.data()) *text += " / ";
    if (members.have_own && bits.size == 0) continue;
    BitWriter record;
    AppendBits(file_, members.common, record);
    AppendBits(file_, bits, record);
    if (!ReadRecord(record, text)) return false;
  }
  return true;
}

bool AddenzaReader::ReadRecord(const BitWriter& record, std::string* text) {
  const WD2RefEntry entry{.records = record};
  std::vector<AddenzaResultLine> lines;
  if (resource_->Lookup(Context(), definition_, {&entry, 1}, {}, lines) != 0) return false;
  for (const AddenzaResultLine& line : lines) {
    if (&line != lines.data()) *text += " | ";
    for (const AddenzaFieldValue& value : line.values) {
      if (&value != line.values.data()) *text += "; ";
      *text += value.field->name + "=" + value.text;
    }
  }
  return true;
}

}  // namespace lldbuild
