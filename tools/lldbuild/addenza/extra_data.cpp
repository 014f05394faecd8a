/*
 * Gathers descriptions of sets and the values given for addresses, and turns each set into the
 * content of one file. ReadBlock fills sets_ and Add fills values_, where names and texts stand as
 * numbers from names_ and texts_. MakeFiles must come last: it adds grid sets that have no block,
 * turns nodes into positions and sorts the values by set and position. ValuesOf and ForEachAddress
 * rely on that order to find a set by halving and to take neighbours together. MakeFile goes over
 * the values twice, first to settle lists and digits, then to write the records.
 */
#include "tools/lldbuild/addenza/extra_data.h"

#include <algorithm>
#include <tuple>

#include "kernel/text/text.h"

namespace lldbuild {

namespace {

constexpr std::string_view kGeneric = "GEN-", kGrid = "GRD-", kOutside = "3PT-";
constexpr std::string_view kEasting = "EASTING", kNorthing = "NORTHING";
constexpr char kNextMember = '|';

struct TypeName {
  std::string_view name;
  ValueType type;
  bool is_address;
};
constexpr TypeName kTypes[] = {
    {"text", ValueType::kText, false},       {"number", ValueType::kNumber, false},
    {"date", ValueType::kDate, false},       {"list", ValueType::kShortList, false},
    {"outside", ValueType::kOutside, false}, {"address", ValueType::kNumber, true}};

// Calls visit(values) for those of each address, which stand together.
template <typename Value, typename Visit>
void ForEachAddress(std::span<const Value> values, Visit visit) {
  for (size_t begin = 0; begin < values.size();) {
    size_t end = begin + 1;
    while (end < values.size() && values[end].position == values[begin].position) ++end;
    visit(values.subspan(begin, end - begin));
    begin = end;
  }
}

}  // namespace

// Names suffice, since WriteRecords passes cells 0 and 1 to WriteGridPlace without using
// WriteValue. The easting has to be the first.
std::vector<ExtraData::Field> ExtraData::GridFields() {
  std::vector<Field> fields(2);
  fields[0].name = kEasting;
  fields[1].name = kNorthing;
  return fields;
}

void ExtraData::ReadBlock(InputFile& input, bool suppression) {
  Options options(input.BlockOptions());
  Set& set = sets_.emplace_back();
  set.name = options.NeedSetName();
  set.line = input.LineNumber();
  set.suppression = suppression;
  set.resource = options.Take("resource").value_or(std::string(kGeneric));
  // A suppression set belongs to the data set of its own name unless told otherwise. For others,
  // an empty owner stands until MakeFiles puts the first part there.
  set.owner = options.Take("owner").value_or(suppression ? set.name : "");
  set.description = options.Take("desc").value_or(set.name);
  options.RequireAllTaken();
  if (set.resource != kGeneric && set.resource != kGrid && set.resource != kOutside) {
    throw InputError("expected resource=GEN-, GRD- or 3PT-");
  }
  auto same = [&](const Set& known) { return known.name == set.name; };
  // The new set is in sets_ by now and counts as one.
  if (std::count_if(sets_.begin(), sets_.end(), same) > 1) {
    throw InputError(set.name + " is described already");
  }
  while (input.NextLine()) ReadField(input.Line(), set);
  if (set.fields.empty() != (set.resource == kGrid)) {
    throw InputError("expected fields such as MNUM type=number max=13, and none for a grid set");
  }
  if (set.resource == kGrid) set.fields = GridFields();
}

void ExtraData::ReadField(std::string_view line, Set& set) const {
  Options options(line);
  Field field = {};
  field.name = options.Name();
  std::string type = options.Need("type"), max = options.Need("max");
  // Taken and dropped, so that RequireAllTaken accepts it.
  options.Take("desc");
  options.RequireAllTaken();
  auto known = std::find_if(std::begin(kTypes), std::end(kTypes),
                            [&](const TypeName& entry) { return entry.name == type; });
  if (field.name.empty() || known == std::end(kTypes)) {
    throw InputError("expected a field of type text, number, list, date, address or outside");
  }
  field.type = known->type;
  // An address has the type of a number, because WriteRecords stores the position of the address
  // that the text names.
  field.is_address = known->is_address;
  int32_t length = kernel::ToLong(max);
  if (length < 1 || length > 1023) throw InputError("expected max=1 to max=1023");
  field.max_length = static_cast<uint16_t>(length);
  auto same = [&](const Field& other) { return other.name == field.name; };
  if (std::ranges::any_of(set.fields, same)) throw InputError("a second field " + field.name);
  if (set.fields.size() == kMostFields) throw InputError("expected at most 255 fields");
  set.fields.push_back(std::move(field));
}

void ExtraData::Add(const FieldValue& value, size_t part, uint32_t node, uint32_t members) {
  // A run of 4 members takes either one value for all or 4 values with 3 bars between them. With a
  // single member the bar is plain text.
  auto separators = std::count(value.value.begin(), value.value.end(), kNextMember);
  if (members > 1 && separators != 0 && separators + 1 != members) {
    throw InputError("expected a value for each of " + std::to_string(members) + " members");
  }
  uint32_t set = names_.Add(value.set), field = names_.Add(value.field);
  // Sets and fields share names_, and a Value keeps their numbers in 16 bits, so larger ones must
  // stop here before the casts cut them.
  if (std::max(set, field) > UINT16_MAX) throw InputError("too many names of sets and fields");
  values_.push_back({node, input_.LineNumber(), texts_.Add(value.value), members,
                     static_cast<uint16_t>(set), static_cast<uint16_t>(field),
                     static_cast<uint16_t>(part)});
}

void ExtraData::AddGridSets() {
  uint32_t easting = names_.Add(kEasting), northing = names_.Add(kNorthing);
  // Values still stand in the order they were added, so the first one of an undescribed set
  // decides: an EASTING or NORTHING makes a grid set, and anything else is an error at its line.
  for (const Value& value : values_) {
    std::string name(names_[value.set]);
    auto same = [&](const Set& set) { return set.name == name; };
    if (std::any_of(sets_.begin(), sets_.end(), same)) continue;
    if (value.field != easting && value.field != northing) {
      throw input_.ErrorAt(value.line, "expected a block @addenza " + name);
    }
    sets_.push_back({name, std::string(kGrid), "", name, value.line, false, GridFields()});
  }
}

size_t ExtraData::FieldOf(const Set& set, const Value& value) const {
  auto field = std::find_if(set.fields.begin(), set.fields.end(),
                            [&](const Field& known) { return known.name == names_[value.field]; });
  if (field == set.fields.end()) {
    throw input_.ErrorAt(value.line,
                         set.name + " has no field " + std::string(names_[value.field]));
  }
  return static_cast<size_t>(field - set.fields.begin());
}

// The records of one address: those of each member of its run when they differ, otherwise once.
std::vector<ExtraData::Records> ExtraData::RecordsByMember(const Set& set,
                                                           std::span<const Value> values) const {
  // One list of records serves all members until some value has a bar; then each member gets its
  // own. For 3 members with MNUM 5 and AREA a|b|c there are three lists, all with MNUM 5.
  std::vector<Records> records(1);
  for (const Value& value : values) {
    bool differs =
        value.members > 1 && texts_[value.text].find(kNextMember) != std::string_view::npos;
    if (differs) records.resize(value.members);
  }
  for (const Value& value : values) {
    size_t field = FieldOf(set, value);
    std::vector<std::string_view> texts = {texts_[value.text]};
    if (value.members > 1) texts = kernel::Split(texts[0], kNextMember);
    for (size_t member = 0; member < records.size() && !texts.empty(); ++member) {
      std::string_view text = texts[texts.size() > 1 ? member : 0];
      // In a||c the second member gets no cell from this value, and may end with no record at all.
      if (text.empty()) continue;
      Records& own = records[member];
      // A record begins when there is none yet or when the last one has this field already.
      // MNUM=1, AREA=a, MNUM=2 give two records, the second without an AREA, so the order of the
      // values counts.
      if (own.empty() || own.back()[field].value != nullptr) own.emplace_back(set.fields.size());
      own.back()[field] = {&value, text};
    }
  }
  return records;
}

std::span<const ExtraData::Value> ExtraData::ValuesOf(const Set& set) const {
  uint32_t number = names_.Find(set.name);
  auto begin = std::partition_point(values_.begin(), values_.end(),
                                    [&](const Value& value) { return value.set < number; });
  auto end = std::partition_point(begin, values_.end(),
                                  [&](const Value& value) { return value.set == number; });
  return {begin, end};
}

// Lists hold the texts that occur, among them an empty one where a record lacks the field. Numbers
// that are written with zeros in front keep them.
void ExtraData::SurveyValues(Set& set, std::span<const Value> values) const {
  auto survey = [&](Field& field, std::string_view text) {
    auto& known = field.values;
    // With 007 the field gets 3 digits, and WriteValue then refuses 12 there, which would come
    // back as 012.
    if (field.type == ValueType::kNumber && text.starts_with('0') && text.size() > field.digits) {
      field.digits = static_cast<uint8_t>(std::min<size_t>(text.size(), UINT8_MAX));
    } else if (field.type == ValueType::kShortList &&
               std::find(known.begin(), known.end(), text) == known.end()) {
      if (known.size() == kMostListValues) {
        throw input_.ErrorAt(set.line, field.name + " has too many values for a list");
      }
      known.emplace_back(text);
    }
  };
  ForEachAddress(values, [&](std::span<const Value> address) {
    for (const Records& records : RecordsByMember(set, address)) {
      for (const Record& record : records) {
        for (size_t i = 0; i < record.size(); ++i) survey(set.fields[i], record[i].text);
      }
    }
  });
  for (Field& field : set.fields) {
    // This waits until all values are seen: the survey adds to short lists alone, so an earlier
    // change would leave later texts out. The type also decides how WriteValue and the schema
    // treat the list.
    if (field.values.size() > addenza::kShortListSize) field.type = ValueType::kLongList;
  }
}

void ExtraData::WriteRecords(const Set& set, std::span<const Record> records,
                             const PositionSource& positions, BitWriter& out) const {
  for (const Record& record : records) {
    // There is such a cell, as RecordsByMember makes a record just when it has a text to put in.
    auto blamed = std::find_if(record.begin(), record.end(),
                               [](const Cell& cell) { return cell.value != nullptr; });
    try {
      if (set.resource == kGrid) {
        if (records.size() > 1) throw InputError("an address has one place in the grid");
        WriteGridPlace(record[0].text, record[1].text, out);
        continue;
      }
      for (size_t i = 0; i < record.size(); ++i) {
        // An error in a missing cell falls on the line of the last filled one before it, or else
        // of the first filled one in the record.
        if (record[i].value != nullptr) blamed = record.begin() + static_cast<std::ptrdiff_t>(i);
        // An address is written as the decimal digits of its position, so max applies to those:
        // 1234567 needs max=7.
        bool is_address = set.fields[i].is_address && !record[i].text.empty();
        WriteValue(
            set.fields[i],
            is_address ? std::to_string(positions.of_base_address(record[i].text)) : record[i].text,
            out);
      }
    } catch (const InputError& error) {
      throw input_.ErrorAt(blamed->value->line, error.what());
    }
  }
}

std::vector<uint8_t> ExtraData::MakeFile(Set& set, std::span<const Part> parts,
                                         const PositionSource& positions) const {
  size_t owner = 0;
  while (owner < parts.size() && parts[owner].name != set.owner) ++owner;
  if (owner == parts.size()) {
    throw input_.ErrorAt(set.line, "expected a data set " + set.owner + ", to which this belongs");
  }
  // The first part may do without a key, the others may not.
  if (owner > 0 && parts[owner].key.empty()) {
    throw input_.ErrorAt(set.line, "expected @ads " + set.owner + " to have a key");
  }
  std::string name = set.resource == kOutside ? kernel::Lower(set.name) : set.name;
  uint16_t flags = set.resource == kOutside ? addenza::SetFile::kAddressFields : 0;
  AddenzaFileWriter file({set.resource + name, parts[owner].key, flags});
  std::span<const Value> values = ValuesOf(set);
  for (const Value& value : values) {
    if (value.part != owner) {
      throw input_.ErrorAt(value.line, set.name + " belongs to " + set.owner);
    }
  }
  // Has to precede the records and the schema, which both use the types, lists and digits set
  // here.
  SurveyValues(set, values);
  ForEachAddress(values, [&](std::span<const Value> address) {
    std::vector<BitWriter> records;
    for (const Records& member : RecordsByMember(set, address)) {
      WriteRecords(set, member, positions, records.emplace_back());
    }
    if (records.size() > 1) {
      file.AddMembers(address[0].position, records);
    } else {
      file.Add(address[0].position, records[0]);
    }
  });
  // Copied after the survey, and without is_address, which has no place in a SchemaField.
  std::vector<SchemaField> fields(set.fields.begin(), set.fields.end());
  return file.Write(set.resource == kGrid ? GridSchema(set.description)
                                          : GenericSchema(set.description, fields));
}

std::vector<ExtraDataFile> ExtraData::MakeFiles(std::span<const Part> parts,
                                                const PositionSource& positions) {
  AddGridSets();
  // The node is overwritten by its position, so MakeFiles can run just once.
  for (Value& value : values_) value.position = positions.of_node(value.part, value.position);
  // Stable, because values of one address must keep their order of input, from which
  // RecordsByMember tells where a new record begins.
  std::stable_sort(values_.begin(), values_.end(), [](const Value& a, const Value& b) {
    return std::tie(a.set, a.position) < std::tie(b.set, b.position);
  });
  std::vector<ExtraDataFile> files;
  for (Set& set : sets_) {
    // Needs at least one part.
    if (set.owner.empty()) set.owner = parts[0].name;
    std::vector<uint8_t> content = MakeFile(set, parts, positions);
    if (content.empty()) throw InputError(set.name + " would be a file of more than 4 GiB");
    files.push_back({set.name + (set.suppression ? ".sdp" : ".dap"), std::move(content)});
  }
  return files;
}

}  // namespace lldbuild
