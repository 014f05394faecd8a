/* zelcore: finds, checks and formats postal addresses. This is the whole interface of
 * libzelcore.so, for C99, C++ and every language that can call C.
 *
 *   int32_t handle, count, lines;
 *   char text[256];
 *   KX_Open("zelcore.ini", "Sample", &handle);
 *   KX_SetActiveData(handle, "GBR");
 *   KX_Search(handle, "12 high street, anytown");
 *   KX_GetSearchStatus(handle, &count, NULL, NULL);              the pick list has `count` entries
 *   KX_GetResult(handle, 0, text, sizeof text, NULL, NULL);      what its first entry shows
 *   KX_FormatResult(handle, 0, "", &lines, NULL);                that address, in the active layout
 *   KX_GetFormattedLine(handle, 0, text, sizeof text, NULL, 0, NULL);
 *   KX_EndSearch(handle);
 *   KX_Close(handle);
 *   KX_Shutdown();
 *
 * A search gives a pick list. An entry is a full address, something to step into (a town, a street,
 * a run of houses) or a note such as "No matches". While there is a pick list, KX_Search narrows it
 * down; KX_EndSearch makes room for the next search.
 *
 * Results. Functions return 0 or a negative code: a KX_ERR_ code, or one of the engine behind them.
 * KX_ErrorMessage has the text of each, KXErrorHistory the details. After a failure, numbers that
 * the function gives out are 0 and texts are empty. Every function with a handle can return
 * KX_ERR_BAD_HANDLE, KX_ERR_BAD_PARAMETER and KX_ERR_NO_MEMORY, and those that need a server
 * KX_ERR_CONNECTION_LOST, KX_ERR_TOO_MANY_CONNECTIONS, KX_ERR_DATA_UNAVAILABLE,
 * KX_ERR_ENGINE_UNAVAILABLE and KX_ERR_BAD_LAYOUT. The instance stays usable after all of them.
 *
 * Arguments. Names begin with v (goes in) or r (comes out), and i, l (32-bit numbers) or s (text).
 * Indexes count from 0. A null pointer for a number that comes out means "not wanted".
 *
 * Texts are Windows-1252 and end with a NUL. Of a text that goes in, 1023 characters count; null is
 * an empty text. A buffer comes with its length in bytes, the NUL included; null with length 0
 * means "not wanted". A text that does not fit is cut, which is no failure. 1024 bytes hold any
 * text but the XML of KX_GetRawElementEx.
 *
 * Threads. Instances work side by side, and any thread may use any of them, but one at a time:
 * others get KX_ERR_HANDLE_IN_USE. Only KX_GetSearchStatus, KX_GetSearchStatusDetail,
 * KX_CancelSearch, KX_EndSearch, KX_Close and KX_Shutdown may come at any moment.
 *
 * Forks. Fork only while no thread is in a call, or the child may hang in its own. It can go on
 * with the instances of its parent, but not with their open searches on a server. */
#ifndef ZELCORE_H
#define ZELCORE_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#if defined(__GNUC__)
#pragma GCC visibility push(default)
#endif

/* ---- Errors ---------------------------------------------------------------------------------- */

