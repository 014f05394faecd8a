/* zelinstall: what an installer and an uninstaller need to put the suite's data in place. This is
 * the whole interface of libzelinstall.so, for C99, C++ and every language that can call C.
 *
 *   char code[4], name[64], date[64];
 *   KXIsi_Startup();
 *   KXIsi_FileLoadIni(code, name, date, "/srv/data/GBR.dts", "44");     which data is this?
 *   KXIsi_UpdateDataMappings("/etc/zel/kxwserve.ini", code, "/srv/data", code, name);
 *   KXIsi_UpdateKxwserveV5("/etc/zel/kxwserve.ini", "GBR,/srv/data", 1, 1, 0);
 *   KXIsi_Shutdown();
 *
 * Add the mapping first, and stop when that fails: it looks at all the files. The data in use stay
 * in use until the data line is there, but as GBR_0001 if they lack one of the new sets; so add
 * that line at once. Only data that are to wait are recorded first, so that their mapping can be
 * searched meanwhile.
 *
 * Results. Functions return 0 or a negative code; KXErrorMessage has its text and KXErrorHistory
 * the details. A null or empty argument that is needed gives KXISI_ERR_NOT_POSSIBLE. A function
 * that fails leaves its file as it was, and one that succeeds changes only what it was asked to.
 *
 * Texts are Windows-1252 and end with a NUL. Those that go in may have any length; those that come
 * out are cut to their buffer. Paths may be written with either separator. A language is its
 * dialling code as a text: "44" English, "33" French, "49" German.
 *
 * The library logs every call when the environment variable KXINI names a settings file with a
 * LogFile. StressFileOpen, StressFileRead, StressFileWrite and StressMemAlloc = n in that file make
 * one in n of these operations fail, to try an installer's error handling; StressSeed repeats a
 * run.
 *
 * One thread at a time may call. */
#ifndef ZELINSTALL_H
#define ZELINSTALL_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#if defined(__GNUC__)
#pragma GCC visibility push(default)
#endif

enum {
  KXISI_ERR_BAD_LINE = -1, /* of a file list, or the uninstaller's command line */
  KXISI_ERR_NOT_POSSIBLE = -1000,
  KXISI_ERR_NO_MEMORY = -1001,
  KXISI_ERR_FILE_NOT_FOUND = -1010,
  KXISI_ERR_NO_CONFIGURATION = -1011, /* there is no kxwserve.ini */
  KXISI_ERR_READ_FAILED = -1012,
  KXISI_ERR_WRITE_FAILED = -1013,
  KXISI_ERR_FILE_IN_USE = -1016,
  KXISI_ERR_OTHER_RELEASE = -1017,
  KXISI_ERR_CANNOT_WRITE = -1019,
  KXISI_ERR_NO_TEXT = -1078,
  KXISI_ERR_NO_INTERCEPT = -8005,
  KXISI_ERR_NO_VALUE = -8100
};

/* The sizes of the buffers that come without one, the NUL included. */
enum {
  KXISI_CODE_SIZE = 4,
  KXISI_NAME_SIZE = 64,
  KXISI_DATE_SIZE = 64,
  KXISI_LONG_DATE_SIZE = 60,
  KXISI_VALUE_SIZE = 128,
  KXISI_FOLDER_SIZE = 256
};

/* The first and the last call of an installer. */
int32_t KXIsi_Startup(void);
void KXIsi_Shutdown(void);

/* ---- Editing a settings file ------------------------------------------------------------------
 * A value with several lines travels as one text with '\n' between them. A keyword that its section
 * lacks is read from [KXDefault]. Lines are compared whole, without regard to case. */

/* Opens a file that exists and keeps all other programs out of it. Both handles are set after a
 * failure too, and are always given to KXIsi_IniClose. */
int32_t KXIsi_IniOpen(intptr_t* file, intptr_t* settings, const char* path);
/* Until this call, changes are in memory only. */
int32_t KXIsi_IniSave(intptr_t file, intptr_t settings);
/* Does not save. */
void KXIsi_IniClose(intptr_t file, intptr_t settings);
/* KXISI_ERR_NO_VALUE and an empty text when the keyword is absent. A text that fills the buffer may
 * have been cut, so change lists with KXIsi_IniAddString and KXIsi_IniRemoveStrings. */
