// American and Canadian input leaves out what the data write in full: the PO of a box, the word
// Route.
#include "engine/framework/base/messages.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/premises/street_end.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

// "12 VT 15" and "12 US-2" leave out the word Route. "12 FL 3" has a floor, for Florida's own roads
// are State Roads.
void WriteOutRoute(std::string& text, const ClientSettings& settings) {
  constexpr size_t kNumber = 3, kMostDigits = 3;  // behind "VT "
  std::string_view road = text;
  const std::string_view house = kernel::TakeWord(road);
  const size_t digits_end = kernel::SkipWhile(road, kNumber, kernel::IsDigit);
  const size_t end = kernel::SkipWhile(road, digits_end, kernel::IsAnyLetter);
  const bool has_number = digits_end > kNumber && digits_end <= kNumber + kMostDigits &&
                          end <= digits_end + 1 && kernel::IsAmong(road[kNumber - 1], " -");
  if (!has_number) return;
  const house_numbers::TypedNumbers numbers(*settings.habits, house);
  if (numbers.House() == nullptr) return;

  const std::string_view code = road.substr(0, kNumber - 1);
  if (kernel::EqualNoCase(code, "FL")) return;
  const auto is_code = [&](const auto& state) { return kernel::EqualNoCase(code, state.code); };
  if (!kernel::EqualNoCase(code, "US") && std::ranges::none_of(settings.common->usStates, is_code))
    return;
  text.replace(text.size() - road.size() + code.size(), 1, " Route ");
}

// "Box 7, Anytown, NY 12395" leaves out the PO. Beside another number it may be a rural route's.
void WriteOutBox(SLCInstance& instance) {
  constexpr size_t kZipCode = 5;
  std::vector<TOKToken>& tokens = instance.Tokens();
  if (tokens.empty() || !kernel::StartsWithNoCase(tokens.front().text, "Box ")) return;
  size_t numbers = 0;
  for (const TOKToken& token : tokens) {
    for (std::string_view rest = token.text; !rest.empty();) {
      const std::string_view word = kernel::TakeWord(rest);
      numbers += house_numbers::NamesRoute(*instance.settings.habits, word) ||
                 (word.size() < kZipCode && std::ranges::all_of(word, kernel::IsDigit));
    }
  }
  if (numbers == 1) tokens.front().text.insert(0, "PO ");
}

// "5ème Avenue" and "5ieme Avenue" are the 5e of the data.
void ShortenFrenchOrdinals(std::string& text) {
  for (size_t at = 1; at < text.size(); ++at) {
    if (!kernel::IsDigit(text[at - 1])) continue;
    const size_t length = kernel::SkipWhile(text, at, kernel::IsAnyLetter) - at;
    const std::string_view ending = std::string_view(text).substr(at, length);
    if (kernel::EqualFold(ending, "eme") || kernel::EqualFold(ending, "ieme"))
      text.replace(at, length, "e");
  }
}

// The data find the box of "RR 2 Box 15" and its route by a word of each.
void SplitBoxFromRoute(TOKTokenBlock& block) {
  for (size_t index = 0; index < block.tokens.size(); ++index) {
    const TOKToken& token = block.tokens[index];
    const std::string_view box =
        token.consumed || token.po_box ? std::string_view() : SLCRuralBox(token.text);
    if (box.empty()) continue;
    const auto start = static_cast<size_t>(box.data() - token.text.data());
    TOKSplitToken(block, {index, start + box.size()});
    TOKSplitToken(block, {index, start});
  }
}

// Where the letters end that begin there, perhaps with dots and blanks between them, or npos.
size_t EndOfDotted(std::string_view text, size_t at, std::string_view letters) {
  for (const char letter : letters) {
    if (letter == ' ') continue;
    if (kernel::ToUpper(kernel::CharAt(text, at)) != kernel::ToUpper(letter)) return text.npos;
    at = kernel::SkipWhile(text, at + 1, [](char c) { return kernel::IsAmong(c, ". "); });
  }
  return at;
}

// "R.R. 2", "R R #2" and "Rural Route 2" are RR 2 in the data, and in no Rue R. Roads with a number
// are called by many names, and "U.S. Hwy. 6" keeps its own: US Hwy 6.
void WriteRoadAsListed(settings::WordKind kind, std::string& text, const ClientSettings& settings) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::StartsWord(text, at)) continue;
    for (const settings::WordRow& row : settings.habits->words.Rows()) {
      if (row.kind != kind) continue;
      for (const std::string& form : row.forms) {
        size_t number = EndOfDotted(text, at, form);
        if (kernel::CharAt(text, number) == '#') ++number;
        if (!kernel::IsDigit(kernel::CharAt(text, number))) continue;
        const bool has_one_name = kind == settings::WordKind::kRoute;
        text.replace(at, number - at, (has_one_name ? row.forms.front() : form) + " ");
        return;
      }
    }
  }
}

void PrepareAmericanRoads(SLCInstance& instance) {
  for (TOKToken& token : instance.Tokens()) {
    WriteRoadAsListed(settings::WordKind::kNumberedRoad, token.text, instance.settings);
    WriteOutRoute(token.text, instance.settings);
  }
  SplitBoxFromRoute(instance.Block());
}

void PrepareCanadianRoads(SLCInstance& instance) {
  for (TOKToken& token : instance.Tokens()) {
    WriteRoadAsListed(settings::WordKind::kRoute, token.text, instance.settings);
    ShortenFrenchOrdinals(token.text);
  }
}

KXStatus RunAmericanRules(SLCInstance& instance) {
  return RunTokeniser<TOKRulesUSA>(instance, &instance.settings.shared->premise.plain);
}

void WarnOfSettings(const char* detail) { KXReportError(framework::kSettingsConflict, detail); }

void ReadAmericanKeys(KeySources& keys, ClientSettings& settings) {
  const bool verification = settings.verification;
  if (verification) settings.Certification = keys.Certification(settings, keys.layout, false);
  settings.CompatibilityFormatting = verification
                                         ? settings.search_mode == protocol::SearchMode::kAddress
                                         : keys.layout.Flag("CompatibilityFormatting", false);
  const bool confirms_delivery = !verification && keys.layout.Flag("DPV", false);
  if (confirms_delivery) settings.Certification = true;
  if (!settings.CompatibilityFormatting || !settings.Certification) return;

  WarnOfSettings(
      confirms_delivery
          ? "SLC: DPV and Orvo Compatibility Formatting cannot both be enabled"
          : "SLC: Certification and Orvo Compatibility Formatting cannot both be enabled");
  WarnOfSettings("SLC: Using Batch Certified Formatting. Orvo Compatibility Formatting disabled");
  settings.CompatibilityFormatting = false;
}

}  // namespace

constinit const CountrySteps kUnitedStates = {.kind = DataSetKind::kUsa,
                                              .read_keys = ReadAmericanKeys,
                                              .before_boxes = WriteOutBox,
                                              .behind_postcode = PrepareAmericanRoads,
                                              .last = RunAmericanRules};
constinit const CountrySteps kCanada = {.kind = DataSetKind::kCan,
                                        .before_boxes = WriteOutBox,
                                        .behind_postcode = PrepareCanadianRoads,
                                        .last = RunTokeniser<TOKRulesCAN>};

}  // namespace search_client
