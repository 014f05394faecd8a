// The workers that read entries, formatted addresses and raw elements.
#include "api/library.h"
#include "api/workers.h"

using api::Output;
using api::WithInstance;

namespace {

using XResult = CApiInstance::XResult;

constexpr const char* kCannotDescribe = "Unable to get description about result";
constexpr const char* kCannotGetLine = "Unable to get formatted line";

// The detail types that give one flag of an entry.
constexpr std::pair<int32_t, uint32_t> kFlagDetails[] = {
    {KX_DETAIL_FULL_ADDRESS, KX_RESULT_FULL_ADDRESS},
    {KX_DETAIL_MULTIPLE, KX_RESULT_MULTIPLE},
    {KX_DETAIL_CAN_STEP, KX_RESULT_CAN_STEP},
    {KX_DETAIL_ALIAS, KX_RESULT_ALIAS},
    {KX_DETAIL_POSTCODE_RECODED, KX_RESULT_POSTCODE_RECODED},
    {KX_DETAIL_BORDERING_LOCALITY, KX_RESULT_BORDERING_LOCALITY},
    {KX_DETAIL_PO_BOX_TYPES, KX_RESULT_PO_BOX_TYPES},
    {KX_DETAIL_NAME, KX_RESULT_NAME},
    {KX_DETAIL_INFORMATION, KX_RESULT_INFORMATION},
    {KX_DETAIL_WARNING, KX_RESULT_WARNING},
    {KX_DETAIL_INCOMPLETE, KX_RESULT_INCOMPLETE},
    {KX_DETAIL_UNRESOLVED_RANGE, KX_RESULT_UNRESOLVED_RANGE},
    {KX_DETAIL_USER_DATA, KX_RESULT_USER_DATA},
    {KX_DETAIL_ARTIFICIAL_RANGE, KX_RESULT_ARTIFICIAL_RANGE},
};

// The detail types that give an item of the match information, with that item's type.
constexpr std::pair<int32_t, uint32_t> kMatchDetails[] = {
    {KX_DETAIL_POSTCODE, 0},        {KX_DETAIL_MATCH_TYPE, 1},       {KX_DETAIL_MATCH_FLAGS_1, 2},
    {KX_DETAIL_MATCH_FLAGS_2, 3},   {KX_DETAIL_MATCH_FLAGS_3, 4},    {KX_DETAIL_ADDRESS_ACTION, 5},
    {KX_DETAIL_POSTCODE_ACTION, 6}, {KX_DETAIL_CONFIDENCE_LEVEL, 7},
};

template <size_t N>
const uint32_t* FindDetail(const std::pair<int32_t, uint32_t> (&details)[N], int32_t type) {
  const auto found = std::ranges::find(details, type, &std::pair<int32_t, uint32_t>::first);
  return found != std::end(details) ? &found->second : nullptr;
}

const UFMatchInformation* FindMatchItem(const XResult& result, int32_t detail_type) {
  const auto found = std::ranges::find(result.information, *FindDetail(kMatchDetails, detail_type),
                                       &UFMatchInformation::type);
  return found != result.information.end() ? &*found : nullptr;
}

uint32_t MatchNumber(const XResult& result, int32_t detail_type, uint32_t when_absent = 0) {
  const UFMatchInformation* item = FindMatchItem(result, detail_type);
  const uint32_t* number = item != nullptr ? std::get_if<uint32_t>(&item->value) : nullptr;
  return number != nullptr ? *number : when_absent;
}

std::string MatchCode(const XResult& result) {
  const auto number = [&](int32_t type) { return MatchNumber(result, type); };
  return kernel::Format("%c%u%u%u%08x%08x%08x",
                        static_cast<char>(MatchNumber(result, KX_DETAIL_MATCH_TYPE, 'A')),
                        number(KX_DETAIL_CONFIDENCE_LEVEL), number(KX_DETAIL_POSTCODE_ACTION),
                        number(KX_DETAIL_ADDRESS_ACTION), number(KX_DETAIL_MATCH_FLAGS_1),
                        number(KX_DETAIL_MATCH_FLAGS_2), number(KX_DETAIL_MATCH_FLAGS_3));
}

KXStatus ReadMatchDetail(const XResult& result, int32_t type, int32_t* number, std::string* text) {
  if (result.information.empty()) {
    return KXReportError(KX_ERR_BAD_PARAMETER, "No batch engine results available");
  }
  if (type == KX_DETAIL_MATCH_CODE) {
    *text = MatchCode(result);
    return 0;
  }
  const UFMatchInformation* item = FindMatchItem(result, type);
  if (item == nullptr) return KXReportError(KX_ERR_BAD_PARAMETER, "No matching batch engine info");
  if (const auto* item_text = std::get_if<std::string>(&item->value)) *text = *item_text;
  *number = static_cast<int32_t>(MatchNumber(result, type));
  if (type == KX_DETAIL_MATCH_TYPE && *number != 0)
    *text = std::string(1, static_cast<char>(*number));
  return 0;
}

KXStatus ReadResultDetail(CApiInstance& instance, int32_t entry, int32_t type, int32_t* number,
                          std::string* text) {
  if (type == KX_DETAIL_DATA_ID) {
    *text = instance.GetResultData();
    return 0;
  }
  if (type == KX_DETAIL_PARTIAL_ADDRESS) return instance.GetPartialAddress(entry, text);
  if (type == KX_DETAIL_MONIKER) return instance.GetMoniker(entry, text);

  const XResult* result = nullptr;
  RETURN_IF_ERROR(instance.GetResult(entry, &result));
  if (type == KX_DETAIL_MATCH_CODE || FindDetail(kMatchDetails, type) != nullptr) {
    return ReadMatchDetail(*result, type, number, text);
  }
  if (type == KX_DETAIL_TEXT) *text = result->text;
  if (type == KX_DETAIL_UNUSED_COUNT) *number = static_cast<int32_t>(result->unmatched.size());
  if (type == KX_DETAIL_VALUE) *number = static_cast<int32_t>(result->value);
  if (const uint32_t* flag = FindDetail(kFlagDetails, type)) *number = (result->flags & *flag) != 0;
  return 0;
}

KXStatus ReadUnusedInput(const XResult& result, int32_t line, int32_t type, int32_t* number,
                         std::string* text) {
  if (result.unmatched.empty()) {
    return KXReportError(KX_ERR_BAD_PARAMETER, "No verification engine results available");
  }
  if (!api::IsWithin(line, result.unmatched.size())) {
    return KXReportError(KX_ERR_BAD_INDEX, "Unused input line offset too large");
  }
  if (type < KX_UNUSED_TEXT || type > KX_UNUSED_PREMISE_SUFFIX) {
    return KXReportError(KX_ERR_BAD_VALUE, "Invalid unused line information type");
  }
  const UFUnusedInput& unused = result.unmatched[static_cast<size_t>(line)];
  if (type == KX_UNUSED_TEXT) {
    *text = unused.text;
    return 0;
  }
  *number = unused.numbers[static_cast<size_t>(type - KX_UNUSED_COMPLETENESS)];
  if (type >= KX_UNUSED_CARE_OF) *number = *number != 0;
  return 0;
}

// Runs a formatting and tells what came of it.
template <typename Format>
KXStatus FormatWith(int32_t handle, const char* gate_text, int32_t* line_count,
                    int32_t* information, Format format) {
  Output count(line_count), flags(information);
  const auto run = [&](CApiInstance& instance) {
    RETURN_IF_ERROR(format(instance));
    count.value = static_cast<int32_t>(instance.Formatted().lines.size());
    flags.value = static_cast<int32_t>(instance.Formatted().flags);
    return 0;
  };
  return Deliver(WithInstance(handle, gate_text, run), count, flags);
}

}  // namespace

