/*
 * Reads the input layout in two steps and answers questions about it. TOKReadInputLayout turns the
 * configured lines into text and object masks without knowing the data set; CheckInputLayout then
 * holds each field against the element table and the rules, and fills in items and barcode.
 * TOKDescribeInputLines needs only the layout, while TOKSummariseLayout also counts the tokens in
 * the block, so the input has to be cut first.
 */
#include "engine/tokeniser/input_layout.h"

#include <utility>

#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

constexpr int32_t kMostInputLines = 100;
constexpr size_t kLongestInputLine = 255, kLongestField = 63, kAddressItemLength = 3;
constexpr std::string_view kBarcodeItems[] = {"AUSBAR.", "AUSBAR.Ext52", "AUSBAR.Ext67"};

// Without the empty ones and the remarks.
std::vector<std::string> FieldsOf(const InputLine& line) {
  std::vector<std::string> fields;
  for (std::string_view field : kernel::Split(line.text, ',')) {
    if (!field.empty() && field[0] != '#') fields.emplace_back(field.substr(0, kLongestField));
  }
  return fields;
}

// Empty for any other field.
std::string_view BarcodeItem(std::string_view field) {
  // Returns the table's own spelling, so "ausbar.ext52" is kept as "AUSBAR.Ext52". The view points
  // into the constant table and outlives the field.
  for (std::string_view item : kBarcodeItems) {
    if (kernel::EqualNoCase(item, field)) return item;
  }
  return {};
}

KXStatus ReadInputLines(KXIni& configuration, const char* section, InputLayout& layout) {
  const int32_t count = kernel::ToLong(kernel::IniValue(configuration, section, "InputLineCount"));
  // Checked before any line is added. A count of zero or less passes and gives a layout without
  // lines.
  if (count > kMostInputLines) {
    return KXReportError(kTooManyInputLines, "TOK: Unable to create input spec");
  }

  KXAllocating what("TOK: Unable to allocate input spec lines");
  for (int32_t number = 1; number <= count; ++number) {
    InputLine& line = layout.lines.emplace_back();
    const std::string key = kernel::Format("InputLine%d", number);
    line.text = kernel::IniValue(configuration, section, key.c_str()).substr(0, kLongestInputLine);
    for (const std::string& field : FieldsOf(line)) {
      // A barcode item is no element code and sets no bit, so its line has an empty mask.
      if (!BarcodeItem(field).empty()) continue;
      DDFElementCode code;
      DDFParseElement(field, code);
      if (code.object == kAnyElement) {
        return KXReportError(kInvalidInputItem,
                             "TOK: Unable to parse input lines, invalid field: " + field);
      }
      line.elements.mask |= ObjectBit(code.object);
    }
  }
  return 0;
}

bool IsListed(std::span<const std::string> list, std::string_view field) {
  return std::ranges::any_of(list, [&](const auto& it) { return kernel::EqualNoCase(it, field); });
}

// Carries state from line to line: what earlier lines have closed to later ones, and whether a
// barcode was seen. One object therefore serves one layout, with its lines given in order, and the
// table and the record have to outlive it.
class LayoutCheck {
 public:
  LayoutCheck(const DDFElementTable& table, const settings::TokeniserRecord& record)
      : table_(table), record_(record) {}

  KXStatus NextLine(InputLine& line) {
    ++number_;
    const std::vector<std::string> fields = FieldsOf(line);
    for (const std::string& field : fields) {
      RETURN_IF_ERROR(Admit(field, fields.size() == 1));
      RETURN_IF_ERROR(BarcodeItem(field).empty() ? AddressItem(field, line)
                                                 : Barcode(field, fields.size() == 1, line));
    }
    // Added only after the whole line has passed, so a field may be repeated on its own line but
    // not on a later one. Barcode items are left out, so that a second one reaches the message in
    // Barcode.
    for (const std::string& field : fields) {
      if (BarcodeItem(field).empty()) restricted_.push_back(field);
    }
    return 0;
  }

