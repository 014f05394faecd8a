// What the exported functions do with bad arguments, small buffers and calls out of order; the
// library's start and end; its options and texts.
#include <unistd.h>

#include <climits>
#include <span>
#include <utility>

#include "api/pool/ticks.h"
#include "api/testing/test_caller.h"
#include "api/workers.h"
#include "kernel/program/start.h"

namespace api {
namespace {

using testing::AnyOf;
using testing::HasSubstr;

// One call of every function that takes a handle; `n` goes in as its index, if it has one, and all
// buffers are the same.
struct Call {
  // The macro CALL turns the function's identifier into this text. It shows up in failure
  // messages, since the table loops would not otherwise tell which function failed.
  const char* name;
  // These say whether n and b, l reach the function at all. Where has_buffer is false a bad buffer
  // goes unseen, so the call is expected to return 0 instead of an error.
  bool has_index, has_buffer;
  // The lambdas that CALL writes capture nothing, so they convert to this plain function pointer.
  int32_t (*run)(int32_t h, int32_t n, char* b, int32_t l);
};
// The arguments after name are pasted into the lambda body, so they may use its parameters n, b
// and l. __VA_OPT__ drops the comma for functions that take the handle alone, such as KX_StepOut.
#define CALL(index, buffer, name, ...)                                                \
  Call {                                                                              \
#name, index, buffer,                                                             \
        [](int32_t h, [[maybe_unused]] int32_t n, [[maybe_unused]] char* b,           \
           [[maybe_unused]] int32_t l) { return name(h __VA_OPT__(, ) __VA_ARGS__); } \
  }
// After a search, each of these has to return 0 for index 0 and a usable buffer. The order counts,
// because the calls run one after another on one caller: KX_GetData is out of sequence on a caller
// just opened, so KX_GetDataCount stands before it, and a formatting call stands before
// KX_GetFormattedLine.
const Call kReadingCalls[] = {
    CALL(false, false, KX_GetDataCount, nullptr),
    CALL(true, true, KX_GetData, n, b, l, b, l),
    CALL(true, true, KX_GetDataDetail, n, KX_DATA_NAME, nullptr, b, l),
    CALL(false, true, KX_GetActiveData, b, l),
    CALL(false, false, KX_GetEngine, nullptr),
    CALL(false, false, KX_GetEngineStatus, KX_ENGINE_TYPEDOWN, nullptr),
    CALL(false, false, KX_GetEngineOption, KX_OPTION_TIMEOUT, nullptr),
    CALL(false, true, KX_GetPromptStatus, KX_PROMPT_DYNAMIC, nullptr, b, l),
    CALL(true, true, KX_GetPrompt, n, b, l, nullptr, b, l),
    CALL(false, false, KX_GetSearchStatus, nullptr, nullptr, nullptr),
    CALL(false, true, KX_GetSearchStatusDetail, KX_STATUS_MONIKER, nullptr, b, l),
    CALL(true, true, KX_GetResult, n, b, l, nullptr, nullptr),
    CALL(true, true, KX_GetResultDetail, n, KX_DETAIL_PARTIAL_ADDRESS, nullptr, b, l),
    CALL(false, false, KX_GetLayoutCount, nullptr),
    CALL(true, true, KX_GetLayout, n, b, l, b, l),
    CALL(false, true, KX_GetActiveLayout, b, l),
    CALL(false, false, KX_GetExampleCount, nullptr),
    CALL(true, true, KX_FormatExample, n, b, l, nullptr, nullptr),
    CALL(true, false, KX_FormatResult, n, nullptr, nullptr, nullptr),
    CALL(true, true, KX_GetFormattedLine, n, b, l, b, l, nullptr),
    CALL(false, false, KX_GenerateSystemInfo, KX_SYSTEM_INFO, nullptr),
    CALL(true, true, KX_GetSystemInfo, n, b, l),
    CALL(true, false, KX_GetRawElementCount, n, nullptr),
    CALL(true, false, KX_GetRawElement, n, b, l, b, l),
};
// These change the caller's state or have return codes of their own, so they are only run with
// handles that must be refused. A new function with a handle belongs in one of the two tables, or
// the handle checks miss it.
const Call kOtherCalls[] = {
    CALL(false, false, KX_SetActiveData, nullptr),
    CALL(false, false, KX_SetActiveLayout, nullptr),
    CALL(false, false, KX_SetEngine, KX_ENGINE_TYPEDOWN),
    CALL(false, false, KX_SetEngineOption, KX_OPTION_RESET, 0),
    CALL(false, false, KX_SetEngineOptionEx, KX_OPTION_CONSTRAINT, 0, nullptr),
    CALL(false, false, KX_Search, nullptr),
    CALL(false, false, KX_SetStateFromSPM, nullptr, nullptr),
    CALL(true, false, KX_StepIn, n),
    CALL(false, false, KX_StepOut),
    CALL(false, false, KX_CancelSearch, KX_CANCEL_AND_WAIT),
    CALL(false, false, KX_EndSearch),
    CALL(true, true, KX_GetUnusedInput, n, n, KX_UNUSED_TEXT, nullptr, b, l),
    CALL(true, true, KX_GetRawElementEx, n, b, l, &n),
};
#undef CALL

TEST(Exports, EveryFunctionRefusesHandlesThatAreNoInstance) {
  const TestConfiguration configuration;
  const TestCaller open(configuration), closed(configuration);
  ASSERT_EQ(KX_Close(closed), 0);
  // Index 0 and the true size of the buffer go in, so that the refusal is about the handle and not
  // about the other arguments.
  const auto expect_all = [](int32_t handle, int32_t code) {
    // The first element fixes the list's type as a span. The braces around kOtherCalls keep it out
    // of the deduction, so an array of another length can still convert.
    for (const auto& calls : {std::span<const Call>(kReadingCalls), {kOtherCalls}}) {
      for (const Call& call : calls) {
        char buffer[8];
        EXPECT_EQ(call.run(handle, 0, buffer, sizeof buffer), code) << call.name << " " << handle;
      }
    }
  };
  // 65537 is 65536 + 1, so a handle cut to 16 bits would pass for handle 1. The braces around
  // closed make it an int32_t, because all elements of the list need one type.
  for (const int32_t handle : {0, int32_t{closed}, 65537, INT_MAX}) {
    expect_all(handle, KX_ERR_BAD_HANDLE);
  }
  // Negative numbers can never be handles and get a different code from numbers that merely have
  // no instance now.
  for (const int32_t handle : {-1, INT_MIN}) expect_all(handle, KX_ERR_BAD_PARAMETER);
  EXPECT_EQ(KX_Close(closed), KX_ERR_BAD_HANDLE);
  EXPECT_EQ(KX_Close(-3), KX_ERR_BAD_PARAMETER);
  // Zero is the exception: closing it succeeds, although the other functions refuse it as a bad
  // handle.
  EXPECT_EQ(KX_Close(0), 0);
  // None of the refused calls may have touched the instance that is still open. Only the shutdown
  // below makes its handle invalid.
  EXPECT_EQ(open.Find(kHighStreetSearch), kHighStreetAddress);
  KX_Shutdown();
  expect_all(open, KX_ERR_BAD_HANDLE);
}

TEST(Exports, BadIndexesAndBuffersAreRefusedAndTheSearchGoesOn) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration);
  // Kept for the comparison at the end, which shows that no refused call moved the search.
  const Texts entries = caller.Type(kHighStreetSearch);
  for (const Call& call : kReadingCalls) {
    SCOPED_TRACE(call.name);
    std::string buffer = "####";
    if (call.has_index) {
      // The functions differ in which of the two codes a negative index gets, so either will do.
      EXPECT_THAT(call.run(caller, -2, nullptr, 0), AnyOf(KX_ERR_BAD_PARAMETER, KX_ERR_BAD_INDEX));
      // 65536 has 16 zero bits at its low end. Cut to 16 bits it would become index 0, which
      // exists, and the call would wrongly succeed.
      EXPECT_EQ(call.run(caller, 65536, nullptr, 0), KX_ERR_BAD_INDEX);
    }
    EXPECT_EQ(call.run(caller, 0, buffer.data(), -1), call.has_buffer ? KX_ERR_BAD_PARAMETER : 0);
    EXPECT_EQ(call.run(caller, 0, nullptr, 10), call.has_buffer ? KX_ERR_BAD_PARAMETER : 0);
    // A length of 0 is no error, but nothing may be written, not even a terminator. That is why
    // all four characters must still be there.
    EXPECT_EQ(call.run(caller, 0, buffer.data(), 0), 0);
    EXPECT_EQ(buffer, "####");
    // A length of 1 has room for the terminator alone, so the three characters behind it must
    // stay. The first one is not compared, because functions without a buffer leave it as it was.
    EXPECT_EQ(call.run(caller, 0, buffer.data(), 1), 0);
    EXPECT_EQ(buffer.substr(1), "###");
  }
  char xml[4] = "###";
  int32_t information = 0;
  EXPECT_EQ(KX_GetRawElementEx(caller, 0, xml, -1, &information), KX_ERR_BAD_PARAMETER);
  EXPECT_EQ(KX_GetRawElementEx(caller, 0, nullptr, 4, &information), KX_ERR_BAD_PARAMETER);
  // Unlike the functions in the table, this one reports a text that does not fit by its return
  // code. It still writes nothing into a buffer of length 0.
  EXPECT_EQ(KX_GetRawElementEx(caller, 0, xml, 0, &information), KX_ERR_TRUNCATED);
  EXPECT_STREQ(xml, "###");
  // The information output is required here, while the calls in the table pass null for outputs
  // they do not want.
  EXPECT_EQ(KX_GetRawElementEx(caller, 0, xml, 4, nullptr), KX_ERR_BAD_PARAMETER);
  EXPECT_EQ(KX_GetRawElementEx(caller, 65536, xml, 4, &information), KX_ERR_BAD_INDEX);
  EXPECT_EQ(KX_StepIn(caller, 65536), KX_ERR_BAD_INDEX);
  EXPECT_EQ(caller.Entries(), entries);
}

