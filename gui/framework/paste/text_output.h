// A paste as plain text, for the clipboard or a file. The name of a key stands for a character
// here.
#pragma once

#include <optional>
#include <string>

#include "gui/framework/paste/paste_line.h"

namespace gui {

std::optional<char> FillCharacterNamed(std::string_view name);

class TextOutput : public PasteOutput {
 public:
  void Text(std::string_view text) override { text_ += text; }
  void Key(std::string_view name, uint16_t count) override;

 protected:
  std::string text_;
};

class ClipboardOutput : public TextOutput {
 public:
  void NewLine() override { text_ += '\n'; }
  KXStatus Finish() override;
};

class FileOutput : public TextOutput {
 public:
  // A name that begins with "+" appends.
  explicit FileOutput(std::string name) : name_(std::move(name)) {}
  void NewLine() override { text_ += "\r\n"; }
  KXStatus Finish() override;

 private:
  std::string name_;
};

}  // namespace gui
