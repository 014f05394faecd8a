#include "engine/datafiles/words.h"

#include <algorithm>

#include "kernel/characters.h"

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
      postings_(image.Entries<uint8_t>("POST")) {}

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
    : index_(&index), start_(list.offset), count_(list.position_count) {
  uint64_t runs = (uint64_t{count_} + kSkipInterval - 1) / kSkipInterval;
  if (list.first_skip + runs <= index.skips_.size()) {
    runs_ = index.skips_.subspan(list.first_skip, runs);
  }
}

KXStatus Postings::BeginRun(uint32_t run) {
  uint64_t place = start_ + runs_[run].offset;
  if (place >= index_->postings_.size()) return Damaged();
  reader_ = ByteReader(index_->postings_.subspan(place));
  bool ascending = taken_ == 0 || runs_[run].position > position_;
  if (ReadV(reader_) != 0 || !ascending || runs_[run].position >= kPositionMark) return Damaged();
  position_ = runs_[run].position;
  taken_ = run * kSkipInterval + 1;
  return 0;
}

KXStatus Postings::Next() {
  if (taken_ == count_) {
    position_ = kNoPosition;
    return 0;
  }
  if (taken_ % kSkipInterval == 0) return BeginRun(taken_ / kSkipInterval);
  uint32_t step = ReadV(reader_);
  if (step == 0 || step >= kPositionMark - position_) return Damaged();
  position_ += step;
  ++taken_;
  return 0;
}

KXStatus Postings::SkipTo(uint32_t position) {
  if (runs_.empty() && count_ != 0) return Damaged();
  // To the last run that begins at or before the position, when that is not the current one.
  auto ahead = runs_.subspan((size_t{taken_} + kSkipInterval - 1) / kSkipInterval);
  if (!ahead.empty() && ahead.front().position <= position) {
    auto behind = std::ranges::upper_bound(ahead.subspan(1), position, {}, &SkipEntry::position);
    KXStatus status = BeginRun(static_cast<uint32_t>(behind - runs_.begin() - 1));
    if (status != 0) return status;
  }
  while (position_ != kNoPosition && (taken_ == 0 || position_ < position)) {
    KXStatus status = Next();
    if (status != 0) return status;
  }
  return 0;
}

}  // namespace datafiles