enum {
  KX_ERR_NO_MEMORY = -1001,
  KX_ERR_FILE_NOT_FOUND = -1010,
  KX_ERR_CONFIGURATION = -1031,      /* the configuration file cannot be opened */
  KX_ERR_NO_SUCH_LINE = -1040,       /* the end of KXErrorHistory and KXSystemInfo */
  KX_ERR_SERVER_VERSION = -2474,     /* the server speaks another version */
  KX_ERR_TOO_MANY_INSTANCES = -4501, /* only in the error history, behind KX_ERR_OPEN_FAILED */
  KX_ERR_OPEN_FAILED = -4551,
  KX_ERR_BAD_HANDLE = -4552,      /* never opened, closed, or the library is shut down */
  KX_ERR_OUT_OF_SEQUENCE = -4553, /* there is no pick list yet, or a search is still running */
  KX_ERR_HANDLE_IN_USE = -4554,
  KX_ERR_BAD_INDEX = -4556,
  KX_ERR_BAD_VALUE = -4557,
  KX_ERR_BAD_PARAMETER = -4558, /* negative, an unknown type, a null buffer with a length */
  KX_ERR_TRUNCATED = -4559, /* the result of KX_GetRawElementEx; otherwise only in the history */
  KX_ERR_ENGINE_UNAVAILABLE = -4560, /* for the active data: choose another engine or other data */
  KX_ERR_BAD_LAYOUT = -4561,         /* for the active data: choose another layout */
  KX_ERR_BAD_STEP = -4562,
  KX_ERR_DATA_UNAVAILABLE = -4570,
  KX_ERR_SPOTTING = -4572,        /* needs one country, but "SPOT" is active or two sets fit */
  KX_ERR_NO_COUNTRY_FILE = -4573, /* the batch engine needs country.ini */
  KX_ERR_CONNECTION_LOST = -4580, /* the search is over; the next one tries other servers too */
  KX_ERR_TOO_MANY_CONNECTIONS = -4581,
  KX_ERR_BAD_MONIKER = -4590,
  KX_ERR_MONIKER_EXPIRED = -4591 /* made with another release of the data */
};

/* The text of any code, in the language of the setting Language. Needs no open instance. */
int32_t KX_ErrorMessage(int32_t viError, char* rsMessage, int32_t viMessageLength);

/* ---- Opening and closing --------------------------------------------------------------------- */

/* Reserved: anything but 0 is refused. */
int32_t KX_SetLibraryFlags(int32_t vlFlags);

/* Opens an instance with the settings of a section of a configuration file; keys that the section
 * lacks come from [KXDefault]. Without a name the file is vurived.ini in the current directory or
 * beside the library, and the section [zelcore]. The first open starts the library, and its section
 * also settles what all instances share: logs, language and the pool of connections.
 *
 * The data are those of the servers named by ServerAddress or, with UseLocalComms=Yes or without a
 * server, of the kxwserve.ini in the directory ProgDir (default: the library's), in the one above
 * it, or in the one that the environment variable KXWSERVE names.
 *
 * Any data set may be active at first: choose one. KX_ERR_OPEN_FAILED covers "no data installed"
 * and "UPIMaxInstances reached". */
int32_t KX_Open(const char* vsIniFile, const char* vsSection, int32_t* riHandle);

/* Cancels the instance's search and gives its handle up, which a later open may get again. A call
 * that another thread has in progress still ends in good order. Handle 0 is ignored. */
int32_t KX_Close(int32_t viHandle);

/* Closes all instances, waits for calls in progress and ends the library's threads and connections.
 * KX_Open starts it again. A program may also just exit. */
void KX_Shutdown(void);

/* ---- Data sets ------------------------------------------------------------------------------- */

enum {
  KX_DATA_ID = 1,     /* "GBN" */
  KX_DATA_NAME = 2,   /* "United Kingdom with names" */
  KX_DATA_COUNTRY = 3 /* "GBR": the ID of the set that holds its addresses */
};

/* Lists the data sets anew, sorted by name. The next two functions read that list, and give
 * KX_ERR_OUT_OF_SEQUENCE before it is made. */
int32_t KX_GetDataCount(int32_t viHandle, int32_t* riCount);
int32_t KX_GetData(int32_t viHandle, int32_t viDataOffset, char* rsDataID, int32_t viDataIDLength,
                   char* rsName, int32_t viNameLength);
/* viType is a KX_DATA_ value; all are texts, and the number is 0. */
int32_t KX_GetDataDetail(int32_t viHandle, int32_t viDataOffset, int32_t viType, int32_t* rlDetail,
                         char* rsDetail, int32_t viDetailLength);

