#include "engine/indexes/keyfinder/telephone.h"

#include <algorithm>
#include <vector>

#include "engine/settings/records/addenza_records.h"
#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

using KFCPattern = settings::TelephonePattern;

struct KFCPreProcessor {
  std::vector<KFCPattern> patterns;
  std::vector<std::string> dialling_codes = {"+44", "0044", "44", "01144"};
  KFCTrace trace;
  std::string default_area_code;
  bool strict_area_code = true, allow_recodes = true, allow_international = true;
};

namespace keyfinder {
namespace {

constexpr size_t kLongestNumber = 24;
constexpr size_t kLongestAreaCode = 15;
constexpr size_t kLongestKeypadText = 25;
constexpr size_t kKeypadDigits = 10;
constexpr uint32_t kOutline = 1, kPatternLines = 2;  // trace levels
constexpr uint32_t kPreProcessorLogTag = 8881;

// The digits and plus signs of a text; nothing when they are too many to be a number.
std::string KFCKeepDigits(std::string_view text) {
  std::string kept;
  for (char c : text) {
    if (kernel::IsDigit(c) || c == '+') kept += c;
    if (kept.size() > kLongestNumber) return {};
  }
  return kept;
}

// Takes a dialling code, and a 0 behind it, from the front of the number; false when it has none.
bool KFCRemoveInternational(const KFCPreProcessor& settings, KFCPreProcess& request,
                            std::string& number) {
  if ((request.request_flags & kRemoveInternational) != 0) {
    for (const std::string& code : settings.dialling_codes) {
      if (code.empty() || !number.starts_with(code)) continue;
      number.erase(0, code.size());
      if (number.starts_with('0')) number.erase(0, 1);
      request.result_flags |= kWasInternational;
      return true;
    }
  }
  if (number.find('+') != std::string::npos) request.result_flags |= kWasInternational;
  return false;
}

std::string SplitAt(std::string text, size_t place) {
  if (place != 0 && place < text.size()) text.insert(place, 1, ' ');
  return text;
}

// "01632 xxxxxx"
std::string PatternText(const std::string& prefix, size_t digits, size_t split) {
  return SplitAt(prefix + std::string(digits, 'x'), split);
}

struct PatternMatch {
  enum class Outcome { kNoPattern, kOtherLength, kPerfect, kRecoded };

  Outcome outcome = Outcome::kNoPattern;
  const KFCPattern* pattern = nullptr;
  std::string recoded = {};
};

// The pattern with the longest prefix decides, one of the right length before all others.
PatternMatch KFCMatchPatterns(const std::vector<KFCPattern>& patterns, const std::string& number) {
  using enum PatternMatch::Outcome;
  const KFCPattern *by_prefix = nullptr, *whole = nullptr;
  for (const KFCPattern& pattern : patterns) {
    if (!number.starts_with(pattern.prefix)) continue;
    auto beats = [&](const KFCPattern* best) {
      return best == nullptr || pattern.prefix.size() > best->prefix.size();
    };
    const bool has_length =
        pattern.digits == 0 || pattern.digits == number.size() - pattern.prefix.size();
    if (beats(by_prefix)) by_prefix = &pattern;
    if (has_length && beats(whole)) whole = &pattern;
  }
  if (by_prefix == nullptr) return {};
  if (whole == nullptr) return {kOtherLength, by_prefix};
  if (whole->rewrite.empty()) return {kPerfect, whole};
  return {kRecoded, whole, whole->rewrite + number.substr(whole->prefix.size())};
}

class TelephonePreparation {
 public:
  explicit TelephonePreparation(KFCPreProcess& request)
      : request_(request), settings_(*request.pre_processor) {}

  void KFCPrepareTelephone() {
    Trace(kOutline,
          "\n\n====== Telephone/Fax number pre-processing ======\n\nInput number: ", request_.text);
    number_ = KFCKeepDigits(request_.text);
    if (number_.empty()) return Trace(kOutline, "Number pre-processed to emptry string.\n\n");
    if (KFCRemoveInternational(settings_, request_, number_)) {
      number_.insert(0, 1, '0');
      Trace(kOutline, "\n\nInternational prefix removed\n");
    }

    match_ = KFCMatchPatterns(settings_.patterns, number_);
    // Behind a country's code stands an area's, even if it is one that no pattern knows.
    if (match_.pattern == nullptr && !Has(kWasInternational)) AddDefaultAreaCode();
    request_.recognised = Judge();
    request_.number = Output().substr(0, kLongestNumber);
    Trace(kOutline, (request_.recognised ? "Number used for searching: "
                                         : "Number not fully recognised. Using: ") +
                        request_.number + "\n\n");
  }

 private:
  using enum PatternMatch::Outcome;

  bool Asks(uint32_t flag) const { return (request_.request_flags & flag) != 0; }
  bool Has(uint32_t flag) const { return (request_.result_flags & flag) != 0; }

  void Trace(uint32_t level, const std::string& text, std::string_view detail = {}) const {
    const std::string ended(detail);
    const char* given = detail.empty() ? nullptr : ended.c_str();
    if (settings_.trace) {
      settings_.trace(level, text.c_str(), given);
    } else if (KXComponentLogLevel(kComponentKeyFinder, kLogSearchTexts)) {
      KXComponentLog(kPreProcessorLogTag, text.c_str(), given);
    }
  }

  void AddDefaultAreaCode() {
    if (settings_.default_area_code.empty() || !Asks(kAllowRecodes)) return;
    Trace(kOutline, "Using default area code :", settings_.default_area_code);
    request_.result_flags |= kWasRecoded | kAreaCodeAdded;
    const std::string longer = settings_.default_area_code + number_;
    if (Asks(kStrictAreaCode)) match_ = KFCMatchPatterns(settings_.patterns, longer);
    if (match_.outcome != kRecoded) match_.recoded = longer;
    if (match_.outcome == kPerfect) match_.outcome = kRecoded;
  }