TEST(Exports, ATextThatDoesNotFitIsCutAndOnlyTheHistorySaysSo) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration);
  caller.Type("high street");
  std::string buffer(65536, '#');
  // Five bytes hold four characters and the terminator, hence "High". The call returns 0 all the
  // same, so a caller learns of the cut only from the error history.
  EXPECT_EQ(KX_GetResult(caller, 0, buffer.data(), 5, nullptr, nullptr), 0);
  EXPECT_STREQ(buffer.c_str(), "High");
  EXPECT_THAT(Errors(), HasSubstr("rsDescription: Buffer too small, truncation occurred"));
  // The length is the whole buffer and again one more than 16 bits can hold. Cut to 16 bits it
  // would be 0, and the old "High" would remain.
  EXPECT_EQ(KX_GetResult(caller, 0, buffer.data(), 65536, nullptr, nullptr), 0);
  EXPECT_THAT(buffer.c_str(), HasSubstr("Anytown"));

  // It starts at 1 so that the 0 below proves the call wrote it. A failed call clears its outputs,
  // so a caller never reads the result of an earlier one.
  int32_t flags = 1;
  EXPECT_EQ(KX_GetResult(caller, 9, buffer.data(), 5, nullptr, &flags), KX_ERR_BAD_INDEX);
  EXPECT_STREQ(buffer.c_str(), "");
  EXPECT_EQ(flags, 0);
}