 private:
  static KXStatus Refuse(const std::string& detail) {
    return KXReportError(kInvalidInputItem, detail);
  }

  KXStatus Admit(const std::string& field, bool alone) {
    if (!alone && IsListed(record_.singleLine, field)) {
      return Refuse(
          kernel::Format("TOK: Item '%s' on input line %u, may only appear on a line by itself",
                         field.c_str(), number_));
    }
    if (IsListed(restricted_, field)) {
      return Refuse(kernel::Format("TOK: Item '%s' cannot be configured on input line %u",
                                   field.c_str(), number_));
    }
    // Takes effect at once, even within the line: under the rule "P11,P12" the line "P11,P12" is
    // refused at its second field, whereas "P12,P11" passes this rule.
    for (const std::vector<std::string>& rule : record_.restrictions) {
      if (rule.empty() || !kernel::EqualNoCase(rule[0], field)) continue;
      restricted_.insert(restricted_.end(), rule.begin() + 1, rule.end());
    }
    return 0;
  }

  KXStatus Barcode(const std::string& field, bool alone, InputLine& line) {
    if (!alone) return Refuse("TOK: Extended barcode item must appear on a line by itself");
    if (has_barcode_)
      return Refuse("TOK: Extended barcode item already specified on previous line");
    has_barcode_ = true;
    line.barcode_item = BarcodeItem(field);
    return 0;
  }

  KXStatus AddressItem(const std::string& field, InputLine& line) const {
    if (field.size() != kAddressItemLength) {
      return Refuse(kernel::Format("TOK: Address item '%s', input line %u, invalid format",
                                   field.c_str(), number_));
    }
    DDFElementCode code;
    DDFParseElement(field, code);
    const uint16_t levels = DDFLevelCount(table_, code.object);
    // The data set lacks this object. The field is accepted without items, and the mask keeps the
    // bit that ReadInputLines set.
    if (levels == 0) return 0;
    // Levels count from 0, so a level equal to their number is already one too high.
    if (code.level != kAnyElement && code.level >= levels) return Missing("level");

    // Added before the test, because Holds looks among the elements of the line. A code that
    // leaves the tag open is not tested for a single item.
    AddElements(line.elements, table_, ObjectBit(code.object), BitsOf(code.level),
                BitsOf(code.tag));
    return code.tag == kAnyElement || line.elements.Holds(code) ? 0 : Missing("item");
  }

  KXStatus Missing(const char* what) const {
    return Refuse(kernel::Format(
        "TOK: Address item, input line %u, invalid for country [%s doesn't exist]", number_, what));
  }

  const DDFElementTable& table_;
  const settings::TokeniserRecord& record_;
  unsigned number_ = 0;  // of the line, from 1
  std::vector<std::string> restricted_;
  bool has_barcode_ = false;
};

std::string DescribeLine(const InputLine& line) {
  // Everything behind the first "#" is the description, later commas included. Otherwise the
  // labels come in the fixed order below: "L31,C11" is described with the postcode first.
  const size_t remark = line.text.find('#');
  if (remark != std::string::npos) return line.text.substr(remark + 1);

  std::string description;
  for (uint16_t object :
       {datafiles::kPremise, datafiles::kOrganisation, datafiles::kStreet, datafiles::kPostcode,
        datafiles::kPoBox, datafiles::kPlace, datafiles::kCountry, datafiles::kName}) {
    if (line.elements.Has(object)) description += ObjectLabel(object);
  }
  return description;
}

// Only a line with exactly this one item counts; beside any other item it is judged by the later
// tests of TOKSummariseLayout.
bool IsUrbanizationLine(const TokenItems& elements) {
  constexpr DDFElementCode kUrbanization = {datafiles::kPlace, 3, 0};
  return elements.items.size() == 1 && elements.Holds(kUrbanization);
}

