// The exported functions that read entries, formatted addresses and raw elements.
#include <algorithm>

#include "api/exported_call.h"
#include "api/workers.h"
#include "kernel/text/text.h"

using api::Buffer;
using api::Export;
using api::ExportedCall;
using api::IsAmong;

namespace {

bool IsDetailType(int32_t handle, int32_t type) {
  constexpr int32_t kLastReserved = 31;
  if (IsAmong(type, {{KX_DETAIL_TEXT, KX_DETAIL_MONIKER},
                     {KX_DETAIL_FULL_ADDRESS, KX_DETAIL_USER_DATA},
                     {KX_DETAIL_ARTIFICIAL_RANGE, kLastReserved}})) {
    return true;
  }
  // When the engine cannot be had, the worker gives the reason.
  int32_t engine = 0;
  if (handle <= 0 || UPIGetEngine(handle, &engine) != 0) return true;
  const bool of_verification = type == KX_DETAIL_DATA_ID || type == KX_DETAIL_VALUE ||
                               IsAmong(type, {{KX_DETAIL_MATCH_TYPE, KX_DETAIL_MATCH_FLAGS_3},
                                              {KX_DETAIL_MATCH_CODE, KX_DETAIL_POSTCODE}});
  return of_verification && (engine == KX_ENGINE_BATCH || engine == KX_ENGINE_VERIFICATION);
}

}  // namespace

int32_t KX_GetResult(int32_t viHandle, int32_t viResult, char* rsDescription,
                     int32_t viDescriptionLength, int32_t* riConfidence, int32_t* rlFlags) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer description{"rsDescription", rsDescription, viDescriptionLength};
    call.Handle(viHandle);
    call.In("Picklist item (viResult)", viResult);
    call.In("Description buffer length (viDescriptionLength)", viDescriptionLength);
    call.NotNegative(viResult, "viResult");
    call.NotNull(description, call.kNullBuffer);
    call.NotNegative(viDescriptionLength, "viDescriptionLength");
    int32_t score = 0, flags = 0;
    call.Run([&] { return UPIGetResult(viHandle, viResult, &description.text, &score, &flags); });
    call.Out("Result description (rsDescription)", description);
    call.Out("Result confidence (riConfidence)", riConfidence, score);
    call.Out("Result flags (rlFlags)", rlFlags, flags);
  });
}

int32_t KX_GetResultDetail(int32_t viHandle, int32_t viResult, int32_t viType, int32_t* rlDetail,
                           char* rsDetail, int32_t viDetailLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer text{"rsDetail", rsDetail, viDetailLength};
    call.Handle(viHandle);
    call.In("Picklist item (viResult)", viResult);
    call.In("Detail type (viType)", viType);
    call.In("Detail buffer length (viDetailLength)", viDetailLength);
    call.NotNegative(viResult, "viResult");
    call.Check(IsDetailType(viHandle, viType), "viType", "Invalid value");
    call.NotNull(text);
    call.NotNegative(viDetailLength, "viDetailLength");
    int32_t number = 0;
    call.Run([&] { return UPIGetResultDetail(viHandle, viResult, viType, &number, &text.text); });
    call.Out("Detail string (rsDetail)", text);
    call.Out("Detail integer (rlDetail)", rlDetail, number);
  });
}

int32_t KX_GetUnusedInput(int32_t viHandle, int32_t viResult, int32_t viLine, int32_t viType,
                          int32_t* rlDetail, char* rsDetail, int32_t viDetailLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer text{"rsDetail", rsDetail, viDetailLength};
    call.Handle(viHandle);
    call.In("Result offset (viResult)", viResult);
    call.In("Unused input line offset (viLine)", viLine);
    call.In("Unused line information type (viType)", viType);
    call.In("Detail buffer length (viDetailLength)", viDetailLength);
    call.NotNegative(viLine, "viLine");
    call.Check(IsAmong(viType, {{KX_UNUSED_TEXT, KX_UNUSED_PREMISE_SUFFIX}}), "viType",
               "Invalid value");
    call.NotNull(text);
    call.NotNegative(viDetailLength, "viDetailLength");
    int32_t number = 0;
    call.Run(
        [&] { return UPIGetUnusedInput(viHandle, viResult, viLine, viType, &number, &text.text); });
    call.Out("Detail string (rsDetail)", text);
    call.Out("Detail integer (rlDetail)", rlDetail, number);
  });
}

int32_t KX_FormatResult(int32_t viHandle, int32_t viResult, const char* vsExtra,
                        int32_t* riLineCount, int32_t* rlInfo) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Picklist item (viResult)", viResult);
    const std::string extra = call.In("Extra text (vsExtra)", vsExtra);
    if (viResult != KX_STEPPED_INTO) call.NotNegative(viResult, "viResult");
    int32_t lines = 0, information = 0;
    call.Run([&] { return UPIFormatResult(viHandle, viResult, extra, &lines, &information); });
    call.Out("Formatted line count (riLineCount)", riLineCount, lines);
    call.Out("Result information (rlInfo)", rlInfo, information);
  });
}

