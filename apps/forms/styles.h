// The style bits of forms, controls and dialogs. The same bit means different things to different
// kinds of control. Programs include forms.h.
#pragma once

#include <cstdint>

namespace forms {

// ---- Forms: one kind, and any of the bits

inline constexpr uint32_t kKindBits = 0xF;
inline constexpr uint32_t kMainForm = 0;  // minimising it puts the whole program away
inline constexpr uint32_t kSideForm = 1;  // is minimised alone, and not closed by Esc
inline constexpr uint32_t kDialog = 2;
inline constexpr uint32_t kToolWindow = 3;

inline constexpr uint32_t kFormDisabled = 0x200;
inline constexpr uint32_t kIndependent = 0x400;  // of the levels: always usable, and outlives them
inline constexpr uint32_t kStatusLine = 0x800;
inline constexpr uint32_t kNoRowGaps = 0x1000;
// Every form gets the style's margins, with these or without.
inline constexpr uint32_t kTopMargin = 0x2000, kBottomMargin = 0x4000, kLeftMargin = 0x8000,
                          kRightMargin = 0x10000;
inline constexpr uint32_t kMargins = kTopMargin | kBottomMargin | kLeftMargin | kRightMargin;
inline constexpr uint32_t kSkippedByCtrlTab = 0x20000;
inline constexpr uint32_t kCentred = 0x40000;
inline constexpr uint32_t kRelative = 0x80000;  // its place counts from the last active form
inline constexpr uint32_t kFillsScreen = 0x200000;
inline constexpr uint32_t kHasTextInput = 0x10000000;  // set by the library

// ---- All controls

inline constexpr uint32_t kDisabled = 0x4;
inline constexpr uint32_t kNoTabStop = 0x8;
inline constexpr uint32_t kFixedFont = 0x400000;
inline constexpr uint32_t kLiteralCaption = 0x800000;  // "&" marks no key

// Half steps move one edge of a list, group or picture. Texts, check boxes and radio buttons move
// as a whole in the same direction; buttons, fields and combo boxes do so up and down, and keep the
// style's height. The rows 0, 1 up, 1 down, 2, 3 up... are the evenly spaced lines of a paragraph.
inline constexpr uint32_t kTopUp = 0x40, kTopDown = 0x80;
inline constexpr uint32_t kBottomDown = 0x100, kBottomUp = 0x200;
inline constexpr uint32_t kLeftOut = 0x400, kLeftIn = 0x800;
inline constexpr uint32_t kRightOut = 0x1000, kRightIn = 0x2000;
inline constexpr uint32_t kHalfUp = kTopUp, kHalfDown = kBottomDown;

// ---- Buttons

inline constexpr uint32_t kEnterButton = 0x10000;
inline constexpr uint32_t kEscapeButton = 0x20000;
inline constexpr uint32_t kTallButton = kTopUp | kBottomDown;  // stays in its row
inline constexpr uint32_t kNoPadding = 0x1000000;              // with kAutoWidth

// ---- Check boxes and radio buttons

inline constexpr uint32_t kChecked = 0x10;
inline constexpr uint32_t kFirstOfGroup = 0x20;
inline constexpr uint32_t kSendsStepKeys = 0x100000;  // check boxes

// ---- Texts

inline constexpr uint32_t kAlignBits = 0x3;
inline constexpr uint32_t kAlignLeft = 1, kAlignRight = 2, kAlignCentre = 3;
inline constexpr uint32_t kLabel = 0x20000;  // its "&" key leads to the next input control
inline constexpr uint32_t kEllipsis = 0x80000;

// ---- Pictures. With an alignment an image keeps its size; without, it is stretched.

// Also for lists: with 0 rows or columns it takes the form's whole height or width.
inline constexpr uint32_t kFillsForm = 0x40000;

// ---- Edit fields

inline constexpr uint32_t kCaretAtStart = 0x4000;  // instead of all selected, when it is entered
inline constexpr uint32_t kUpperCase = 0x10000;
inline constexpr uint32_t kLowerCase = 0x20000;
inline constexpr uint32_t kReadOnly = 0x40000;
inline constexpr uint32_t kSpinBar = 0x80000;
inline constexpr uint32_t kFileName = 0x100000;  // may have letters of any language

// ---- Lists

inline constexpr uint32_t kAlwaysSelected = 0x10;
inline constexpr uint32_t kHidesSelection = 0x4000;
inline constexpr uint32_t kSelectionOnlyWithFocus = 0x8000;
inline constexpr uint32_t kWholeRows = 0x10000;
inline constexpr uint32_t kScrollsSideways = 0x20000;
inline constexpr uint32_t kActivates = 0x80000;  // Enter and a double click post kItemActivated
inline constexpr uint32_t kCaretMode = 0x100000;
inline constexpr uint32_t kKeepsScrollBars = 0x200000;

// Flags of a Column.
inline constexpr uint16_t kWideCells = 0x2;  // as wide as capitals
inline constexpr uint16_t kColumnCuts = 0x4;
inline constexpr uint16_t kColumnEllipsis = 0x8;
inline constexpr uint16_t kColumnStretches = 0x10;
inline constexpr uint16_t kColumnAlignsRight = 0x20;

// ---- The status line

inline constexpr uint16_t kPlainStatus = 0;
inline constexpr uint16_t kLastingStatus = 0x1;
inline constexpr uint16_t kWarningStatus = 0x10, kQuestionStatus = 0x20;

// ---- Message boxes: one set of buttons, the default among them, an icon

inline constexpr uint32_t kOkBox = 1, kOkCancelBox = 2, kRetryCancelBox = 3, kYesNoBox = 4,
                          kYesNoCancelBox = 5;
inline constexpr uint32_t kSecondIsDefault = 0x20, kThirdIsDefault = 0x30;
inline constexpr uint32_t kStopIcon = 0x100, kQuestionIcon = 0x200, kWarningIcon = 0x300,
                          kInformationIcon = 0x400;

// ---- File dialogs

inline constexpr uint32_t kConfirmCreate = 0x1;
inline constexpr uint32_t kMustExist = 0x2;
inline constexpr uint32_t kConfirmOverwrite = 0x4;
// The rest concern only the forms' own dialog.
inline constexpr uint32_t kSaysFolders = 0x8;
inline constexpr uint32_t kNoRemovableDrives = 0x10, kNoFixedDrives = 0x20, kNoNetworkDrives = 0x40,
                          kNoCdDrives = 0x80;
inline constexpr uint32_t kCentredFileDialog = 0x100;

}  // namespace forms
