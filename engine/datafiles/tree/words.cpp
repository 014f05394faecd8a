#include "engine/datafiles/tree/words.h"

#include <algorithm>

#include "kernel/text/characters.h"

namespace datafiles {

std::string WithoutLeadingZeros(std::string_view word) {
  std::string out;
  for (size_t i = 0; i < word.size(); ++i) {
    bool leading = out.empty() || !kernel::IsDigit(out.back());
    if (word[i] == '0' && leading && i + 1 < word.size() && kernel::IsDigit(word[i + 1])) continue;
    out += word[i];
  }
  return out;
}

WordIndex::WordIndex(const FileImage& image)
    : image_(&image),
      words_(image.Entries<WordEntry>("WORD")),
      texts_(image.Entries<uint8_t>("WTXT")),
      lists_(image.Entries<ListEntry>("LIST")),
      skips_(image.Entries<SkipEntry>("SKIP")),
      postings_(image.Entries<uint8_t>("POST")),
      spans_(image.Entries<uint8_t>("SPAN")),
      span_offsets_(image.Entries<uint32_t>("SOFF")) {}

std::string_view WordIndex::Text(const WordEntry& word) const {
  if (uint64_t{word.text} + word.length > texts_.size()) return {};
  return {reinterpret_cast<const char*>(texts_.data()) + word.text, word.length};
}

KXStatus WordIndex::Find(std::string_view text, bool beginnings,
                         std::span<const WordEntry>* found) const {
  bool sound = true;
  auto text_of = [&](const WordEntry& word) {
    std::string_view stored = Text(word);
    sound = sound && !stored.empty();
    return stored;
  };
  auto begin = std::ranges::partition_point(
      words_, [&](const WordEntry& word) { return text_of(word) < text; });
  auto end = std::partition_point(begin, words_.end(), [&](const WordEntry& word) {
    return beginnings ? text_of(word).starts_with(text) : text_of(word) == text;
  });
  *found = {begin, end};
  return sound ? 0 : image_->Damaged("WORD");
}

KXStatus WordIndex::Lists(const WordEntry& word, std::span<const ListEntry>* lists) const {
  if (uint64_t{word.first_list} + word.list_count > lists_.size()) return image_->Damaged("LIST");
  *lists = lists_.subspan(word.first_list, word.list_count);
  return 0;
}

Postings::Postings(const WordIndex& index, const ListEntry& list)
    : index_(&index),
      start_(list.offset),
      first_run_(list.first_skip),
      count_(list.position_count) {}

KXStatus Postings::ReadEnd() {
  end_ = kPositionMark;
  if (index_->span_offsets_.empty()) return 0;
  uint32_t span = ReadV(spans_);
  if (span == 0 || span > kPositionMark - position_) return index_->image_->Damaged("SPAN");
  end_ = position_ + span;
  return 0;
}

KXStatus Postings::BeginRun(uint32_t run) {
  size_t entry = size_t{first_run_} + run;
  if (entry >= index_->skips_.size()) return Damaged();
  const SkipEntry& skip = index_->skips_[entry];
  steps_ = ByteReader(index_->postings_);
  steps_.Seek(start_ + skip.offset);
  bool ascending = taken_ == 0 || skip.position > position_;
  if (ReadV(steps_) != 0 || !steps_.Ok() || !ascending || skip.position >= kPositionMark) {
    return Damaged();
  }
  position_ = skip.position;
  taken_ = run * kSkipInterval + 1;
  spans_ = ByteReader(index_->spans_);
  spans_.Seek(entry < index_->span_offsets_.size() ? index_->span_offsets_[entry] : SIZE_MAX);
  return ReadEnd();
}

KXStatus Postings::Next() {
  if (taken_ == count_) {
    position_ = end_ = kNoPosition;
    return 0;
  }
  if (taken_ % kSkipInterval == 0) return BeginRun(taken_ / kSkipInterval);
  uint32_t step = ReadV(steps_);
  if (step == 0 || step >= kPositionMark - position_) return Damaged();
  position_ += step;
  ++taken_;
  return ReadEnd();
}

// To the last run that begins at or before the position, when that is not the current one.
KXStatus Postings::SkipRuns(uint32_t position) {
  if (position < next_run_) return 0;
  auto runs_of = [](size_t count) { return (count + kSkipInterval - 1) / kSkipInterval; };
  size_t next = first_run_ + runs_of(taken_), end = first_run_ + runs_of(count_);
  std::span<const SkipEntry> runs = index_->skips_;
  if (end > runs.size()) return Damaged();
  next_run_ = next < end ? runs[next].position : kNoPosition;
  if (next == end || position < next_run_) return 0;
  auto behind = std::ranges::upper_bound(runs.subspan(next + 1, end - next - 1), position, {},
                                         &SkipEntry::position);
  return BeginRun(static_cast<uint32_t>(behind - runs.begin() - 1) - first_run_);
}

KXStatus Postings::SkipTo(uint32_t position) {
  KXStatus status = SkipRuns(position);
  while (status == 0 && position_ != kNoPosition && (taken_ == 0 || position_ < position)) {
    status = Next();
  }
  return status;
}

[[gnu::flatten]] KXStatus Postings::Reach(uint32_t position) {
  KXStatus status = SkipRuns(position);
  while (status == 0 && end_ <= position) status = Next();
  return status;
}

}  // namespace datafiles