int32_t KXIsi_IniGetString(intptr_t settings, const char* section, const char* keyword, char* value,
                           uint16_t size);
/* Replaces the value with all its lines; makes the section if need be. */
int32_t KXIsi_IniSetString(intptr_t settings, const char* section, const char* keyword,
                           const char* value);
/* Deletes the keyword with all its lines. */
int32_t KXIsi_IniDeleteString(intptr_t settings, const char* section, const char* keyword);
/* KXISI_ERR_NO_VALUE, and no change, when the source lacks the keyword. */
int32_t KXIsi_IniCopySetting(intptr_t source, intptr_t target, const char* section,
                             const char* keyword);
/* Each line replaces its equal in the value, or else goes last. The value loses its empty lines. */
int32_t KXIsi_IniAddString(intptr_t settings, const char* section, const char* keyword,
                           const char* lines);
/* Takes these lines out of the value. The keyword stays, even when nothing is left. */
int32_t KXIsi_IniRemoveStrings(intptr_t settings, const char* section, const char* keyword,
                               const char* lines);

/* ---- Looking at data files --------------------------------------------------------------------
 */

/* 0 when the file exists and nobody has it open. A failure takes three tries and 1.2 seconds. */
int32_t KXIsi_FileWriteable(const char* path);
/* The release as the file states it: "15/03/2026". */
int32_t KXIsi_DataVintage(char date[KXISI_DATE_SIZE], const char* path, const char* unused);
/* Country and release for people to read: "GBR", "United Kingdom", "15 March 2026". Until
 * KXIsi_Shutdown every further file must be of the same release: else KXISI_ERR_OTHER_RELEASE. */
int32_t KXIsi_FileLoadIni(char code[KXISI_CODE_SIZE], char name[KXISI_NAME_SIZE],
                          char date[KXISI_DATE_SIZE], const char* path, const char* language);
/* One of a data file's own settings, translated if the file has it so; empty when it is absent. */
int32_t KXIsi_GetIniString(const char* path, const char* section, const char* keyword,
                           const char* language, char value[KXISI_VALUE_SIZE]);
/* Sums the kilobytes of the named files (one name a line) from a list in [KXDefault] of a settings
 * file, whose lines read "any,any,folder\GBR.tpx,bytes". "GBR.tpx.001" counts for "GBR.tpx". */
int32_t KXIsi_GetTotalFileSize(const char* path, const char* keyword, const char* file_names,
                               int32_t* kilobytes);
/* "15/3/2026" becomes "15 March 2026". What is no date leaves `long_date` as it was. */
void KXIsi_FormatDateShortToLong(char long_date[KXISI_LONG_DATE_SIZE], const char* short_date,
                                 const char* language);

/* ---- Recording what is installed --------------------------------------------------------------
 * `folder` is the one that holds kxwserve.ini; `path` is that file itself. A data line reads
 * "GBR,folder"; a country line, the older form, "GBR,United Kingdom,folder\GBR". */

/* Flags of KXIsi_CheckIniForData. */
enum {
  KXISI_USES_SERVER = 1,
  KXISI_RELATIVE_FOLDER = 2, /* one of the folders looked at was written relative */
  KXISI_FIRST_DATA_VERSION = 4
};

/* Finds where data lies: of the country `code`, or with `search` 0 of any. The first recorded
 * folder that holds the files wins; else the last one recorded, or a proposal if that is gone. The
 * base folder is the data folder without a last part such as "GBR.200". All three texts are empty
 * when nothing is recorded. */
int32_t KXIsi_CheckIniForData(const char* folder, const char* code, int32_t search,
                              char found_code[KXISI_CODE_SIZE], char data_folder[KXISI_FOLDER_SIZE],
                              char base_folder[KXISI_FOLDER_SIZE], int32_t* flags);
/* Records a data line in place of its country's: as in use (`id` not 0) or as waiting to be put in
 * use (`nid` not 0), never both. `aid` must be 1: the line also joins the list of all data. Copy
 * the additional sets first: a mapping cannot be searched while the folder lacks one of its sets,
 * which the error history then names. */
int32_t KXIsi_UpdateKxwserveV5(const char* path, const char* data_line, int32_t id, int32_t aid,
                               int32_t nid);
