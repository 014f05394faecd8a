#include "apps/zelfind/engine/addr_editor.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kernel/text/scanning.h"

namespace {

// The words in upper case, each with one blank behind it. Extra data are left out: they cannot be
// edited, and a split may move words past them.
std::string Normalised(const std::vector<XFinalAddressLine>& lines, const XLayoutInfo& layout) {
  std::string words;
  for (size_t i = 0; i < lines.size(); ++i) {
    if (i < layout.lines.size() && layout.lines[i].kind == XLineInfo::kAddenza) continue;
    for (const char c : lines[i].text + ' ') {
      if (kernel::IsAlnum(c)) {
        words += kernel::ToUpper(c);
      } else if (!words.empty() && words.back() != ' ') {
        words += ' ';
      }
    }
  }
  return words;
}

// One split or join, on copies that count only when it succeeds. A line's description travels with
// its text; a line that is given new text keeps only its width.
class Rearrangement {
 public:
  Rearrangement(std::vector<XFinalAddressLine> address, XLayoutInfo described, bool allow_truncate)
      : lines(std::move(address)), layout(std::move(described)), may_cut_(allow_truncate) {
    lines.resize(std::max(lines.size(), layout.lines.size()));
  }

  // The right part takes the line's place and is pushed down, to make room for the left part. False
  // when there is no room.
  bool Split(size_t index, size_t position) {
    if (!IsAddressLine(index) || !IsAddressLine(index + 1)) return false;
    const XFinalAddressLine whole = lines[index];
    position = std::min(position, whole.text.size());
    SetLine(index, Part(whole, position, std::string::npos));
    if (!MakeRoom(index)) return false;
    SetLine(index, Part(whole, 0, position));
    return true;
  }

  // The lines below move up, as far as the first reserved one.
  bool Join(size_t index, size_t& caret) {
    if (!IsAddressLine(index) || !IsAddressLine(index + 1)) return false;
    caret = MergeDown(index);
    for (size_t k = index + 1; IsAddressLine(k + 1) && !layout.lines[k + 1].fixed; ++k)
      MergeDown(k);
    return true;
  }

  std::vector<XFinalAddressLine> lines;
  XLayoutInfo layout;
  bool needs_cutting = false;  // which is not allowed, so the result is void

 private:
  struct Run {
    size_t first, last;
  };

  bool IsAddressLine(size_t index) const {
    return index < layout.lines.size() && layout.lines[index].kind <= XLineInfo::kNames;
  }
  bool IsEmpty(size_t index) const { return StripEnd(lines[index].text).empty(); }
  size_t Width(size_t index) const { return layout.lines[index].width; }

  std::string StripEnd(std::string text) const {
    text.resize(kernel::SkipBackWhile(text, text.size(), [this](char c) {
      return c == ' ' || c == layout.element_separator || c == layout.line_terminator;
    }));
    return text;
  }

  std::string Terminated(std::string text) const {
    text = StripEnd(std::move(text));
    if (!text.empty() && layout.line_terminator != 0) text += layout.line_terminator;
    return text;
  }

  XFinalAddressLine Part(const XFinalAddressLine& line, size_t from, size_t count) const {
    return {Terminated(line.text.substr(from, count)), line.flags};
  }

  // Line `index` and the next as one.
  XFinalAddressLine JoinWith(size_t index, size_t* join_position = nullptr) const {
    const XFinalAddressLine &first = lines[index], &second = lines[index + 1];
    std::string text = StripEnd(first.text);
    if (!text.empty()) {
      const char separator = layout.element_separator;
      if (separator != 0 && separator != ' ') text += separator;
      text += ' ';
    }
    if (join_position != nullptr) *join_position = text.size();
    return {Terminated(text + second.text), first.flags | second.flags};
  }

  void SetLine(size_t index, XFinalAddressLine line) {
    if (line.text.size() > Width(index) && !may_cut_) needs_cutting = true;
    kernel::CutAt(line.text, Width(index));
    lines[index] = std::move(line);
    layout.lines[index] = {.caption = {}, .width = layout.lines[index].width};
  }

  void ClearLine(size_t index) { SetLine(index, {}); }

  void MoveLine(size_t to, size_t from) {
    lines[to] = lines[from];
    layout.lines[to] = layout.lines[from];
  }

  // The address lines from `index` on move down into a gap; lines of other kinds stay in place.
  void MoveDown(size_t index, size_t gap) {
    for (size_t from = gap; from-- > index;) {
      if (IsAddressLine(from)) MoveLine(std::exchange(gap, from), from);
    }
    ClearLine(index);
  }

  // Line `k` takes in the line before it.
  void MergeUp(size_t k) {
    if (IsEmpty(k)) {
      MoveLine(k, k - 1);
    } else if (!IsEmpty(k - 1)) {
      SetLine(k, JoinWith(k - 1));
    }
    ClearLine(k - 1);
  }

  // Line `k` takes in the next line. Returns where the text of that begins.
  size_t MergeDown(size_t k) {
    size_t caret = 0;
    if (IsEmpty(k)) {
      MoveLine(k, k + 1);
    } else if (IsEmpty(k + 1)) {
      caret = lines[k].text.size();
    } else {
      SetLine(k, JoinWith(k, &caret));
    }
    ClearLine(k + 1);
    return caret;
  }