bool IsPostcodeOrTownLine(const TokenItems& elements) {
  constexpr uint16_t kPlace = datafiles::kPlace;
  constexpr DDFElementCode kTowns[] = {
      {kPlace, 0, 0}, {kPlace, 0, 1}, {kPlace, 1, 0}, {kPlace, 2, 0}};
  return elements.Has(datafiles::kPostcode) ||
         std::ranges::any_of(kTowns, [&](const auto& code) { return elements.Holds(code); });
}

size_t TokensBeforeLine(const TOKTokenBlock& block, size_t line) {
  return static_cast<size_t>(
      std::ranges::count_if(block.tokens, [&](const TOKToken& it) { return it.line < line; }));
}

// The count less one is the index of the last such token as long as the tokens stand in the order
// of their lines.
std::optional<size_t> LastTokenBeforeLine(const TOKTokenBlock& block, size_t line) {
  const size_t count = TokensBeforeLine(block, line);
  return count > 0 ? std::optional(count - 1) : std::nullopt;
}

}  // namespace

// Stops at the first line that is refused; the lines before it keep the items they were given.
KXStatus CheckInputLayout(InputLayout& layout, const DDFElementTable& table,
                          const settings::TokeniserRecord& record) {
  LayoutCheck check(table, record);
  for (InputLine& line : layout.lines) RETURN_IF_ERROR(check.NextLine(line));
  return 0;
}

}  // namespace tokeniser

KXStatus TOKReadInputLayout(KXIni configuration, const char* section,
                            tokeniser::InputLayout& layout) {
  KXIniSetMode(configuration, kIniNoDefault);
  KXIniSetKeyPrefix(configuration, nullptr);
  layout = {};
  const KXStatus status = tokeniser::ReadInputLines(configuration, section, layout);
  if (status == 0) return 0;

  // A failure may come after some lines were read, so the layout is emptied again and the caller
  // never gets half of one.
  layout = {};
  return KXReportError(
      status, std::string("TOK: Could not parse input layout: ") + kernel::OrEmpty(section));
}

KXStatus TOKDispatch(TOKDescribeInputLines& request) {
  return kernel::AtDoor([&] {
    KXAllocating what("Retrieve Input Spec");
    request.descriptions.clear();
    for (const tokeniser::InputLine& line : request.instance->layout.lines) {
      request.descriptions.push_back(tokeniser::DescribeLine(line));
    }
    return 0;
  });
}

KXStatus TOKDispatch(TOKSummariseLayout& request) {
  constexpr uint32_t kPremiseLine =
      ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox);
  const TOKTokenBlock& block = request.instance->block;
  const std::vector<tokeniser::InputLine>& lines = request.instance->layout.lines;
  // Resets every answer of an earlier run and keeps the instance. The references above stay valid,
  // as they refer to the instance and not to the request.
  request = {request.instance};

  for (size_t line = 0; line < lines.size(); ++line) {
    const tokeniser::TokenItems& elements = lines[line].elements;
    // The first kind that fits wins. A line with both street and postcode is thus a postcode line
    // and leaves the premise answers alone.
    if (elements.IsOnly(datafiles::kOrganisation)) {
      request.organisation_line = true;
    } else if (tokeniser::IsUrbanizationLine(elements)) {
      request.urbanization_line = true;
    } else if (tokeniser::IsPostcodeOrTownLine(elements)) {
      if (!std::exchange(request.postcode_or_town_line, true)) {
        request.before_postcode_or_town = tokeniser::LastTokenBeforeLine(block, line);
      }
    } else if ((elements.mask & kPremiseLine) != 0) {
      // The token before the premise is taken at the first such line only, but after_premise is
      // set anew at each, so it ends up behind the last one.
      if (!std::exchange(request.premise_line, true)) {
        request.before_premise = tokeniser::LastTokenBeforeLine(block, line);
      }
      request.after_premise = tokeniser::TokensBeforeLine(block, line + 1);
    }
  }
  return 0;
}
