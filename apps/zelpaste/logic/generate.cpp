/*
 * Collects the distinct names that an address line's element can take, by walking the address tree
 * on a worker thread. Prepare opens the data, turns the line into an element code and looks for a
 * depth that holds it; Start then walks down to the depth its caller chooses, and Finish waits and
 * hands over the names. While the walk runs, the two threads share only the atomics of the
 * progress record and the event. The set and the status may be read once that event is set, which
 * is why Finish waits first.
 */
#include "apps/zelpaste/logic/generate.h"

#include <cassert>

#include "apps/zelpaste/logic/item_analysis.h"
#include "engine/datafiles/search_instance.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

using datafiles::kNoSuchPosition;

// Goes through the tree depth first, down to a depth and without the root.
class TreeCursor {
 public:
  TreeCursor(LL2Search& search, size_t deepest) : search_(search), deepest_(deepest) {}

  [[nodiscard]] KXStatus LSTSetRoot() { return search_.SetPosition(0); }
  size_t Depth() const { return above_.size(); }
  uint16_t Object() const { return object_; }

  // Gives kNoSuchPosition behind the last position.
  [[nodiscard]] KXStatus Step() {
    // Children come first, then siblings, then the siblings of each ancestor. With A and B below
    // the root and A1 below A, the steps give A, A1, B and then the end. At the root the loop has
    // nothing to climb, so the root's own siblings are not visited, and a deepest depth of 0 ends
    // at once.
    if (Depth() < deepest_) {
      // Noted before FirstChild moves the search to another position.
      const uint32_t here = search_.Position();
      const KXStatus status = search_.FirstChild(nullptr, &object_);
      if (status == 0) above_.push_back(here);
      if (status != kNoSuchPosition) return status;
    }
    for (; !above_.empty(); above_.pop_back()) {
      const KXStatus status = search_.NextSibling(nullptr, &object_);
      if (status != kNoSuchPosition) return status;
      RETURN_IF_ERROR(search_.Parent());
    }
    return kNoSuchPosition;
  }

  // Without what stands above the position, which the walk has seen already.
  [[nodiscard]] KXStatus Read(LL2Data* data) { return search_.GetData(data, above_.back()); }

 private:
  LL2Search& search_;
  const size_t deepest_;
  // The positions of all ancestors, outermost first, so its size is the current depth: 0 at the
  // root, 1 for the root's children. It may change only together with a move of the search.
  std::vector<uint32_t> above_;
  uint16_t object_ = 0;
};

// Reaching the end is an expected answer and goes back unreported. Callers come here only with a
// status other than 0.
KXStatus ReportUnlessEnd(KXStatus status) {
  return status == kNoSuchPosition ? status : KXReportError(status, "Error traversing data");
}

void AddNames(std::string_view text, Outputs& outputs) {
  while (true) {
    std::string name(datafiles::FirstName(text));
    if (name.empty()) return;
    // Taken before the move empties the name. It also serves as an offset into text, which works
    // because replacing characters one for one keeps the length.
    const size_t end = name.size();
    std::ranges::replace(name, datafiles::kNextItem, ' ');
    outputs.insert(std::move(name));

    if (kernel::CharAt(text, end) != datafiles::kNextGroup) return;
    text.remove_prefix(end + 1);
  }
}

KXStatus ElementToGenerate(std::string_view address_line, DDFElementCode* element) {
  constexpr char kBadLine[] = "Error during address line parsing";
  const std::vector<std::string_view> items = ItemsOf(address_line);
  // Widths and titles in front are passed over, and only the first other item decides; whatever
  // follows it is ignored.
  const auto item = std::ranges::find_if_not(items, IsNeutralItem);
  if (item == items.end()) return KXReportError(kNotPossible, kBadLine);

  const int object = DDFObjectFromLetter(item->front());
  if (object != datafiles::kPlace && object != datafiles::kCountry) {
    // The returned status differs from the reported one, so that a caller can tell this case from
    // a line that cannot be parsed.
    KXReportError(kNotPossible, "Invalid object type to scan for");
    return kTooManyOutputs;
  }

  // The line counts from 1 and the code from 0: level 3 and tag 1 in the line become 2 and 0.
  const char level = kernel::CharAt(*item, 1), tag = kernel::CharAt(*item, 2);
  if (!kernel::IsDigit(level) || !kernel::IsDigit(tag))
    return KXReportError(kNotPossible, kBadLine);
  *element = {static_cast<uint16_t>(object), static_cast<uint16_t>(level - '1'),
              static_cast<uint16_t>(tag - '1')};
  return 0;
}

}  // namespace

// The thread works on this object through a plain pointer, so it must end before the members go.
// Without the stop, the wait would last for the rest of the walk.
Generation::~Generation() {
  Stop();
  Wait();
}

KXStatus Generation::Prepare(const LSTState& state) {
  const std::string& file = state.country.descriptionFile;
  if (file.empty()) return KXReportError(kFileNotFound, state.country.code);
  const std::string folder(file.c_str(), KXFileNamePart(file.c_str()));
  RETURN_IF_ERROR(LL2Search::Open(state.country.code.c_str(), folder.c_str(), nullptr, &search_));
  // At least 1, because Percent divides by it.
  position_limit_ = std::max(search_->PositionLimit(), 1u);

  RETURN_IF_ERROR(ElementToGenerate(state.addressLine, &element_));
  return LSTFindSearchLevel(*search_, element_, &depth_);
}

