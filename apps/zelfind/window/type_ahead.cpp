/*
 * Keys pressed during a wait are cloned into a queue and sent to the focused control once it ends.
 * Take first lets IsForUnseenList swallow a key, then queues it or lets it through. Release only
 * schedules Replay, which stops with the rest still queued as soon as a replayed key calls Hold.
 */
#include "apps/zelfind/window/type_ahead.h"

#include <QCoreApplication>
#include <QScopedValueRollback>
#include <QWidget>

namespace zelfind {

bool IsText(const QKeyEvent& key) {
  return !key.text().isEmpty() && key.text()[0].isPrint() &&
         (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) == 0;
}

bool IsEnter(const QKeyEvent& key) {
  return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
}

void TypeAhead::Release() {
  is_holding_ = false;
  if (keys_.empty()) {
    ends_in_second_enter_ = false;
    return;
  }
  // Until the queued call runs, the queue is not empty, so Take still puts new keys behind the
  // older ones.
  QMetaObject::invokeMethod(
      &window_, [this] { Replay(); }, Qt::QueuedConnection);
}

void TypeAhead::Drop() {
  is_holding_ = ends_in_second_enter_ = false;
  keys_.clear();
  since_key_.invalidate();
}

void TypeAhead::DropUntilPause() {
  // Read before Drop empties the queue.
  has_dropped_text_ = !keys_.empty() && !IsEnter(*keys_.back());
  Drop();
  since_key_.start();
}

// The Enter behind such a text goes with it. One that comes alone accepts the address.
bool TypeAhead::IsForUnseenList(const QKeyEvent& key) {
  if (!since_key_.isValid()) return false;
  const bool is_dropped =
      since_key_.elapsed() < kTimeToLook && (IsText(key) || (IsEnter(key) && has_dropped_text_));
  // Each dropped letter restarts the 500 ms: letters 400 ms apart all go, while one after 600 ms
  // gets through and ends the dropping.
  if (is_dropped && !IsEnter(key)) {
    has_dropped_text_ = true;
    since_key_.start();
  } else {
    since_key_.invalidate();
  }
  return is_dropped;
}

bool TypeAhead::TakeFromQuestion(const QKeyEvent& key) {
  const bool may_answer = IsEnter(key) || key.key() == Qt::Key_Space;
  const bool is_typing = may_answer ? since_question_.elapsed() < kTimeToLook : IsText(key);
  if (!is_typing) return false;
  // Who presses Enter again and again is not typing any more.
  if (!IsEnter(key)) since_question_.start();
  Take(key);
  return true;
}

bool TypeAhead::Take(const QKeyEvent& key) {
  if (IsForUnseenList(key)) return true;
  // Keys pass during a replay, or those being sent would join the queue again.
  if (is_replaying_ || (!is_holding_ && keys_.empty())) return false;

  // An Enter chooses only behind a text. A second one would choose what nobody has seen.
  const bool follows_text =
      !keys_.empty() && !keys_.back()->text().isEmpty() && !IsEnter(*keys_.back());
  if (!IsEnter(key) || follows_text) {
    keys_.emplace_back(key.clone());
    ends_in_second_enter_ = false;
  } else if (!key.isAutoRepeat()) {
    ends_in_second_enter_ = true;
  }
  return true;
}

void TypeAhead::Replay() {
  if (is_replaying_) return;
  const QScopedValueRollback replaying(is_replaying_, true);
  while (!is_holding_ && !keys_.empty()) {
    // Taken out before it is sent, because handling it may clear the queue or put a copy back in
    // front.
    const std::unique_ptr<QKeyEvent> key = std::move(keys_.front());
    keys_.pop_front();
    QWidget* focus = window_.focusWidget();
    QCoreApplication::sendEvent(focus != nullptr ? focus : &window_, key.get());
  }
  if (!is_holding_) ends_in_second_enter_ = false;
}

}  // namespace zelfind
