// Builds the equivalence table from the separators, the letters, the lines of Equivalences and the
// descriptor words. equivalence_table.h describes the lines.
#include <algorithm>
#include <mutex>
#include <optional>

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr size_t kMostMeanings = 5;  // besides a form's first
constexpr size_t kMostSkipCharacters = 31;
constexpr uint32_t kKnownNumbers = 2000;  // below it, a line that names a number joins that number
// Other characters in the extra separators of the options are ignored.
constexpr std::string_view kPossibleSeparators = "%&()+'-./:;@\\^_|~#";

// These keep a place of their own, so that lines can spell them out: "Ä,AE". Without such a line
// they read as their base letters.
struct OwnLetter {
  // All the bytes of one letter share a number. The first stands for the letter when
  // StoreUnlistedLetters looks it up.
  std::string_view bytes;
  uint8_t mapped;
};
constexpr OwnLetter kOwnLetters[] = {{"\xDF", 6},       {"\xC4\xE4", 7},   {"\xD6\xF6", 8},
                                     {"\xDC\xFC", 9},   {"\xD0\xF0", 123}, {"\xDE\xFE", 124},
                                     {"\xC6\xE6", 125}, {"\x9F", 126}};

// One form of a line, without the marks that were written on it.
struct Form {
  std::string text;
  uint32_t flags = 0;
  uint16_t rule = 0;
};

// Drops the mark and all that follows it: "FLAT #" becomes "FLAT" with kNumberFollows.
void CutFormAt(Form& form, std::string_view mark, uint32_t flag) {
  const size_t at = form.text.find(mark);
  if (at == std::string::npos) return;
  form.text.resize(at);
  form.flags |= flag;
}

void CutFormStart(Form& form, std::string_view mark, uint32_t flag) {
  if (!form.text.starts_with(mark)) return;
  form.text.erase(0, mark.size());
  form.flags |= flag;
}

// The order matters. "\#" turns into a plain "#" only after the number marks are read, or it would
// be taken for one. The leading "+" goes before the search for another, which would otherwise find
// it at the start and cut the whole form away.
void ReadFormMarks(Form& form) {
  CutFormAt(form, " #", FormFlags::kNumberFollows);
  CutFormStart(form, "# ", FormFlags::kNumberBefore);
  for (size_t at; (at = form.text.find("\\#")) != std::string::npos;) form.text.erase(at, 1);
  CutFormAt(form, " @", FormFlags::kSingleNumberFollows);
  CutFormStart(form, "+", FormFlags::kBeginsWithinWord);
  CutFormAt(form, "+", FormFlags::kEndsWithinWord);
}

// Accepts "[12]" and nothing behind the bracket. The number is later combined with the flags of
// the forms, and values above 65535 are refused.
std::optional<uint16_t> ReadAttribute(std::string_view item) {
  const std::string_view digits = LeadingDigits(item.substr(1));
  const bool is_sound = !digits.empty() && item.substr(digits.size() + 1) == "]" &&
                        ValueOfDigits(digits) <= UINT16_MAX;
  return is_sound ? std::optional(static_cast<uint16_t>(ValueOfDigits(digits))) : std::nullopt;
}

// A mark applies to the forms behind it: in "A,*,B" only B is loose. Flags add up along the line,
// whereas a later attribute or rule replaces the earlier one.
KXStatus ReadEquivalenceLine(std::string_view line, size_t rules, std::vector<Form>& forms) {
  uint32_t line_flags = 0, attribute = 0, rule = 0;
  for (std::string_view item : kernel::Split(line, ',')) {
    item = kernel::Trim(item);
    if (item.empty()) continue;

    if (item.front() == '!') {
      rule = ValueOfDigits(LeadingDigits(item.substr(1)));
      // Rules count from 1, so the number may equal their count; 0 stands for none.
      if (rule > rules) return KXReportError(kBadEquivalence, "SLG: Equivalence rule not valid");
    } else if (item == "#") {
      line_flags |= FormFlags::kPlainNumber;
    } else if (item.front() == '*') {
      // Only the first character is looked at, so an item such as "*ABC" is a mark and not a form.
      line_flags |= FormFlags::kLoose;
    } else if (item.front() == '~') {
      line_flags |= FormFlags::kTilde;
    } else if (item.front() == '[') {
      const std::optional<uint16_t> number = ReadAttribute(item);
      if (!number) return KXReportError(kBadEquivalence, "SLG: Equivalence match attribute error");
      attribute = *number;
    } else {
      forms.push_back({std::string(item), attribute | line_flags, static_cast<uint16_t>(rule)});
      ReadFormMarks(forms.back());
    }
  }
  return 0;
}

}  // namespace

