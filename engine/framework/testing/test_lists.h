// Pick lists of the sample data without an instance: entries from the framework's server, with the
// settings and layouts of their data map. Only tests include this.
#pragma once

#include "engine/format/formatter.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/picklist/refinement.h"
#include "engine/framework/testing/test_search_server.h"
#include "engine/settings/settings.h"
#include "kernel/testing/test_kernel.h"

namespace framework {

// The constructor prepares one ListContext, Search and Street fill the base list from the server,
// and StepInto and Refine hang further lists on it. Lines and Entry sort and format a list in
// place. Search and Street release the base first, so lists and entries from an earlier call must
// not be used afterwards. The context points into the object itself, which therefore has to stay
// where it was built.
class TestLists {
 public:
  explicit TestLists(const char* map_name) {
    EXPECT_EQ(server.Select(map_name), 0);
    const auto environment = HKSAcquireDataEnvironment();
    const HKDataMap_t* map = HKHFindDataMap(map_name, environment->maps);
    DDFCreateInstance create{.data = map->base->settings, .language = "044"};
    EXPECT_EQ(DDFDispatch(create), 0);
    DDFGetRecord<settings::PickListRecord> record{.instance = create.instance.get()};
    EXPECT_EQ(DDFDispatch(record), 0);
    // Copied into the member, because the context keeps a pointer to it beyond the life of the
    // local request.
    settings = *record.record;
    EXPECT_EQ(settings::Fetch({create.instance.get()}, filters_), 0);
    EXPECT_EQ(settings::Fetch({create.instance.get()}, habits_), 0);
    FMTCreateInstance format{.settings = create.instance,
                             .data_map = {environment, map},
                             .language = "044",
                             .definition = map->base->settings};
    EXPECT_EQ(FMTDispatch(format), 0);
    // Has to be set before the two calls of Layout, which load through it. The context comes last,
    // since it takes plain pointers to all of these.
    formatter_ = format.instance;
    picklist_layout_ = Layout("Picklist", FMTPurpose::kPicklist);
    partial_layout_ = Layout("Partial", FMTPurpose::kPartial);
    context = {.formatter = formatter_.get(),
               .settings = &settings,
               .filters = filters_.get(),
               .habits = habits_.get(),
               .picklist_layout = picklist_layout_.get(),
               .partial_layout = partial_layout_.get(),
               .code = map_name,
               .expand_ranges = true,
               .groups_names = !map->additional.empty(),
               .base = &base};
  }

  // Everything that the words find, followed down to the addresses; a house stays one entry.
  UFPicklist& Search(const char* words) {
    // Naming kPremise is what makes the server follow its matches down to addresses. Street sends
    // no elements, so its matches stay as the text found them.
    const std::vector<DDFElementCode> all = {{datafiles::kPlace},
                                             {datafiles::kStreet},
                                             {datafiles::kPremise},
                                             {datafiles::kOrganisation},
                                             {datafiles::kName}};
    base.Release();
    Fill(base, server.Get(wire::Search{
                   .text = words, .positions = {0}, .elements = all, .threshold = 500}));
    return base;
  }
  // The list below the street that the words find.
  UFPicklist& Street(const char* words) {
    base.Release();
    Fill(base, server.Get(wire::Search{.text = words, .positions = {0}, .threshold = 500}));
    // Takes the first entry as the server sent it, before any sorting. If the words find nothing,
    // at() throws.
    return StepInto(*base.entries.at(0));
  }
  UFPicklist& StepInto(UFMatch& from) {
    UFPicklist& list = from.children;
    list.ptStepFrom = &from;
    list.ptParent = from.ptHead;
    // A list that is already filled is not asked for again, so a second step into the same entry
    // gives the same children.
    if (list.entries.empty()) Fill(list, server.Below(from.KeyPosition()));
    for (const LL2Object& object : from.ptData->objects) {
      for (const LL2Level& level : object.levels) {
        // Each tag of the entry stepped from is recorded as matched, so the new list knows which
        // elements its parent has already settled.
        for (const LL2Tag& tag : level.tags)
          AddMatchedElement(list, {object.type, level.number, tag.number});
      }
    }
    return list;
  }
  UFPicklist& Refine(UFPicklist& list, const char* text) {
    // The list owns its refinement. Refining it again destroys the former one, and references to
    // that become invalid.
    UFPicklist& refined = *(list.ptRefine = std::make_unique<UFPicklist>());
    refined.ptCrude = &list;
    refined.sSearch = text;
    refined.ptMatchedElem = list.ptMatchedElem;
    RefineEntries(context, list, text, refined);
    // Counted after RefineEntries has filled the list; before that there is nothing to count.
    refined.dwMatches = refined.dwExactMatches();
    return refined;
  }

  // The lines of the sorted list, with ">" behind an entry that is not final.
  std::vector<std::string> Lines(UFPicklist& list) {
    // Sorting and formatting change the list itself. The texts read below are there only after
    // FormatTexts.
    SortPicklist(context, list, {.merge = true});
    EXPECT_EQ(FormatTexts(context, list), 0);
    std::vector<std::string> lines;
    for (const auto& held : list.entries) {
      lines.push_back(held->sPicklist + (held->Is(entry::kBottom) ? "" : " >"));
    }
    return lines;
  }
  UFMatch& Entry(UFPicklist& list, std::string_view beginning) {
    // Called for its effect: it fills sPicklist and settles the order, so the first match is the
    // first in the sorted list.
    Lines(list);
    for (const auto& held : list.entries) {
      if (held->sPicklist.starts_with(beginning)) return *held;
    }
    throw std::out_of_range(std::string(beginning));
  }

  // Stands first because members are built in this order and destroyed in reverse: the kernel is
  // there before the server and outlasts everything else here.
  const TestKernel kernel;
  TestSearchServer server;
  settings::PickListRecord settings;
  ListContext context;
  UFPicklist base;

 private:
  std::unique_ptr<FMTLayoutSpec> Layout(const char* prefix, FMTPurpose purpose) const {
    FMTLoadVariationLayout load{.instance = formatter_.get(), .prefix = prefix, .purpose = purpose};
    EXPECT_EQ(FMTDispatch(load), 0);
    return std::move(load.layout);
  }
  // The reply is taken by value because the data of its entries are moved into the list.
  static void Fill(UFPicklist& list, wire::Reply reply) {
    for (wire::ReplyEntry& sent : reply.entries) {
      UFMatch& held = list.Add();
      const bool open = OpenRun(sent.data) != nullptr;
      held.dwFlags = LeafFlags(sent.data) | (open ? entry::kRange : 0);
      // An open run does not get kBottom here even if the server marks it as a leaf, so a test can
      // tell it from a final address.
      if (!open && (sent.flags & wire::kLeaf) != 0) held.dwFlags |= entry::kBottom;
      if (sent.data.FindObject(datafiles::kName) != nullptr) held.dwFlags |= entry::kPerson;
      // The position, like the flags above, has to be read before the next line moves the data
      // away.
      held.pdwDataObject = {GreatestPosition(sent.data)};
      held.ptData = std::make_unique<LL2Data>(std::move(sent.data));
    }
    // This is the server's total, which can differ from the number of entries held, for instance
    // when it is kTooMany.
    list.dwMatches = reply.head.total;
  }

  // These members own what the context points to.
  std::shared_ptr<const DDFBrenvikRecord> filters_;
  std::shared_ptr<const settings::Habits> habits_;
  std::shared_ptr<FMTInstance> formatter_;
  std::unique_ptr<FMTLayoutSpec> picklist_layout_, partial_layout_;
};

}  // namespace framework
