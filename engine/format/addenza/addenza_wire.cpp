#include "engine/format/addenza/addenza_wire.h"

#include <algorithm>

namespace addenza {
namespace {

constexpr size_t kLongestMapName = 31;
constexpr size_t kLongestLanguage = 3;
constexpr size_t kLongestKey = 3;
constexpr size_t kLongestDataSet = 8;
constexpr size_t kLongestText = 255;
constexpr size_t kLongestDescription = 1023;
constexpr size_t kLongestValue = 99;

// What the smallest entry of a list takes, to know a count that cannot be true.
constexpr size_t kSmallestReference = 18;
constexpr size_t kSmallestSet = 8;
constexpr size_t kSmallestField = 14;
constexpr size_t kSmallestResult = 9;
constexpr size_t kSmallestLine = 8;
constexpr size_t kSmallestValue = 6;

// Parameters of lookups from which on references have more to them.
constexpr uint32_t kManyReferences = 2;
constexpr uint32_t kMergedMark = 3;

// Two words that every lookup carries for the resources of a server; none of them uses them.
constexpr uint32_t kForResources[] = {0xFFFFFFFF, 0};

enum KeyForm : uint16_t { kByReferences = 0, kByPositions = 1 };

template <typename Positions>
void WritePositions(const Positions& positions, ByteWriter& out) {
  for (uint32_t position : positions) {
    if (position == 0) break;
    out.U32(position);
  }
  out.U32(0);
}

void WriteReference(const LL2DataRef& reference, ByteWriter& out) {
  out.Text(reference.key);
  out.U32(reference.alternative_limit);
  out.Text(reference.data_set);
  out.U16(reference.base_end);
  out.U16(reference.additional_end);
  out.I32(reference.range_offset);
  out.U32(reference.position_limit);
  WritePositions(reference.positions, out);
  out.U16(reference.merged);
}

void ReadReference(ByteReader& in, uint32_t parameter, LL2DataRef& reference) {
  reference.key = in.Text(kLongestKey);
  reference.alternative_limit = in.U32();
  reference.data_set = in.Text(kLongestDataSet);
  reference.base_end = in.U16() != 0;
  reference.additional_end = in.U16() != 0;
  reference.range_offset = in.I32();
  reference.position_limit = in.U32();
  // The last place stays 0. Old clients end the message where the positions end.
  const bool ends_in_zero = parameter >= kManyReferences;
  for (size_t count = 0; in.Ok() && (ends_in_zero || in.Remaining() >= sizeof(uint32_t));) {
    const uint32_t position = in.U32();
    if (position == 0) break;
    if (count + 1 < reference.positions.size()) reference.positions[count++] = position;
  }
  if (parameter >= kMergedMark) reference.merged = in.U16() != 0;
}

// The last one of that name counts.
const AddenzaFieldDef* FindField(const AddenzaSetDef& set, std::string_view name) {
  auto field = std::find_if(set.fields.rbegin(), set.fields.rend(),
                            [&](const AddenzaFieldDef& entry) { return entry.name == name; });
  return field != set.fields.rend() ? &*field : nullptr;
}

}  // namespace

void WriteMapRequest(const MapRequest& request, ByteWriter& out) {
  out.Text(request.map);
  out.Text(request.language);
}

bool ReadMapRequest(ByteReader& in, MapRequest* request) {
  request->map = in.Text(kLongestMapName);
  request->language = in.Text(kLongestLanguage);
  return in.Ok();
}

void WriteLookup(const LookupMessage& message, ByteWriter& out) {
  const AddressKey& address = message.address;
  out.U32(message.handle);
  for (uint32_t word : kForResources) out.U32(word);
  out.U16(message.suppression);
  out.Text(message.open_sets);
  out.I32(address.sub_item);
  out.Text(address.selection);
  if (!address.positions.empty()) {
    out.U16(kByPositions);
    WritePositions(address.positions, out);
  } else {
    out.U16(kByReferences);
    out.U16(static_cast<uint16_t>(address.references.size()));
    for (const LL2DataRef& reference : address.references) WriteReference(reference, out);
  }
  for (const std::string& mailbox : address.mailboxes) out.Text(mailbox);
  if (address.mailboxes.empty()) out.Text("");
}

bool ReadLookup(ByteReader& in, uint32_t parameter, LookupMessage* message) {
  AddressKey& address = message->address;
  message->handle = in.U32();
  in.Skip(sizeof kForResources);
  message->suppression = in.U16() != 0;
  message->open_sets = in.Text();
  address.sub_item = in.I32();
  address.selection = in.Text(kLongestText);
  if (in.U16() == kByPositions) {
    while (in.Ok() && in.Remaining() >= sizeof(uint32_t)) {
      const uint32_t position = in.U32();
      if (position == 0) break;
      address.positions.push_back(position);
    }
    return in.Ok();
  }
  const uint16_t count = parameter >= kManyReferences ? in.U16() : 1;
  if (!in.Fits(count, kSmallestReference)) return false;
  address.references.resize(count);
  for (LL2DataRef& reference : address.references) ReadReference(in, parameter, reference);
  const bool goes_on = parameter >= kManyReferences && in.Remaining() > 0;
  if (in.Ok() && goes_on) address.mailboxes = {in.Text(kLongestText)};
  return in.Ok();
}

void WriteSetList(std::span<const AddenzaSetDef> sets, ByteWriter& out) {
  out.U32(static_cast<uint32_t>(sets.size()));
  for (const AddenzaSetDef& set : sets) {
    out.Text(set.code);
    out.Text(set.description);
    out.Text(set.data_set != nullptr ? set.data_set->name : "");
    out.Text(set.data_key);
    out.U32(static_cast<uint32_t>(set.fields.size()));
    for (const AddenzaFieldDef& field : set.fields) {
      out.Text(field.name);
      out.Text(field.description);
      out.U32(field.length);
      out.U32(field.flags);
      out.Text(field.format);
      out.U16(field.settings_only);
      out.Text(field.group);
    }
  }
}

bool ReadSetList(ByteReader& in, const HKDataMap_t& map, std::vector<AddenzaSetDef>* sets) {
  const uint32_t count = in.U32();
  if (!in.Fits(count, kSmallestSet)) return false;
  for (uint32_t i = 0; i < count && in.Ok(); ++i) {
    AddenzaSetDef& set = sets->emplace_back();
    set.code = in.Text(kLongestDescription);
    set.description = in.Text(kLongestDescription);
    set.data_set = HKHFindDataSet(in.Text(), HKHDataSet::kAddenza, map);
    set.data_key = in.Text();
    const uint32_t fields = in.U32();
    if (!in.Fits(fields, kSmallestField)) return false;
    set.fields.resize(fields);
    for (AddenzaFieldDef& field : set.fields) {
      field.name = in.Text();
      field.description = in.Text();
      field.length = in.U32();
      field.flags = in.U32();
      field.format = in.Text();
      field.settings_only = in.U16() == 1;
      field.group = in.Text();
    }
  }
  return in.Ok();
}

void WriteResults(std::span<const AddenzaSetResult> results, ByteWriter& out) {
  out.U32(static_cast<uint32_t>(results.size()));
  for (const AddenzaSetResult& result : results) {
    out.Text(result.set != nullptr ? result.set->code : "");
    out.I32(result.status);
    out.U32(static_cast<uint32_t>(result.lines.size()));
    for (const AddenzaResultLine& line : result.lines) {
      out.U32(static_cast<uint32_t>(line.values.size()));
      for (const AddenzaFieldValue& value : line.values) {
        out.Text(value.field != nullptr ? value.field->name : "");
        out.Text(value.text);
        out.U32(value.flags);
      }
      out.U32(line.flags);
    }
  }
}

bool ReadResults(ByteReader& in, const FindSetDef& find, std::vector<AddenzaSetResult>* results) {
  const uint32_t count = in.U32();
  if (!in.Fits(count, kSmallestResult)) return false;
  for (uint32_t i = 0; i < count && in.Ok(); ++i) {
    AddenzaSetResult& result = results->emplace_back();
    result.set = &find(in.Text());
    result.status = in.I32();
    const uint32_t lines = in.U32();
    if (!in.Fits(lines, kSmallestLine)) return false;
    result.lines.resize(lines);
    for (AddenzaResultLine& line : result.lines) {
      const uint32_t values = in.U32();
      if (!in.Fits(values, kSmallestValue)) return false;
      line.values.resize(values);
      for (AddenzaFieldValue& value : line.values) {
        value.field = FindField(*result.set, in.Text());
        value.text = in.Text(kLongestValue);
        value.flags = in.U32();
      }
      line.flags = in.U32();
    }
  }
  return in.Ok();
}

}  // namespace addenza