// Fills an empty table, a tree of characters in which each form ends at a node that carries its
// meaning. Forms with the same meaning are equivalent. New meanings are numbered upwards from
// next_, and since an earlier meaning usually wins, the order of the steps in Build is part of the
// result.
class EquivalenceBuilder {
 public:
  EquivalenceBuilder(const SLGInstance& instance, EquivalenceTable& table)
      : instance_(instance), trace_(instance.trace), table_(table) {}

  KXStatus Build() {
    // Comes first, because storing skips characters that are not mapped.
    MapCharacters();
    StoreCharacters();
    for (const std::string& line : instance_.Settings().equivalences) {
      RETURN_IF_ERROR(StoreLine(line));
    }
    // Follows the lines, so a descriptor that a line already has keeps the line's meaning.
    StoreDescriptors();
    // Must wait for the lines and descriptors, since it fills in only letters that still have no
    // meaning.
    StoreUnlistedLetters();
    for (char c : instance_.Settings().skipChars.substr(0, kMostSkipCharacters)) {
      if (table_.OfCharacter(c) != kNoEquivalence) table_.skipped_.push_back(table_.OfCharacter(c));
    }
    return 0;
  }

 private:
  using Node = EquivalenceTable::Node;
  using NodeNumber = EquivalenceTable::NodeNumber;

  bool KnowsHashSign() const { return instance_.options.Country().hash_counts_units; }

  void MapLetter(uint8_t byte, uint8_t mapped) {
    table_.map_[byte] = mapped;
    table_.is_letter_[byte] = true;
  }

  void MapCharacters() {
    // An int, because a byte could never exceed UINT8_MAX and the loop would not end.
    for (int byte = 0; byte <= UINT8_MAX; ++byte) {
      const char c = static_cast<char>(byte);
      if (kernel::IsAnyLetter(c)) {
        MapLetter(static_cast<uint8_t>(byte), static_cast<uint8_t>(kernel::FoldUpper(c)));
      }
    }
    // Overwrites the base letters that the loop above has given these bytes.
    for (const OwnLetter& letter : kOwnLetters) {
      for (char c : letter.bytes) MapLetter(static_cast<uint8_t>(c), letter.mapped);
    }

    const Options& options = instance_.options;
    for (char c : options.extra_separators) {
      if (kPossibleSeparators.find(c) != std::string_view::npos &&
          options.separators.find(c) == std::string::npos) {
        table_.extra_characters_ += c;
      }
    }
    for (char c : "&()*-/0123456789" + table_.extra_characters_ + (KnowsHashSign() ? "#" : "")) {
      table_.map_[static_cast<uint8_t>(c)] = static_cast<uint8_t>(c);
    }
  }

  void StoreCharacters() {
    // All separators share one meaning, while the characters below get one each.
    for (char c : instance_.options.separators + table_.extra_characters_) {
      Store({.text = {c}}, kBaseCharacter);
    }
    for (char c : std::string_view("-/()*#ABCDEFGHIJKLMNOPQRSTUVWXYZ")) {
      // Leaves out "#" where the country does not use it, and characters that are separators
      // already.
      if (table_.Map(c) != 0 && !table_.IsBaseCharacter(c)) Store({.text = {c}}, next_++);
    }
  }

  // The client sends SØNDER as SOENDER. A letter alone has its line for that.
  void AddFormsAsSent(std::vector<Form>& forms) const {
    const uint16_t language = instance_.tables.common->language;
    // The count is taken beforehand so that added forms are not visited in their turn.
    for (size_t i = 0, count = forms.size(); i < count; ++i) {
      const std::string& text = forms[i].text;
      if (text.size() == 1 || !kernel::HasAccents(text)) continue;
      Form sent = forms[i];
      sent.text = kernel::Fold(0, language, text);
      // A fold of equal length is not added. SØNDER has six characters and SOENDER seven, so that
      // one is. The push may move the forms, and `text` must not be used after it.
      if (sent.text.size() != text.size()) forms.push_back(std::move(sent));
    }
  }