TEST(Exports, UnknownNumbersAndCallsOutOfOrderHaveTheirCodes) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration);
  // Null with length 0 asks for no text, so the code depends on the type and on the state of the
  // search.
  const auto detail = [&](int32_t type) {
    return KX_GetResultDetail(caller, 0, type, nullptr, nullptr, 0);
  };
  // The list is evaluated from left to right before the loop starts. Two entries also pass handle
  // 0: an unknown engine or a negative index is reported before the handle is looked at, otherwise
  // these would give KX_ERR_BAD_HANDLE.
  for (const int32_t status :
       {KX_SetEngine(0, 7), KX_SetLibraryFlags(2), KX_SetEngineOption(caller, 5, 0),
        KX_SetEngineOption(caller, KX_OPTION_CONSTRAINT, 0), caller.Option(kOptionTypedownMode),
        KX_CancelSearch(caller, 2), caller.Status(13), detail(KX_DETAIL_MATCH_TYPE), detail(32),
        KX_GetSystemInfo(0, -1, nullptr, 0), KX_GenerateSystemInfo(caller, 2, nullptr)}) {
    EXPECT_EQ(status, KX_ERR_BAD_PARAMETER);
  }
  // Here the numbers are known, but no search, count or formatting has come before.
  // KX_DETAIL_TEXT, for one, is a valid type and fails only because there is no result yet.
  for (const int32_t status :
       {detail(KX_DETAIL_TEXT), KX_StepIn(caller, 0), KX_StepOut(caller),
        KX_FormatResult(caller, KX_STEPPED_INTO, "", nullptr, nullptr),
        KX_GetFormattedLine(caller, 0, nullptr, 0, nullptr, 0, nullptr),
        KX_GetData(caller, 0, nullptr, 0, nullptr, 0), KX_GetRawElementCount(caller, 0, nullptr),
        UPIGetAddenzaLineCount(caller, nullptr)}) {
    EXPECT_EQ(status, KX_ERR_OUT_OF_SEQUENCE);
  }
  EXPECT_EQ(caller.Find(kHighStreetSearch), kHighStreetAddress);
}

