// The first stage of a typedown search: from a text to the places and postcodes that begin with it,
// over the indexes of the base set and of all additional sets.
#include <algorithm>

#include "engine/indexes/typedown/instance.h"
#include "kernel/error.h"

namespace typedown {
namespace {

// Reads the records of a stage link into the instance, with the positions of the joined tree.
bool ReadLinkRecords(TIXInstance& instance, uint16_t index_number, uint32_t link) {
  const TIXIndex& index = instance.indexes[index_number];
  if (!index.area.ReadLink(link, &instance.link_records)) return false;
  for (TIXStageLink& record : instance.link_records) {
    for (TIXDataObject& object : record.objects) {
      object.position = index.Shown(object.position);
      object.first_box = index.Shown(object.first_box);
      if (instance.search->Tree().PartOf(object.position) == nullptr) return false;
    }
  }
  return true;
}

// Whether two results are one key at the same places, seen in the indexes of different sets.
bool AreTwins(const TIXStageResult& known, const TIXStageResult& found) {
  const TIXLinkInfo &a = known.links.front(), &b = found.links.front();
  return a.index != b.index && a.link_number == b.link_number && known.text == found.text &&
         std::ranges::equal(known.objects, found.objects, {}, &TIXDataObject::position,
                            &TIXDataObject::position);
}

void SetWhatIsMissingBelow(TIXStageResult& result) {
  auto has_list = [&](size_t kind) {
    return std::ranges::any_of(
        result.links, [kind](const TIXLinkInfo& link) { return link.lists[kind] != kNoList; });
  };
  const bool has_counted_boxes =
      std::ranges::any_of(result.objects, [](const auto& object) { return object.boxes != 0; });
  result.flags = (has_list(kStreets) ? 0 : kNoStreetsBelow) |
                 (has_list(kOrganisations) ? 0 : kNoOrganisationsBelow) |
                 (has_list(kBoxes) || has_counted_boxes ? 0 : kNoBoxesBelow);
}

// Adds the result of one link record, or lets its twin among those from `first` on absorb it.
void TIXBuildStageResult(std::vector<TIXStageResult>& results, size_t first, const TIXMatch& key,
                         uint32_t link_number, TIXStageLink& record) {
  KXAllocating what("TIX : allocating stage one results");
  TIXStageResult found{.text = key.text,
                       .objects = std::move(record.objects),
                       .exact = key.exact,
                       .links = {{key.index, record.lists, key.link, link_number}}};
  auto twin = std::find_if(results.begin() + static_cast<ptrdiff_t>(first), results.end(),
                           [&](const TIXStageResult& known) { return AreTwins(known, found); });
  if (twin == results.end()) return SetWhatIsMissingBelow(results.emplace_back(std::move(found)));

  twin->links.push_back(found.links.front());
  for (size_t i = 0; i < found.objects.size(); ++i) {
    twin->objects[i].is_target = twin->objects[i].is_target && found.objects[i].is_target;
    twin->objects[i].boxes += found.objects[i].boxes;
  }
  SetWhatIsMissingBelow(*twin);
}

class FirstStage {
 public:
  explicit FirstStage(TIXSearchRequest& request)
      : request_(request),
        instance_(*request.instance),
        limit_(std::min(request.limit, kHighestLimit)) {}

  KXStatus Search() {
    instance_.results.clear();
    RETURN_IF_ERROR(TIXWalkKeys());

    const bool lists_all = request_.total <= limit_;
    for (const TIXMatch& key : instance_.keys) {
      if (!lists_all && !key.exact) continue;
      const size_t before = instance_.results.size();
      RETURN_IF_ERROR(AddResults(key));
      if (instance_.results.size() == before && first_of_text_ == before) --request_.total;
    }
    if (!lists_all) return 0;

    request_.total = static_cast<uint32_t>(instance_.results.size());
    if (request_.total > limit_) {
      std::erase_if(instance_.results, [](const TIXStageResult& result) { return !result.exact; });
    }
    return 0;
  }