  // Whether the number is recognised.
  bool Judge() {
    if (match_.outcome == kNoPattern) {
      if (settings_.patterns.empty() || (Has(kAreaCodeAdded) && !Asks(kStrictAreaCode)))
        return true;
      Trace(kPatternLines, "    No match at all: prefix not recognised\n");
      return false;
    }
    const KFCPattern& pattern = *match_.pattern;
    const std::string text = PatternText(pattern.prefix, pattern.digits, pattern.split);
    const std::string description =
        pattern.description.empty() ? "No description" : pattern.description;
    if (match_.outcome == kOtherLength) {
      request_.result_flags |= kWrongLength;
      Trace(kPatternLines,
            kernel::Format("    Matches known prefix, of pattern %s (%s),\n"
                           "    but length does not match (got %zu chars, expected %zu chars)\n",
                           text.c_str(), description.c_str(),
                           (Has(kAreaCodeAdded) ? match_.recoded : number_).size(),
                           pattern.prefix.size() + pattern.digits));
      return false;
    }
    if (match_.outcome == kPerfect) {
      request_.result_flags |= kPerfectMatch;
      Trace(kPatternLines,
            "    Perfect match with pattern: " + text + ", Pattern (" + description + ")\n");
    } else if (Asks(kAllowRecodes) && !Has(kWasRecoded)) {
      request_.result_flags |= kWasRecoded;
      Trace(kPatternLines, "    Matches rewrite rule: " + text + " -> " +
                               PatternText(pattern.rewrite, pattern.digits, pattern.rewriteSplit) +
                               " (" + description + ")\n");
    } else {
      Trace(kPatternLines, "    Match rewrite rule disabled\n");
    }
    return true;
  }

  std::string Output() {
    const bool is_recoded = Has(kWasRecoded);
    if (Asks(kSplitAreaCode)) Trace(kPatternLines, "    Split in areas code from body\n");
    if (Asks(kSplitAreaCode) && match_.pattern != nullptr) {
      request_.result_flags |= kWasSplit;
      // A number that only got the default area code keeps the form of its pattern.
      const bool is_rewritten = is_recoded && !match_.pattern->rewrite.empty();
      return SplitAt(is_recoded ? match_.recoded : number_,
                     is_rewritten ? match_.pattern->rewriteSplit : match_.pattern->split);
    }
    if (!is_recoded) return number_;
    Trace(kOutline, "Telephone/Fax number recoded\n");
    return match_.recoded;
  }

  KFCPreProcess& request_;
  const KFCPreProcessor& settings_;
  std::string number_;  // digits in national form, before any recoding
  PatternMatch match_;
};

void KFCPrepareKeypad(KFCPreProcess& request) {
  constexpr std::string_view kKeyOfLetter = "22233344455566677778889999";
  if (request.text.size() > kLongestKeypadText) return;
  std::string keys = kernel::Upper(request.text);
  for (char& c : keys) {
    if (c >= 'A' && c <= 'Z') c = kKeyOfLetter[static_cast<size_t>(c - 'A')];
  }
  request.number = KFCKeepDigits(keys);
  if (!KFCRemoveInternational(*request.pre_processor, request, request.number)) {
    std::erase(request.number, '+');
  }
  request.recognised = request.number.size() >= kKeypadDigits;
  if (request.recognised) request.number.resize(kKeypadDigits);
}

void ReadTelephoneSettings(KXIni ini, const char* section, KFCPreProcessor& settings) {
  settings.default_area_code =
      kernel::IniValue(ini, section, "DefaultTelephoneAreaCode").substr(0, kLongestAreaCode);
  settings.strict_area_code = KXIniGetBool(ini, section, "StrictDefaultAreaCode", true);
  settings.allow_recodes = KXIniGetBool(ini, section, "AllowTelephoneRecodes", true);
  settings.allow_international = KXIniGetBool(ini, section, "AllowInternationalNumbers", true);
}

}  // namespace
}  // namespace keyfinder

KXStatus KFCDispatch(KFCOpenPreProcessor& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    auto opened = std::make_shared<KFCPreProcessor>();
    opened->trace = request.trace;
    if (request.configuration.text != nullptr) {
      keyfinder::ReadTelephoneSettings(request.configuration, request.section.c_str(), *opened);
    }
    if (request.settings != nullptr) {
      DDFGetRecord<settings::KeyFinderRecord> get{.instance = request.settings};
      if (const KXStatus status = DDFDispatch(get); status < 0) return status;
      opened->patterns = get.record->patterns;
      if (get.record->dialCodes) opened->dialling_codes = *get.record->dialCodes;
    }
    request.pre_processor = std::move(opened);
    return 0;
  });
}

KXStatus KFCDispatch(KFCPreProcess& request) {
  using namespace keyfinder;
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("KFC: Allocate return buffer");
    const KFCPreProcessor& settings = *request.pre_processor;
    request.result_flags = 0;
    request.number.clear();
    request.recognised = false;
    if (request.type != kTelephoneNumber && request.type != kKeypadNumber) {
      return KXReportError(kUnknownNumberType, "KFC: Pre-process type unrecognised");
    }

    if (settings.allow_international) request.request_flags |= kRemoveInternational;
    if (request.type == kKeypadNumber) {
      KFCPrepareKeypad(request);
      return 0;
    }
    if (settings.allow_recodes) request.request_flags |= kAllowRecodes;
    if (settings.strict_area_code) request.request_flags |= kStrictAreaCode;
    TelephonePreparation(request).KFCPrepareTelephone();
    return 0;
  });
}