int32_t KX_GetActiveData(int32_t viHandle, char* rsDataID, int32_t viDataIDLength);
/* Chooses the data to search, in upper or lower case; a change ends the search. An empty ID takes
 * any that works. With the batch engine, "SPOT" lets each search find its country in the text,
 * among those of the setting CountryBase. An unknown ID changes nothing: KX_ERR_DATA_UNAVAILABLE.
 */
int32_t KX_SetActiveData(int32_t viHandle, const char* vsDataID);

/* ---- Engines --------------------------------------------------------------------------------- */

enum {
  KX_ENGINE_SINGLE_LINE = 1,  /* parts of an address, between commas; bears typing errors */
  KX_ENGINE_TYPEDOWN = 2,     /* key by key, place first; begins with an empty pick list */
  KX_ENGINE_BATCH = 3,        /* a whole address gives one answer with a match code */
  KX_ENGINE_VERIFICATION = 4, /* a whole address gives an answer or a pick list, and a level */
  KX_ENGINE_KEY_FINDER = 5,   /* by a key, such as a telephone number */
  KX_ENGINE_SAGORA = 8,       /* an address as it is being typed, without commas */
  KX_ENGINE_CLASSIFIER = 9    /* only says what kind of element each word is */
};

/* Sagora is there for Australia, France, New Zealand and the United States. At every key, end the
 * search and search for the whole text. Its entries have neither a score nor
 * KX_RESULT_FULL_ADDRESS: any that is no note can be formatted. It and the classifier need
 * Classifier.so in the directory ProgDir. */

/* A change ends the search. Whether the active data have the engine shows at the next call that
 * needs it. At first it is single line, or typedown where the first data set has no single line. */
int32_t KX_SetEngine(int32_t viHandle, int32_t viEngine);
int32_t KX_GetEngine(int32_t viHandle, int32_t* riEngine);
/* 1 when the active data can be searched with that engine, else 0. */
int32_t KX_GetEngineStatus(int32_t viHandle, int32_t viEngine, int32_t* riAvailability);

/* Switches take 0 or 1 and are 0 at first. Settings give other first values. */
enum {
  KX_OPTION_RESET = 0, /* set only: every option gets its built-in value */
  /* Switches: the call returns at once. Until KX_GetSearchStatus no longer says KX_STATE_SEARCHING,
   * only the functions that may come at any moment work; it then returns the search's result. */
  KX_OPTION_ASYNC_SEARCH = 1,
  KX_OPTION_ASYNC_STEP_IN = 2,
  KX_OPTION_ASYNC_REFINE = 3,
  KX_OPTION_FLATTEN = 4,     /* switch: addresses in one list, without levels; not with Sagora */
  KX_OPTION_THRESHOLD = 6,   /* entries listed unasked, held within 5 to 1000; 25 (UPIThreshold) */
  KX_OPTION_TIMEOUT = 7,     /* milliseconds, at most 600000, 0 for none; 10000 (EngineTimeout) */
  KX_OPTION_INTENSITY = 8,   /* a KX_INTENSITY_ value; close (EngineIntensity) */
  KX_OPTION_STATELESS = 10,  /* switch: entries and pick lists come with monikers */
  KX_OPTION_PROMPT_SET = 11, /* a KX_PROMPT_SET_ value: the lines in which text is asked for */
  KX_OPTION_PROMPT_SET_COUNT = 12, /* get only: how many the engine and the data have */
  /* KX_SetEngineOptionEx only: Sagora keeps to addresses with one of these values in an element.
   * "USA,L11,NY,MA" is data ID, element code and values; an empty text lifts it (Constraint). */
  KX_OPTION_CONSTRAINT = 32
};
enum { KX_INTENSITY_EXACT = 0, KX_INTENSITY_CLOSE = 1, KX_INTENSITY_EXTENSIVE = 2 };
enum {
  KX_PROMPT_SET_ENGINE = 1,     /* the engine's own; the first value */
  KX_PROMPT_SET_ONE_LINE = 2,   /* a single line */
  KX_PROMPT_SET_FIRST_DATA = 3, /* from here to the last: those that the data set brings */
  KX_PROMPT_SET_LAST_DATA = 7
};

