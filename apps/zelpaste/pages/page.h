// What the pages of the wizard have in common: the picture, Back, Next and Cancel, and a choice.
#pragma once

#include <memory>

#include "apps/zelpaste/pages/session.h"

namespace zelpaste {

// A page ends with Window::kCancelled, or with one of these and its choice.
inline constexpr int32_t kGoBack = 1, kGoOn = 2;
// Also the ids of its radio buttons.
inline constexpr ControlId kNoChoice = 0, kFirstChoice = 4, kSecondChoice = 8, kThirdChoice = 16;

struct PageSetting {
  Session& session;
  bool is_first;  // there is no page to go back to
};

class Page : public Window {
 protected:
  enum : ControlId { kBack = 20, kNext, kCancel, kHelp, kFirstOwnId };
  enum Side { kWidePicture, kNarrowPicture };  // the narrow one leaves more room for controls

  struct Design {
    const char* name;
    ControlId focus;
    Side side = kWidePicture;
    std::vector<Topic> topics = {};  // a page without any has no Help button
    const char* next = "&Next >";
  };
  Page(PageSetting setting, Design design);

  virtual void AddContent() = 0;
  // Gives kGoOn, 0 to stay, or an error.
  virtual int32_t OnNext() { return kGoOn; }
  // Keeps what was typed, for the page to show it when it comes again.
  virtual void OnBack() {}
  virtual int32_t OnCommand(ControlId) { return 0; }
  virtual void Fill() {}
  // What to check when the page comes again.
  virtual ControlId ChoiceToKeep() const { return Chosen(); }

  // A paragraph beside the picture.
  void Say(Row first, std::initializer_list<const char*> lines);
  void Choice(ControlId choice, int row, const char* caption);
  ControlId Chosen() const;
  void ShowOwnTopics() const { session_.help.SetTopics(design_.topics); }

  Session& session_;
  LSTState& state_;

 private:
  void AddControls() final;
  int32_t OnShown() final;
  int32_t OnPressed(ControlId control) final;
  void OnHelp() final;
  void KeepChoice();
  int TextColumn() const;

  const Design design_;
  const bool is_first_;
  std::vector<ControlId> choices_;
};

using PageMaker = std::unique_ptr<Page> (*)(PageSetting setting);

// In the order in which they are met.
std::unique_ptr<Page> NewIntroPage(PageSetting setting);
std::unique_ptr<Page> NewChooseLinePage(PageSetting setting);
std::unique_ptr<Page> NewKeepLinePage(PageSetting setting);
std::unique_ptr<Page> NewBehaviourPage(PageSetting setting);
std::unique_ptr<Page> NewKeysPage(PageSetting setting);
std::unique_ptr<Page> NewKeepContentsPage(PageSetting setting);
std::unique_ptr<Page> NewChooseContentsPage(PageSetting setting);
std::unique_ptr<Page> NewEditContentsPage(PageSetting setting);
std::unique_ptr<Page> NewMappingTypePage(PageSetting setting);
std::unique_ptr<Page> NewMappingListPage(PageSetting setting);
std::unique_ptr<Page> NewFinishPage(PageSetting setting);

}  // namespace zelpaste