TEST(Exports, TextsOfAMegabyteDoNoHarm) {
  const TestConfiguration configuration;
  // The pieces cover plain words, commas, numbers, wildcards, separators, and a printf directive
  // followed by a byte that never occurs in UTF-8.
  for (const char* piece : {"a", "high street,", "1 ", "*?", "|", "%s\xFF\x01"}) {
    // Whole pieces are added until the size is at least 1048576, so it may run slightly over:
    // "high street," has 12 characters, and 87382 of them make 1048584.
    std::string huge;
    while (huge.size() < 1 << 20) huge += piece;
    for (const int32_t engine : {KX_ENGINE_SINGLE_LINE, KX_ENGINE_TYPEDOWN, KX_ENGINE_VERIFICATION,
                                 KX_ENGINE_KEY_FINDER}) {
      SCOPED_TRACE(piece + std::to_string(engine));
      // A caller for each piece and engine, so that no state left by one text can hide or cause a
      // failure with the next.
      const TestCaller caller(configuration, "GBR", engine);
      EXPECT_EQ(KX_SetActiveData(caller, huge.c_str()), KX_ERR_DATA_UNAVAILABLE);
      EXPECT_EQ(KX_SetStateFromSPM(caller, (huge + "!").c_str(), huge.c_str()), KX_ERR_BAD_MONIKER);
      EXPECT_EQ(KX_Search(caller, huge.c_str()), 0) << Errors();
      // The second search starts from whatever the first one left behind, which is a different
      // path from a search on a new caller.
      EXPECT_EQ(KX_Search(caller, huge.c_str()), 0);
      EXPECT_EQ(KX_SetActiveLayout(caller, huge.c_str()), KX_ERR_BAD_LAYOUT);
      // KX_STEPPED_INTO is out of sequence before a search. Here it has to succeed, whatever the
      // layout text holds.
      EXPECT_EQ(KX_FormatResult(caller, KX_STEPPED_INTO, huge.c_str(), nullptr, nullptr), 0);
      EXPECT_EQ(KX_Close(caller), 0);
    }
  }
}

