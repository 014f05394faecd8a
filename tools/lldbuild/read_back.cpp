/*
 * Goes through the input a second time and takes the positions noted in the data set in step with
 * its address lines. Reader opens the new files with the engine's own search, parses each line and
 * fetches the record at the next position. Comparison then decides whether that record holds what
 * the line says. Lines and positions are matched by their order alone, so the blocks must be read
 * in the order in which they were compiled. The first difference ends the run with an InputError.
 */
#include "tools/lldbuild/read_back.h"

#include <algorithm>
#include <span>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/search_instance.h"
#include "kernel/error.h"
#include "tools/lldbuild/base_finder.h"
#include "tools/lldbuild/input/address_line.h"

namespace lldbuild {

using namespace datafiles;

namespace {

// One run of the record that is written as the given one.
bool HoldsRun(const LL2Data& record, const LL2Range& range, const LL2RangeItem& run) {
  // Runs are compared by their descriptions, each made with the range to which the run belongs,
  // since a run alone does not say how it is written. Any level of the range object may hold it.
  const LL2Object* object = record.FindObject(kRange);
  std::string wanted = DescribeRun(range, run);
  return object != nullptr &&
         std::any_of(object->levels.begin(), object->levels.end(), [&](const LL2Level& level) {
           return std::any_of(
               level.range.items.begin(), level.range.items.end(),
               [&](const LL2RangeItem& item) { return DescribeRun(level.range, item) == wanted; });
         });
}

class Comparison {
 public:
  // The base data hold just what the line says. Additional sets hold it together with them, and
  // they may know an element by more names, or as a member of a run.
  Comparison(const LL2Data& record, bool is_additional)
      : record_(record), is_additional_(is_additional) {}

  // The places must be gone through first, because that counts found_. A line with three texts and
  // one run gives 4, and a base record with a fifth element fails although all four were found. As
  // found_ is not reset, a Comparison serves for one line.
  bool Holds(const AddressLine& line) {
    return std::all_of(line.places.begin(), line.places.end(),
                       [&](const LL2Data& elements) { return HoldsElements(elements); }) &&
           (is_additional_ || found_ == CountElements()) && HoldsAncillary(line.ancillary);
  }

 private:
  bool HoldsElements(const LL2Data& elements) {
    for (const LL2Object& object : elements.objects) {
      for (const LL2Level& level : object.levels) {
        for (const LL2Tag& tag : level.tags) {
          if (!HoldsText({object.type, level.number, tag.number}, tag.sTagData)) return false;
        }
        for (const LL2RangeItem& run : level.range.items) {
          if (!HoldsRun(record_, level.range, run)) return false;
          ++found_;
        }
      }
    }
    return true;
  }
  // Counts before it looks, which does no harm, as a text that is missing ends the comparison
  // anyway. In base data the text must be equal. With an additional set it may be one of the names
  // in the tag, and without a tag LL2HasTag decides.
  bool HoldsText(const DDFElementCode& code, const std::string& text) {
    ++found_;
    const LL2Tag* tag = LL2FindTag(record_, code);
    if (!is_additional_) return tag != nullptr && tag->sTagData == text;
    return tag != nullptr ? IsNameIn(text, tag->sTagData) : LL2HasTag(record_, code);
  }
  // Counts texts and runs, the same units as found_, or the two could not be compared.
  size_t CountElements() const {
    size_t count = 0;
    for (const LL2Object& object : record_.objects) {
      for (const LL2Level& level : object.levels) {
        count += level.tags.size() + level.range.items.size();
      }
    }
    return count;
  }
  // Bytes must agree as a whole with those of one level. Which level that is does not matter, and
  // a line without any asks for nothing.
  bool HoldsAncillary(const std::vector<uint8_t>& ancillary) const {
    if (ancillary.empty()) return true;
    for (const LL2Object& object : record_.objects) {
      for (const LL2Level& level : object.levels) {
        if (level.ancillary == ancillary) return true;
      }
    }
    return false;
  }

  const LL2Data& record_;
  bool is_additional_;
  size_t found_ = 0;
};

class Reader {
 public:
  Reader(InputFile& input, const DataSet& set, const std::filesystem::path& folder)
      : input_(input), set_(set), folder_(folder) {}

  void Read() {
    Open(set_.name, nullptr);
    const AdditionalSet* additional = nullptr;  // whose lines come
    size_t next = 0;
    // The base positions carry on from one "data" block to the next: after blocks of three and two
    // lines, five are used up.
    for (Lines lines = set_.positions; input_.NextBlock();) {
      if (input_.BlockWord() == "data") {
        lines = Compare(set_.order, lines, false);
      } else if (input_.BlockWord() == "ads") {
        if (next == set_.additional.size()) throw InputError(kChanged);
        // The order is already known from line_order, so the first line of this block is just
        // passed over and the addresses begin behind it.
        additional = set_.additional[next++].get();
      } else if (input_.BlockWord() == "order" && input_.NextLine() && additional != nullptr) {
        Open(set_.name, additional);
        Compare(additional->line_order, additional->positions, true);
        // Keeps a further "order" block from being compared with the same set.
        additional = nullptr;
      }
      while (input_.NextLine()) continue;
    }
  }

 private:
  static constexpr const char kChanged[] = "the file has changed while it was compiled";
  using Lines = std::span<const uint32_t>;  // the positions of those that are to come

  // Opens a new search each time, so an additional set is tried with the base alone and not with
  // the sets before it.
  void Open(const std::string& name, const AdditionalSet* additional) {
    KXStatus status = LL2Search::Open(name.c_str(), folder_.c_str(), nullptr, &search_);
    if (status == 0 && additional != nullptr) {
      status = search_->AddSet(additional->name.c_str(), folder_.c_str());
    }
    if (status != 0) throw InputError(std::string("the new files: ") + KXErrorText(status));
  }
  // Returns the positions that are left, for the next block with the same ones. Line and record
  // are filled anew in each round.
  Lines Compare(const ElementOrder& order, Lines lines, bool is_additional) {
    AddressParser parser(order, set_.scheme);
    AddressLine line;
    LL2Data record;
    for (; input_.NextLine(); lines = lines.subspan(1)) {
      // More lines than positions: the input grew since it was compiled.
      if (lines.empty()) throw InputError(kChanged);
      parser.Parse(input_.Line(), line);
      // The record is compared only if it could be fetched. Both failures give the same message.
      if (search_->GetDataAt(lines[0], &record) != 0 ||
          !Comparison(record, is_additional).Holds(line)) {
        throw InputError("the address was not written as it stands here, at position " +
                         std::to_string(lines[0]));
      }
    }
    return lines;
  }

  InputFile& input_;
  const DataSet& set_;
  const std::filesystem::path& folder_;
  std::unique_ptr<LL2Search> search_;
};

}  // namespace

void ReadBack(InputFile& input, const DataSet& set, const std::filesystem::path& folder) {
  input.WithPlaces([&] { Reader(input, set, folder).Read(); });
}

}  // namespace lldbuild
