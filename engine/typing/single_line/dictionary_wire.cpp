#include "engine/typing/single_line/dictionary_wire.h"

#include <algorithm>

#include "engine/datafiles/records/transfer.h"
#include "kernel/byte_lists.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using kernel::ReadList, kernel::WriteList;

constexpr size_t kMostFilterElements = UINT8_MAX;
constexpr size_t kRankEnd = 8;
// Of one search, whatever is asked for: nobody reads more, and the server has to hold them all.
constexpr int32_t kMostResults = 10000;
constexpr size_t kSmallestResult = 4 + 11;

KXStatus WholeOrMalformed(const ByteReader& in) {
  return in.Ok() ? 0 : KXReportError(transport::kMalformedMessage);
}

// Returns the byte that ends the item: a comma, or NUL also at the end of the message.
uint8_t ReadItem(ByteReader& in, Item& item) {
  auto next = [&]() -> uint8_t { return in.Remaining() > 0 ? in.U8() : 0; };
  uint8_t byte = next();
  for (; byte != 0 && byte != ',' && byte != '@'; byte = next())
    item.text += static_cast<char>(byte);
  item.text = std::string(kernel::Trim(item.text).substr(0, dictionary::kLongestTerm));
  if (byte != '@') return byte;
  for (unsigned count = in.U8(); count > 0 && in.Ok(); --count) {
    item.filter.push_back({in.U8(), in.U8(), in.U8()});
  }
  byte = in.Ok() ? next() : 0;
  if (byte != 0 && byte != ',') in.Fail();
  return byte;
}

}  // namespace

void Write(const BKGInitRequest& request, ByteWriter& out) {
  out.U32(request.word);
  out.U8(request.scores_order);
  WriteList(out, request.postcode_templates, [&](const std::string& shape) { out.Text(shape); });
  WriteList(out, request.premise_order, [&](const DDFElementCode& premise) {
    out.U16(premise.level);
    out.U16(premise.tag);
  });
  kernel::WriteElements(out, request.low_confidence);
  kernel::WriteElements(out, request.part_paf);
}

KXStatus Read(const COMMessage& message, BKGInitRequest* request) {
  constexpr size_t kLongest = 4096;  // the connection keeps it
  if (message.bytes.size() > kLongest) return KXReportError(transport::kMalformedMessage);
  KXAllocating what("BKG: unable to receive init data");
  ByteReader in(message.bytes);
  *request = {in.U32(), in.U8() != 0};
  ReadList(in, in.U16(), 1, request->postcode_templates, [&] { return std::string(in.Text()); });
  ReadList(in, in.U16(), 4, request->premise_order, [&] {
    return DDFElementCode{datafiles::kPremise, in.U16(), in.U16()};
  });
  kernel::ReadElements(in, request->low_confidence);
  kernel::ReadElements(in, request->part_paf);
  return WholeOrMalformed(in);
}

void Write(const BKGSearchRequest& request, ByteWriter& out) {
  out.U16(request.differences);
  out.U16(request.max_differences);
  out.I32(request.most_results);
  out.U32(request.progress_interval);
  out.U32(request.time_limit);
  out.U8(request.flags);
  out.U32(request.most_below);
  WriteList(out, request.items, [&](const Item& item) {
    if (&item != request.items.data()) out.U8(',');
    for (const char c : item.text) out.U8(static_cast<uint8_t>(c));
    if (item.filter.empty()) return;
    const size_t count = std::min(item.filter.size(), kMostFilterElements);
    out.U8('@');
    out.U8(static_cast<uint8_t>(count));
    for (const auto& element : std::span(item.filter).first(count)) {
      for (const uint8_t number : {element.object, element.level, element.tag}) out.U8(number);
    }
  });
  out.U8(request.ends_with_comma ? ',' : 0);
}

KXStatus Read(const COMMessage& message, BKGSearchRequest* request) {
  KXAllocating what("BKG: unable to allocate search data");
  ByteReader in(message.bytes);
  *request = {in.U16(), in.U16()};
  if (message.parameter > 0) {
    request->most_results = in.I32();
    request->progress_interval = in.U32();
    request->time_limit = in.U32();
    request->flags = in.U8();
    request->most_below = in.U32();
  }
  const bool is_limited = request->most_results >= 0;
  request->most_results = is_limited ? std::min(request->most_results, kMostResults) : kMostResults;
  for (unsigned count = in.U16(); count > 0 && in.Ok(); --count) {
    if (in.Remaining() == 0) in.Fail();
    Item& item = request->items.emplace_back();
    item.number = static_cast<uint16_t>(request->items.size() - 1);
    request->ends_with_comma = ReadItem(in, item) == ',';
    if (!request->ends_with_comma && count > 1) in.Fail();
  }
  return WholeOrMalformed(in);
}

void WriteResults(std::span<const Result* const> results, Rank rank, uint32_t version,
                  ByteWriter& out) {
  if (version == 0) {
    out.U16(results.front()->score);
    out.U16(results.front()->flags);
  } else {
    out.U32(static_cast<uint32_t>(results.size()));
  }
  out.U16(rank.matched);
  out.U16(rank.left);
  for (const Result* result : version == 0 ? results.first(0) : results) {
    out.U16(result->score);
    out.U16(result->flags);
    if (version < 2) continue;
    WriteList(out, result->unmatched, [&](const UnmatchedText& unmatched) {
      out.U16(unmatched.term);
      out.Text(unmatched.text);
    });
  }
  for (const Result* result : results) datafiles::PackData(out, &result->data);
}

KXStatus ReadRank(const COMMessage& message, uint32_t* count, Rank* rank) {
  ByteReader in(message.bytes);
  *count = in.U32();
  *rank = {in.U16(), in.U16()};
  if (message.parameter == 0) {
    *count = 1;
  } else {
    in.Fits(*count, kSmallestResult);
  }
  return WholeOrMalformed(in);
}

KXStatus ReadResults(const COMMessage& message, std::vector<Result>* results) {
  uint32_t count = 0;
  Rank rank;
  RETURN_IF_ERROR(ReadRank(message, &count, &rank));
  ByteReader in(message.bytes);
  if (message.parameter > 0) in.Seek(kRankEnd);
  *results = std::vector<Result>(count);
  for (Result& result : *results) {
    result.score = in.U16();
    result.flags = in.U16();
    ReadList(in, message.parameter < 2 ? 0 : in.U16(), 3, result.unmatched, [&] {
      return UnmatchedText{in.U16(), std::string(in.Text())};
    });
  }
  if (message.parameter == 0) in.Seek(kRankEnd);
  for (Result& result : *results) {
    if (!in.Ok() || LLDUnpackData(in, result.data) != 0) in.Fail();
  }
  return WholeOrMalformed(in);
}

}  // namespace single_line
