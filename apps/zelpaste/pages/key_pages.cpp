// The pages that ask which keys move through the list box.
#include "apps/zelpaste/pages/page.h"

namespace zelpaste {
namespace {

class WizardForm3 : public Page {
 public:
  explicit WizardForm3(PageSetting setting)
      : Page(setting, {"WizardForm3", kFirstChoice, kWidePicture, {Topic::kChoosingBehaviour}}) {}

 private:
  void AddContent() override {
    Say(0, {"The Orvo product can paste into a", "variety of listboxes each with different",
            "behaviours. They can differ in the manner in", "which they are navigated by the user,",
            "i.e. the keys used to select an item."});
    Say(4, {"You can specify the exact behaviour by", "choosing the user defined option."});
    Say(6, {"If you are unsure then you probably want", "the Standard Windows behaviour."});
    Group(9, 27, 4, 41, "Listbox behaviour");
    Choice(kFirstChoice, 10, "Standard &Windows behaviour");
    Choice(kSecondChoice, 11, "&User defined");
  }

  void Fill() override { Check(IsStandard() ? kFirstChoice : kSecondChoice); }

  // With indexing the other two keys hardly matter, but somebody may have typed them.
  int32_t OnNext() override {
    if (Chosen() == kFirstChoice && !IsStandard()) state_.workKeys = {};
    return kGoOn;
  }

  bool IsStandard() const {
    return state_.workKeys.indexing &&
           LSTMatchKeys(state_.workKeys.first, LSTTraversalKeys().first);
  }
};

// What follows "Paste text for ... item is not valid"; null for a text that will do. A step is one
// key, whereas the way to the first item may take several.
const char* ObjectionTo(std::string_view keys, bool is_step) {
  uint32_t flags = 0;
  if (!LSTCheckKeyText(keys, &flags)) return flags & kHasUnknownName ? ".\nBad control name." : "";
  if (flags == 0) return is_step ? ".\nRequires character." : ".\nRequires keypress definition.";
  if (flags & kHasGuard) return ".\nCannot use guards on special characters.";
  if (is_step && flags & kHasSeveral) return ".\nCannot have multiple characters.";
  return nullptr;
}

class WizardForm4 : public Page {
 public:
  explicit WizardForm4(PageSetting setting)
      : Page(setting, {"WizardForm4",
                       kFirst,
                       kWidePicture,
                       {Topic::kDefiningBehaviour, Topic::kKeypresses}}) {}

 private:
  enum : ControlId { kFirst = kFirstOwnId, kUp, kDown, kIndexing };

  struct Field {
    ControlId id;
    int row;
    const char* label;
    const char* name;
    std::string LSTTraversalKeys::*keys;
  };
  static constexpr Field kFields[] = {
      {kFirst, 7, "Select &first item:", "first", &LSTTraversalKeys::first},
      {kUp, 8, "&Up one item:", "up", &LSTTraversalKeys::up},
      {kDown, 9, "&Down one item:", "down", &LSTTraversalKeys::down}};

  void AddContent() override {
    Say(0, {"Please specify the keypresses to be used by", "the Orvo program to traverse the",
            "listbox."});
    Say(Above(3),
        {"These can contain special characters. Click", "the Help button for more information."});
    Group(6, 27, 7, 41, "Listbox pasting keypresses");
    for (const Field& field : kFields) {
      Label(field.row, 29, field.label);
      Edit(field.id, field.row, 44, 22, kLongestKeyText);
    }
    CheckBox(kIndexing, 11, 29, "Use first character &indexing");
  }

  void Fill() override {
    for (const Field& field : kFields) SetText(field.id, state_.workKeys.*field.keys);
    Check(kIndexing, state_.workKeys.indexing);
    OnChanged(kIndexing);
  }

  int32_t OnChanged(ControlId) override {
    FRMEnableRange(form_, kUp, kDown, !IsChecked(kIndexing));
    return 0;
  }

  // Unchecked, because no way leads past this page without Next.
  void OnBack() override {
    state_.workKeys.indexing = IsChecked(kIndexing);
    for (const Field& field : kFields) state_.workKeys.*field.keys = TrimmedText(field.id);
  }

  int32_t OnNext() override {
    state_.workKeys.indexing = IsChecked(kIndexing);
    for (const Field& field : kFields) {
      const std::string keys = TrimmedText(field.id);
      const char* objection = ObjectionTo(keys, field.id != kFirst);
      // The down key is needed with indexing too, for entries that begin with a blank.
      if (objection != nullptr && !IsEnabled(field.id)) continue;
      if (objection != nullptr) {
        Warn(std::string("Paste text for ") + field.name + " item is not valid" + objection,
             "Invalid input");
        FRMSetFocus(form_, field.id);
        return 0;
      }
      state_.workKeys.*field.keys = keys;
    }
    return kGoOn;
  }
};

}  // namespace

std::unique_ptr<Page> NewBehaviourPage(PageSetting setting) {
  return std::make_unique<WizardForm3>(setting);
}
std::unique_ptr<Page> NewKeysPage(PageSetting setting) {
  return std::make_unique<WizardForm4>(setting);
}

}  // namespace zelpaste
