// A paste as key strokes, which zelhook types into the target.
#pragma once

#include "gui/framework/paste/key_parser.h"
#include "gui/framework/paste/paste_line.h"
#include "gui/framework/paste/paste_section.h"

namespace gui {

struct TypingSettings {
  static TypingSettings Read(PasteSection& section);

  bool inverts_case = false;
  bool is_ansi = true;     // else characters beyond ASCII go by code page 850
  uint16_t key_delay = 0;  // both delays are milliseconds
  std::string special_key = {};
  uint16_t special_delay = 0;
};

// Whether zelhook is there to type.
bool CanTypeKeys();

// After the first failure nothing more is typed, and Finish gives kPasteTargetLost.
class KeyOutput : public PasteOutput {
 public:
  // Keys that were typed before may have opened another window of the target's program, which then
  // gets these. Otherwise such a window is another customer's.
  KeyOutput(const TypingSettings& settings, std::optional<desktop::Window> target,
            bool follows_keys);

  void Text(std::string_view text) override;
  void NewLine() override;
  void Key(std::string_view name, uint16_t count) override;
  KXStatus Finish() override;

 private:
  template <typename Function, typename Value>
  void Queue(Function function, Value value);
  void BeginBatch();
  void PlayBatch();
  desktop::WindowId Receiver() const;

  const TypingSettings settings_;
  const std::optional<desktop::Window> target_;
  KeyParser keys_;
  bool follows_keys_;
  bool is_batch_open_ = false;
  bool has_failed_;
};

}  // namespace gui