KXStatus UPIGetResult(int32_t handle, int32_t entry, std::string* text, int32_t* confidence,
                      int32_t* flags, int32_t* value) {
  Output description(text);
  Output score(confidence), result_flags(flags), own_value(value);
  const auto read = [&](CApiInstance& instance) {
    const XResult* result = nullptr;
    RETURN_IF_ERROR(instance.GetResult(entry, &result));
    description.value = result->text;
    score.value = result->score;
    result_flags.value = static_cast<int32_t>(result->flags);
    own_value.value = static_cast<int32_t>(result->value);
    return 0;
  };
  return Deliver(WithInstance(handle, kCannotDescribe, read), description, score, result_flags,
                 own_value);
}

KXStatus UPIGetResultDetail(int32_t handle, int32_t entry, int32_t type, int32_t* number,
                            std::string* text) {
  Output detail(number);
  Output detail_text(text);
  const auto read = [&](CApiInstance& instance) {
    return ReadResultDetail(instance, entry, type, &detail.value, &detail_text.value);
  };
  return Deliver(WithInstance(handle, kCannotDescribe, read), detail, detail_text);
}

KXStatus UPIGetUnusedInput(int32_t handle, int32_t entry, int32_t line, int32_t type,
                           int32_t* number, std::string* text) {
  Output detail(number);
  Output detail_text(text);
  const auto read = [&](CApiInstance& instance) {
    const XResult* result = nullptr;
    RETURN_IF_ERROR(instance.GetResult(entry, &result));
    return ReadUnusedInput(*result, line, type, &detail.value, &detail_text.value);
  };
  return Deliver(WithInstance(handle, kCannotGetLine, read), detail, detail_text);
}