  // A form that an earlier line has stored draws the whole line over to that line's meaning.
  KXStatus StoreLine(std::string_view line) {
    std::vector<Form> forms;
    RETURN_IF_ERROR(ReadEquivalenceLine(line, instance_.Settings().equivalenceRules.size(), forms));
    AddFormsAsSent(forms);

    // Lets forms of the same line take a number at the same node without a clash.
    ++number_group_;
    for (const Form& form : forms) {
      if (const std::optional<Equivalence> adopted = Store(form, next_)) {
        // Stores the whole line again, including forms that already went in under next_. After
        // "N,NORTH" NORTH has the meaning of N, because single letters are stored before the
        // lines. Only the first clash counts: a form that belonged to yet another meaning is moved
        // as well, while its former partners stay behind.
        for (const Form& again : forms) Store(again, *adopted, /*overwrite=*/true);
        break;
      }
    }
    // Advances even when the line was drawn over, which leaves a number unused.
    ++next_;
    return 0;
  }

  // "CROSS ROAD" is a street's name and type, and must not be read as CROSSROAD.
  void StoreDescriptors() {
    for (const std::string& word : instance_.tables.shared->streetDesc.plain) {
      const bool is_crossing = kernel::Upper(word).find("CROSS") != std::string::npos;
      // The result is ignored: if the word has a meaning already, that stays and the flag is not
      // added.
      Store({.text = word, .flags = is_crossing ? FormFlags::kNoBlankWithin : 0}, next_++);
    }
  }

  void StoreUnlistedLetters() {
    for (const OwnLetter& letter : kOwnLetters) {
      const char c = letter.bytes.front();
      if (table_.OfCharacter(c) != kNoEquivalence) continue;
      // Without a line of its own, Ä takes the meaning of A.
      Store({.text = {c}}, table_.OfCharacter(kernel::FoldUpper(c)));
    }
  }

  NodeNumber ChildOrNew(NodeNumber parent, uint8_t character) {
    // Forms share the nodes of a common beginning, as ST and STREET do. Node 0 is the root and
    // nobody's child, so 0 can mean none.
    if (const NodeNumber child = table_.Child(parent, character)) return child;
    const auto child = static_cast<NodeNumber>(table_.nodes_.size());
    table_.nodes_.emplace_back().character = character;
    // Nodes are addressed by number, since adding one may move them all. The new child goes to the
    // front of its parent's list.
    table_.nodes_[child].sibling = std::exchange(table_.nodes_[parent].child, child);
    if (parent == EquivalenceTable::kRoot) table_.roots_[character] = child;
    return child;
  }

  // The node at which the form ends; 0 when it has no characters or cannot be stored.
  NodeNumber NodeFor(const Form& form) {
    NodeNumber node = EquivalenceTable::kRoot;
    for (char c : form.text) {
      // Unmapped characters are passed over, so forms that differ only in these end at the same
      // node.
      if (table_.Map(c) == 0) continue;
      // Nothing may continue behind a form that takes a number: once such a form ends at FLAT,
      // FLATLET is refused.
      if (table_.nodes_[node].number_group != 0) {
        if (trace_.Flags() & Trace::kSearch) {
          trace_.Print(
              "\nEquivalence '%s' clashes with partial version\n"
              "(form number/non-range attached) already stored!\n",
              form.text.c_str());
        }
        return 0;
      }
      // Set on each node that the form passes, the root included; the last node gets its flags in
      // Store.
      table_.nodes_[node].flags |=
          form.flags & (FormFlags::kBeginsWithinWord | FormFlags::kNoBlankWithin);
      node = ChildOrNew(node, table_.Map(c));
    }
    return node == EquivalenceTable::kRoot ? 0 : node;
  }

  // The result is the other meaning that the form already has, when that keeps it from being
  // stored.
  std::optional<Equivalence> Store(const Form& form, Equivalence meaning, bool overwrite = false) {
    const NodeNumber number = NodeFor(form);
    if (number == 0) return std::nullopt;
    Node& node = table_.nodes_[number];
    // Such a form belongs to its number whatever was stored before. In "ONE,1" the 1 therefore
    // reports its own meaning and draws ONE over to it. From 2000 on, digits are treated as any
    // other form.
    if (LeadingDigits(form.text) == form.text && ValueOfDigits(form.text) < kKnownNumbers) {
      node.equivalence = table_.OfDigits(form.text);
    }

    if (!overwrite && node.equivalence != kNoEquivalence && node.equivalence != meaning) {
      return AddMeaning(form, meaning, node);
    }
    node.equivalence = meaning;
    // Storing a form again adds to its flags but replaces its rule and its spelling number.
    node.flags |= form.flags;
    node.rule = form.rule;
    node.spelling = ++spellings_;
    if ((form.flags & FormFlags::kTakesNumber) != 0) AttachNumber(form, node);
    return std::nullopt;
  }

