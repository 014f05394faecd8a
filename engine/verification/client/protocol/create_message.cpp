/*
 * Carries the settings for a new instance to and from their bytes, with one description of the
 * layout for both directions. Write and Read pass a FieldWriter or a FieldReader to CreateFields,
 * and the helpers are templates over it, so both visit the same fields in the same order. Moving,
 * adding or dropping a field therefore changes the format for sender and receiver alike, and both
 * must be built from the same description.
 */
#include "engine/verification/client/protocol/create_message.h"

#include "engine/verification/client/protocol/fields.h"

namespace protocol {
namespace {

constexpr size_t kLongestName = 255;
constexpr size_t kLongestDataSetCode = 3;
constexpr size_t kLongestElementWord = 11;
// Two empty texts of 1 byte, four words of 2 and the two list counts of 2 make 14.
constexpr size_t kSmallestSuppressionSet = 14;
// An element of 6 bytes, its item of 2 and the flags of 4.
constexpr size_t kOrderEntrySize = 12;
// Two elements of 6 bytes, a flag of 2 and the NUL of an empty word.
constexpr size_t kSmallestElementWord = 15;

void SuppressionSetFields(auto& fields, auto& set) {
  fields.Text(set.name, kLongestName);
  fields.Text(set.second_name, kLongestName);
  fields.Word(set.number);
  fields.Word(set.level);
  fields.Word(set.min_confidence);
  fields.Word(set.priority);
  fields.template List<uint16_t>(set.rules, sizeof(uint16_t), [&](auto& rule) {
    fields.template List<uint16_t>(rule, 1, [&](auto& byte) { fields.Byte(byte); });
    // Comes after the rule's bytes because a rule can only be judged whole.
    fields.Require(settings::IsWellFormedRule(rule));
  });
  fields.Require(set.rules.size() <= SuppressionSet::kMostRules);
  TextListFields<uint16_t>(fields, set.fields, kAnyLength);
}

void SuppressionFields(auto& fields, auto& message) {
  auto& sets = message.suppression_sets;
  const size_t count = fields.template CountOf<uint16_t>(sets, kSmallestSuppressionSet);
  // Without sets nothing more is sent, so the tolerance, both dates and the tracking flags do not
  // reach the reader, which keeps its defaults for them.
  if (count == 0) return;

  fields.Long(message.SuppressionTolerance);
  for (size_t i = 0; i < count; ++i) SuppressionSetFields(fields, sets[i]);
  // Six words: day, month and year of today, then the same of the period.
  for (auto* date : {&message.today, &message.period}) {
    for (auto* part : {&date->day, &date->month, &date->year}) fields.Word(*part);
  }
  fields.Flag(message.NCOATracking);
  fields.Flag(message.NCOATrackForeign);
}

void OrderFields(auto& fields, auto& order) {
  fields.template List<uint16_t>(order, kOrderEntrySize, [&](auto& entry) {
    fields.Element(entry.element);
    fields.Word(entry.element.item);
    fields.Long(entry.flags);
  });
}

void CreateFields(auto& fields, auto& message) {
  fields.Text(message.set_names, kLongestName);
  fields.Text(message.data_set_code, kLongestDataSetCode);
  fields.Word(message.CacheMemory);
  fields.Choice(message.search_level, SearchLevel::kExtensive);
  fields.Choice(message.search_mode, SearchMode::kDataOnly);
  fields.Flag(message.EnhancePartSpent);
  fields.Flag(message.verification);
  SuppressionFields(fields, message);

  fields.Choice(message.RuleEval, RuleEvaluation::kLazy);
  fields.Text(message.separators, kLongestTokenText);
  fields.Text(message.extra_separators, kLongestTokenText);
  // The order in this list is the order of the bytes, whatever the order of declaration in the
  // message.
  for (auto* flag : {&message.Certification, &message.RetainPremises, &message.PartPostcodeScan,
                     &message.AMASTest, &message.DIDMatchesFull, &message.RetainSecondaryType}) {
    fields.Flag(*flag);
  }
  fields.Text(message.IdenticalFlatUnitTypes, kLongestName);
  for (auto* flag :
       {&message.RetainInputSuburb, &message.RetainUnitFormat, &message.RetainRuralPremise,
        &message.SplitCareOf, &message.ConvertUnitFormat, &message.FormatCareOf}) {
    fields.Flag(*flag);
  }
  fields.Word(message.NamesTolerance);
  fields.Word(message.matchingValue);
  fields.Flag(message.restricted_set);

  OrderFields(fields, message.default_order);
  OrderFields(fields, message.batch_order);
  fields.template List<uint16_t>(message.element_words, kSmallestElementWord, [&](auto& entry) {
    fields.Element(entry.first);
    fields.Element(entry.second);
    fields.Flag(entry.flag);
    fields.Text(entry.word, kLongestElementWord);
  });
  auto& lists = message.elements;
  for (auto* list : {&lists.postcode, &lists.organisation, &lists.premise, &lists.place, &lists.box,
                     &lists.street}) {
    ElementListFields(fields, *list);
  }

  TextListFields<uint32_t>(fields, message.box_names, kAnyLength);
  TextListFields<uint32_t>(fields, message.secondary_info.full, kLongestName);
  // The second list is there only if the first has entries. When reading, full has just been
  // filled, so the test comes out as it did for the writer; the two lists must not change places.
  if (!message.secondary_info.full.empty()) {
    TextListFields<uint32_t>(fields, message.secondary_info.complete, kLongestName);
  }
  fields.Flag(message.SpecialOrgMatching);
}

}  // namespace

void CreateMessage::Write(ByteWriter& bytes) const {
  FieldWriter fields(bytes);
  CreateFields(fields, *this);
}

// Starts from a fresh message, so nothing of an earlier one remains where fields are left out.
// Sorting happens on this side, and the result does not rest on the sender's order. After a
// failure the message may be partly filled and must not be used.
KXStatus CreateMessage::Read(ByteReader& bytes) {
  *this = {};
  FieldReader fields(bytes);
  CreateFields(fields, *this);
  secondary_info.Sort();
  return fields.Finish("SLG: Bad create-instance block");
}

Agreement CreateMessage::AgreementFor(DataSetKind kind) const {
  Agreement agreement = {kind, Certification, {}};
  for (const SuppressionSet& set : suppression_sets) {
    // A set without rules still adds its 0, so that positions match those of the sets: sets with
    // 3, 0 and 2 rules give 3, 0, 2.
    agreement.suppression_rules.push_back(set.rules.size());
  }
  return agreement;
}

}  // namespace protocol
