#include "tools/lldbuild/input/data_set.h"

#include <algorithm>
#include <array>
#include <map>

#include "kernel/date.h"
#include "kernel/program/command_line.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/additional_set.h"
#include "tools/lldbuild/address_tree.h"
#include "tools/lldbuild/input/doubts.h"
#include "tools/lldbuild/input/element_text.h"
#include "tools/lldbuild/input/settings_check.h"
#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/input/word_lists.h"

namespace lldbuild {

using namespace datafiles;

namespace {

uint32_t MembersOf(const AddressLine& line) {
  for (const LL2Data& elements : line.places) {
    if (const LL2Range* range = LL2GetRangeOfData(elements)) return std::max(range->dwCount, 1u);
  }
  return 1;
}

class DataSetReader {
 public:
  DataSetReader(InputFile& input, const std::filesystem::path& folder, DataSet& set)
      : input_(input), folder_(folder), set_(set), extra_data_(input) {}

  void Read() {
    while (input_.NextBlock()) {
      auto block = std::find_if(std::begin(kBlocks), std::end(kBlocks), [&](const Block& known) {
        return known.word == input_.BlockWord();
      });
      if (block == std::end(kBlocks)) {
        throw InputError("unknown block @" + std::string(input_.BlockWord()));
      }
      if (set_.name.empty() && block->word != "set") throw InputError("expected @set first");
      if (block->word != "order") RequireNoSetToCome();
      (this->*block->read)();
    }
    if (set_.name.empty()) throw InputError("expected @set");
    RequireNoSetToCome();
    if (set_.positions.empty())
      set_.remarks.push_back(input_.ErrorAt(0, "warning: no addresses").what());
    FinishPart();
    FinishSettings();
    for (const auto& [line, text] : doubts_.List(set_.settings)) {
      set_.remarks.push_back(input_.ErrorAt(line, "warning: " + text).what());
    }
    MakeExtraData();
    WarnOfUnnamedFiles();
    GivePositions();
    set_.checksum = input_.Checksum();
  }

 private:
  struct Block {
    std::string_view word;
    void (DataSetReader::*read)();
  };
  static const Block kBlocks[11];

  void ReadSet();
  void ReadOrder();
  void ReadSettings();
  void ReadData();
  void ReadAdditionalSet();
  void ReadExtraData() { extra_data_.ReadBlock(input_, false); }
  void ReadSuppression() { extra_data_.ReadBlock(input_, true); }
  void ReadTypedown() { set_.typedown.ReadBlock(input_); }
  void ReadKeys() { set_.key_files[Options(input_.BlockOptions()).Name()].ReadBlock(input_); }
  void ReadDictionary() { set_.dictionary.ReadBlock(input_); }
  void ReadBook() {
    const std::string name = Options(input_.BlockOptions()).NeedSetName();
    for (const AddressBookFile& book : set_.books) {
      if (book.name == name) throw InputError("a second address book " + name);
    }
    set_.books.emplace_back(input_);
  }

  void RequireNoSetToCome() const {
    if (next_set_.name.empty()) return;
    throw InputError("expected @order and the addresses of " + next_set_.name);
  }
  void ReadAdditionalAddresses(std::string_view own_order);
  uint32_t EndAddress(AddressTree& tree, uint32_t node);
  void AddKey(const FieldValue& key, uint32_t node);
  void MarkPremise(AddressTree& tree, uint32_t node);
  void FinishPart();
  void FinishSettings();
  void MakeExtraData();
  void WarnOfUnnamedFiles();
  uint32_t FindBaseAddress(std::string_view text);
  void GivePositions();

