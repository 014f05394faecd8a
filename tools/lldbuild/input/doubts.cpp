#include "tools/lldbuild/input/doubts.h"

#include <algorithm>

#include "engine/datafiles/records/dump.h"
#include "engine/indexes/key_tree.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/element_names.h"

namespace lldbuild {

namespace {

constexpr int kMostOfAKind = 20;

// What is left of a name when capitals, accents and signs do not count.
std::string LettersOf(std::string_view name) {
  std::string letters;
  for (char c : name) {
    if (kernel::IsAlnum(c)) letters += kernel::FoldUpper(c);
  }
  return letters;
}

// Whether a code such as "S11" ends the text.
bool EndsInElement(std::string_view text) {
  const std::string_view word = text.substr(text.find_last_of(", ") + 1);
  DDFElementCode code;
  return word.size() >= 3 && DDFParseElement(word, code).empty() && code.tag != kAnyElement;
}

}  // namespace

void Doubts::Kind::Add(uint32_t line, std::string text) {
  if (told.size() < kMostOfAKind) {
    told.emplace(line, std::move(text));
  } else {
    ++others;
  }
}

void Doubts::NoteNew(const LL2Data& elements, uint32_t parent, uint32_t line) {
  for (const LL2Object& object : elements.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        const DDFElementCode code{object.type, level.number, tag.number};
        NoteSlips(code, tag.sTagData, line);
        NoteTwin(code, tag.sTagData, parent, line);
      }
    }
  }
}

void Doubts::NoteSlips(const DDFElementCode& code, std::string_view text, uint32_t line) {
  const size_t colon = text.find(':');
  if (colon != text.npos && EndsInElement(text.substr(0, colon))) {
    slips_.Add(line, DDFElementToText(code) +
                         " goes on to the next semicolon: " + datafiles::DisplayText(text));
  }
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    if (text[i] != datafiles::kNextName || !kernel::IsDigit(text[i - 1])) continue;
    if (!kernel::IsDigit(text[i + 1])) continue;
    const std::string shown = datafiles::DisplayText(text);
    return slips_.Add(line, shown + " is one " + DDFElementToText(code) +
                                " with two names; a stroke that belongs to the text is written //");
  }
}

// Two towns that people take for one each have only a part of its streets.
void Doubts::NoteTwin(const DDFElementCode& code, std::string_view text, uint32_t parent,
                      uint32_t line) {
  using namespace datafiles;
  if (code.object != kPlace && code.object != kStreet && code.object != kPostcode) return;
  const std::string element = DDFElementToText(code);
  const auto [known, is_new] =
      names_.try_emplace(kernel::Format("%u %s ", parent, element.c_str()) + LettersOf(text),
                         Name{std::string(text), line});
  if (is_new || known->second.text == text) return;
  twins_.Add(line, element + " " + DisplayText(text) + " is another one than " +
                       DisplayText(known->second.text) + " of line " +
                       std::to_string(known->second.line) +
                       ", since capitals, accents and signs count");
}

void Doubts::NoteElements(const LL2Data& elements, uint32_t line) {
  for (const LL2Object& object : elements.objects) {
    if (object.type == datafiles::kDefinedValues) continue;
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        first_lines_.try_emplace({object.type, level.number, tag.number}, line);
        NoteLongNames({object.type, level.number, tag.number}, tag.sTagData, line);
      }
      for (const LL2RangeItem& run : level.range.items)
        first_lines_.try_emplace({run.wObjType, run.wLevelNum, run.wTagNumber}, line);
    }
  }
}

void Doubts::NoteLongNames(const DDFElementCode& code, std::string_view text, uint32_t line) {
  using namespace datafiles;
  using indexes::kMaxKeyLength;
  constexpr uint16_t kListed[] = {kPlace, kPostcode, kStreet, kOrganisation, kPoBox};
  if (text.size() <= kMaxKeyLength || std::ranges::count(kListed, code.object) == 0) return;
  ForEachName(text, [&](const std::string& name) {
    if (name.size() <= kMaxKeyLength || !long_names_.insert(name).second) return;
    about_long_names_.emplace(
        line, kernel::Format("typedown lists only the first %zu characters of %s", kMaxKeyLength,
                             DDFElementToText(code).c_str()));
  });
}

