// The door of the tokeniser, which turns a typed address into tokens that each know the elements
// that they may be. A search goes through these requests in order:
//
//   TOKTokenise        2F1 9 Castle Terrace | Newport EH97 1SA | United Kingdom (consumed)
//   TOKFindPOBoxes     nothing here
//   TOKLocatePostcode  2F1 9 Castle Terrace | Newport | EH97 1SA
//   TOKRulesGBR        2F1 | 9 Castle Terrace | Newport | EH97 1SA
//
// The tokens stand in the instance's block, which the caller reads and may edit in between
// (token_block.h). The tokeniser reads no address data. One thread uses an instance at a time, and
// letting it go closes it.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/settings/records/common_record.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/settings/settings.h"
#include "engine/tokeniser/input_layout.h"
#include "engine/tokeniser/messages.h"
#include "engine/tokeniser/token_block.h"

struct KFCPreProcessor;

namespace tokeniser {

struct CountryData;

// How a country's letters may stand before its postcodes: D-10115.
struct EuroSettings {
  std::string EuroPostcodeSeperators = "- ";
  bool EuroPostcodeRestrict = true;  // such a postcode must end its token
};

// The engine log, while tracing is asked for.
struct Trace {
  uint32_t log = 0;
  bool on = false;

  [[gnu::format(printf, 2, 3)]] void Write(const char* format, ...) const;
};

}  // namespace tokeniser

struct TOKInstance {
  TOKTokenBlock block;

  DataSetKind kind = DataSetKind::kUnknown;
  bool certified = true;
  std::shared_ptr<const settings::TokeniserRecord> record;

  // A light instance has none of these.
  std::shared_ptr<const tokeniser::CountryData> countries;
  std::shared_ptr<const DDFElementTable> elements;
  std::shared_ptr<const DDFCommonRecord> common;
  std::shared_ptr<const KFCPreProcessor> telephone;
  tokeniser::InputLayout layout;
  tokeniser::EuroSettings euro;
  tokeniser::Trace trace;
};

// A full instance. Neither configuration is needed afterwards.
struct TOKOpen {
  const DDFInstance* data_set = nullptr;
  std::string data_map = "Base";  // its section of the element table
  KXIni settings = {};            // the euro postcode and telephone keys
  std::string settings_section = {};
  KXIni input_layout = {};
  std::string input_layout_section = {};
  DataSetKind kind = DataSetKind::kUnknown;
  uint32_t log = 0;
  bool certified = true;

  std::unique_ptr<TOKInstance> instance = {};  // none after a failure
};
[[nodiscard]] KXStatus TOKDispatch(TOKOpen& request);

// A light instance, which serves only TOKCheckPostcode.
struct TOKCreateInstance {
  const DDFInstance* data_set = nullptr;

  std::unique_ptr<TOKInstance> instance = {};
};
[[nodiscard]] KXStatus TOKDispatch(TOKCreateInstance& request);

namespace tokeniser {

// What becomes of the country's name. A place may be called so: "Roissy en France", or the village
// of Wales. Only the data can tell: `country_within` and `country_alone` of the block say that
// there is something to ask them.
enum class CountryName {
  kLeaves,
  kStaysWithin,  // as the end of a longer text
  kStays
};

}  // namespace tokeniser

// Fills the block anew, and takes the name of the data set's own country out of it.
struct TOKTokenise {
  TOKInstance* instance;
  std::string_view text;    // lines with commas between them
  bool keep_lines = false;  // they will be rebuilt, so a lone letter does not join the line before
  bool trace = false;
  tokeniser::CountryName country = tokeniser::CountryName::kLeaves;
};
[[nodiscard]] KXStatus TOKDispatch(TOKTokenise& request);

// Gives each PO box a token of its own, whose text is the number.
struct TOKFindPOBoxes {
  TOKInstance* instance;
};
[[nodiscard]] KXStatus TOKDispatch(TOKFindPOBoxes& request);

// Gives the postcode a token of its own, in its standard form.
struct TOKLocatePostcode {
  TOKInstance* instance;
};
[[nodiscard]] KXStatus TOKDispatch(TOKLocatePostcode& request);

// The rules of single countries. Those of Denmark come before boxes and postcode, the others after.
struct TOKRulesGBR {
  TOKInstance* instance;
  std::string_view separators;  // within premise numbers
};
struct TOKRulesDNK {
  TOKInstance* instance;
};
struct TOKRulesSGP {
  TOKInstance* instance;
};
struct TOKRulesFRX {
  TOKInstance* instance;
};
struct TOKRulesUSA {
  TOKInstance* instance;
  const settings::Words* premise_words;
};
struct TOKRulesCAN {
  TOKInstance* instance;
};
[[nodiscard]] KXStatus TOKDispatch(TOKRulesGBR& request);
[[nodiscard]] KXStatus TOKDispatch(TOKRulesDNK& request);
[[nodiscard]] KXStatus TOKDispatch(TOKRulesSGP& request);
[[nodiscard]] KXStatus TOKDispatch(TOKRulesFRX& request);
[[nodiscard]] KXStatus TOKDispatch(TOKRulesUSA& request);
[[nodiscard]] KXStatus TOKDispatch(TOKRulesCAN& request);

// The lines of the input once more, if wanted with another postcode.
struct TOKBuildAddressLines {
  TOKInstance* instance;
  std::string_view postcode = {};  // empty: the one that was located
  bool replace_postcode = false;   // the typed one goes
  bool place_postcode = false;     // and this one comes

  std::vector<std::string> lines = {};
};
[[nodiscard]] KXStatus TOKDispatch(TOKBuildAddressLines& request);

// What to call each line of the input layout; empty for one that may hold anything.
struct TOKDescribeInputLines {
  TOKInstance* instance;

  std::vector<std::string> descriptions = {};
};
[[nodiscard]] KXStatus TOKDispatch(TOKDescribeInputLines& request);

// What kinds of line the input layout has, and where their tokens stand.
struct TOKSummariseLayout {
  TOKInstance* instance;

  bool organisation_line = false, urbanization_line = false;
  bool premise_line = false, postcode_or_town_line = false;
  std::optional<size_t> before_premise = {}, after_premise = {}, before_postcode_or_town = {};
};
[[nodiscard]] KXStatus TOKDispatch(TOKSummariseLayout& request);

// Whether a text is a postcode of a known area; it is given its standard form if it differs from
// that by more than blanks and case.
struct TOKCheckPostcode {
  TOKInstance* instance;
  std::string postcode;  // in and out
  uint16_t most_mistakes = 0, most_substitutions = 0;

  bool found = false, changed = false, known_area = false;
};
[[nodiscard]] KXStatus TOKDispatch(TOKCheckPostcode& request);

tokeniser::EuroSettings TOKReadEuroSettings(KXIni settings, const char* section);