 private:
  // Collects the keys of all indexes in ascending order.
  KXStatus TIXWalkKeys() {
    std::vector<TIXMatch>& keys = instance_.keys;
    keys.clear();
    request_.total = 0;
    uint16_t index = 0;
    const indexes::KeyTreeSearch::Visitor keep = [this, &index](const auto& key, bool exact) {
      KXAllocating what("Couldn't allocate match block");
      ++request_.total;
      if (exact || instance_.keys.size() < limit_) {
        instance_.keys.push_back({std::string(key.Text()), exact, index, key.value});
      }
      return 0;
    };
    for (; index < instance_.indexes.size(); ++index) {
      if (!instance_.indexes[index].is_present) continue;
      if (instance_.key_search.Run(instance_.indexes[index].area.Keys(), request_.text, limit_,
                                   request_.total, keep) != 0) {
        return ReportDamage("TIX : reading keys");
      }
    }
    if (!keys.empty() && keys.back().index != 0) {
      std::ranges::stable_sort(keys, [](const TIXMatch& a, const TIXMatch& b) {
        return indexes::CompareKeys(a.text, b.text) < 0;
      });
    }
    return 0;
  }

  // A key of the base set brings along its twins in the additional sets, which cost no place in the
  // list and so do not count against the limit.
  KXStatus AddResults(const TIXMatch& key) {
    const std::vector<TIXStageResult>& results = instance_.results;
    const bool is_new_text = first_of_text_ == results.size() ||
                             indexes::CompareKeys(results[first_of_text_].text, key.text) != 0;
    if (is_new_text) first_of_text_ = results.size();
    RETURN_IF_ERROR(AddLinkRecords(key));
    if (key.index != 0) return 0;

    for (uint16_t index = 1; index < instance_.indexes.size(); ++index) {
      std::optional<uint32_t> link;
      if (!instance_.indexes[index].area.Extension().Find(key.link, &link)) {
        return ReportDamage("TIX : failed to read stage link extension index node");
      }
      if (link) RETURN_IF_ERROR(AddLinkRecords({key.text, key.exact, index, *link}));
    }
    return 0;
  }

  KXStatus AddLinkRecords(const TIXMatch& key) {
    if (!ReadLinkRecords(instance_, key.index, key.link)) {
      return ReportDamage("TIX : reading stage link info");
    }
    for (uint32_t number = 0; number < instance_.link_records.size(); ++number) {
      TIXStageLink& record = instance_.link_records[number];
      RETURN_IF_ERROR(DropFailingObjects(record.objects));
      if (record.objects.empty()) continue;
      TIXBuildStageResult(instance_.results, first_of_text_, key, number, record);
    }
    return 0;
  }

  // One place that fulfils the constraint keeps the result, so only those before it are read.
  KXStatus DropFailingObjects(std::vector<TIXDataObject>& objects) {
    auto first = objects.begin();
    for (bool passes = false; first != objects.end(); ++first) {
      RETURN_IF_ERROR(TestConstraint(instance_, request_.constraint, first->position, &passes));
      if (passes) break;
    }
    objects.erase(objects.begin(), first);
    return 0;
  }

  TIXSearchRequest& request_;
  TIXInstance& instance_;
  const uint32_t limit_;
  size_t first_of_text_ = 0;  // the first result that may be a twin of the next one
};

}  // namespace

KXStatus SearchFirstStage(TIXSearchRequest& request) { return FirstStage(request).Search(); }

KXStatus TIXList(TIXListRequest& request) {
  TIXInstance& instance = *request.instance;
  instance.results.clear();
  for (const TIXLinkInfo& item : request.items) {
    const bool exists =
        item.index < instance.indexes.size() && instance.indexes[item.index].is_present &&
        ReadLinkRecords(instance, item.index, item.link) &&
        item.link_number < instance.link_records.size() && request.items.size() <= kHighestLimit;
    if (!exists) return KXReportError(kNoSuchResult, "TIX : no such stage link");
    TIXBuildStageResult(instance.results, 0, {{}, false, item.index, item.link}, item.link_number,
                        instance.link_records[item.link_number]);
  }
  return 0;
}

}  // namespace typedown
