// Asking for a file: with the desktop's dialog, or with a form of the library's own.
#include <QStringList>
#include <algorithm>

#include "apps/forms/dialogs/message_box.h"
#include "apps/forms/dialogs/wording.h"
#include "apps/forms/library.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/list.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace forms {
namespace {

constexpr char kEveryFile[] = "*.*";

struct FileRequest {
  std::string title, extension;
  std::vector<std::string> types;  // "Settings (*.ini;*.cfg)"
  uint32_t flags;
  std::string initial_name;
};

// Empty pieces are left out: "*.ini; *.cfg" parted at "; " gives "*.ini" and "*.cfg".
std::vector<std::string> PiecesOf(std::string_view text, std::string_view separators) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(separators), text.size());
    if (end != 0) pieces.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return pieces;
}

std::string PatternOf(const std::string& type) {
  // For "Settings (*.ini;*.cfg)" the brackets are at 9 and 21, which gives the 11 characters
  // between them. Without a "(" the second search starts past the end and finds nothing, so every
  // file is meant.
  const size_t open = type.find('('), close = type.find(')', open);
  return close != std::string::npos ? type.substr(open + 1, close - open - 1) : kEveryFile;
}

// False sends the user back to the dialog. An existing file can only raise the question of
// overwriting. For a missing one kConfirmCreate comes first, and kMustExist counts only without
// it. A question switched off in the settings counts as agreed.
bool MayUse(const FileRequest& request, const std::string& name) {
  const Settings& settings = TheLibrary().settings;
  const bool exists = KXFileExists(nullptr, name.c_str(), nullptr);
  const std::string file = Wording(Word::kFile);
  const auto agrees = [&](Word question) {
    return FRMMessageBox(Wording(question, {name, file, file}), request.title,
                         kYesNoBox | kSecondIsDefault | kQuestionIcon) == kYes;
  };

  if (exists) {
    const bool asks = (request.flags & kConfirmOverwrite) != 0 && settings.confirm_overwrite;
    return !asks || agrees(Word::kReplaceIt);
  }
  if ((request.flags & kConfirmCreate) != 0)
    return !settings.confirm_create || agrees(Word::kCreateIt);
  if ((request.flags & kMustExist) == 0) return true;
  FRMMessageBox(Wording(Word::kDoesNotExist, {name, file}), request.title, kOkBox | kWarningIcon);
  return false;
}

// Qt parts patterns with blanks, and to it "*.*" means names with a dot.
QString QtFilter(const std::vector<std::string>& types) {
  QStringList filters;
  for (const std::string& type : types) {
    const QString patterns =
        gui::ToQt(PatternOf(type)).replace(kEveryFile, "*").replace(u';', u' ');
    filters << gui::ToQt(kernel::Trim(type.substr(0, type.find('(')))) + " (" + patterns + u')';
  }
  return filters.join(";;");
}

int32_t AskDesktopForFile(const FileRequest& request, std::string* result) {
  const bool saves = (request.flags & (kConfirmCreate | kConfirmOverwrite)) != 0;
  gui::FileQuestion question{saves ? gui::FileQuestion::kSave : gui::FileQuestion::kOpen,
                             gui::ToQt(request.title),
                             {},
                             QtFilter(request.types)};
  // The question has to be about the name with its extension, so it is asked here.
  question.confirm_overwrite = false;
  question.extension = gui::ToQt(request.extension);
  {
    // A name that leads nowhere only leaves the start empty; the dialog still opens.
    const KXErrorSuppression any_start_will_do;
    std::string start;
    if (KXHostPath(request.initial_name.c_str(), &start) == 0)
      question.start = QString::fromStdString(start);
  }

  for (;;) {
    {
      // The inner block ends this object before MayUse() puts up its own message box.
      const SystemDialog dialog;
      // The answer replaces the start, so after a refusal the dialog opens again at the name just
      // given.
      question.start = gui::AskFile(dialog.Parent(), question);
    }
    if (question.start.isEmpty()) return 0;

    std::string name = gui::FileNameFromQt(question.start);
    // When opening, a name that exists as it stands is left alone; the default extension is for
    // the others and for saving.
    if (saves || !KXFileExists(nullptr, name.c_str(), nullptr)) {
      RETURN_IF_ERROR(KXFileMakeName(&name, nullptr, name.c_str(), request.extension.c_str()));
    }
    if (MayUse(request, name)) {
      *result = name;
      return kOk;
    }
  }
}

// Only with these checks does the kernel tell a folder's name from a file's.
class WithFileChecks {
 public:
  // were_off_ is initialised before this body runs, so it holds the flag as it was, and the
  // destructor puts that back.
  WithFileChecks() { KXSetStartFlag(kStartNoFileChecks, false); }
  ~WithFileChecks() { KXSetStartFlag(kStartNoFileChecks, were_off_); }
  WithFileChecks(const WithFileChecks&) = delete;
  WithFileChecks& operator=(const WithFileChecks&) = delete;