// The check character has six bits, so about one change in 64 passes it. That one has to be refused
// for what it says, or to be harmless.
TEST(Exports, EveryChangedCharacterOfAMonikerIsSurvived) {
  const TestConfiguration configuration;
  for (const int32_t engine : {KX_ENGINE_SINGLE_LINE, KX_ENGINE_TYPEDOWN}) {
    const TestCaller caller(configuration);
    // Set before the search, because the moniker taken from its first result is later restored
    // without that search.
    ASSERT_EQ(KX_SetEngineOption(caller, KX_OPTION_STATELESS, 1), 0);
    ASSERT_EQ(KX_SetEngine(caller, engine), 0);
    caller.Type(engine == KX_ENGINE_TYPEDOWN ? "AB1 2CD" : kHighStreetSearch);
    const std::string moniker = caller.Detail(0, KX_DETAIL_MONIKER);
    size_t tried = 0, refused = 0;
    for (size_t place = 0; place < moniker.size(); ++place) {
      // The range from '-' to 'z' has 78 characters, so each place of the moniker gets up to 78
      // tries, or 77 if its own character is among them.
      for (char character = '-'; character <= 'z'; ++character) {
        std::string changed = moniker;
        // std::exchange puts the new character in and returns the old one. If the two are equal
        // the moniker is unchanged and must not count as a try.
        if (std::exchange(changed[place], character) == character) continue;
        const int32_t status = KX_SetStateFromSPM(caller, changed.c_str(), "");
        EXPECT_THAT(status, AnyOf(0, KX_ERR_BAD_MONIKER, KX_ERR_MONIKER_EXPIRED,
                                  KX_ERR_DATA_UNAVAILABLE, KX_ERR_ENGINE_UNAVAILABLE))
            << changed;
        // A changed moniker that was accepted is also read out, since trouble may only come when
        // its entries are fetched.
        if (status == 0) caller.Lines();
        ++tried;
        refused += status == KX_ERR_BAD_MONIKER;
      }
    }
    // One in 64 passing means about 98.4 percent refused, so 95 leaves some room for chance. If no
    // change was tried, 0 > 0 fails as well, so an empty moniker cannot slip through.
    EXPECT_GT(refused, tried * 95 / 100);
    caller.Restore(moniker);
    EXPECT_FALSE(caller.Lines().empty());
  }
}

TEST(Options, AreHeldWithinTheirLimitsOrRefused) {
  const TestConfiguration configuration("UPIThreshold=40\nEngineIntensity=7\nEngineTimeout=0\n");
  const TestCaller caller(configuration);
  EXPECT_EQ(caller.Option(KX_OPTION_THRESHOLD), 40);
  EXPECT_EQ(caller.Option(KX_OPTION_TIMEOUT), 0);
  // Each case has the value to set, the status that returns and the value read afterwards. Out of
  // range numbers are either moved to a limit with status 0, as 700000 becomes 600000, or refused,
  // and then the earlier value stays. The refused 2 for KX_OPTION_FLATTEN must come before the 1,
  // because it expects to read 0.
  const struct {
    int32_t option, value, status, read;
  } cases[] = {
      {KX_OPTION_THRESHOLD, 2, 0, 5},
      {KX_OPTION_THRESHOLD, -1, 0, 1000},
      {KX_OPTION_TIMEOUT, 700000, 0, 600000},
      {KX_OPTION_INTENSITY, 3, KX_ERR_BAD_VALUE, KX_INTENSITY_CLOSE},
      {KX_OPTION_PROMPT_SET, 8, KX_ERR_BAD_VALUE, KX_PROMPT_SET_ENGINE},
      {KX_OPTION_FLATTEN, 2, KX_ERR_BAD_VALUE, 0},
      {KX_OPTION_FLATTEN, 1, 0, 1},
  };
  // The same limits must hold before the first search and after one has run.
  for (const bool connected : {false, true}) {
    if (connected) caller.Type("high street");
    for (const auto& [option, value, status, read] : cases) {
      EXPECT_EQ(KX_SetEngineOption(caller, option, value), status) << option;
      EXPECT_EQ(caller.Option(option), read) << option;
    }
    // Without the reset the second round would start with KX_OPTION_FLATTEN at 1 and fail. The
    // threshold goes back to 25, not to the 40 from the settings.
    EXPECT_EQ(KX_SetEngineOption(caller, KX_OPTION_RESET, 0), 0);
    EXPECT_EQ(caller.Option(KX_OPTION_THRESHOLD), 25);
  }
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_SAGORA), 0);
  // With this engine the option is accepted but has no effect: the call returns 0 and the value
  // read stays 0.
  EXPECT_EQ(KX_SetEngineOption(caller, KX_OPTION_FLATTEN, 1), 0);
  EXPECT_EQ(caller.Option(KX_OPTION_FLATTEN), 0);
}

std::string MessageOf(int32_t code) {
  return TestCaller::TextOf(
      [&](char* text, int32_t room) { return KX_ErrorMessage(code, text, room); });
}