/* A value that the option does not take changes nothing: KX_ERR_BAD_VALUE. */
int32_t KX_SetEngineOption(int32_t viHandle, int32_t viEngOption, int32_t vlValue);
int32_t KX_SetEngineOptionEx(int32_t viHandle, int32_t viEngOption, int32_t vlValue,
                             const char* vsSearch);
int32_t KX_GetEngineOption(int32_t viHandle, int32_t viEngOption, int32_t* rlValue);

/* ---- Prompts --------------------------------------------------------------------------------- */

enum {
  KX_PROMPT_LINE_COUNT = 1, /* 1 as soon as there is a pick list */
  KX_PROMPT_DYNAMIC = 2     /* 1 when the text refines a pick list: search at every key */
};

/* viType is a KX_PROMPT_ value; both are numbers, and the text is empty. */
int32_t KX_GetPromptStatus(int32_t viHandle, int32_t viType, int32_t* riStatus, char* rsStatus,
                           int32_t viStatusLength);
/* What to ask the person for in one line, how much room to offer, and an example. */
int32_t KX_GetPrompt(int32_t viHandle, int32_t viLine, char* rsPrompt, int32_t viPromptLength,
                     int32_t* riSuggestedInputLength, char* rsExample, int32_t viExampleLength);

/* ---- Searching ------------------------------------------------------------------------------- */

/* Without a pick list, searches for the text; the lines of a prompt set are joined by "|" (setting
 * SearchTermDelimiter) or by line breaks. With one, narrows it down to the text, which replaces the
 * last such text: an empty one shows the whole list again. Finding nothing is no failure; a failure
 * ends the search.
 *
 * With the setting SystemPrefix=SYS, a new search for SYS:ErrorList, SYS:SysInfo or SYS:ServerList
 * lists these as its entries, until KX_EndSearch. */
int32_t KX_Search(int32_t viHandle, const char* vsSearch);

/* Into an entry with KX_RESULT_CAN_STEP; any other gives KX_ERR_BAD_STEP. */
int32_t KX_StepIn(int32_t viHandle, int32_t viResult);
/* Back to the list before. Without KX_STATE_CAN_STEP_OUT: KX_ERR_BAD_STEP, and the search is over.
 */
int32_t KX_StepOut(int32_t viHandle);

enum { KX_CANCEL_AND_RETURN = 0, KX_CANCEL_AND_WAIT = 1 };
/* Stops a running search, within about a second; its state then has KX_STATE_CANCELLED. A server
 * that still has not answered some seconds after a cancel or the time-out counts as lost. */
int32_t KX_CancelSearch(int32_t viHandle, int32_t vlFlags);

/* Cancels, drops the pick list and gives the connection back to the pool. Call it after every
 * search: until then the instance keeps a connection, and KX_Search refines. */
int32_t KX_EndSearch(int32_t viHandle);

/* Brings back the entry or pick list of a search point moniker (KX_DETAIL_MONIKER,
 * KX_STATUS_MONIKER), in any instance of any process with the same release of the data, and refines
 * it with the text unless that is empty. The moniker's data set and engine become the active ones,
 * and KX_OPTION_STATELESS is switched on. An address is then entry 0; anything else is stepped
 * into. A list comes back without scores, and so perhaps in another order: remember its entries by
 * their own monikers, not by their numbers. */
int32_t KX_SetStateFromSPM(int32_t viHandle, const char* vsSPM, const char* vsRefine);

