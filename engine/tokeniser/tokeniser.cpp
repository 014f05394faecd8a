// Opening an instance and beginning a search. The other requests stand with their rules.
#include "engine/tokeniser/tokeniser.h"

#include <cstdarg>
#include <cstdio>

#include "engine/indexes/keyfinder/telephone.h"
#include "engine/tokeniser/country_file.h"
#include "engine/tokeniser/country_names.h"
#include "engine/tokeniser/cutting.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/program/start.h"

namespace tokeniser {
namespace {

constexpr size_t kLongestTrace = 1024;
constexpr size_t kMostEuroSeparators = 15;

// Both kinds of opening start here. Without a started kernel it reports an error and the instance
// stays null.
KXStatus MakeInstance(std::unique_ptr<TOKInstance>& instance) {
  RegisterModule();
  if (KXStartCount() == 0) {
    return KXReportError(kKernelNotInitialised, "TOK: Cannot perform API request");
  }
  KXAllocating what("Unable to allocate tokeniser instance");
  instance = std::make_unique<TOKInstance>();
  return 0;
}

// The record type behind the caller's pointer picks what is fetched. TOKOpen says certified where
// the settings ask for uncertified, hence the negation.
template <typename Record>
KXStatus FetchRecord(const TOKOpen& open, std::shared_ptr<const Record>& record) {
  return settings::Fetch(
      {.instance = open.data_set, .dataMap = open.data_map, .uncertified = !open.certified},
      record);
}

// Most data sets say nothing of telephone numbers, so they are asked only when one can be typed.
KXStatus OpenTelephone(const TOKOpen& open, TOKInstance& instance) {
  auto has_number = [](const InputLine& line) {
    return line.elements.Has(datafiles::kTelephoneKey);
  };
  // Needs the layout, so it runs after TOKReadInputLayout. Without a telephone line `telephone`
  // stays null, and that is a success.
  if (std::ranges::none_of(instance.layout.lines, has_number)) return 0;

  // The trace callback refers into the instance. Handing the instance over later moves only the
  // unique_ptr, so the reference still holds. During opening trace.on is false, and Write drops
  // what is reported.
  KFCOpenPreProcessor request{
      .configuration = open.settings,
      .section = KXKernelSection(),
      .settings = open.data_set,
      .trace = [&trace = instance.trace](uint32_t, const char* text, const char* detail) {
        trace.Write("%s%s", text, detail != nullptr ? detail : "");
      }};
  RETURN_IF_ERROR(KFCDispatch(request));
  instance.telephone = std::move(request.pre_processor);
  return 0;
}

// One wildcard has the whole list built again through AddElements, plain items included. An
// unrestricted list stays unrestricted: it has no items, so none_of is true and its mask is not
// cleared.
void ExpandWildcards(TokenItems& list, const DDFElementTable& table) {
  auto is_wildcard = [](const DDFElementCode& code) {
    return code.level == kAnyElement || code.tag == kAnyElement;
  };
  if (std::ranges::none_of(list.items, is_wildcard)) return;

  // A copy, because Clear empties the list that the loop would otherwise read.
  const settings::ElementList items = list.items;
  list.Clear();
  for (const DDFElementCode& code : items) {
    AddElements(list, table, ObjectBit(code.object), BitsOf(code.level), BitsOf(code.tag));
  }
}

}  // namespace

void Trace::Write(const char* format, ...) const {
  if (!on) return;
  char text[kLongestTrace + 1];
  va_list arguments;
  va_start(arguments, format);
  // Longer text is cut without an error: of 2000 characters the log gets the first 1024, since the
  // last place in the buffer is for the zero.
  std::vsnprintf(text, sizeof(text), format, arguments);
  va_end(arguments);
  KXELG_Log(log, text);
}

}  // namespace tokeniser

tokeniser::EuroSettings TOKReadEuroSettings(KXIni settings, const char* section) {
  tokeniser::EuroSettings euro;
  KXIniSetMode(settings, 0);
  // More separators than the limit are dropped: of 20 the first 15 count.
  euro.EuroPostcodeSeperators =
      kernel::IniValue(settings, section, "EuroPostcodeSeperators", euro.EuroPostcodeSeperators)
          .substr(0, tokeniser::kMostEuroSeparators);
  euro.EuroPostcodeRestrict = KXIniGetBool(settings, section, "EuroPostcodeRestrict", true);
  return euro;
}

// Everything is built in a local instance, which reaches the request only after the last step. An
// error on the way destroys the unfinished one and leaves request.instance untouched.
KXStatus TOKDispatch(TOKOpen& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    std::unique_ptr<TOKInstance> instance;
    RETURN_IF_ERROR(tokeniser::MakeInstance(instance));
    instance->kind = request.kind;
    instance->certified = request.certified;
    instance->trace.log = request.log;

    RETURN_IF_ERROR(tokeniser::AcquireCountryData(instance->countries));
    RETURN_IF_ERROR(TOKReadInputLayout(request.input_layout, request.input_layout_section.c_str(),
                                       instance->layout));
    RETURN_IF_ERROR(tokeniser::FetchRecord(request, instance->record));
    RETURN_IF_ERROR(tokeniser::FetchRecord(request, instance->elements));
    RETURN_IF_ERROR(tokeniser::FetchRecord(request, instance->common));
    instance->euro = TOKReadEuroSettings(request.settings, request.settings_section.c_str());
    RETURN_IF_ERROR(tokeniser::OpenTelephone(request, *instance));
    // Needs the layout, the element table and the tokeniser record, so it follows all three.
    RETURN_IF_ERROR(CheckInputLayout(instance->layout, *instance->elements, *instance->record));

    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus TOKDispatch(TOKCreateInstance& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    std::unique_ptr<TOKInstance> instance;
    RETURN_IF_ERROR(tokeniser::MakeInstance(instance));
    // Only data_set is given, so the other fields keep their defaults: data map "Base", and
    // certified. `countries` stays null, which is how TOKTokenise knows a light instance.
    RETURN_IF_ERROR(tokeniser::FetchRecord({.data_set = request.data_set}, instance->record));
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus TOKDispatch(TOKTokenise& request) {
  TOKInstance& instance = *request.instance;
  if (instance.countries == nullptr) {
    return KXReportError(tokeniser::kNoCountryFile, "TOK: Unable to tokenise");
  }
  return kernel::AtDoor([&]() -> KXStatus {
    using tokeniser::LoneLetters;
    instance.trace.on = request.trace;
    // keep_lines outranks the record: with both set the result is kStay. The record's flag chooses
    // between kJoinNumbers and kJoin only when the lines need not be kept.
    const LoneLetters letters = request.keep_lines ? LoneLetters::kStay
                                : instance.record->dontAddSingleAlphaToPrevToken
                                    ? LoneLetters::kJoinNumbers
                                    : LoneLetters::kJoin;
    tokeniser::CutIntoTokens(request.text, instance.layout, letters, instance.block);

    // Works on the block that CutIntoTokens has just filled. After an error the loop below is
    // skipped, so wildcards stay unexpanded.
    RETURN_IF_ERROR(
        tokeniser::SpotCountry({.countries = *instance.countries,
                                .euro = instance.euro,
                                .postcodes = *instance.record,
                                .trace = instance.trace,
                                .data_set = instance.kind,
                                .home = tokeniser::HomeOf(*instance.countries, instance.kind),
                                .cut = true,
                                .name = request.country},
                               instance.block));
    for (TOKToken& token : instance.block.tokens) {
      tokeniser::ExpandWildcards(token.determined, *instance.elements);
    }
    return 0;
  });
}
