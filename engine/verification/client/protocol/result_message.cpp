/*
 * Puts a search result into bytes and takes it out again. The templates list the fields once for
 * both directions, and the fields object they are given decides whether a value is written or
 * read. Only the suppression results have a version for each direction: the reader sizes its lists
 * by the agreement, the writer brings a copy of its own to the same sizes. So both ends need
 * agreements with the same kind, Certification and suppression rules, or the fields behind the
 * first difference are read from the wrong place.
 */
#include "engine/verification/client/protocol/result_message.h"

#include "engine/verification/client/protocol/fields.h"

namespace protocol {
namespace {

// The lists of a match may be empty, but its two records travel even when they hold nothing.
constexpr size_t kSmallestMatch = 32 + 2 * kEmptyRecordSize;
// Three words of 2 bytes and one byte for an empty text: 3 * 2 + 1 = 7.
constexpr size_t kSmallestUnusedItem = 7;
// Four words and the letter, 4 * 2 + 1 = 9; without a text the size is fixed.
constexpr size_t kLetterItemSize = 9;
constexpr uint16_t kHighestConfidence = 9;

void MatchFields(auto& fields, auto& match, const Agreement& agreement, size_t token_count) {
  fields.Flag(match.postcode_token_free);
  fields.template List<uint16_t>(match.unused, kSmallestUnusedItem, [&](auto& item) {
    fields.Word(item.token);
    fields.Word(item.flags);
    fields.Word(item.line);
    fields.Text(item.text, kLongestTokenText);
    // With 3 tokens the numbers 0 to 2 pass, so the number can serve as an index into the tokens
    // of the search.
    fields.Require(item.token < token_count);
  });
  fields.template List<uint16_t>(match.letters, kLetterItemSize, [&](auto& item) {
    fields.Word(item.number);
    fields.Byte(item.letter);
    fields.Word(item.level);
    fields.Word(item.tag);
    fields.Word(item.token);
    fields.Require(item.token < token_count);
  });

  fields.Long(match.result_flags);
  fields.Word(match.confidence);
  fields.Require(match.confidence <= kHighestConfidence);
  for (auto* word :
       {&match.match_flags, &match.element_flags, &match.detail_flags, &match.check_flags}) {
    fields.Long(*word);
  }
  fields.Word(match.word_score);

  fields.Record(match.data);
  fields.Record(match.key_data);
  fields.template List<uint16_t>(match.supplements, kEmptyRecordSize,
                                 [&](auto& record) { fields.Record(record); });
  // Unless both conditions hold nothing is sent, and a reader keeps the false that Read has set.
  if (agreement.kind == DataSetKind::kFrx && agreement.Certification) {
    fields.Flag(match.needs_no_street);
  }
}

void SuppressionResultFields(auto& fields, auto& result) {
  fields.Record(result.match);
  fields.Record(result.addenza);
  for (auto& rule : result.rules) fields.Word(rule);
  fields.Word(result.passed);
  fields.Word(result.value);
}

// The results travel without counts, so the agreement says how many there are.
void SuppressionResultsFields(FieldReader& fields, std::vector<SuppressionResult>& results,
                              const Agreement& agreement) {
  results.resize(agreement.suppression_rules.size());
  for (size_t set = 0; set < results.size(); ++set) {
    // The rules need their size first, as SuppressionResultFields goes through just those that are
    // there.
    results[set].rules.resize(agreement.suppression_rules[set]);
    SuppressionResultFields(fields, results[set]);
  }
}

void SuppressionResultsFields(FieldWriter& fields, const std::vector<SuppressionResult>& results,
                              const Agreement& agreement) {
  for (size_t set = 0; set < agreement.suppression_rules.size(); ++set) {
    // A copy, since the rules may have to grow or shrink. For an agreement of 2 and 3 rules and a
    // single result with the rules {1}, the first set goes out as 1, 0 and the second as an empty
    // result with 0, 0, 0.
    SuppressionResult result = set < results.size() ? results[set] : SuppressionResult();
    result.rules.resize(agreement.suppression_rules[set]);
    SuppressionResultFields(fields, result);
  }
}

void ResultFields(auto& fields, auto& message, const Agreement& agreement, size_t token_count) {
  // The count stands apart from its matches, with the status and two flags between them, so the
  // matches need their own loop below.
  const size_t matches = fields.template CountOf<uint32_t>(message.matches, kSmallestMatch);
  fields.Choice(message.status, ResultStatus::kSeveral);
  fields.Flag(message.maximum_reached);
  fields.Flag(message.flattened);
  for (size_t i = 0; i < matches; ++i) {
    MatchFields(fields, message.matches[i], agreement, token_count);
  }

  SuppressionResultsFields(fields, message.suppression, agreement);
  fields.Flag(message.redirected);
  fields.Flag(message.foreign);
  // When reading, the flag has just come in and tells whether a record follows.
  if (message.redirected) fields.Record(message.forwarding_address);
  SuppressionResultsFields(fields, message.redirected_suppression, agreement);

  fields.template List<uint32_t>(message.keys, kEmptyRecordSize, [&](auto& key) {
    fields.Record(key.data);
    fields.Word(key.value);
  });
}

}  // namespace

void ResultMessage::Write(ByteWriter& bytes, const Agreement& agreement) const {
  FieldWriter fields(bytes);
  ResultFields(fields, *this, agreement, 0);
}

KXStatus ResultMessage::Read(ByteReader& bytes, const Agreement& agreement, size_t token_count) {
  *this = {};
  FieldReader fields(bytes);
  ResultFields(fields, *this, agreement, token_count);
  // Done after all is read, because surplus letters still take up bytes. They are dropped without
  // an error: of 90 the first 85 stay.
  for (Match& match : matches) {
    if (match.letters.size() > kMostLetterItems) match.letters.resize(kMostLetterItems);
  }
  return fields.Finish("SLC: Bad result block");
}

}  // namespace protocol