enum {
  KX_STATE_NO_SEARCH = 0x1,
  KX_STATE_SEARCHING = 0x2,
  KX_STATE_TIMED_OUT = 0x4,
  KX_STATE_CANCELLED = 0x8,
  KX_STATE_TOO_MANY = 0x10,         /* the search stopped at its limit of matches */
  KX_STATE_ABOVE_THRESHOLD = 0x20,  /* there are more matches than are listed */
  KX_STATE_TOO_MANY_TO_SHOW = 0x40, /* and only more text will bring them out */
  KX_STATE_CONTINUE_TYPING = 0x80,  /* some are listed, more text would find others */
  KX_STATE_REFINING = 0x100,        /* there is a pick list, which KX_Search refines */
  KX_STATE_STEP_IN_SAFE = 0x200,    /* entry 0 is the only real choice: step into it unasked */
  KX_STATE_STEP_IN_LIKELY = 0x400,  /* entry 0 alone matches exactly, and can be stepped into */
  KX_STATE_CAN_STEP_OUT = 0x800,
  KX_STATE_ACCEPT_SAFE = 0x1000,   /* as STEP_IN_SAFE, for an entry that is to be formatted */
  KX_STATE_ACCEPT_LIKELY = 0x2000, /* as STEP_IN_LIKELY, likewise */
  KX_STATE_HAS_MONIKER = 0x4000
};

/* The number of entries, the number of matches behind them, and the KX_STATE_ flags. After a search
 * that failed, its code is the result, until KX_EndSearch or the next search. */
int32_t KX_GetSearchStatus(int32_t viHandle, int32_t* riPicklistSize, int32_t* riPotential,
                           int32_t* rlSearchState);

/* Numbers unless said otherwise; those named like a KX_STATE_ flag give it as 0 or 1. */
enum {
  KX_STATUS_PICKLIST_SIZE = 1,
  KX_STATUS_POTENTIAL = 2,
  KX_STATUS_STATE = 3,
  KX_STATUS_NO_SEARCH = 4,
  KX_STATUS_SEARCHING = 5,
  KX_STATUS_TIMED_OUT = 6,
  KX_STATUS_CANCELLED = 7,
  KX_STATUS_TOO_MANY = 8,
  KX_STATUS_ABOVE_THRESHOLD = 9,
  KX_STATUS_TOO_MANY_TO_SHOW = 10,
  KX_STATUS_CONTINUE_TYPING = 11,
  KX_STATUS_REFINING = 12,
  KX_STATUS_HAS_MONIKER = 15,
  KX_STATUS_MONIKER = 16, /* text: that of the pick list, with KX_OPTION_STATELESS */
  KX_STATUS_STEP_IN_SAFE = 17,
  KX_STATUS_STEP_IN_LIKELY = 18,
  KX_STATUS_CAN_STEP_OUT = 19,
  KX_STATUS_ACCEPT_SAFE = 20,
  KX_STATUS_ACCEPT_LIKELY = 21,
  KX_STATUS_VERIFY_LEVEL = 22 /* a KX_VERIFY_ value */
};
enum {
  KX_VERIFY_NONE = 1, /* nothing matched, or another engine searched */
  KX_VERIFY_VERIFIED = 2,
  KX_VERIFY_INTERACTION_REQUIRED = 3, /* one address, which a person should confirm */
  KX_VERIFY_PREMISES_PARTIAL = 4,     /* the building is known, the part of it is not */
  KX_VERIFY_STREET_PARTIAL = 5,       /* the street is known, the building is not */
  KX_VERIFY_MULTIPLE = 6
};
int32_t KX_GetSearchStatusDetail(int32_t viHandle, int32_t viType, int32_t* rlDetail,
                                 char* rsDetail, int32_t viDetailLength);

/* 1 when the two have a bit in common, else 0: for languages without bit operations. */
int32_t KX_IsFlagSet(int32_t vlFlags, int32_t vlFlag);

/* ---- The pick list ---------------------------------------------------------------------------
 * Functions with viResult give KX_ERR_OUT_OF_SEQUENCE without a pick list and KX_ERR_BAD_INDEX
 * beyond its end. */