TEST(Library, KnowsItsTextsBeforeTheFirstOpenAndThenInTheLanguageOfTheSettings) {
  // These two must run before a caller opens the library. The same code has another text
  // afterwards, as the Dutch one below shows.
  EXPECT_EQ(MessageOf(KX_ERR_BAD_HANDLE), "API is not initialised");
  EXPECT_EQ(MessageOf(KX_ERR_TRUNCATED), "API output truncated");
  const TestConfiguration configuration("Language=31\n");
  const TestCaller caller(configuration);
  EXPECT_EQ(MessageOf(KX_ERR_BAD_HANDLE), "Ongeldige API-instantiehandle");
  // This message stays English although the language is set to 31.
  EXPECT_THAT(MessageOf(KX_ERR_BAD_MONIKER), HasSubstr("is invalid"));
}

TEST(Library, ListsTheDataByName) {
  const TestConfiguration configuration;
  const TestCaller caller(configuration);
  int32_t count = 0;
  ASSERT_EQ(KX_GetDataCount(caller, &count), 0);
  Texts sets;
  for (int32_t i = 0; i < count; ++i) {
    std::string id, name, country;
    ASSERT_EQ(UPIGetData(caller, i, &id, &name, &country), 0);
    // The name goes first because the list is ordered by it. The id and the country can differ, as
    // with GBN and GBR.
    sets.push_back(name + "," + id + "," + country);
  }
  EXPECT_EQ(sets.front(), "Australia,AUS,AUS");
  EXPECT_THAT(sets, testing::Contains("United Kingdom with names,GBN,GBR"));
}

TEST(Library, AFailedOpenLeavesNothingAndHandlesAreGivenOutAgain) {
  const TestConfiguration configuration("UPIMaxInstances=2\n");
  const TestConfiguration without_data({}, "");
  // Starts at 7 so that the 0 below shows that a failed open clears it.
  int32_t handle = 7;
  EXPECT_EQ(KX_Open("no/such.ini", "", &handle), KX_ERR_FILE_NOT_FOUND);
  EXPECT_EQ(handle, 0);
  EXPECT_EQ(KXStartCount(), 0u);
  EXPECT_LT(KX_Open(without_data.file.c_str(), "", &handle), 0);
  KX_Shutdown();

  // These two use up UPIMaxInstances=2, so the next open has no slot left.
  const TestCaller first(configuration), second(configuration);
  // The missing file now gives another code than above, because the library is already running
  // with the settings of the first open.
  EXPECT_EQ(KX_Open("no/such.ini", "", &handle), KX_ERR_CONFIGURATION);
  EXPECT_EQ(KX_Open(nullptr, nullptr, &handle), KX_ERR_OPEN_FAILED);
  EXPECT_THAT(Errors(), HasSubstr("Unable to allocate slot"));
  ASSERT_EQ(KX_Close(first), 0);
  EXPECT_EQ(KX_Open(nullptr, nullptr, &handle), 0);
  // The slot of the closed first instance is used again, while the second instance is still open.
  EXPECT_EQ(handle, 1);
}

TEST(Library, StopsWithItsLastInstanceIfTheSettingsSaySo) {
  const TestConfiguration configuration("ShutdownIfInactive=Yes\n");
  // The second round proves that the library can start again after it has stopped by itself.
  for (int round = 0; round < 2; ++round) {
    const TestCaller first(configuration), second(configuration);
    EXPECT_EQ(KX_Close(first), 0);
    EXPECT_EQ(second.Find(kHighStreetSearch), kHighStreetAddress);
    EXPECT_EQ(KX_Close(second), 0);
    EXPECT_EQ(KXStartCount(), 0u);
  }
}

