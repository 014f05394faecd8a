// The exported functions for layouts, data sets, system information and the texts of errors.
#include "api/exported_call.h"
#include "api/workers.h"

using api::Buffer;
using api::Export;
using api::ExportedCall;

int32_t KX_GetLayoutCount(int32_t viHandle, int32_t* riCount) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    int32_t count = 0;
    call.Run([&] { return UPIGetLayoutCount(viHandle, &count); });
    call.Out("Layout count (riCount)", riCount, count);
  });
}

int32_t KX_GetLayout(int32_t viHandle, int32_t viLayout, char* rsName, int32_t viNameLength,
                     char* rsComment, int32_t viCommentLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer name{"rsName", rsName, viNameLength};
    Buffer comment{"rsComment", rsComment, viCommentLength};
    call.Handle(viHandle);
    call.In("Layout (viLayout)", viLayout);
    call.In("Name buffer length (viNameLength)", viNameLength);
    call.In("Comment buffer length (viCommentLength)", viCommentLength);
    call.NotNegative(viLayout, "viLayout");
    call.NotNegative(viNameLength, "viNameLength");
    call.NotNull(name);
    call.NotNull(comment);
    call.NotNegative(viCommentLength, "iCommentLength");
    call.Run([&] { return UPIGetLayout(viHandle, viLayout, &name.text, &comment.text); });
    call.Out("Layout name (rsName)", name);
    call.Out("Layout comment (rsComment)", comment);
  });
}

int32_t KX_GetActiveLayout(int32_t viHandle, char* rsName, int32_t viNameLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer name{"rsName", rsName, viNameLength};
    call.Handle(viHandle);
    call.In("Name buffer length (viNameLength)", viNameLength);
    call.NotNull(name);
    call.NotNegative(viNameLength, "viNameLength");
    call.Run([&] { return UPIGetActiveLayout(viHandle, &name.text); });
    call.Out("Layout name (rsName)", name);
  });
}

int32_t KX_SetActiveLayout(int32_t viHandle, const char* vsLayout) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    const std::string name = call.In("Layout (vsLayout)", vsLayout);
    call.Run([&] { return UPISetActiveLayout(viHandle, name); });
  });
}

int32_t KX_GetDataCount(int32_t viHandle, int32_t* riCount) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    int32_t count = 0;
    call.Run([&] { return UPIGetDataCount(viHandle, &count); });
    call.Out("Data count (riCount)", riCount, count);
  });
}

int32_t KX_GetData(int32_t viHandle, int32_t viDataOffset, char* rsDataID, int32_t viDataIDLength,
                   char* rsName, int32_t viNameLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer id{"rsDataID", rsDataID, viDataIDLength};
    Buffer name{"rsName", rsName, viNameLength};
    call.Handle(viHandle);
    call.In("Data offset (viDataOffset)", viDataOffset);
    call.In("Data ID buffer length (viDataIDLength)", viDataIDLength);
    call.In("Name buffer length (viNameLength)", viNameLength);
    call.NotNegative(viDataOffset, "viDataOffset");
    call.NotNegative(viDataIDLength, "viDataIDLength");
    call.NotNull(id);
    call.NotNull(name);
    call.NotNegative(viNameLength, "viNameLength");
    call.Run([&] { return UPIGetData(viHandle, viDataOffset, &id.text, &name.text); });
    call.Out("Data ID (rsDataID)", id);
    call.Out("Data name (rsName)", name);
  });
}

int32_t KX_GetDataDetail(int32_t viHandle, int32_t viDataOffset, int32_t viType, int32_t* rlDetail,
                         char* rsDetail, int32_t viDetailLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer text{"rsDetail", rsDetail, viDetailLength};
    call.Handle(viHandle);
    call.In("Data offset (viDataOffset)", viDataOffset);
    call.In("Detail type (viType)", viType);
    call.In("Detail buffer length (viDetailLength)", viDetailLength);
    call.NotNegative(viDataOffset, "viDataOffset");
    call.Check(api::IsAmong(viType, {{KX_DATA_ID, KX_DATA_COUNTRY}}), "iType",
               "Invalid value given");
    call.NotNull(text);
    call.NotNegative(viDetailLength, "viDetailLength");
    int32_t number = 0;
    call.Run([&] { return UPIGetDataDetail(viHandle, viDataOffset, viType, &number, &text.text); });
    call.Out("Detail integer (rlDetail)", rlDetail, number);
    call.Out("Detail string (rsDetail)", text);
  });
}

int32_t KX_GetActiveData(int32_t viHandle, char* rsDataID, int32_t viDataIDLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer id{"rsDataID", rsDataID, viDataIDLength};
    call.Handle(viHandle);
    call.In("Data ID buffer length (viDataIDLength)", viDataIDLength);
    call.NotNull(id);
    call.NotNegative(viDataIDLength, "viDataIDLength");
    call.Run([&] { return UPIGetActiveData(viHandle, &id.text); });
    call.Out("Current data ID (rsDataID)", id);
  });
}

int32_t KX_SetActiveData(int32_t viHandle, const char* vsDataID) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    const std::string id = call.In("Data ID (vsDataID)", vsDataID);
    call.Run([&] { return UPISetActiveData(viHandle, id); });
  });
}

int32_t KX_GenerateSystemInfo(int32_t viHandle, int32_t viType, int32_t* riCount) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Information type (viType)", viType);
    call.Check(viType == KX_SYSTEM_INFO, "iType", "Invalid value");
    int32_t count = 0;
    call.Run([&] { return UPIGenerateSystemInfo(viHandle, viType, &count); });
    call.Out("Generated lines (riCount)", riCount, count);
  });
}

int32_t KX_GetSystemInfo(int32_t viHandle, int32_t viLine, char* rsBuffer, int32_t viBufferLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer line{"rsBuffer", rsBuffer, viBufferLength};
    call.Handle(viHandle);
    call.In("Line (viLine)", viLine);
    call.In("Buffer length (viBufferLength)", viBufferLength);
    call.LetNextCheckDecide();
    call.NotNegative(viLine, "viLine");
    call.NotNull(line);
    call.NotNegative(viBufferLength, "viBufferLength");
    call.Run([&] { return UPIGetSystemInfo(viHandle, viLine, &line.text); });
    call.Out("System information line (rsBuffer)", line);
  });
}

int32_t KX_ErrorMessage(int32_t viError, char* rsMessage, int32_t viMessageLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer message{"rsMessage", rsMessage, viMessageLength};
    call.In("Error code (viError)", viError);
    call.In("Error message buffer length (viMessageLength)", viMessageLength);
    call.NotNull(message, "NULL buffers must have zero lengths");
    call.NotNegative(viMessageLength, "viMessageLength");
    if (call.IsGood()) message.text = UPIErrorMessage(viError);
    call.Out("Error message (rsMessage)", message);
  });
}