enum {
  KX_RESULT_FULL_ADDRESS = 0x1,
  KX_RESULT_MULTIPLE = 0x2, /* stands for several addresses */
  KX_RESULT_CAN_STEP = 0x4,
  KX_RESULT_ALIAS = 0x8,             /* found under another name of one of its elements */
  KX_RESULT_POSTCODE_RECODED = 0x10, /* found under a former postcode */
  KX_RESULT_BORDERING_LOCALITY = 0x20,
  KX_RESULT_PO_BOX_TYPES = 0x40, /* leads to the PO boxes */
  KX_RESULT_NAME = 0x100,        /* of a person */
  KX_RESULT_INFORMATION = 0x400, /* a note, no address; stepping into it may list all matches */
  KX_RESULT_WARNING = 0x800,     /* a note such as "No matches" */
  KX_RESULT_INCOMPLETE = 0x1000, /* the data have no premises here: refine with the house number */
  KX_RESULT_UNRESOLVED_RANGE = 0x2000, /* a run of numbers: refine with one of them */
  KX_RESULT_USER_DATA = 0x4000,
  KX_RESULT_ARTIFICIAL_RANGE = 0x8000 /* a building that stands for the addresses in it */
};

/* An entry's text, in which a tab may part address and postcode; its score, which a search gives
 * from 0 to 100 (0 where the engine has none) and narrowing down may raise beyond; and its
 * KX_RESULT_ flags. Never asks a server. */
int32_t KX_GetResult(int32_t viHandle, int32_t viResult, char* rsDescription,
                     int32_t viDescriptionLength, int32_t* riConfidence, int32_t* rlFlags);

/* Numbers unless said otherwise; those named like a KX_RESULT_ flag give it as 0 or 1. */
enum {
  KX_DETAIL_TEXT = 2,            /* text: as KX_GetResult */
  KX_DETAIL_PARTIAL_ADDRESS = 3, /* text: the address so far, in one line */
  /* Text: with KX_OPTION_STATELESS, see KX_SetStateFromSPM. Whole addresses of the batch,
   * verification and classifying engines have none: search for them again. */
  KX_DETAIL_MONIKER = 4,
  KX_DETAIL_FULL_ADDRESS = 13,
  KX_DETAIL_MULTIPLE = 14,
  KX_DETAIL_CAN_STEP = 15,
  KX_DETAIL_ALIAS = 16,
  KX_DETAIL_POSTCODE_RECODED = 17,
  KX_DETAIL_BORDERING_LOCALITY = 18,
  KX_DETAIL_PO_BOX_TYPES = 19,
  KX_DETAIL_NAME = 20,
  KX_DETAIL_INFORMATION = 21,
  KX_DETAIL_WARNING = 22,
  KX_DETAIL_INCOMPLETE = 23,
  KX_DETAIL_UNRESOLVED_RANGE = 24,
  KX_DETAIL_USER_DATA = 25,
  KX_DETAIL_ARTIFICIAL_RANGE = 28, /* 29 to 31 are reserved and give 0 */

  /* With the batch and verification engines only; otherwise KX_ERR_BAD_PARAMETER. */
  KX_DETAIL_DATA_ID = 1,    /* text: the data searched; under "SPOT" those that were spotted */
  KX_DETAIL_MATCH_TYPE = 5, /* a letter, as number and text: R a full match, C no country, ... */
  KX_DETAIL_CONFIDENCE_LEVEL = 6, /* 0 to 9 */
  KX_DETAIL_UNUSED_COUNT = 7,     /* lines of KX_GetUnusedInput */
  KX_DETAIL_POSTCODE_ACTION = 8,  /* what was done to the postcode */
  KX_DETAIL_ADDRESS_ACTION = 9,   /* 3 when the match has an address */
  KX_DETAIL_MATCH_FLAGS_1 = 10,   /* three words of bits on how the input was matched */
  KX_DETAIL_MATCH_FLAGS_2 = 11,
  KX_DETAIL_MATCH_FLAGS_3 = 12,
  KX_DETAIL_MATCH_CODE = 26, /* text: types 5, 6, 8, 9, and 10 to 12 as 8 hexadecimal digits each */
  KX_DETAIL_POSTCODE = 27,   /* text */
  KX_DETAIL_VALUE = 34       /* the engine's own value for the entry */
};
int32_t KX_GetResultDetail(int32_t viHandle, int32_t viResult, int32_t viType, int32_t* rlDetail,
                           char* rsDetail, int32_t viDetailLength);

