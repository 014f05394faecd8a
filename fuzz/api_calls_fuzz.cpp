// Any sequence of exported functions on two instances and a handle that is none. A call is three
// bytes: the function, the handle, and a number that also chooses among texts; with the highest
// numbers the text is the input's own, up to its next NUL. Afterwards the instances must still
// work.
#include <array>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "api/zelcore.h"

namespace {

// A call takes the text at its number modulo the 27 entries, so 30 gives "high". Adding or moving
// an entry changes what saved inputs do.
constexpr std::array kTexts = {"",       "high street", "anyt",
                               "high",   "12",          "*",
                               "11#",    "AB1 2CD",     "flat",
                               "po",     "rose house",  "sample",
                               "7",      "main st",     "01632 960040",
                               "SYS:",   "a|b||12395",  "GBR,L21,Any",
                               "Letter", "One line",    "GBR",
                               "GBN",    "USA",         "AUS",
                               "LPG",    "SPOT",        "12 high street, anytown, AB1 2CD"};

struct Arguments {
  int32_t handle, number, other;
  const char* text;
  // With no room this comes from an empty vector and may be null.
  char* buffer;  // exactly `room` bytes
  int32_t room;
  std::string* moniker;
};

// Stores the moniker where later calls on either instance can hand it to KX_SetStateFromSPM. The
// text is copied whatever the status, so a failing call must leave a terminated string too.
int32_t KeepMoniker(const Arguments& a, bool of_list) {
  char text[1024];
  const int32_t status =
      of_list
          ? KX_GetSearchStatusDetail(a.handle, KX_STATUS_MONIKER, nullptr, text, sizeof text)
          : KX_GetResultDetail(a.handle, a.number, KX_DETAIL_MONIKER, nullptr, text, sizeof text);
  *a.moniker = text;
  return status;
}

// Nothing reads this. It stands outside the functions because the lambdas in the table capture
// nothing, which lets them become plain function pointers.
int32_t number_out;
#define CALL(...) [](const Arguments& a) -> int32_t { return __VA_ARGS__; }
// The function byte modulo the table's size picks the row, so a new row changes the meaning of
// saved inputs. Opening and closing are left out, which keeps both handles open until the end.
// Some rows pass one buffer for two results.
constexpr int32_t (*kCalls[])(const Arguments&) = {
    CALL(KX_Search(a.handle, a.text)),
    CALL(KX_StepIn(a.handle, a.number)),
    CALL(KX_StepOut(a.handle)),
    CALL(KX_EndSearch(a.handle)),
    CALL(KX_SetEngine(a.handle, a.number)),
    CALL(KX_SetActiveData(a.handle, a.text)),
    CALL(KX_SetActiveLayout(a.handle, a.text)),
    CALL(KX_SetEngineOption(a.handle, a.number, a.other)),
    CALL(KX_SetEngineOptionEx(a.handle, KX_OPTION_CONSTRAINT, 0, a.text)),
    CALL(KeepMoniker(a, false)),
    CALL(KeepMoniker(a, true)),
    CALL(KX_SetStateFromSPM(a.handle, a.moniker->c_str(), a.text)),
    CALL(KX_SetStateFromSPM(a.handle, a.text, "")),
    CALL(KX_CancelSearch(a.handle, a.number)),
    CALL(KX_FormatResult(a.handle, a.other - 1, a.text, &number_out, nullptr)),
    CALL(KX_GetFormattedLine(a.handle, a.number, a.buffer, a.room, a.buffer, a.room, nullptr)),
    CALL(KX_GetResult(a.handle, a.number, a.buffer, a.room, nullptr, &number_out)),
    CALL(KX_GetResultDetail(a.handle, a.other, a.number, &number_out, a.buffer, a.room)),
    CALL(KX_GetUnusedInput(a.handle, 0, a.other, a.number, &number_out, a.buffer, a.room)),
    CALL(KX_GetSearchStatus(a.handle, &number_out, nullptr, nullptr)),
    CALL(KX_GetSearchStatusDetail(a.handle, a.number, &number_out, a.buffer, a.room)),
    CALL(KX_GetPromptStatus(a.handle, a.number, &number_out, a.buffer, a.room)),
    CALL(KX_GetPrompt(a.handle, a.number, a.buffer, a.room, &number_out, a.buffer, a.room)),
    CALL(KX_GetEngineStatus(a.handle, a.number, &number_out)),
    CALL(KX_GetEngineOption(a.handle, a.number, &number_out)),
    CALL(KX_FormatExample(a.handle, a.number, a.buffer, a.room, &number_out, nullptr)),
    CALL(KX_GetLayout(a.handle, a.number, a.buffer, a.room, a.buffer, a.room)),
    CALL(KX_GetActiveLayout(a.handle, a.buffer, a.room)),
    CALL(KX_GetDataCount(a.handle, &number_out)),
    CALL(KX_GetDataDetail(a.handle, a.number, a.other, nullptr, a.buffer, a.room)),
    CALL(KX_GetRawElementCount(a.handle, a.number, &number_out)),
    CALL(KX_GetRawElement(a.handle, a.number, a.buffer, a.room, a.buffer, a.room)),
    CALL(KX_GetRawElementEx(a.handle, a.number, a.buffer, a.room, &number_out)),
};

void Require(bool holds) {
  if (!holds) std::abort();
}

// The calls before may have left any search, option, engine, data or layout behind, so each is set
// again before the search whose result is compared.
void RequireWorking(int32_t handle) {
  char line[100];
  Require(KX_EndSearch(handle) == 0 && KX_SetEngineOption(handle, KX_OPTION_RESET, 0) == 0);
  Require(KX_SetEngine(handle, KX_ENGINE_SINGLE_LINE) == 0 && KX_SetActiveData(handle, "GBR") == 0);
  Require(KX_SetActiveLayout(handle, "One line") == 0);
  Require(KX_Search(handle, "12 high street, anytown") == 0);
  Require(KX_FormatResult(handle, 0, "", nullptr, nullptr) == 0);
  Require(KX_GetFormattedLine(handle, 0, line, sizeof line, nullptr, 0, nullptr) == 0);
  Require(std::string_view(line).starts_with("12 High Street, Anytown"));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t kMostCalls = 60;
  constexpr uint8_t kOwnText = 240;
  int32_t handles[3] = {0, 0, 99};
  for (int i = 0; i < 2; ++i) {
    Require(KX_Open(ZEL_SAMPLE_DATA "/zelcore.ini", "Sample", &handles[i]) == 0);
    Require(KX_SetActiveData(handles[i], "GBR") == 0);
  }

  std::string_view input(reinterpret_cast<const char*>(bytes), size);
  std::string moniker;
  for (size_t calls = 0; input.size() >= 3 && calls < kMostCalls; ++calls) {
    // Unsigned, because a negative char would give a wrong index into the tables.
    const auto function = static_cast<uint8_t>(input[0]), choice = static_cast<uint8_t>(input[1]),
               number = static_cast<uint8_t>(input[2]);
    input.remove_prefix(3);
    std::string text = kTexts[number % kTexts.size()];
    if (number >= kOwnText) {
      text = input.substr(0, input.find('\0'));
      // The NUL stays and becomes the next call's function byte, which is 0 and so KX_Search.
      // Without a NUL the text takes all the rest, and the loop ends.
      input.remove_prefix(text.size());
    }
    // A separate allocation of 0 to 45 bytes, so that a memory checker can notice writing past the
    // room. A choice of 37 gives 37 / 16 * 3 = 6 bytes, handle 1 and 9 % 8 = 1 as the other
    // number.
    std::vector<char> buffer(choice / 16 * 3);
    // The number is passed signed: 200 arrives as -56, and the numbers with a text of their own as
    // -16 to -1.
    const int32_t status = kCalls[function % std::size(kCalls)](
        {handles[choice % 4 % 3], static_cast<int8_t>(number), choice / 4 % 8, text.c_str(),
         buffer.data(), static_cast<int32_t>(buffer.size()), &moniker});
    // Calls may fail, with a negative status, but a positive one, a lost connection or a lack of
    // memory counts as a failure of the test.
    Require(status <= 0 && status != KX_ERR_CONNECTION_LOST && status != KX_ERR_NO_MEMORY);
  }

  for (int i = 0; i < 2; ++i) {
    RequireWorking(handles[i]);
    Require(KX_Close(handles[i]) == 0);
  }
  return 0;
}
