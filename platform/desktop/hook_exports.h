// The functions of the library zelhook. All programs of one user on one display share its table of
// pop-up windows, its one request and its one queue of keys. Texts are Windows-1252.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Other modes do nothing.
enum { kPopupMinimise = 0, kPopupShow = 1, kPopupToggle = 3, kPopupClose = 4 };

// Only details may hold what people search for and what is typed for them.
enum { kHookLogError = 1, kHookLogProgress = 2, kHookLogDetail = 3 };
typedef void (*KXHookLogCallback)(const char* text, int level);

// The buffers take 5 and 10 bytes.
void KXExtensionsVersion(char* version, char* revision);
// The callback may be called on any thread, and must not call the library.
void KXConfigureLogging(KXHookLogCallback callback);

// Adds an entry for this process; the key 0 is never pressed. Gives 0 when the table is full, and
// also when a stranger holds the key: that entry stays, and works once the key is free.
int KXPopupDefine(const char* name, uint32_t hot_key, const char* layout);
void KXPopupRemove(void);
// The X window that the entries defined so far by this process pop up.
void KXPopupWindow(uintptr_t window);

// What the window was last popped up for: the layout, the country and the text to search for.
void KXPopupSection(char* buffer, uint16_t size);
void KXPopupSubSection(char* buffer, uint16_t size);
void KXPopupQuery(char* buffer, uint16_t size);
void KXPopupReset(void);

// Performs a mode on the oldest entry of that name, or of all without one. The layout may be
// followed by a comma and a country. Gives the entry's window, or 0.
uintptr_t KXPopupActivateExt(const char* name, uint16_t mode, const char* layout,
                             const char* search);
uintptr_t KXPopupActivate(const char* name, uint16_t mode);

// Toggles the window of the newest entry with this key and gives 1; 0 when there is none. The flags
// hold the scan code in bits 16 to 23, Alt in bit 29 and a release in bit 31. With a negative code
// or the code 3 the key is only being looked at.
intptr_t ScanPopupKeys(int code, uintptr_t virtual_key, intptr_t flags);

// A replay is begun, filled with at most 2047 entries and played. Times are milliseconds. The first
// four give 0 when the queue is full or another process is using it.
int KXReplayBegin(uint16_t delay, uint32_t special_key, uint16_t special_delay);
int KXReplayKey(uint32_t key);
int KXReplayWait(uint16_t time);
// A character: of Windows-1252 with 0x8000 added, else of code page 850.
int KXReplayAltNumPad(uint16_t character);
// Chooses the X window for the replay that has been begun. With `follows_keys`, an earlier replay
// may have opened another window of that program, which then gets the keys once it has the focus.
void KXReplayTarget(uintptr_t window, int follows_keys);
// Types the queue into the chosen window, or else into the foremost one of another process, and
// returns when that is done. If anything could not be typed, the log callback is told so at the
// level of errors.
void KXReplayEnd(void);
// What a person types during a replay follows it. A program that has been told by an Enter to serve
// a window first makes way for that, and may replay more than once: what is typed between these two
// follows all of it. A second Enter that comes before the first replay counts as the same. Should
// the program hang, the keyboard is free again after about three seconds.
void KXReplayHoldTyping(uintptr_t window);
void KXReplayPassOnTyping(void);
// To be called just before the second, for each key that came to the program's own window behind
// that Enter, as its toolkit has it from X.
void KXReplayAddEarlyKey(uint32_t key_code, uint32_t state, int is_repeat);
// For a program that is told to end: a replay stops at the next key, and none is played any more.
// It may be called while another thread waits for KXReplayEnd.
void KXReplayStop(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