  // An added meaning counts as stored, so the line keeps its own. A form can hold six in all; with
  // the next one it answers with its first meaning, and the line is drawn over to that.
  std::optional<Equivalence> AddMeaning(const Form& form, Equivalence meaning, Node& node) {
    const bool may_have_more = (form.flags & FormFlags::kFurtherMeanings) != 0;
    if (may_have_more && node.extras.size() < kMostMeanings) {
      node.extras.push_back(meaning);
      return std::nullopt;
    }
    if (trace_.Scripts()) {
      trace_.Print(may_have_more ? "[No storage space for duplicate equivalence '%s']\n"
                                 : "[Equivalence '%s' already stored]\n",
                   form.text.c_str());
    }
    return node.equivalence;
  }

  void AttachNumber(const Form& form, Node& node) {
    // A longer form already runs through this node, or another line has attached its number.
    const bool clashes =
        node.child != 0 || (node.number_group != 0 && node.number_group != number_group_);
    if (clashes && trace_.Any()) {
      trace_.Print(
          "\nEquivalence '%s' (form number/non-range attached)\n"
          "clashes with matching/extended version already stored!\n",
          form.text.c_str());
    }
    // A clash is only reported. The number is attached all the same, unless an earlier line's is
    // there, which then stays.
    if (node.number_group == 0) node.number_group = number_group_;
  }

  const SLGInstance& instance_;
  const Trace& trace_;
  EquivalenceTable& table_;
  Equivalence next_ = kBaseCharacter + 1;
  uint32_t spellings_ = 0;
  uint32_t number_group_ = 0;  // of the line that is being stored
};

namespace {

// A table that some instance holds, and all that it was built from.
struct SharedEquivalences {
  std::weak_ptr<const DDFVelmoraSettings> settings;
  std::weak_ptr<const DDFVelmoraSharedSettings> shared;
  DataSetKind kind;
  std::string separators, extra_separators;
  std::weak_ptr<const EquivalenceTable> table;

  bool Suits(const SLGInstance& instance) const {
    const Options& options = instance.options;
    // An expired pointer yields null, so new settings that happen to lie at the address of old
    // ones are not mistaken for them.
    return settings.lock() == instance.tables.settings && shared.lock() == instance.tables.shared &&
           kind == options.kind && separators == options.separators &&
           extra_separators == options.extra_separators;
  }
};

struct EquivalenceShelf {
  std::mutex mutex;
  std::vector<SharedEquivalences> tables;
};

}  // namespace
}  // namespace matching

KXStatus SLGEquivBuildTable(SLGInstance& instance) {
  using namespace matching;
  // The shelf is locked for searching and for adding but not while building. Two threads may thus
  // build the same table at once; both results are valid and both are shelved.
  EquivalenceShelf& shelf = kernel::OfProcess<EquivalenceShelf>();
  Tables& tables = instance.tables;
  {
    const std::lock_guard lock(shelf.mutex);
    std::erase_if(shelf.tables, [](const auto& entry) { return entry.table.expired(); });
    for (const SharedEquivalences& entry : shelf.tables) {
      // Whoever traces wants to hear of the clashes between lines.
      if (!entry.Suits(instance) || instance.trace.Any()) continue;
      // The last holder can let go of the table without the shelf's lock, even after the expired
      // ones were removed, so the result may be null.
      tables.equivalences = entry.table.lock();
      if (tables.equivalences != nullptr) return 0;
    }
  }

  KXAllocating what("Failed to extend equivalence table");
  auto table = std::make_shared<EquivalenceTable>();
  RETURN_IF_ERROR(EquivalenceBuilder(instance, *table).Build());
  // Reached only after a complete build, so a failed one hands out no table.
  tables.equivalences = table;

  const Options& options = instance.options;
  const std::lock_guard lock(shelf.mutex);
  // A table built while tracing is shelved too and can serve later instances that do not trace.
  shelf.tables.push_back({tables.settings, tables.shared, options.kind, options.separators,
                          options.extra_separators, table});
  return 0;
}
