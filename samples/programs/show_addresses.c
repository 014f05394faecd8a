/* Finds addresses through the library zelcore. It is meant to be copied: all that a program needs
 * is zelcore.h and -lzelcore.
 *
 *   show_addresses GBR 12 high street, anytown
 *   show_addresses --help
 *
 * The library's texts are Windows-1252; this program reads and prints UTF-8. */
#include <iconv.h>
#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "zelcore.h"

/* The folder of zelcore.ini, unless --config names the file. */
#ifndef ZEL_SAMPLE_DATA
#define ZEL_SAMPLE_DATA "."
#endif

#define COUNT(array) ((int)(sizeof(array) / sizeof *(array)))
enum { kTextRoom = 1024 };

static const struct {
  const char* name;
  int32_t number;
} kEngines[] = {
    {"singleline", KX_ENGINE_SINGLE_LINE},    {"typedown", KX_ENGINE_TYPEDOWN},
    {"verification", KX_ENGINE_VERIFICATION}, {"batch", KX_ENGINE_BATCH},
    {"keyfinder", KX_ENGINE_KEY_FINDER},      {"sagora", KX_ENGINE_SAGORA},
};

static const char kHelp[] =
    "show_addresses [OPTION...] [DATA WORD...]\n"
    "Prints the address that the words describe, or the pick list when several fit.\n"
    "Commas between the parts of the address help. Without words it shows a short tour.\n"
    "\n"
    "  DATA               the data to search: GBR, USA, ...; an unknown name lists them\n"
    "  --engine NAME      singleline (the default), typedown, verification, batch, keyfinder\n"
    "                     or sagora (AUS, FRX, NZL, USA); with typedown each comma steps\n"
    "                     into the first entry\n"
    "  --layout NAME      the layout of the address\n"
    "  --config FILE      the library's configuration, in place of the samples'\n"
    "  --section NAME     its section, in place of Sample\n"
    "\n"
    "  show_addresses GBR 12 high street, anytown\n"
    "  show_addresses --engine typedown GBR anyt, high, 12\n"
    "  show_addresses --engine sagora USA 123 main st anytown\n";

/* ---- Texts and errors ---- */

/* 0 when the text has a character that the other set lacks, or is too long. */
static int Convert(const char* to, const char* from, const char* text, char* out, size_t room) {
  iconv_t converter = iconv_open(to, from);
  char* rest = (char*)text;
  size_t length = strlen(text);
  int whole = converter != (iconv_t)-1;
  --room;
  if (whole) {
    whole = iconv(converter, &rest, &length, &out, &room) != (size_t)-1;
    iconv_close(converter);
  }
  *out = '\0';
  return whole;
}

/* As printf, for texts of the library. */
static void Print(FILE* stream, const char* format, ...) {
  char text[3 * kTextRoom], utf8[3 * sizeof text];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  /* A message has the names of files as the system writes them if CP1252 lacks a letter. */
  if (!Convert("UTF-8", "UTF-8", text, utf8, sizeof utf8))
    Convert("UTF-8", "CP1252", text, utf8, sizeof utf8);
  fputs(utf8, stream);
}

/* Ends the program when a call of the library has failed. */
static void Check(int32_t result) {
  char message[kTextRoom];
  if (result == 0) return;
  KX_ErrorMessage(result, message, sizeof message);
  Print(stderr, "%s (%d)\n", message, (int)result);
  /* The details name the host, file or setting that is to blame. */
  for (int32_t line = 0; KXErrorHistory(0, line, message, sizeof message) == 0; ++line) {
    Print(stderr, "  %s\n", message);
  }
  KX_Shutdown();
  exit(EXIT_FAILURE);
}

/* Adds a word of the command line to a text for the library. */
static void Append(char text[kTextRoom], const char* utf8) {
  size_t used = strlen(text);
  if (used > 0 && used + 1 < kTextRoom) text[used++] = ' ';
  if (Convert("CP1252", "UTF-8", utf8, text + used, kTextRoom - used)) return;
  fprintf(stderr, "\"%s\" is too long, or has a character outside the code page Windows-1252.\n",
          utf8);
  exit(EXIT_FAILURE);
}

/* ---- Searching ---- */

static int32_t EntryFlags(int32_t handle, int32_t entry) {
  int32_t flags;
  Check(KX_GetResult(handle, entry, NULL, 0, NULL, &flags));
  return flags;
}