 private:
  const bool were_off_ = (KXStartFlags() & kStartNoFileChecks) != 0;
};

// Each list of files, folders or drives has a vector beside it in the same order, so a selection
// is an index into file_names_, folder_paths_ or drive_names_. Events reach OnEvent() and from
// there often Refresh(), which moves folder_ and then either sets chosen_ or fills the lists anew.
class OwnFileDialog {
 public:
  explicit OwnFileDialog(const FileRequest& request) : request_(request) {}

  int32_t Run(std::string* result) {
    const WithFileChecks checks;
    const Level level;
    const uint32_t place = (request_.flags & kCentredFileDialog) != 0 ? kCentred : kRelative;
    form_ = FRMCreateForm(kDialog | kMargins | place, 4, 11, 14, 74, request_.title,
                          [this](FormHandle, ControlId control, Event event, intptr_t parameter) {
                            return OnEvent(control, event, parameter);
                          });
    if (form_ == nullptr) return kCannotDisplayForm;
    RETURN_IF_ERROR(AddControls());

    const int32_t answer = FRMRunForm(form_, kName);
    if (answer == kOk) *result = chosen_;
    return answer;
  }

 private:
  enum : ControlId {
    kNameLabel = 101,
    kName,
    kFiles,
    kFoldersLabel,
    kFolderName,
    kFolders,
    kTypeLabel,
    kTypes,
    kDrivesLabel = 110,
    kDrives
  };
  static constexpr int kLeft = 1, kRight = 32, kListWidth = 29, kButtons = 63;
  static constexpr size_t kShownFolderLength = 32;

  // The order of adding counts: the key of a label leads to a control added after it. The two
  // upper lists start empty and are filled by the first Refresh(); those of types and drives were
  // built with the object.
  KXStatus AddControls() {
    const auto label = [this](ControlId id, int row, int column, Word word) {
      return FRMAddText(form_, id, kLabel, row, column, kAutoWidth, Wording(word));
    };
    const bool says_folders = (request_.flags & kSaysFolders) != 0;
    constexpr uint32_t kList = kActivates | kScrollsSideways | kTopDown;

    RETURN_IF_ERROR(label(kNameLabel, 0, kLeft, Word::kFileNameLabel));
    RETURN_IF_ERROR(FRMAddEdit(form_, kName, 0, 1, kLeft, kListWidth, 255));
    RETURN_IF_ERROR(FRMAddListBox(form_, kFiles, kList, 2, kLeft, 10, kListWidth, nullptr));
    RETURN_IF_ERROR(label(kFoldersLabel, 0, kRight,
                          says_folders ? Word::kFoldersLabel : Word::kDirectoriesLabel));
    RETURN_IF_ERROR(FRMAddText(form_, kFolderName, kEllipsis, 1, kRight, kListWidth, ""));
    RETURN_IF_ERROR(FRMAddListBox(form_, kFolders, kList | kSelectionOnlyWithFocus, 2, kRight, 10,
                                  kListWidth, nullptr));
    RETURN_IF_ERROR(label(kTypeLabel, 12, kLeft, Word::kTypeLabel));
    RETURN_IF_ERROR(FRMAddComboBox(form_, kTypes, 0, 13, kLeft, 6, kListWidth, types_.get()));
    RETURN_IF_ERROR(label(kDrivesLabel, 12, kRight, Word::kDrivesLabel));
    RETURN_IF_ERROR(FRMAddComboBox(form_, kDrives, 0, 13, kRight, 6, kListWidth, drives_.get()));
    RETURN_IF_ERROR(
        FRMAddButton(form_, kOk, kEnterButton, 1, kButtons, 11, Wording(Word::kOkCaption)));
    return FRMAddButton(form_, kCancel, kHalfDown, 2, kButtons, 11, Wording(Word::kCancelCaption));
  }

  // 0 keeps the form open, and an answer such as kOk or kCancel ends it. The lists are first
  // filled when the form starts to run.
  int32_t OnEvent(ControlId control, Event event, intptr_t parameter) {
    if (event == kRunStarted) Refresh(folder_, request_.initial_name);
    if (event == kChanged) OnChange(control);
    if (event == kPressed && control == kCancel) return kCancel;
    if ((event == kPressed && control == kOk) || (event == kItemActivated && control == kFiles)) {
      return Accept();
    }
    if (event == kStepKey && control == kName) {
      // The focus stays in the name field while the key moves the selection in the files.
      // OnChange() is called by hand to copy the newly selected name into the field.
      FRMListKey(form_, kFiles, Argument<ReplayKeyCode>(parameter));
      OnChange(kFiles);
    }

    if (control != kFolders) return 0;
    // While the folders have the focus, Enter has to open a folder and not press Ok; the binding
    // returns when they lose it.
    if (event == kFocusGained) FRMFormBindKey(form_, key::kEnter, kNoControl);
    if (event == kFocusLost) FRMFormBindKey(form_, key::kEnter, kOk);
    if (event == kItemActivated)
      Refresh(folder_paths_.at(FRMGetSelection(form_, kFolders)), BareName());
    return 0;
  }