void Doubts::Note(const LL2Data& elements, uint32_t parent, uint32_t line) {
  NoteElements(elements, line);
  const LL2Range* range = LL2GetRangeOfData(elements);
  if (range == nullptr || range->empty() || elements.objects.size() > 1) return;

  const LL2RangeItem& run = range->items.front();
  const std::string kind =
      kernel::Format("%u %u %u %d ", run.wObjType, run.wLevelNum, run.wTagNumber, run.bIsNumeric) +
      run.psStartSuffix + (run.ptTag.empty() ? "" : run.ptTag.front().sTagData);
  const auto step = static_cast<uint32_t>(run.dwStep);
  const uint32_t last = range->dwCount == 0 ? UINT32_MAX : run.dwNum + step * (range->dwCount - 1);
  runs_.push_back(
      {parent, KXCrc32Update(0, kind.data(), kind.size()), run.dwNum, last, step, line});
}

std::multimap<uint32_t, std::string> Doubts::List(std::string_view settings) {
  std::multimap<uint32_t, std::string> doubts = about_long_names_;
  for (Kind* kind : {&twins_, &slips_}) {
    if (kind->told.empty()) continue;
    const uint32_t last = kind->told.rbegin()->first;
    doubts.merge(kind->told);
    if (kind->others > 0) {
      doubts.emplace(last, kernel::Format("%u more names like this one", kind->others));
    }
  }
  ListUndefined(settings, doubts);
  ListOverlaps(doubts);
  return doubts;
}

void Doubts::ListUndefined(std::string_view settings,
                           std::multimap<uint32_t, std::string>& doubts) const {
  const KXErrorSuppression quiet;
  DDFCreateInstance create{.data = kernel::IniFromText(settings)};
  if (DDFDispatch(create) != 0) return;
  DDFGetRecord<DDFElementTable> table{.instance = create.instance.get()};
  if (DDFDispatch(table) != 0) return;

  if (!DDFLocateElement(*table.record, {datafiles::kPremise, 0, 0})) return;

  for (const auto& [element, line] : first_lines_) {
    const auto [object, level, tag] = element;
    const DDFElementCode code{object, level, tag};
    // Names are defined by the data maps that have them.
    if (code.object == datafiles::kName || DDFLocateElement(*table.record, code)) continue;
    doubts.emplace(line, "the settings do not define " + DDFElementToText(code));
  }
}

// The second begins no earlier than the first. Its members repeat their distance from those of the
// first after as many steps as the first's step is long.
bool Doubts::ShareMember(const Run& a, const Run& b) {
  uint64_t member = b.first;
  for (uint32_t tries = 0; tries < std::min(a.step, 0xFFFFU) && member <= std::min(a.last, b.last);
       ++tries) {
    if ((member - a.first) % a.step == 0) return true;
    member += b.step;
  }
  return false;
}

void Doubts::ListOverlaps(std::multimap<uint32_t, std::string>& doubts) {
  const auto members = [](const Run& run) {
    return std::tie(run.parent, run.kind, run.first, run.last, run.step);
  };
  std::ranges::stable_sort(runs_, {}, members);
  // The same run again is the same node, with further addresses below it.
  const auto same = [&](const Run& a, const Run& b) { return members(a) == members(b); };
  runs_.erase(std::unique(runs_.begin(), runs_.end(), same), runs_.end());

  int count = 0;
  for (auto a = runs_.begin(); a != runs_.end(); ++a) {
    for (auto b = a + 1;
         b != runs_.end() && b->parent == a->parent && b->kind == a->kind && b->first <= a->last;
         ++b) {
      if (!ShareMember(*a, *b)) continue;
      const auto [earlier, later] = std::minmax(a->line, b->line);
      doubts.emplace(later, "the run shares members with that of line " + std::to_string(earlier));
      if (++count == kMostOfAKind) return;
    }
  }
}

}  // namespace lldbuild