enum {
  KX_UNUSED_TEXT = 1,          /* text; the others are numbers */
  KX_UNUSED_COMPLETENESS = 2,  /* 1 a whole line of the input, 2 part of one, 0 unknown */
  KX_UNUSED_KIND = 3,          /* 1 part of an address, 2 of a name */
  KX_UNUSED_POSITION = 4,      /* 1 before what was matched, 2 behind it, 0 unknown */
  KX_UNUSED_CARE_OF = 5,       /* 0 or 1 */
  KX_UNUSED_PREMISE_SUFFIX = 6 /* 0 or 1 */
};
/* A part of the input that the entry does not account for. KX_ERR_BAD_PARAMETER when it has none.
 */
int32_t KX_GetUnusedInput(int32_t viHandle, int32_t viResult, int32_t viLine, int32_t viType,
                          int32_t* rlDetail, char* rsDetail, int32_t viDetailLength);

/* ---- Layouts and formatted addresses --------------------------------------------------------- */

/* The layouts that the server's configuration has for the active data; the first is the data set's
 * own. */
int32_t KX_GetLayoutCount(int32_t viHandle, int32_t* riCount);
int32_t KX_GetLayout(int32_t viHandle, int32_t viLayout, char* rsName, int32_t viNameLength,
                     char* rsComment, int32_t viCommentLength);
int32_t KX_GetActiveLayout(int32_t viHandle, char* rsName, int32_t viNameLength);
/* By name; an empty one is the data set's own layout. The pick list stays. Outside a search the
 * name may only be noted: a wrong one then gives KX_ERR_BAD_LAYOUT at every call that needs the
 * data until another is set, and so does a layout that newly chosen data lack. */
int32_t KX_SetActiveLayout(int32_t viHandle, const char* vsLayout);

enum {
  KX_FORMAT_OVERFLOW = 0x1,  /* an element found no place in the layout */
  KX_FORMAT_TRUNCATED = 0x2, /* an element was cut at the end of its line */
  /* Delivery-point validation of the United States. */
  KX_FORMAT_DPV_CHECKED = 0x4,
  KX_FORMAT_DPV_CONFIRMED = 0x10,
  KX_FORMAT_DPV_VACANT = 0x20, /* 0x40 is reserved */
  KX_FORMAT_DPV_UPDATING = 0x80,
  KX_FORMAT_DPV_WITHOUT_UNIT = 0x100, /* confirmed, but the unit's number is wrong or missing */
  KX_FORMAT_RURAL_DELIVERY = 0x200, /* Canada: there may be more to the address than the data say */
  KX_FORMAT_MAIL_AGENCY = 0x400
};
enum { KX_STEPPED_INTO = -1 }; /* as viResult of KX_FormatResult and the raw elements */

/* Lays an entry out in the active layout, for KX_GetFormattedLine; gives the number of lines and
 * KX_FORMAT_ flags. The extra text, usually empty, is put into the address: with KX_STEPPED_INTO
 * and what the person typed, a house is accepted that the data lack. */
int32_t KX_FormatResult(int32_t viHandle, int32_t viResult, const char* vsExtra,
                        int32_t* riLineCount, int32_t* rlInfo);

/* The data set's example addresses, laid out likewise, to show what a layout does. Example 0 is
 * empty. rlInfo has KX_FORMAT_OVERFLOW and KX_FORMAT_TRUNCATED only. */
int32_t KX_GetExampleCount(int32_t viHandle, int32_t* riCount);
int32_t KX_FormatExample(int32_t viHandle, int32_t viExample, char* rsComment,
                         int32_t viCommentLength, int32_t* riLineCount, int32_t* rlInfo);

