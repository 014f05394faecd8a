// Keys that come before the list for which they are meant. While the window waits for the engine to
// replace what it shows, they would join a text that is about to be cleared, or change an address
// that has been given up. They wait here instead, so that a fast typist, a scanner or a distant
// server comes to the same address as a slow typist does.
#pragma once

#include <QElapsedTimer>
#include <QKeyEvent>
#include <deque>
#include <memory>

class QWidget;

namespace zelfind {

// For a person to see that an address has come.
inline constexpr int kTimeToLook = 500;  // milliseconds

bool IsEnter(const QKeyEvent& key);
bool IsText(const QKeyEvent& key);

class TypeAhead {
 public:
  explicit TypeAhead(QWidget& window) : window_(window) {}

  void Hold() { is_holding_ = true; }
  // The keys go to the control that has the focus, at the next turn of the event loop. One of them
  // may begin the next wait, which the rest then sit out.
  void Release();
  void Drop();
  // A key that has begun a wait by itself is the first to come after it.
  void PutBack(const QKeyEvent& key) { keys_.emplace_front(key.clone()); }
  // Something else has come than the list that was expected. What is typed on without a pause was
  // meant for that list, and must not change a text or an address that nobody has looked at.
  void DropUntilPause();

  // A second Enter, which came before anybody could see what the first would bring. It accepts an
  // address, as it would a moment later, but chooses from no list.
  void HoldBehindSecondEnter() { is_holding_ = ends_in_second_enter_ = true; }
  bool HoldsKeys() const { return is_holding_ && !keys_.empty(); }
  bool EndsInSecondEnter() const { return keys_.empty() && ends_in_second_enter_; }

  // A question comes up by itself, perhaps in the middle of a word.
  void BeginQuestion() { since_question_.start(); }
  // Letters never answer it, and Enter does so only after a pause. True when the key was taken for
  // the text that was being typed.
  bool TakeFromQuestion(const QKeyEvent& key);

  // For every key that is pressed. True when the window is not to act on it now.
  bool Take(const QKeyEvent& key);

 private:
  void Replay();
  bool IsForUnseenList(const QKeyEvent& key);

  QWidget& window_;
  std::deque<std::unique_ptr<QKeyEvent>> keys_;
  bool is_holding_ = false, is_replaying_ = false;
  bool ends_in_second_enter_ = false;  // which is not among the keys
  QElapsedTimer since_key_;  // valid while keys are dropped; runs from the address or the last key
  bool has_dropped_text_ = false;
  QElapsedTimer since_question_;  // or since a key that did not answer it
};

}  // namespace zelfind