KXStatus UPIFormatResult(int32_t handle, int32_t entry, std::string_view extra_text,
                         int32_t* line_count, int32_t* information) {
  return FormatWith(
      handle, "Unable to format result", line_count, information,
      [&](CApiInstance& instance) { return instance.FormatResult(entry, extra_text); });
}

KXStatus UPIGetExampleCount(int32_t handle, int32_t* count) {
  Output examples(count);
  const auto read = [&](CApiInstance& instance) {
    return instance.GetExampleCount(&examples.value);
  };
  return Deliver(WithInstance(handle, "Unable to get example count", read), examples);
}

KXStatus UPIFormatExample(int32_t handle, int32_t example, std::string* comment,
                          int32_t* line_count, int32_t* information) {
  Output text(comment);
  const auto format = [&](CApiInstance& instance) {
    return instance.FormatExample(example, &text.value);
  };
  return Deliver(FormatWith(handle, "Unable to format example", line_count, information, format),
                 text);
}

KXStatus UPIGetFormattedLine(int32_t handle, int32_t line, std::string* text, std::string* label,
                             int32_t* contents) {
  Output line_text(text), line_label(label);
  Output line_flags(contents);
  const auto read = [&](CApiInstance& instance) {
    uint32_t flags = 0;
    RETURN_IF_ERROR(instance.GetFormattedLine(line, &line_text.value, &line_label.value, &flags));
    line_flags.value = static_cast<int32_t>(flags);
    return 0;
  };
  return Deliver(WithInstance(handle, kCannotGetLine, read), line_text, line_label, line_flags);
}

KXStatus UPIGetAddenzaLineCount(int32_t handle, int32_t* count) {
  Output lines(count);
  const auto read = [&](CApiInstance& instance) {
    if (instance.Formatted().lines.empty()) {
      return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "No formatted address");
    }
    lines.value = static_cast<int32_t>(instance.Formatted().addenza_lines.size());
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get addenza line count", read), lines);
}

KXStatus UPIGetAddenzaLine(int32_t handle, int32_t index, std::string* text, int32_t* line) {
  Output line_text(text);
  Output line_number(line);
  const auto read = [&](CApiInstance& instance) {
    const CUfInstance::XAddress& address = instance.Formatted();
    if (address.lines.empty()) {
      return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "No formatted address to return");
    }
    if (!api::IsWithin(index, address.addenza_lines.size())) {
      return KXReportError(KX_ERR_BAD_INDEX, "Result line offset too large");
    }
    const KXFAddr::AddenzaLine& found = address.addenza_lines[static_cast<size_t>(index)];
    line_text.value = found.text;
    line_number.value = found.line;
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get addenza line", read), line_text, line_number);
}

KXStatus UPIGetRawElementCount(int32_t handle, int32_t entry, int32_t* count) {
  Output elements(count);
  const auto read = [&](CApiInstance& instance) {
    return instance.GetRawElementCount(entry, &elements.value);
  };
  return Deliver(WithInstance(handle, "Unable to get raw element count", read), elements);
}

KXStatus UPIGetRawElement(int32_t handle, int32_t element, std::string* tag, std::string* text) {
  Output name(tag), value(text);
  const auto read = [&](CApiInstance& instance) {
    return instance.GetRawElement(element, &name.value, &value.value);
  };
  return Deliver(WithInstance(handle, "Unable to get raw element", read), name, value);
}

KXStatus UPIGetRawElementEx(int32_t handle, int32_t entry, std::string* xml, int32_t* information) {
  Output document(xml);
  Output flags(information);
  const auto read = [&](CApiInstance& instance) {
    uint32_t found = 0;
    RETURN_IF_ERROR(instance.GetRawElementXml(entry, &document.value, &found));
    flags.value = static_cast<int32_t>(found);
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to GetAllAddressItems", read), document, flags);
}