/* Returns how many of the entries are addresses or lead to some. */
static int PrintPickList(int32_t handle) {
  char text[kTextRoom];
  int32_t size, flags;
  int found = 0;
  Check(KX_GetSearchStatus(handle, &size, NULL, NULL));
  for (int32_t entry = 0; entry < size; ++entry) {
    Check(KX_GetResult(handle, entry, text, sizeof text, NULL, &flags));
    const char* postcode = "";
    char* tab = strchr(text, '\t');
    if (tab != NULL) {
      *tab = '\0';
      postcode = tab + 1;
    }
    Print(stdout, "  %c %-*s%s%s\n", flags & KX_RESULT_CAN_STEP ? '+' : ' ', tab != NULL ? 54 : 0,
          text, tab != NULL ? "  " : "", postcode);
    found += (flags & KX_RESULT_WARNING) == 0;
  }
  if (size == 0) puts("    No matches");
  return found;
}

/* The first entry of the pick list, in the active layout. Returns 0 when all its lines are empty,
 * as they are when the batch engine has no match. */
static int PrintAddress(int32_t handle) {
  char text[kTextRoom], label[kTextRoom];
  int32_t lines;
  int printed = 0;
  Check(KX_FormatResult(handle, 0, "", &lines, NULL));
  for (int32_t line = 0; line < lines; ++line) {
    Check(KX_GetFormattedLine(handle, line, text, sizeof text, label, sizeof label, NULL));
    if (*text == '\0') continue;
    Print(stdout, "    %-*s%s\n", *label != '\0' ? 36 : 0, text, label);
    printed = 1;
  }
  return printed;
}

/* Takes the steps that need no choice. Returns 1 when the first entry is then the address meant. An
 * entry can be the only one and yet the neighbour's, where nobody has the number that was typed: so
 * the flags decide, and not the length of the list. */
static int StepToAddress(int32_t handle) {
  int may_step = 1;
  while (may_step) {
    int32_t size, state;
    Check(KX_GetSearchStatus(handle, &size, NULL, &state));
    if (state & (KX_STATE_ACCEPT_SAFE | KX_STATE_ACCEPT_LIKELY)) return 1;
    may_step = (state & (KX_STATE_STEP_IN_SAFE | KX_STATE_STEP_IN_LIKELY)) != 0;
    /* What lies behind the only entry can be shown, but is a choice for a person. */
    const int is_only_way =
        size == 1 && (EntryFlags(handle, 0) & (KX_RESULT_CAN_STEP | KX_RESULT_INFORMATION)) ==
                         KX_RESULT_CAN_STEP;
    if (may_step || is_only_way) Check(KX_StepIn(handle, 0));
  }
  return 0;
}

/* Sagora does not mark its addresses and has no steps, and in typedown each part was a choice. */
static int HasOnlyOneAddress(int32_t handle) {
  int32_t size;
  Check(KX_GetSearchStatus(handle, &size, NULL, NULL));
  return size == 1 && !(EntryFlags(handle, 0) & (KX_RESULT_INFORMATION | KX_RESULT_CAN_STEP));
}

/* Typedown is asked in parts: the place, then the street, then the building. */
static void TypeDown(int32_t handle, const char* words, int show_steps) {
  char prompt[kTextRoom], part[kTextRoom];
  for (;;) {
    int32_t size;
    const size_t length = strcspn(words, ",");
    sprintf(part, "%.*s", (int)length, words);
    Check(KX_GetPrompt(handle, 0, prompt, sizeof prompt, NULL, NULL, 0));
    Check(KX_Search(handle, part));
    Check(KX_GetSearchStatus(handle, &size, NULL, NULL));
    if (show_steps) {
      Print(stdout, "  %s: %s\n", prompt, part);
      PrintPickList(handle);
    }
    if (words[length] == '\0' || size == 0 || !(EntryFlags(handle, 0) & KX_RESULT_CAN_STEP)) return;
    Check(KX_StepIn(handle, 0));
    words += length + 1 + strspn(words + length + 1, " ");
  }
}

/* Returns 0 when nothing was found. */
static int Find(int32_t handle, int32_t engine, const char* words, int show_steps) {
  Check(KX_EndSearch(handle));
  Check(KX_SetEngine(handle, engine));
  if (engine == KX_ENGINE_TYPEDOWN) {
    TypeDown(handle, words, show_steps);
  } else {
    Check(KX_Search(handle, words));
  }
  const int has_no_flags = engine == KX_ENGINE_SAGORA || engine == KX_ENGINE_TYPEDOWN;
  const int is_clear = StepToAddress(handle) || (has_no_flags && HasOnlyOneAddress(handle));
  if (!is_clear) {
    const int found = PrintPickList(handle);
    /* The entry of the batch engine only says how sure its one answer is. */
    if (engine != KX_ENGINE_BATCH || found != 1) return found;
  } else if (show_steps) {
    puts("  The address:");
  }
  if (PrintAddress(handle)) return 1;
  puts("    No matches");
  return 0;
}