/* Records a country line in place of its country's; as waiting, if the file names a server. */
int32_t KXIsi_UpdateKxwserve(const char* folder, const char* country_line);
/* 0 when a country line begins with the code; anything else when none does or the file is unread.
 */
int32_t KXIsi_IsISOPresent(const char* code, const char* folder);
/* Adds a data line for every country line. */
int32_t KXIsi_InstalledCountriesToData(const char* path);
/* Makes the base set `code` in `data_folder` the first data mapping, with those of its additional
 * sets of the same release there that leave every engine that people type into. Of data that wait
 * it takes only the sets that the release in use has too. An older mapping with that id stays as
 * GBR_0001 and so on. An empty id or name is made from the code; neither may hold a comma. */
int32_t KXIsi_UpdateDataMappings(const char* path, const char* code, const char* data_folder,
                                 const char* id, const char* name);
/* Replaces the data mappings by one for each country line, if there is any. */
int32_t KXIsi_InstCtryToDataMap(const char* path);

/* ---- The library's own texts, from zelinstall.044 and its translations beside the library ------
 */

/* Also sets the language of error texts and month names. */
int32_t KXIsi_ResSelectLang(const char* language);
/* KXISI_ERR_NO_TEXT when the group or the text is missing. */
int32_t KXIsi_ResGetString(const char* group, uint16_t id, char* text, uint16_t size);

/* ---- The installer's Cancel button ------------------------------------------------------------
 * An installer that sends its window's messages through `procedure` can have Cancel raise a flag,
 * which it looks at between two steps, so that no step is broken off half done. */

typedef struct KXIsiWindow KXIsiWindow;
typedef intptr_t (*KXIsiWindowProcedure)(KXIsiWindow* window, uint32_t message, uintptr_t first,
                                         intptr_t second);
struct KXIsiWindow {
  KXIsiWindowProcedure procedure;
};

/* Cancel is this message with exactly this first parameter. */
enum { KXISI_MESSAGE_COMMAND = 0x111, KXISI_COMMAND_CANCEL = 2 };

/* `window` is the address of a KXIsiWindow that lives until the intercept stops. One at a time. */
int32_t KXIsi_StartWindowIntercept(intptr_t window);
/* Puts the window's procedure back and returns the Cancel state, which it clears;
 * KXISI_ERR_NOT_POSSIBLE when somebody else had replaced the procedure meanwhile. */
int32_t KXIsi_StopWindowIntercept(void);
/* 1 after Cancel, else 0. */
int32_t KXIsi_GetCancelState(void);

/* ---- For an uninstaller, which calls nothing else; the arguments are not used ------------------
 */

/* Takes the first argument "-f/opt/zel/tool.log" of the process with an absolute path, runs
 * "/opt/zel/tool.exe -quiet -remove" (or "tool") and waits for it. If that cannot be started it
 * runs "kwmisin.exe -errmsg:a" of the same folder. KXISI_ERR_BAD_LINE without such an argument. */
int32_t UninstInitialize(intptr_t window, intptr_t instance, intptr_t reserved);
/* Returns 0. */
int32_t UninstUnInitialize(intptr_t window, intptr_t instance, intptr_t reserved);

/* ---- As in zelcore.h, but about this library --------------------------------------------------
 */

/* The text of a code. */
int32_t KXErrorMessage(int32_t code, char* out, int32_t size);
/* 0 for an error, more for success and warnings. */
int32_t KXErrorLevel(int32_t code);
/* The errors so far with their details, line by line from 0; -1040 follows the last. */
int32_t KXErrorHistory(int32_t all, int32_t line, char* out, int32_t size);
/* The versions of the library and of the data read so far; empty while it is not started. */
int32_t KXVersionInfo(char* out, int32_t size);
int32_t KXDataInfo(char* out, int32_t size);
/* Facts about the library and the system, read like KXErrorHistory. */
int32_t KXSystemInfo(int32_t line, char* out, int32_t size);
/* 1 keeps the library started beyond KXIsi_Shutdown, until it is called with 0. */
int32_t KXInitialise(int32_t keep_open);
/* These three do nothing and return 0. */
int32_t KXSetStrMode(int32_t mode);
int32_t KXBeginInstance(void);
int32_t KXEndInstance(void);

#if defined(__GNUC__)
#pragma GCC visibility pop
#endif

#ifdef __cplusplus
}
#endif

#endif