  InputFile& input_;
  const std::filesystem::path& folder_;
  DataSet& set_;
  std::optional<SettingsText> settings_;
  AddressTree addresses_;
  std::vector<std::unique_ptr<AdditionalAddresses>> additional_;
  ExtraData extra_data_;
  std::map<std::string, uint32_t> key_sets_;  // that addresses name, with the first line that does
  AddressLine line_;
  Doubts doubts_;
  bool base_is_written_ = false;
  // The additional set whose @order is to come.
  struct {
    std::string name, key;
    bool suppression;
  } next_set_;
};

constexpr DataSetReader::Block DataSetReader::kBlocks[] = {
    {"set", &DataSetReader::ReadSet},
    {"order", &DataSetReader::ReadOrder},
    {"settings", &DataSetReader::ReadSettings},
    {"data", &DataSetReader::ReadData},
    {"ads", &DataSetReader::ReadAdditionalSet},
    {"addenza", &DataSetReader::ReadExtraData},
    {"suppression", &DataSetReader::ReadSuppression},
    {"typedown", &DataSetReader::ReadTypedown},
    {"keys", &DataSetReader::ReadKeys},
    {"dictionary", &DataSetReader::ReadDictionary},
    {"book", &DataSetReader::ReadBook},
};

void DataSetReader::ReadSet() {
  Options options(input_.BlockOptions());
  if (!set_.name.empty()) throw InputError("a second @set");
  set_.name = options.NeedSetName();
  KXDate date;
  if (KXDateParse(options.Need("date").c_str(), "dd/mm/yyyy", &date) != 0) {
    throw InputError("expected date=DD/MM/YYYY");
  }
  set_.date = kernel::DateText("dd/mm/yyyy", date);
  set_.date_number = date.year * 10000u + date.month * 100u + date.day;
  std::string scheme = options.Take("scheme").value_or("-1");
  options.RequireAllTaken();
  if (scheme.size() == 1 && scheme[0] >= '0' && scheme[0] <= '3') {
    set_.scheme = static_cast<CodeScheme>(scheme[0] - '0');
  } else if (scheme != "-1") {
    throw InputError("expected scheme=0 to scheme=3");
  }
}

void DataSetReader::ReadOrder() {
  if (!kernel::Trim(input_.BlockOptions()).empty() || !input_.NextLine()) {
    throw InputError("expected the order of the levels on the line after @order");
  }
  if (!next_set_.name.empty()) {
    std::string order(input_.Line());
    ReadAdditionalAddresses(order);
  } else {
    if (set_.order.Size() != 0) throw InputError("a second order for the same data");
    set_.order = ElementOrder(input_.Line());
  }
}

void DataSetReader::ReadSettings() {
  if (settings_) throw InputError("a second @settings");
  settings_.emplace();
  constexpr std::string_view kFiles = "file=";
  std::string_view files = kernel::Trim(input_.BlockOptions());
  if (files.starts_with(kFiles)) {
    files.remove_prefix(kFiles.size());
  } else if (!files.empty()) {
    throw InputError("unexpected " + std::string(files));
  }
  for (const std::string& file : kernel::SplitArguments(files)) {
    settings_->ReadFile(input_, folder_, file);
  }
  settings_->Read(input_, folder_);
}

void DataSetReader::ReadData() {
  Options(input_.BlockOptions()).RequireNothingElse();
  if (set_.order.Size() == 0) throw InputError("expected @order before the addresses");
  if (base_is_written_) throw InputError("expected the base data before additional sets");
  AddressParser parser(set_.order, set_.scheme);
  // The node down to which each place of the last line led.
  std::array<uint32_t, ElementOrder::kMaxPlaces + 1> path = {};
  const auto take = [&] {
    const uint32_t line = input_.LineNumber();
    size_t depth = line_.delivery_id != 0 ? 1 : 0;
    for (size_t place = 0; place < set_.order.Size(); ++place) {
      if (line_.Has(place)) ++depth;
      if (place < line_.first_own) continue;
      path[place + 1] = path[place];
      if (!line_.Has(place)) continue;
      const LL2Data& elements = line_.places[place];
      const uint32_t next_new = addresses_.Size();
      path[place + 1] = addresses_.Child(path[place], elements);
      doubts_.Note(elements, path[place], line);
      if (path[place + 1] == next_new) doubts_.NoteNew(elements, path[place], line);
    }
    if (depth > kMaxDepth) throw InputError(kTooDeep);
    set_.positions.push_back(EndAddress(addresses_, path[set_.order.Size()]));
  };
  input_.ReadLines([&] { parser.Parse(input_.Line(), line_); }, take);
}

void DataSetReader::ReadAdditionalSet() {
  Options options(input_.BlockOptions());
  next_set_.name = options.NeedSetName();
  next_set_.key = options.Take("key").value_or("");
  next_set_.suppression = options.TakeFlag("suppression");
  options.RequireAllTaken();
  auto same = [&](const auto& known) { return kernel::EqualNoCase(known->name, next_set_.name); };
  if (kernel::EqualNoCase(next_set_.name, set_.name) ||
      std::any_of(set_.additional.begin(), set_.additional.end(), same)) {
    throw InputError("a second set of this name");
  }
  if (next_set_.key.size() > 3) throw InputError("expected a key of at most 3 characters");
}

void DataSetReader::ReadAdditionalAddresses(std::string_view own_order) {
  FinishPart();
  AdditionalAddresses& addresses = *additional_.emplace_back(
      std::make_unique<AdditionalAddresses>(addresses_, set_.store, set_.order, own_order));
  AdditionalSet& set = *set_.additional.emplace_back(std::make_unique<AdditionalSet>(set_.store));
  set.name = std::exchange(next_set_.name, {});
  set.key = next_set_.key;
  set.suppression = next_set_.suppression;
  set.line_order = addresses.LineOrder();
  AddressParser parser(set.line_order, set_.scheme);
  input_.ReadLines(
      [&] { parser.Parse(input_.Line(), line_); },
      [&] {
        for (const LL2Data& elements : line_.places)
          doubts_.NoteElements(elements, input_.LineNumber());
        bool known = false;
        uint32_t node = addresses.Add(line_, &known);
        if (!known) {
          set_.remarks.push_back(
              input_.ErrorAt(input_.LineNumber(), "warning: not in the base data at all").what());
        }
        set.positions.push_back(EndAddress(addresses.Tree(), node));
      });
}

// What the line says besides its elements, the last of which is the node. Returns the one at which
// the address ends.
uint32_t DataSetReader::EndAddress(AddressTree& tree, uint32_t node) {
  if (line_.delivery_id != 0) {
    LL2Data placeholder;
    LL2Object& object = placeholder.objects.Add();
    object.type = kPlaceholder;
    object.levels.Add().ancillary = line_.ancillary;
    node = tree.Child(node, placeholder);
  } else if (!tree.SetAncillary(node, line_.ancillary)) {
    throw InputError("the address has another code already");
  }
  tree.EndAddress(node);
  tree.Mark(node, line_.marks & ~kLevelKnownPremise);
  if ((line_.marks & kLevelKnownPremise) != 0) MarkPremise(tree, node);
  for (const FieldValue& value : line_.values) {
    if (value.field.empty()) {
      AddKey(value, node);
    } else {
      extra_data_.Add(value, set_.additional.size(), node, MembersOf(line_));
    }
  }
  return node;
}

// The node is the line's own; keys of an additional set go to the base address that it names.
void DataSetReader::AddKey(const FieldValue& key, uint32_t node) {
  uint32_t member = kNoMember;
  if (!additional_.empty()) {
    const BaseMatch& base = additional_.back()->Anchor();
    node = base.Last();
    member = base.member;
    if ((set_.store.Node(addresses_.Position(node)).flags & kLevelBaseEnd) == 0) {
      throw InputError("expected an address of the base data for a key");
    }
  }
  set_.key_files[std::string(key.set)].Add(key.value, node, member);
  key_sets_.try_emplace(std::string(key.set), input_.LineNumber());
}

void DataSetReader::MarkPremise(AddressTree& tree, uint32_t node) {
  LL2Data elements;
  for (; node != 0; node = tree.Parent(node)) {
    tree.GetElements(node, &elements);
    if (elements.FindObject(kPremise) != nullptr || elements.FindObject(kRange) != nullptr) {
      return tree.Mark(node, kLevelKnownPremise);
    }
  }
  throw InputError("expected a premise for the mark 2000");
}

// The part that was read last is complete.
void DataSetReader::FinishPart() {
  bool is_base = !std::exchange(base_is_written_, true);
  StoreTree& store = is_base ? set_.store : set_.additional.back()->store;
  (is_base ? addresses_ : additional_.back()->Tree()).Write(store);
  if (!store.Error().empty()) throw InputError(store.Error());
}

void DataSetReader::FinishSettings() {
  if (!settings_) {
    settings_.emplace();
    set_.remarks.push_back(
        input_.ErrorAt(0, "warning: no settings, so the set cannot be installed").what());
  }
  AddWordLists(*settings_);
  settings_->Set("KXDefault", "Date", set_.date);
  set_.settings = settings_->Text();
  if (const int32_t language = kernel::ToLong(settings_->Value("Common", "DataLanguage"))) {
    set_.typedown.language = static_cast<uint16_t>(language);
  }

  // The engine would read another number out of the bytes.
  const std::string scheme = settings_->Value("Common", "CodeScheme");
  const int32_t size = kernel::ToLong(scheme.substr(scheme.find(',') + 1));
  if (set_.scheme == CodeScheme::kNumeric && size != 0 && size != kNumericCodeSize) {
    throw input_.ErrorAt(0, "expected CodeScheme=Numeric,8 in the settings for scheme=2");
  }
  for (const InputError& doubt : CheckSettings(*settings_)) set_.remarks.push_back(doubt.what());
  set_.dictionary.ReadSettings(*settings_);
  const std::string section = settings_->Value("KXDefault", "Section");
  const std::string identifier = settings_->Value(section, "Identifier");
  if (!identifier.empty() && !kernel::EqualNoCase(identifier, set_.name)) {
    const std::string text = "warning: no installation finds the set unless this is " + set_.name;
    set_.remarks.push_back(settings_->ErrorAt(section, "Identifier", text).what());
  }
}

void DataSetReader::MakeExtraData() {
  for (const auto& [name, line] : key_sets_) {
    if (!set_.key_files[name].HasBlock()) {
      throw input_.ErrorAt(line, "expected a block @keys " + name);
    }
  }
  std::vector<ExtraData::Part> parts = {{set_.name, ""}};
  for (const auto& additional : set_.additional) {
    parts.push_back({additional->name, additional->key});
  }
  PositionSource positions;
  positions.of_node = [&](size_t part, uint32_t node) {
    return (part == 0 ? addresses_ : additional_[part - 1]->Tree()).AddressPosition(node);
  };
  positions.of_base_address = [&](std::string_view text) { return FindBaseAddress(text); };
  set_.extra_data = extra_data_.MakeFiles(parts, positions);
}

// Programs look only for the files that the settings name.
void DataSetReader::WarnOfUnnamedFiles() {
  if (settings_->Value("KXDefault", "Section").empty()) return;  // it is not for them
  auto need = [&](const char* key, std::string_view name) {
    const bool is_named = std::ranges::any_of(settings_->SectionNames(), [&](const auto& section) {
      const std::string value = settings_->Value(section, key);
      return std::ranges::any_of(kernel::Split(value, ','), [&](std::string_view entry) {
        return kernel::EqualNoCase(entry, name);
      });
    });
    if (is_named) return;
    const std::string text = "warning: nobody sees " + std::string(name) + ", which no ";
    set_.remarks.push_back(input_.ErrorAt(0, text + key + " of the settings names").what());
  };
  for (const auto& additional : set_.additional) need("ADSFiles", additional->name);
  for (const ExtraDataFile& file : set_.extra_data) {
    const std::string_view name = file.name;
    need(name.ends_with(".sdp") ? "SDPFiles" : "DPFiles", name.substr(0, name.rfind('.')));
  }
  for (const auto& [name, keys] : set_.key_files) need("KFXFiles", name);
  for (const AddressBookFile& book : set_.books) need("AddressBooks", book.name);
}

uint32_t DataSetReader::FindBaseAddress(std::string_view text) {
  AddressLine line;
  AddressParser(set_.order, set_.scheme).Parse(text, line);
  BaseFinder finder(addresses_, set_.order, set_.order.Size());
  const BaseMatch& match = finder.Find(line);
  if (!match.whole || match.several) {
    throw InputError("expected one address of the base data: " + std::string(text));
  }
  return addresses_.AddressPosition(match.Last());
}

// Until now the lines have the numbers of their nodes.
void DataSetReader::GivePositions() {
  for (uint32_t& line : set_.positions) line = addresses_.AddressPosition(line);
  for (auto& [name, keys] : set_.key_files) {
    keys.GivePositions([&](uint32_t node) { return addresses_.AddressPosition(node); });
  }
  for (size_t i = 0; i < additional_.size(); ++i) {
    for (uint32_t& line : set_.additional[i]->positions) {
      line = additional_[i]->Tree().AddressPosition(line);
    }
  }
}

}  // namespace

void ReadDataSet(InputFile& input, const std::filesystem::path& folder, DataSet& set) {
  input.WithPlaces([&] { DataSetReader(input, folder, set).Read(); });
}

}  // namespace lldbuild