TEST(Library, AProgramBringsItsOwnSettingsAndAnotherFileTheLayouts) {
  const TestConfiguration program("UPIThreshold=33\n");
  const std::string layouts = program.folder.Write(
      "own.ini", "[Test]\nUPIThreshold=44\n[Mine]\nAddressLineCount=1\nAddressLine1=W20,C11\n");
  ASSERT_EQ(KXKernelStart("host", "1.00", "(1)", 0, program.file.c_str(), "Test"), 0);
  int32_t handle = 0, number = 0;
  std::string text;
  ASSERT_EQ(UPIOpen(kOpenWithProgramSettings, layouts, "Test", &handle), 0);
  EXPECT_EQ(UPIGetEngineOption(handle, KX_OPTION_THRESHOLD, &number), 0);
  // Both files set a threshold, 33 and 44. The program's own wins, while the layout Mine is still
  // found in the other file.
  EXPECT_EQ(number, 33);
  ASSERT_EQ(UPISetActiveData(handle, "GBR"), 0);
  ASSERT_EQ(UPISetActiveLayout(handle, "Mine"), 0);
  ASSERT_EQ(UPISearch(handle, kHighStreetSearch), 0);
  ASSERT_EQ(UPIFormatResult(handle, 0, {}, nullptr, nullptr), 0);
  EXPECT_EQ(UPIGetFormattedLine(handle, 0, &text, nullptr, nullptr), 0);
  EXPECT_THAT(text, HasSubstr("AB1 2CD"));
  UPIShutdown();
  // The program's own start is still counted after the library has shut down, so the program has
  // to stop the kernel itself.
  EXPECT_EQ(KXStartCount(), 1u);
  KXKernelStop(0);
}

TEST(Library, AProgramFindsTheDataMapsThatItBringsAlong) {
  const TestConfiguration program;
  const std::string own = program.folder.Write(
      "own.ini", "[KXDefault]\nDataMappings=GBR,Britain,GBR\n+UK,The same,GBR\n[Test]\n");
  ASSERT_EQ(KXKernelStart("host", "1.00", "(1)", 0, program.file.c_str(), "Test"), 0);
  int32_t handle = 0, count = 0;
  ASSERT_EQ(UPIOpen(kOpenWithProgramSettings, own, "Test", &handle), 0);
  ASSERT_EQ(UPISetActiveData(handle, "GBR"), 0);
  EXPECT_EQ(UPISearch(handle, kHighStreetSearch), 0);
  EXPECT_EQ(UPIEndSearch(handle), 0);
  // An hour in milliseconds. The maps the program brought along must still be the ones in use when
  // that much time has passed.
  AdvanceClock(3600000);
  EXPECT_EQ(UPIGetDataCount(handle, &count), 0);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(UPISetActiveData(handle, "UK"), 0);
  UPIShutdown();
  KXKernelStop(0);
}

[[noreturn]] void CheckTraceAndLogOfASearch() {
  {
    // The inner block ends before _exit, which runs no destructors, so the configuration and its
    // folder are still cleaned up.
    const TestConfiguration configuration(
        "AppTraceLevel=3\nComponentLog=KXUPIDATA,2\n+KXUPICONNECTION,2\n+KXUPIMEMORY,3\n");
    configuration.folder.Write("kxapi.ini",
                               "[KXDefault]\nApiFile=" + configuration.folder.Path("api"));
    // The library finds kxapi.ini through PATH, so this has to be set before the first call. It
    // changes only this process.
    setenv("PATH", configuration.folder.Path().c_str(), 1);
    TestCaller(configuration).Find(kHighStreetSearch);
    // The shutdown comes before the files are read, because the closing of the connection has to
    // be in the log too.
    KX_Shutdown();
    EXPECT_THAT(configuration.folder.Read("api.log"),
                HasSubstr("! Function: KX_Search\n!     Handle (viHandle) -> 1\n"
                          "!     Search string (vsSearch) -> '12 high street, anytown'\n"
                          "!     return 0\n"));
    for (const char* line :
         {"Refresh server data : Never visited",
          "Connected to server: KXLOCAL:", "DATA:GBR   (H) VER:20260315 (H) ENG:SL (H)",
          "MemBlocks:", "---- CDataResourceStore Dump ----", "Close connection"}) {
      EXPECT_THAT(configuration.Log(), HasSubstr(line));
    }
  }
  // Failed expectations in this process are unknown to the parent, so they are passed on as the
  // exit code.
  _exit(testing::Test::HasFailure() ? 1 : 0);
}

// In a process of its own: the first call of a process settles whether it is traced.
TEST(Library, TracesItsCallsAndLogsItsPools) {
  // This style runs the program anew for the child, so no earlier call has settled the tracing
  // there.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(CheckTraceAndLogOfASearch(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace api
