// An instance without files, for scoring records that a test or a benchmark makes:
//
//   ScoringRig rig("ScoreSkipChars=-");
//   rig.Type("12 High St, Anytown, C:AB1 2CD");
//   rig.Score("P11:12; S11:High^Street; L21:Anytown");
//
// A token may be any premise, organisation, street or place, unless an object letter and a colon
// before it say what it is.
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "engine/datafiles/testing/test_record.h"
#include "engine/settings/records/known_countries.h"
#include "engine/settings/settings.h"
#include "engine/tokeniser/country_table.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "engine/verification/matching/scoring/units/token_index.h"

namespace matching {

// A line that begins with a plus continues the value above it. Tests lean on these values, so a
// change here can shift their numbers: the CareOf line is why "C/O 7 Mill" has five units. ST
// stands under both STREET and SAINT, so its lookup has two meanings to deal with.
inline constexpr char kRigSettings[] = R"(
[VelmoraShared]
NumberAssociation=F
StreetDesc=STREET
+ROAD
+LANE
CareOf=C/O

[Velmora]
SearchStageCount=1
SearchModes=VFE
Engines=TDSi
Terms=A
TermFilters=BF,
EditDistance=DEF:0
NecessaryTerms=NULL
TermsNotPresent=NULL
MinTerms=1
StoppingConfidence=9
StopAt=S11M
ScoreWeighting=S11:100(70,30)
+S21:100(70,30)
+P21:100(30,70)
ScoreThresholdSetsCount=1
ScoreThreshold1=S11:60;95
+P12:75;95
+L21:70;95
+C11:80;100
Equivalences=[8192],STREET,ST
+[24576],SAINT,ST
+[8192],ROAD,RD
+[8192],LANE,LN
+[8192],COTTAGE,COTT
+[8192],FLAT,APARTMENT,APT
)";

// The constructor loads the settings and builds the equivalence table. After that the order is
// Type, then Score, then Holds or Mapped: Score reads the tokens of the last Type, and the other
// two read what the last Score left in the public fields.
class ScoringRig {
 public:
  // The lines are overrides for the section Velmora, and may begin those of other sections.
  explicit ScoringRig(std::string_view lines = {}, DataSetKind kind = DataSetKind::kGbr) {
    DDFCreateInstance create{.data = kernel::IniFromText(kRigSettings)};
    create.overrides = kernel::IniFromText("[Override.Velmora]\n" + std::string(lines) + "\n");
    Require(DDFDispatch(create));
    Load(*create.instance, instance.tables.settings);
    Load(*create.instance, instance.tables.shared);
    Load(*create.instance, instance.tables.habits);
    // There are no data files to read this record from, so a default one takes its place.
    instance.tables.common = std::make_shared<DDFCommonRecord>();

    Options& options = instance.options;
    options.kind = kind;
    // The loop does not stop at a match, so if several known countries have this kind, the last
    // one gives the habits. If none has it, the habits stay as they were.
    for (const settings::KnownCountry& known : settings::KnownCountries()) {
      if (TOKLookupCountry(known.data_set).kind == kind)
        options.habits = &house_numbers::HabitsOf(known.data_set);
    }
    options.separators = "-";
    options.ranges_expanded = true;
    for (std::string_view code : kernel::Split("O11 P21 P12 P11 S21 S11 L31 L21 L11 C11", ' ')) {
      options.batch_order.push_back({Code(code)});
    }
    // Comes last because the table depends on the settings and options above. The status is kept
    // instead of going to Require, so that a test can look at a refused line such as "!1,A"
    // without ending the program.
    build_status = SLGEquivBuildTable(instance);
  }

  static DDFElementCode Code(std::string_view text) {
    DDFElementCode code;
    DDFParseElement(text, code);
    return code;
  }

  // Replaces the tokens of the call before. Repeated words are marked only once all tokens are
  // there: in "C/O 7 Mill, 7" nothing shows that the first 7 is repeated until the last token has
  // been added.
  void Type(std::string_view input) {
    instance.request.tokens.Clear();
    for (std::string_view text : kernel::Split(input, ',')) AddToken(kernel::Trim(text));
    SLGListDuplicateInputWords(instance);
  }