int32_t KX_GetFormattedLine(int32_t viHandle, int32_t viLine, char* rsFormattedLine,
                            int32_t viFormattedLineLength, char* rsLabel, int32_t viLabelLength,
                            int32_t* rlContents) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer line{"rsFormattedLine", rsFormattedLine, viFormattedLineLength};
    Buffer label{"rsLabel", rsLabel, viLabelLength};
    call.Handle(viHandle);
    call.In("Layout line (viLine)", viLine);
    call.In("Line buffer length (viFormattedLineLength)", viFormattedLineLength);
    call.In("Label buffer length (viLabelLength)", viLabelLength);
    call.NotNegative(viLine, "viLine");
    call.NotNegative(viFormattedLineLength, "viFormattedLineLength");
    call.NotNull(line);
    call.NotNull(label);
    call.NotNegative(viLabelLength, "iLabelLength");
    int32_t contents = 0;
    call.Run(
        [&] { return UPIGetFormattedLine(viHandle, viLine, &line.text, &label.text, &contents); });
    call.Out("Formatted line (rsFormattedLine)", line);
    call.Out("Line label (rsLabel)", label);
    call.Out("Line contents (rlContents)", rlContents, contents);
  });
}

int32_t KX_GetExampleCount(int32_t viHandle, int32_t* riCount) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    int32_t count = 0;
    call.Run([&] { return UPIGetExampleCount(viHandle, &count); });
    call.Out("Example count (riCount)", riCount, count);
  });
}

int32_t KX_FormatExample(int32_t viHandle, int32_t viExample, char* rsComment,
                         int32_t viCommentLength, int32_t* riLineCount, int32_t* rlInfo) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer comment{"rsComment", rsComment, viCommentLength};
    call.Handle(viHandle);
    call.In("Example offset (viExample)", viExample);
    call.In("Length of comment buffer (viCommentLength)", viCommentLength);
    call.NotNegative(viExample, "viExample");
    call.NotNull(comment);
    call.NotNegative(viCommentLength, "viCommentLength");
    int32_t lines = 0, information = 0;
    call.Run(
        [&] { return UPIFormatExample(viHandle, viExample, &comment.text, &lines, &information); });
    call.Out("Comment (rsComment)", comment);
    call.Out("Formatted line count (riLineCount)", riLineCount, lines);
    call.Out("Information (rlInfo)", rlInfo, information);
  });
}

int32_t KX_GetRawElementCount(int32_t viHandle, int32_t viResult, int32_t* riElementCount) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Picklist Entry (viResult)", viResult);
    int32_t count = 0;
    call.Run([&] { return UPIGetRawElementCount(viHandle, viResult, &count); });
    call.Out("Raw Element Count (riElementCount)", riElementCount, count);
  });
}

// Its buffers are not checked: one that is null or has a negative length just gets nothing.
int32_t KX_GetRawElement(int32_t viHandle, int32_t viElement, char* rsTag, int32_t viTagLen,
                         char* rsElement, int32_t viElementLen) {
  return Export(__func__, [&](ExportedCall& call) {
    constexpr int32_t kTagRoom = 128;
    Buffer tag{nullptr, rsTag, std::min(viTagLen, kTagRoom)};
    Buffer element{nullptr, rsElement, viElementLen};
    call.Handle(viHandle);
    call.In("Element (viElement)", viElement);
    call.In("Element Length (viElementLen)", viElementLen);
    call.In("Tag Length (viTagLen)", viTagLen);
    call.Run([&] { return UPIGetRawElement(viHandle, viElement, &tag.text, &element.text); });
    call.Out("Raw Element Tag (rsTag)", tag);
    call.Out("Raw Element (rsElement)", element);
  });
}

int32_t KX_GetRawElementEx(int32_t viHandle, int32_t viResultOffset, char* rsResultBlock,
                           int32_t viResultLen, int32_t* rlInfo) {
  return Export(__func__, [&](ExportedCall& call) {
    constexpr const char* kInvalidReference = "Invalid reference passed";
    call.In("Handle (viResultOffset)", viResultOffset);
    call.Handle(viHandle);
    call.In("Handle (viResultLen)", viResultLen);
    call.Check(rlInfo != nullptr, "rlInfo", kInvalidReference);
    call.Check(rsResultBlock != nullptr, "rsResultBlock", kInvalidReference);
    call.NotNegative(viResultLen, "viResultLen");
    const auto room = static_cast<size_t>(std::max(viResultLen, 0));
    std::string xml;
    int32_t information = 0;
    call.Run([&] {
      RETURN_IF_ERROR(UPIGetRawElementEx(viHandle, viResultOffset, &xml, &information));
      if (xml.size() < room) return 0;
      return KXReportError(KX_ERR_TRUNCATED, "Unable to return full list of Raw Elements");
    });

    // The document may be longer than what the trace's own copying can count.
    KXApiArgStrOut("Raw Elements XML (rsResultBlock)", nullptr, xml.c_str(), 0);
    if (rsResultBlock != nullptr) kernel::CopyText(rsResultBlock, xml, room);
    call.Out("Result information (rlInfo)", rlInfo, call.IsGood() ? information : 0);
  });
}