KXStatus Generation::Start(uint16_t depth) {
  assert(search_ && !is_running_);
  depth_ = depth;
  // The event has to exist before the thread that sets it. The running flag follows only after a
  // successful start, as Wait would otherwise block on an event that nothing sets.
  KXEventCreate(done_);
  RETURN_IF_ERROR(KXThreadStart(LSTGenerateThread, this));
  is_running_ = true;
  return 0;
}

void Generation::LSTGenerateThread(void* generation, void*) {
  Generation& self = *static_cast<Generation*>(generation);
  self.status_ = kernel::AtDoor([&] {
    const KXAllocating what("Cannot create list ghOutputTemp");
    return LSTWalkData(*self.search_, self.element_, self.depth_, self.ghOutputTemp,
                       self.progress_);
  });
  if (self.status_ != 0) KXReportError(self.status_, "Generation error");

  // The generation may be gone before the call that wakes its owner has returned.
  KXEvent done = self.done_;
  KXEventSet(done);
}

bool Generation::IsDone() { return !is_running_ || KXEventTest(done_, 0); }

// Positions are numbered in the order of the walk.
uint32_t Generation::Percent() const {
  // Widened first, since a position of 50,000,000 times 100 exceeds 32 bits. Position 300 of 1200
  // gives 25.
  return static_cast<uint32_t>(uint64_t{progress_.position} * 100 / position_limit_);
}

void Generation::Wait() {
  if (is_running_) KXEventWait(done_);
  // Makes a further Wait return at once, as when the destructor runs after Finish.
  is_running_ = false;
}

// The names are handed over whatever the status is, and a walk that was stopped gives 0 like a
// complete one.
KXStatus Generation::Finish(std::vector<std::string>* outputs) {
  Wait();
  const KXAllocating what("Cannot create list ghOutputText");
  outputs->assign(ghOutputTemp.begin(), ghOutputTemp.end());
  return status_;
}

// The set keeps names that differ only in case as separate entries; the stable sort leaves such
// names in their incoming order.
void SortWithoutCase(std::vector<std::string>& texts) {
  std::ranges::stable_sort(texts, [](const std::string& a, const std::string& b) {
    return kernel::CompareNoCase(a, b) < 0;
  });
}

std::optional<size_t> FirstDifference(const std::vector<std::string>& a,
                                      const std::vector<std::string>& b) {
  const auto [in_a, in_b] = std::ranges::mismatch(a, b, kernel::EqualNoCase);
  const size_t row = in_a - a.begin();
  if (in_a == a.end() && in_b == b.end()) return std::nullopt;
  const bool has_ended = in_a == a.end() || in_b == b.end();
  // Of Anytown, Newton against Anytown alone, the lists part at row 1, which the shorter one
  // lacks, so the answer is row 0. An empty list against a filled one gives 0 as well.
  return has_ended && row > 0 ? row - 1 : row;
}

}  // namespace zelpaste

// A null outputs only asks whether the element is there. The answer can be true although no name
// was added, as when the tag's text is empty.
bool LSTCollectTags(const LL2Data& data, const DDFElementCode& element,
                    zelpaste::Outputs* outputs) {
  if (data.objects.empty() || data.objects[0].type != element.object) return false;
  bool is_found = false;
  for (const LL2Level& level : data.objects[0].levels) {
    const LL2Tag* tag = level.number == element.level ? level.FindTag(element.tag) : nullptr;
    if (tag == nullptr) continue;
    is_found = true;
    if (outputs != nullptr) zelpaste::AddNames(tag->sTagData, *outputs);
  }
  return is_found;
}

KXStatus LSTFindSearchLevel(LL2Search& search, const DDFElementCode& element, uint16_t* depth) {
  zelpaste::TreeCursor cursor(search, datafiles::kMaxDepth);
  LL2Data data;
  KXStatus status = cursor.LSTSetRoot();
  // First means first in the order of the walk, which goes down before it goes sideways, so a
  // later branch may hold the element at a smaller depth.
  while (status == 0 && (status = cursor.Step()) == 0) {
    if (cursor.Object() != element.object) continue;
    status = cursor.Read(&data);
    if (status == 0 && LSTCollectTags(data, element, nullptr)) {
      *depth = static_cast<uint16_t>(cursor.Depth());
      return 0;
    }
  }
  return zelpaste::ReportUnlessEnd(status);
}

KXStatus LSTWalkData(LL2Search& search, const DDFElementCode& element, uint16_t depth,
                     zelpaste::Outputs& outputs, zelpaste::WalkProgress& progress) {
  zelpaste::TreeCursor cursor(search, depth);
  LL2Data data;
  KXStatus status = cursor.LSTSetRoot();
  while (status == 0 && !progress.stop && (status = cursor.Step()) == 0) {
    // Relaxed order is enough, because these numbers only show progress and no other data is read
    // on the strength of them.
    progress.position.store(search.Position(), std::memory_order_relaxed);
    if (cursor.Object() != element.object) continue;
    status = cursor.Read(&data);
    if (status == 0) LSTCollectTags(data, element, &outputs);
    progress.outputs.store(outputs.size(), std::memory_order_relaxed);
  }
  // Reaching the end of the data is the normal way to finish and counts as success.
  const bool has_failed = status != 0 && status != datafiles::kNoSuchPosition;
  return has_failed ? zelpaste::ReportUnlessEnd(status) : 0;
}