  // Each gives the score, and leaves the rest in `record`, `match` and `states`.
  int Score(std::string_view elements) { return Score(datafiles::TestRecord(elements)); }
  // Clears the match first, so that nothing of an earlier record is left in it, and sets the
  // confidence afterwards, so that the clearing cannot undo it.
  int Score(const LL2Data& scored) {
    record = scored;
    SLGMatchClear(match);
    match.figures.confidence = kHighConfidence;
    Require(SLGScorePosition(instance, record, match, states, scoring));
    return match.figures.score;
  }

  // Evaluates the rule on the states, record and match of the last Score, so one must have come
  // before. A rule that does not compile ends the program.
  bool Holds(std::string_view rule) {
    SLGRuleScript script;
    Require(settings::CompileRule(rule, script));
    return SLGEvaluateScript(instance, script,
                             {states, record, match.map, &match, &match.figures.confidence});
  }

  // The map in the order of the input: "P11=12 S111=High S112=St".
  std::string Mapped() const {
    std::string text;
    // An entry names its token by index and its characters by position in the token's present
    // text. For "12 High St", characters 3 to 6 give "High". Calling Type between Score and this
    // would pair the old map with new tokens.
    for (const SLGMapEntry& entry : match.map) {
      const std::string& typed = instance.request.tokens[entry.token].text;
      text += (text.empty() ? "" : " ") + DDFElementToText(entry.element) + "=" +
              typed.substr(entry.characters.first, entry.characters.Length());
    }
    return text;
  }

  SLGInstance instance;
  KXStatus build_status = 0;
  LL2Data record;
  SLGMatch match;
  SLGElementStateTable states;
  PositionScoring scoring;

 private:
  // Ends the program instead of failing a test, as the rig also serves benchmarks, which need not
  // have a test framework.
  static void Require(KXStatus status) {
    if (status == 0) return;
    std::fprintf(stderr, "The scoring rig failed with %d\n", status);
    std::abort();
  }

  // The record type follows from the pointer passed in, so the target field alone decides which
  // record is fetched.
  template <typename Record>
  static void Load(const DDFInstance& settings, std::shared_ptr<const Record>& loaded) {
    DDFGetRecord<Record> request{.instance = &settings};
    Require(DDFDispatch(request));
    loaded = request.record;
  }

  void AddToken(std::string_view text) {
    const bool is_known = text.size() > 1 && text[1] == ':';
    SLGToken& token = instance.request.tokens.Add();
    token.index = static_cast<uint16_t>(instance.request.tokens.size() - 1);
    token.text = is_known ? text.substr(2) : text;
    token.postcode = text.starts_with("C:") ? PostcodeMark::kRecognised : PostcodeMark::kNone;
    token.determined = {};
    // "C:AB1 2CD" allows the one object C, with the full code C11. A token without a prefix, such
    // as "High St", allows the four objects P, O, S and L, each by its object alone.
    for (char letter : is_known ? text.substr(0, 1) : "POSL") {
      const auto object = static_cast<uint16_t>(DDFObjectFromLetter(letter));
      token.determined.mask |= ObjectBit(object);
      token.determined.items.push_back(letter == 'C' ? Code("C11") : DDFElementCode{object});
    }
    // Text and masks must be complete before the units are read: "B:12 34" loses its blank only
    // because its mask allows nothing but a box.
    token.objects = token.determined.mask;
    SLGTokenEquivalences(instance, token);
  }
};

// Collects the trace with those bits while it lives.
class TraceCollector {
 public:
  // Catches only what is traced from here on. The trace must outlive the collector, whose
  // destructor uses it again.
  TraceCollector(Trace& trace, uint32_t flags) : trace_(trace) {
    trace.CopyTo(&text);
    KXTraceFlags = flags;
  }
  // Sets the global flags to zero, whatever they were before, so use one collector at a time. The
  // trace must let go of `text` before that member is destroyed.
  ~TraceCollector() {
    KXTraceFlags = 0;
    trace_.CopyTo(nullptr);
  }

  std::string text;

 private:
  Trace& trace_;
};

}  // namespace matching