  // Setting a value from here sends no event, so the field and the list of files can follow each
  // other without going round in circles.
  void OnChange(ControlId control) {
    const int32_t file = FRMGetSelection(form_, kFiles);
    if (control == kName) SelectNearestFile();
    if (control == kFiles && file != kNoItem) FRMSetValue(form_, kName, file_names_.at(file));
    if (control == kTypes) Refresh(folder_, TypePattern());
    if (control == kDrives)
      Refresh(drive_names_.at(FRMGetSelection(form_, kDrives)) + '/', BareName());
  }

  // A path in the field would lead away from the folder that was chosen.
  std::string BareName() const { return KXFileNamePart(TextOf(form_, kName).c_str()); }
  std::string TypePattern() const {
    return PatternOf(request_.types.at(FRMGetSelection(form_, kTypes)));
  }
  static bool IsPattern(const std::string& name) {
    return KXHasWildcards(name.c_str()) || name.find(';') != std::string::npos;
  }
  // ShowFiles() sorts by this order and SelectNearestFile() searches by it; if only one of them
  // changed, the search would go wrong.
  static bool SortsBefore(const std::string& a, const std::string& b) {
    return kernel::CompareNoCase(a, b) < 0;
  }

  void SelectNearestFile() {
    const std::string name = TextOf(form_, kName);
    if (IsPattern(name) || file_names_.empty()) return;
    // The search leaves out the last file, so a name beyond all of them gives that one instead of
    // the end: with "alpha" and "beta", "b" and "zeta" both select 1. An empty list has no last
    // file, hence the return above.
    const auto place =
        std::lower_bound(file_names_.begin(), file_names_.end() - 1, name, SortsBefore);
    FRMSetSelection(form_, kFiles, static_cast<int32_t>(place - file_names_.begin()));
  }

  int32_t Accept() {
    if (Refresh(folder_, TextOf(form_, kName), /*accepting=*/true) && MayUse(request_, chosen_))
      return kOk;
    FRMSetFocus(form_, kName);
    return 0;
  }

  // Goes to the folder that the name leads to. True when the name is that of a file to accept.
  bool Refresh(const std::string& from, const std::string& name, bool accepting = false) {
    FRMShowWaitCursor();
    // A list such as "*.ini;*.cfg" is no single name, so kEveryFile stands in for it while the
    // folder is worked out, and the list itself is put back below.
    const bool is_list = name.empty() || name.find(';') != std::string::npos;
    std::string full_name, folder, file;
    KXStatus status =
        KXFileMakeName(&full_name, from.c_str(), is_list ? kEveryFile : name.c_str(), nullptr);
    if (status == 0) status = KXPathSplit(full_name.c_str(), &folder, &file, nullptr);
    if (status == 0) folder_ = folder;
    if (is_list) file = name;

    // Without a file part, or with a pattern, the name only changes what is shown.
    if (accepting && status == 0 && !file.empty() && !IsPattern(file)) {
      // A dot at the end, as in "readme.", keeps the default extension from being passed on.
      const char* extension = name.ends_with('.') ? "" : request_.extension.c_str();
      return KXFileMakeName(&chosen_, folder_.c_str(), file.c_str(), extension) == 0;
    }
    // A wrong name at Ok leaves the lists alone. At the start and after a change they are filled
    // even so, with the folder that still holds.
    if (status == 0 || !accepting) {
      ShowFiles(file);
      ShowFolders();
    }
    if (status != 0) ShowPathError(status, full_name.empty() ? name : full_name);
    return false;
  }

  std::vector<std::string> NamesIn(const std::string& pattern, uint32_t kinds) const {
    std::vector<std::string> names;
    // A folder that cannot be read looks empty.
    (void)kernel::ListDirectory(kernel::JoinPath(folder_, pattern).c_str(), kinds, &names);
    return names;
  }

  void Show(ControlId control, kernel::List& list, const std::vector<std::string>& texts,
            int32_t selected) {
    kernel::List fresh(kernel::NewTextList(texts));
    // The form gets the new list before the assignment below lets go of the old one; the other way
    // round it would still hold a list that is gone.
    FRMSetList(form_, control, fresh.get(), selected);
    list = std::move(fresh);
  }