  std::optional<Run> FindRun(size_t start, bool include_reserved) const {
    const auto belongs = [&](size_t index) {
      return IsAddressLine(index) && (include_reserved || !layout.lines[index].fixed);
    };
    while (start < layout.lines.size() && !belongs(start)) ++start;
    if (start >= layout.lines.size()) return std::nullopt;
    size_t last = start;
    while (belongs(last + 1)) ++last;
    return Run{start, last};
  }

  // With `blocked`, no text is pushed into a place that is too narrow for it.
  bool FindEmptyLine(size_t index, Run run, bool* blocked) {
    for (size_t p = run.first; p <= run.last && !(blocked != nullptr && *blocked); ++p) {
      if (IsEmpty(p)) {
        MoveDown(index, p);
        return true;
      }
      if (blocked != nullptr && p + 1 < layout.lines.size()) {
        *blocked = Width(p + 1) < lines[p].text.size();
      }
    }
    return false;
  }

  // Joins the first two lines of the run that fit into one.
  bool JoinInRun(size_t index, Run run) {
    if (run.first >= run.last) return false;
    for (size_t i = run.first; i < run.last; ++i) {
      if (!may_cut_ && JoinWith(i).text.size() > Width(i + 1)) continue;
      MergeUp(i + 1);
      MoveDown(index, i);
      return true;
    }
    needs_cutting = true;
    return true;
  }

  // Frees line `index`, at the cost of reserved lines only when there is no other way.
  bool MakeRoom(size_t index) {
    bool blocked = false;
    for (auto run = FindRun(index + 1, false); run; run = FindRun(run->last + 1, false)) {
      if (FindEmptyLine(index, *run, &blocked) || JoinInRun(index, *run)) return true;
    }
    std::optional<Run> run = FindRun(index + 1, true);
    if (!run) return false;
    if (FindEmptyLine(index, *run, nullptr)) return true;
    if (run->first == run->last) --run->first;
    return JoinInRun(index, *run);
  }

  const bool may_cut_;
};

}  // namespace

void CUnivAddrEditor::LoadLayout(XLayoutInfo layout) {
  layout_ = engine_layout_ = std::move(layout);
}

void CUnivAddrEditor::Format(std::vector<XFinalAddressLine> lines, uint32_t result_flags) {
  formatted_ = std::move(lines);
  delivered_flags_ = result_flags_ = result_flags;
  ResetLines();
}

void CUnivAddrEditor::Clear() { Format({}, 0); }

void CUnivAddrEditor::PrepareUnmatched() {
  engine_layout_.allows_editing = true;
  Format(std::vector<XFinalAddressLine>(engine_layout_.lines.size()), 0);
}

bool CUnivAddrEditor::InitLine(int index, const std::string& text) {
  const size_t line = static_cast<size_t>(index), count = layout_.lines.size();
  if (line >= count) return false;
  lines_.resize(count);
  formatted_.resize(count);
  lines_[line].text = text;
  formatted_[line] = lines_[line];
  lines_changed_ = words_changed_ = false;
  return true;
}

void CUnivAddrEditor::ResetLines() {
  lines_ = formatted_;
  layout_ = engine_layout_;
  lines_changed_ = words_changed_ = false;
}

void CUnivAddrEditor::ChangeLine(int index, const std::string& text) {
  if (index < 0) return;
  const size_t line = static_cast<size_t>(index);
  lines_.resize(std::max(lines_.size(), line + 1));
  lines_[line].text = text;
  CheckChanges();
  if (!lines_changed_) result_flags_ = delivered_flags_;
}

void CUnivAddrEditor::CheckChanges() {
  formatted_.resize(lines_.size());
  words_changed_ = Normalised(lines_, layout_) != Normalised(formatted_, layout_);
  lines_changed_ = !std::ranges::equal(lines_, formatted_, {}, &XFinalAddressLine::text,
                                       &XFinalAddressLine::text);
}

template <typename Change>
bool CUnivAddrEditor::Rearrange(bool allow_truncate, Change change) {
  Rearrangement draft(lines_, layout_, allow_truncate);
  const bool is_done = change(draft);
  if (is_done && !draft.needs_cutting) {
    lines_ = std::move(draft.lines);
    layout_ = std::move(draft.layout);
    CheckChanges();
  }
  return draft.needs_cutting;
}

bool CUnivAddrEditor::Split(int index, int position, bool allow_truncate) {
  return Rearrange(allow_truncate, [&](Rearrangement& draft) {
    return draft.Split(static_cast<size_t>(index), static_cast<size_t>(std::max(position, 0)));
  });
}

bool CUnivAddrEditor::Join(int index, int& caret, bool allow_truncate) {
  size_t position = static_cast<size_t>(caret);
  const bool needs_cutting = Rearrange(allow_truncate, [&](Rearrangement& draft) {
    return draft.Join(static_cast<size_t>(index), position);
  });
  caret = static_cast<int>(position);
  return needs_cutting;
}

void CUnivAddrEditor::ExportLines(std::vector<XFinalAddressLine>& lines,
                                  uint32_t& result_flags) const {
  result_flags = result_flags_;
  lines = lines_;
  if (!words_changed_) return;
  for (size_t i = 0; i < std::min(lines.size(), layout_.lines.size()); ++i) {
    if (layout_.lines[i].read_only) lines[i].text.clear();
  }
}