/* The engine says how sure it is, so that a program knows when to ask a person. */
static void Verify(int32_t handle, const char* address) {
  int32_t level;
  Check(KX_EndSearch(handle));
  Check(KX_SetEngine(handle, KX_ENGINE_VERIFICATION));
  Check(KX_Search(handle, address));
  Check(KX_GetSearchStatusDetail(handle, KX_STATUS_VERIFY_LEVEL, &level, NULL, 0));
  const int is_one = level == KX_VERIFY_VERIFIED || level == KX_VERIFY_INTERACTION_REQUIRED;
  const char* verdict = level == KX_VERIFY_VERIFIED ? "verified"
                        : is_one                    ? "to be confirmed"
                                                    : "not verified; the nearest";
  Print(stdout, "  %s: %s\n", address, verdict);
  is_one ? PrintAddress(handle) : PrintPickList(handle);
}

static void Tour(int32_t handle) {
  char name[kTextRoom];
  int32_t layouts;
  Check(KX_SetActiveData(handle, "GBR"));
  puts("A few letters at a time; + marks what can be stepped into");
  Find(handle, KX_ENGINE_TYPEDOWN, "anyt, high, 12", 1);

  puts("\nWhole addresses, checked");
  Verify(handle, "flat 2, 25 high st, anytown ab12cd");
  Verify(handle, "12 high road, anytown, AB1 2CD");
  Verify(handle, "99 high street, anytown, AB1 2CD");

  puts("\nOne line with typing errors: sampel bakery, hihg street, anytwon");
  Find(handle, KX_ENGINE_SINGLE_LINE, "sampel bakery, hihg street, anytwon", 0);

  Check(KX_GetLayoutCount(handle, &layouts));
  for (int32_t layout = 0; layout < layouts; ++layout) {
    Check(KX_GetLayout(handle, layout, name, sizeof name, NULL, 0));
    Check(KX_SetActiveLayout(handle, name));
    Print(stdout, "\nIn the layout %s\n", name);
    PrintAddress(handle);
  }
  puts("\nAll places and people are invented. Try your own: ./run GBR 12 high street, anytown");
}

static void ListData(int32_t handle) {
  char id[kTextRoom], name[kTextRoom];
  int32_t count;
  Check(KX_GetDataCount(handle, &count));
  for (int32_t index = 0; index < count; ++index) {
    Check(KX_GetData(handle, index, id, sizeof id, name, sizeof name));
    Print(stdout, "  %s  %s\n", id, name);
  }
}

/* ---- The command line ---- */

static int32_t EngineNamed(const char* name) {
  for (int i = 0; i < COUNT(kEngines); ++i) {
    if (strcmp(name, kEngines[i].name) == 0) return kEngines[i].number;
  }
  fprintf(stderr, "There is no engine \"%s\". Try --help.\n", name);
  exit(EXIT_FAILURE);
}

int main(int argc, char** argv) {
  const char *config = ZEL_SAMPLE_DATA "/zelcore.ini", *section = "Sample";
  char data[kTextRoom] = "", layout[kTextRoom] = "", words[kTextRoom] = "";
  int32_t engine = KX_ENGINE_SINGLE_LINE, handle;
  int found = 1;

  for (int i = 1; i < argc; ++i) {
    const int has_value = i + 1 < argc;
    const int asks = strcmp(argv[i], "--help") == 0 || strcmp(argv[i], "-h") == 0;
    if (!asks && strncmp(argv[i], "--", 2) != 0) {
      Append(*data == '\0' ? data : words, argv[i]);
    } else if (has_value && strcmp(argv[i], "--engine") == 0) {
      engine = EngineNamed(argv[++i]);
    } else if (has_value && strcmp(argv[i], "--layout") == 0) {
      Append(layout, argv[++i]);
    } else if (has_value && strcmp(argv[i], "--config") == 0) {
      config = argv[++i];
    } else if (has_value && strcmp(argv[i], "--section") == 0) {
      section = argv[++i];
    } else {
      fputs(kHelp, asks ? stdout : stderr);
      return asks ? EXIT_SUCCESS : EXIT_FAILURE;
    }
  }

  Check(KX_Open(config, section, &handle));
  Check(KX_SetEngine(handle, engine));
  if (*data == '\0') {
    Tour(handle);
  } else if (KX_SetActiveData(handle, data) != 0) {
    Print(stdout, "There are no data \"%s\". These are there:\n", data);
    ListData(handle);
    found = 0;
  } else if (*words == '\0') {
    Print(stdout, "Add what you know of the address: its number, street and town.\n");
    found = 0;
  } else {
    if (*layout != '\0') Check(KX_SetActiveLayout(handle, layout));
    found = Find(handle, engine, words, 0);
  }
  Check(KX_Close(handle));
  KX_Shutdown();
  if (fflush(stdout) != 0) {
    fprintf(stderr, "The output cannot be written.\n");
    return EXIT_FAILURE;
  }
  return found ? EXIT_SUCCESS : EXIT_FAILURE;
}
