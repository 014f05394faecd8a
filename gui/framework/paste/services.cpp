// What a program has given pasting to work with, and what happens where it has given nothing.
#include "gui/framework/paste/paste.h"

namespace gui {
namespace {

PasteServices& TheServices() {
  static PasteServices services;
  return services;
}

}  // namespace

void SetPasteServices(PasteServices services) { TheServices() = std::move(services); }

std::optional<std::string> ReadClipboard() {
  return TheServices().read_clipboard ? TheServices().read_clipboard() : std::nullopt;
}

bool WriteClipboard(const std::string& text) {
  return TheServices().write_clipboard && TheServices().write_clipboard(text);
}

std::function<void()> KeepClipboard() {
  return TheServices().keep_clipboard ? TheServices().keep_clipboard() : [] {};
}

int AnsweredQuestions() {
  return TheServices().answered_questions ? TheServices().answered_questions() : 0;
}

void RunWithServices(const std::function<void()>& work) {
  TheServices().run_blocking ? TheServices().run_blocking(work) : work();
}

}  // namespace gui