  void ShowFiles(const std::string& file) {
    file_names_.clear();
    for (const std::string& pattern : PiecesOf(IsPattern(file) ? file : TypePattern(), "; ")) {
      for (std::string& name : NamesIn(pattern, kListFiles | kListHidden)) {
        file_names_.push_back(std::move(name));
      }
    }
    // A file can match two patterns, as with "*.c;*.*". std::unique drops only equal neighbours,
    // so an exact sort has to come first. The sort without regard to case follows, and keeps names
    // that differ only in case in a fixed order.
    std::sort(file_names_.begin(), file_names_.end());
    file_names_.erase(std::unique(file_names_.begin(), file_names_.end()), file_names_.end());
    std::stable_sort(file_names_.begin(), file_names_.end(), SortsBefore);

    Show(kFiles, files_, file_names_, kNoItem);
    FRMSetValue(form_, kName, file.empty() ? TypePattern() : file);
    SelectNearestFile();
  }

  // The way from the root to the current folder, and then the folders in it.
  void ShowFolders() {
    const std::string drive = kernel::HasDriveLetter(folder_) ? folder_.substr(0, 2) : "";
    // lines and folder_paths_ grow together, one to be shown and one with full paths. For "C:/a/b"
    // the entries C:/, a and b are indented by 0, 2 and 4 blanks. depth is then 3: the folders
    // inside get 6 blanks and entry 2 as their parent, and entry 2 is selected.
    std::vector<std::string> lines = folder_paths_ = {drive + '/'};
    const auto add = [&](const std::string& name, size_t depth) {
      lines.push_back(std::string(2 * depth, ' ') + name);
      folder_paths_.push_back(kernel::JoinPath(folder_paths_[depth - 1], name));
    };
    for (const std::string& name : PiecesOf(folder_.substr(drive.size()), "/\\"))
      add(name, lines.size());
    const size_t depth = lines.size();
    for (const std::string& name : NamesIn(kEveryFile, kListDirectories)) add(name, depth);
    Show(kFolders, folders_, lines, static_cast<int32_t>(depth) - 1);

    char shortened[kShownFolderLength + 1];
    KXPathShorten(folder_.c_str(), shortened, kShownFolderLength);
    FRMSetValue(form_, kFolderName, shortened);
    const auto current = std::ranges::find(drive_names_, std::string{DriveOf(folder_), ':'});
    FRMSetSelection(form_, kDrives, static_cast<int32_t>(current - drive_names_.begin()));
  }

  void ShowPathError(KXStatus status, const std::string& path) const {
    const std::string drive(1, DriveOf(path));
    std::string text = Wording(Word::kNoSuchPath, {path});
    if (status == kInvalidDrive) text = Wording(Word::kNoSuchDrive, {drive});
    if (status == kDirectoryUnreadable) text = Wording(Word::kDriveUnreadable, {drive});
    FRMMessageBox(text, request_.title, kOkBox | kWarningIcon);
  }

  static char DriveOf(const std::string& path) {
    return kernel::HasDriveLetter(path) ? kernel::ToUpper(path.front()) : 'C';
  }

  std::vector<std::string> WantedDrives() const {
    std::vector<std::string> drives;
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
      const std::string drive{letter, ':'};
      // The types count from 1, in the order of their flags.
      const int type = KXDriveType(drive.c_str());
      // Type 1 is tested against kNoRemovableDrives itself and type 2 against the bit above it.
      // Type 0 is left out.
      if (type != 0 && (request_.flags & (kNoRemovableDrives << (type - 1))) == 0)
        drives.push_back(drive);
    }
    return drives;
  }

  // Held by reference, so the request has to outlive the dialog. Members are initialised in this
  // order: WantedDrives() and types_ read the request, and drives_ needs drive_names_ to be ready.
  const FileRequest& request_;
  FormHandle form_ = nullptr;
  std::string folder_ = KXHomeDir(), chosen_;
  std::vector<std::string> file_names_, folder_paths_;
  const std::vector<std::string> drive_names_ = WantedDrives();
  kernel::List files_, folders_;
  const kernel::List types_{kernel::NewTextList(request_.types)};
  const kernel::List drives_{kernel::NewTextList(drive_names_)};
};

}  // namespace
}  // namespace forms

int32_t FRMFileDialog(std::string_view title, std::string_view default_extension,
                      std::string_view filter, uint32_t flags, std::string initial_name,
                      std::string* result) {
  using namespace forms;
  if (default_extension.starts_with('.')) default_extension.remove_prefix(1);
  FileRequest request{std::string(title), std::string(default_extension), PiecesOf(filter, "\n"),
                      flags, std::move(initial_name)};
  // This entry comes last, after the caller's own types, and keeps the list from being empty when
  // the filter is.
  request.types.push_back(Wording(Word::kAllFiles) + " (" + kEveryFile + ')');

  *result = request.initial_name;
  return TheLibrary().settings.common_dialogs ? AskDesktopForFile(request, result)
                                              : OwnFileDialog(request).Run(result);
}