enum {
  KX_LINE_NAME = 0x1,       /* what the layout puts on the line: names of persons, */
  KX_LINE_ADDRESS = 0x2,    /* address elements, */
  KX_LINE_ANCILLARY = 0x4,  /* codes that are stored with the address, */
  KX_LINE_ADDENZA = 0x8,    /* extra data items, such as a grid reference, */
  KX_LINE_UNPLACED = 0x200, /* input that was not matched */
  KX_LINE_TRUNCATED = 0x10,
  KX_LINE_OVERFLOW = 0x20,
  KX_LINE_ADDENZA_FAILED = 0x40,      /* the item's set is unknown or did not answer */
  KX_LINE_ADDENZA_UNAVAILABLE = 0x80, /* the item cannot be had for this address */
  KX_LINE_ADDENZA_EMPTY = 0x100
};
/* A line of the address formatted last, with the layout's label for it and KX_LINE_ flags. The
 * lines stay until the next formatting or the end of the search. */
int32_t KX_GetFormattedLine(int32_t viHandle, int32_t viLine, char* rsFormattedLine,
                            int32_t viFormattedLineLength, char* rsLabel, int32_t viLabelLength,
                            int32_t* rlContents);

/* Reads an entry's elements as the data hold them, for KX_GetRawElement: one for each kind that the
 * data set knows, most of them empty. */
int32_t KX_GetRawElementCount(int32_t viHandle, int32_t viResult, int32_t* riElementCount);
/* The element's name, at most 127 characters, and its text with other names in brackets. */
int32_t KX_GetRawElement(int32_t viHandle, int32_t viElement, char* rsTag, int32_t viTagLen,
                         char* rsElement, int32_t viElementLen);
/* All elements and extra data items of an entry as XML in UTF-8: <Elements>, and in it <RawElement>
 * with <Name>, <Code>, <Value> and <Alias>. KX_ERR_TRUNCATED, with as much as fits, for a buffer
 * that is too small. Without a pick list all values are empty. rlInfo, which must not be null, gets
 * the flags of delivery-point validation.
 */
int32_t KX_GetRawElementEx(int32_t viHandle, int32_t viResultOffset, char* rsResultBlock,
                           int32_t viResultLen, int32_t* rlInfo);

/* ---- About the library ----------------------------------------------------------------------- */

enum { KX_SYSTEM_INFO = 1 }; /* the only viType */

/* Collects lines "name:<tab>value" on versions, directories and data, for KX_GetSystemInfo. */
int32_t KX_GenerateSystemInfo(int32_t viHandle, int32_t viType, int32_t* riCount);
int32_t KX_GetSystemInfo(int32_t viHandle, int32_t viLine, char* rsBuffer, int32_t viBufferLength);

/* The functions below need no instance. Sizes above 65534 count as that. */

/* The errors of the calling thread, or of all threads, with their details, oldest first. Line 0
 * takes them anew; KX_ERR_NO_SUCH_LINE follows the last. Refuses a size above 65534. */
int32_t KXErrorHistory(int32_t all, int32_t line, char* out, int32_t size);
/* As KX_ErrorMessage. */
int32_t KXErrorMessage(int32_t code, char* out, int32_t size);
/* 0 for an error, more for success and warnings. */
int32_t KXErrorLevel(int32_t code);
/* The versions of the library and of the data opened so far; empty while it is not started. */
int32_t KXVersionInfo(char* out, int32_t size);
int32_t KXDataInfo(char* out, int32_t size);
/* The lines of KX_GenerateSystemInfo, read like those of KXErrorHistory. */
int32_t KXSystemInfo(int32_t line, char* out, int32_t size);
/* 1 keeps the logs and settings of the first open beyond KX_Shutdown, until it is called with 0. */
int32_t KXInitialise(int32_t keep_open);
/* These three do nothing and return 0; programs written for them may go on calling them. */
int32_t KXSetStrMode(int32_t mode);
int32_t KXBeginInstance(void);
int32_t KXEndInstance(void);

#if defined(__GNUC__)
#pragma GCC visibility pop
#endif

#ifdef __cplusplus
}
#endif

#endif /* ZELCORE_H */
