// What the server says to its client during a search: results, and that it still runs.
#include <algorithm>
#include <tuple>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/typing/single_line/task.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"

namespace single_line {
namespace {

constexpr int kLooksPerSecond = 100;

// Times count in whole seconds, and any time is at least one.
uint32_t WholeSeconds(uint32_t milliseconds) { return std::max(milliseconds / 1000, 1u); }

}  // namespace

Watch::Watch(COMConnection& client, const BKGSearchRequest& request, uint32_t version,
             std::chrono::milliseconds second)
    : client_(client),
      version_(version),
      interval_(second * WholeSeconds(request.progress_interval)),
      between_looks_(second / kLooksPerSecond) {
  const Time now = dictionary::Clock::now();
  deadline_ = now + between_looks_;
  if (request.progress_interval != 0) next_message_ = now + interval_;
  if (request.time_limit != 0) end_ = now + second * WholeSeconds(request.time_limit);
}

KXStatus Watch::BKGProgress() {
  const Time now = dictionary::Clock::now();
  if (now >= end_) return dictionary::kTimedOut;
  deadline_ = now + between_looks_;
  if (now >= next_message_) {
    next_message_ = now + interval_;
    if (COMDispatch(COMReply{&client_, kProgress, version_}) != 0) return dictionary::kStopped;
  }
  return Poll();
}

KXStatus Watch::Poll() {
  return COMDispatch(COMPoll{&client_}) == transport::kNoMessage ? 0 : dictionary::kStopped;
}

void Watch::Trace(const std::string& text) const {
  KXELGTrace trace{.connection = &client_};
  if (KXELG_TraceAppend(trace, text.c_str()) == 0) std::ignore = KXELG_SendTrace(trace);
}

KXStatus Outbox::BKGSendResults(std::span<const Result* const> results, Rank rank) {
  KXAllocating what("BKG: unable to create result buffer");
  reply_.Clear();
  WriteResults(results, rank, version_, reply_);
  if (reply_.Size() > client_.maxPayload()) return dictionary::kTooManyMatches;
  return COMDispatch(COMReply{&client_, kResults, version_, reply_.View()});
}

KXStatus Outbox::MakeRoom(const Result& result, size_t times, Rank rank, bool* has_room) {
  *has_room = Wants(rank);
  if (!Collects() || !*has_room) return 0;
  if (rank > best_) {
    best_ = rank;
    cache_.clear();
    has_overflowed_ = false;
  }
  const int32_t limit = request_.most_results;
  if (limit < 0 || cache_.size() + times <= static_cast<size_t>(limit)) return 0;

  // Only better results can save the search now, and there are none when the whole line has
  // matched. An item may have become several terms, so their number alone does not tell.
  *has_room = false;
  has_overflowed_ = true;
  cache_.clear();
  ++best_.left;
  const bool is_whole = best_.matched >= request_.items.size() && result.unmatched.empty();
  return is_whole ? dictionary::kTooManyMatches : 0;
}

KXStatus Outbox::LeaveOut() {
  return !Collects() && ++left_out_ > kMostPointlessResults ? dictionary::kTooManyMatches : 0;
}

// The client has only results of the highest rank, and none when there are more than it asked for.
void Outbox::NoteSent(Rank rank) {
  if (rank > best_) sent_ = 0;
  best_ = rank;
  if (request_.most_results < 0 || ++sent_ <= static_cast<size_t>(request_.most_results)) return;
  sent_ = 0;
  ++best_.left;
}

// The line is read in several ways, which find the same address. Sent twice, it would count twice
// and stand for a group of two, which has no unused input.
bool Outbox::IsKnown(const Result& result, Rank rank) {
  size_t key = 0;
  uint32_t position = 0;
  auto add = [&](auto value) { key = key * 1'000'003 + std::hash<decltype(value)>()(value); };
  datafiles::ForEachLevel(result.data, [&](uint16_t, const LL2Level& level) {
    position = std::max(position, level.dwPos);
    if (!level.range.empty()) add(datafiles::ChosenMember(level.range));
  });
  for (const uint32_t value : {position, uint32_t{rank.matched}, uint32_t{rank.left}}) add(value);
  for (const UnmatchedText& unmatched : result.unmatched) {
    add(unmatched.term);
    add(std::string_view(unmatched.text));
  }
  // What comes from an address book has no position.
  const auto [known, is_new] = known_.try_emplace(key, result.score);
  if (is_new || position == 0 || known->second < result.score) {
    known->second = result.score;
    return false;
  }
  return true;
}

KXStatus Outbox::Add(const Result& result, Rank rank) {
  has_results_ = true;
  if (IsKnown(result, rank)) return 0;
  if (!Collects()) {
    if (!Wants(rank)) return LeaveOut();
    const Result* const one[] = {&result};
    RETURN_IF_ERROR(BKGSendResults(one, rank));
    NoteSent(rank);
    return watch_.Poll();
  }
  bool has_room = false;
  RETURN_IF_ERROR(MakeRoom(result, 1, rank, &has_room));
  KXAllocating what("BKG: unable to allocate result cache");
  if (has_room) cache_.push_back(result);
  return 0;
}

KXStatus Outbox::Finish() {
  if (has_overflowed_ && cache_.empty()) return dictionary::kTooManyMatches;
  if (cache_.empty()) return 0;
  std::vector<const Result*> results;
  for (const Result& result : cache_) results.push_back(&result);
  return BKGSendResults(results, {best_.matched, best_.matched});
}

}  // namespace single_line
