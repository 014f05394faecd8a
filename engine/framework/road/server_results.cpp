// Requests to the framework's server, and how its replies become the entries of the current list.
#include <algorithm>

#include "engine/framework/picklist/grouping.h"
#include "engine/framework/picklist/premise_ranges.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

// The flags of an entry that stands for a premise the data cannot tell. It has both kBottom and
// kCantSelect, so StepInOwnList refuses to step into it.
constexpr uint32_t kUnknownPremise = entry::kDummy | entry::kCantSelect | entry::kBottom;

// Hands the server's progress to the progress callback, whose answer of false asks for a stop. The
// stop goes back as a message over the same connection and does not itself end AskServer's
// transaction; FillFromServer finds bCancelled afterwards and drops the entries.
void RelayProgress(UFInstance& instance, COMConnection& server, const COMMessage& message) {
  static constexpr uint8_t kStop[] = {'X', 0};
  // The copy supplies the terminating zero that c_str() promises; the message is a run of bytes
  // that need not end in one.
  const std::string text(message.bytes.begin(), message.bytes.end());
  if (instance.progress(progress::kScanning, "",
                        static_cast<uint32_t>(KXStrToLong(text.c_str())))) {
    return;
  }
  instance.search.bCancelled = true;
  (void)COMDispatch(COMContinue{.connection = &server, .bytes = kStop});  // the transaction tells
}

// Sends one request and decodes the answer into reply. A failed transaction is told first, then
// the status of decoding; a transaction that brought neither a data nor a search reply counts as
// malformed. The current list is not touched here, which lets callers ask about an entry while
// that list is in use.
template <typename Request>
KXStatus AskServer(UFInstance& instance, uint32_t code, const Request& request,
                   wire::Reply* reply) {
  ByteWriter body;
  wire::Write(request, body);
  // Empty until a reply arrives, which tells a missing reply from one that was decoded with status
  // 0.
  std::optional<KXStatus> decoded;
  auto receive = [&](COMConnection& server, const COMMessage& message) {
    if (message.code == wire::kProgress) RelayProgress(instance, server, message);
    if (message.code == wire::kDataReply || message.code == wire::kSearchReply) {
      decoded = kernel::AtDoor([&] {
        KXAllocating what("Couldn't allocate return buffer");
        return wire::Read(message.bytes, reply);
      });
    }
    // A decoding failure is kept in decoded instead of being returned here, and is told once the
    // transaction is over.
    return 0;
  };
  RETURN_IF_ERROR(COMDispatch(COMTransact{.connection = instance.connection.get(),
                                          .code = code,
                                          .parameter = wire::kVersion,
                                          .bytes = body.View(),
                                          .reply = std::ref(receive)}));
  return decoded ? *decoded : KXReportError(transport::kMalformedMessage);
}

// Works out the flags from the reply and the entry's own data. A leaf range without a chosen run
// gets kRange alone if bExpandRanges is set, and kRange, kCantSelect and kBottom if it is not.
// With a chosen run it gets kRange, kResolvedRange and kBottom.
uint32_t EntryFlagsOf(const Selection& data, const wire::ReplyEntry& found) {
  auto has = [&](uint32_t flag) { return (found.flags & flag) != 0; };
  const uint32_t bottom = has(wire::kLeaf) ? entry::kBottom : 0;
  uint32_t flags = bottom;
  if (IsRangeEntry(found.data)) {
    // Replaces kBottom instead of adding to it: a range that can be expanded still has a choice
    // below it, even where the server calls it a leaf.
    flags = entry::kRange;
    if (ChosenRun(found.data) != nullptr) {
      flags |= entry::kResolvedRange | entry::kBottom;
    } else if (!data.bExpandRanges) {
      // Where the server reports no leaf, this leaves kRange and kCantSelect without kBottom, the
      // combination that AllowReferredRange may open again.
      flags |= entry::kCantSelect | bottom;
    }
  }
  if (has(wire::kAmbiguous)) flags |= entry::kCantSearch;
  if (has(wire::kOtherName)) flags |= entry::kAliasMatch;
  if (has(wire::kMoreBelow)) {
    flags |= entry::kBaseAddress;
  } else if (has(wire::kDeliveryPoint)) {
    flags |= entry::kAddressLeaf;
  }
  if (UFFindObject(found.data, datafiles::kName) != nullptr) flags |= entry::kPerson;

  if (!data.bDataIncomplete || !FMTIsPremiseUnknown(data.Common(), found.data)) return flags;
  // An entry with kDescended gives up the flags gathered so far for those of an unknown premise.
  // Another one loses just kBottom, as its premise is still open.
  return has(wire::kDescended) ? kUnknownPremise : flags & ~entry::kBottom;
}

void AddFoundEntry(const Selection& data, UFPicklist& list, wire::ReplyEntry& found) {
  KXAllocating what("Allocating for data pointer");
  UFMatch& added = list.Add();
  added.dwFlags = EntryFlagsOf(data, found);
  added.wScore = added.wUnadjustedScore = found.score;
  added.bAllowRangeSuffix = (found.flags & wire::kSuffixTyped) != 0;
  // Keeps the server's word on leaves, even where EntryFlagsOf has left kBottom out.
  added.nothing_below = (found.flags & wire::kLeaf) != 0;
  // The flags and the position have to be read before the next line moves found.data away.
  added.pdwDataObject = {GreatestPosition(found.data)};
  added.ptData = std::make_unique<LL2Data>(std::move(found.data));
}

// Incomplete data may lack the very premise that is typed, so the street stands in for it.
void AddUnknownPremise(const Selection& data, UFPicklist& list) {
  const UFMatch* street = NearestStepFrom(list);
  // Without a step that has data the list stays empty, with dwMatches at 0.
  if (street == nullptr || street->ptData == nullptr) return;
  if (!FMTIsPremiseUnknown(data.Common(), *street->ptData)) return;
  KXAllocating what("allocating dummy match");
  UFMatch& dummy = list.Add();
  dummy.dwFlags = kUnknownPremise;
  // A copy, because the street remains an entry of its own list.
  dummy.ptData = std::make_unique<LL2Data>(*street->ptData);
  dummy.pdwDataObject = street->pdwDataObject;
  list.dwMatches = 1;
  list.Filled(Extent::kWhole);
}

// Replaces the contents of the current list with the server's answer. The reply is gathered apart,
// so the list keeps its old entries if asking fails.
template <typename Request>
KXStatus FillFromServer(UFInstance& instance, uint32_t code, const Request& request) {
  wire::Reply reply;
  RETURN_IF_ERROR(AskServer(instance, code, request, &reply));
  const Selection& data = *instance.data;
  UFPicklist& list = *instance.current;
  list.ptRefine.reset();
  list.entries.clear();
  for (wire::ReplyEntry& found : reply.entries) AddFoundEntry(data, list, found);
  // The total may exceed what was sent, but dwMatches must not fall below the list's own count: a
  // total of 250 with 100 exact matches gives 250, a total of 0 with 3 gives 3.
  list.dwMatches = std::max(reply.head.total, list.dwExactMatches());

  // What a stopped scan has found is not all there is: the next text is searched again.
  if (instance.search.bCancelled) {
    list.entries.clear();
    list.dwMatches = wire::kTooMany;
  }
  // With 100 exact matches, a total of 100 makes the list whole and one of 250 makes it a part. A
  // total of 250 without entries is merely counted, and 0 of 0 is whole.
  list.Filled(list.dwMatches <= list.dwExactMatches() ? Extent::kWhole
              : list.entries.empty()                  ? Extent::kCounted
                                                      : Extent::kPart);
  if (list.dwMatches == 0 && data.bDataIncomplete) AddUnknownPremise(data, list);
  return 0;
}

wire::GetData DataRequest(const UFInstance& instance, wire::DataMode mode,
                          std::span<const uint32_t> positions, bool without_limit) {
  using namespace datafiles;
  const Selection& data = *instance.data;
  wire::GetData request{.mode = mode,
                        .threshold = without_limit ? wire::kNoLimit : instance.options.dwThreshold,
                        .hierarchical = data.IsHierarchical(),
                        .matching_option = data.bExpandRanges,
                        .step_option = data.bDataIncomplete,
                        .positions = {positions.begin(), positions.end()}};
  // Below a place or a postcode the next thing to choose is no premise yet.
  const UFMatch* above = instance.current->ptStepFrom;
  // With no entry above, or one that already has a street or a premise level, the request names no
  // elements.
  if (above != nullptr && above->ptData != nullptr && !HasStreet(*above->ptData) &&
      !HasPremiseLevel(*above->ptData)) {
    request.elements = {{kStreet}, {kPoBox}, {kOrganisation}, {kPlace}};
  }
  return request;
}

// Whether an additional set of the United States has the typed premise below a range.
KXStatus IsKnownBelowRange(UFInstance& instance, const UFMatch& range, bool* known) {
  const bool wants_names = instance.data->code == "USN";
  wire::Reply reply;
  // The answer is read from the entries and not from the total, so the request sets no threshold.
  RETURN_IF_ERROR(AskServer(instance, wire::kSearch,
                            wire::Search{.text = instance.search.sSearch,
                                         .positions = range.pdwDataObject,
                                         .threshold = wire::kNoLimit},
                            &reply));
  *known = std::ranges::any_of(reply.entries, [&](const wire::ReplyEntry& found) {
    return kernel::EqualNoCase(found.data.data_set, wants_names ? "USANAM" : "USAENH");
  });
  return 0;
}

// A range that cannot be expanded was referred to because something in it could be chosen.
KXStatus AllowReferredRange(UFInstance& instance, UFMatch& match) {
  constexpr uint32_t kClosedRange = entry::kRange | entry::kCantSelect;
  // Passes by open ranges, which lack kCantSelect, and those with kBottom, which have nothing to
  // step into.
  if ((match.dwFlags & (kClosedRange | entry::kBottom)) != kClosedRange) return 0;
  // Starts as true, so that outside USE and USN the range is opened without asking the server. If
  // asking fails, it stays closed.
  bool known = true;
  if (instance.data->code == "USE" || instance.data->code == "USN") {
    RETURN_IF_ERROR(IsKnownBelowRange(instance, match, &known));
  }
  if (known) match.dwFlags &= ~entry::kCantSelect;
  return 0;
}

// Grouping starts from the entry that was stepped into, for which the first parent stands in.
KXStatus GroupBelowParent(UFInstance& instance, std::span<const uint32_t> parents) {
  UFPicklist& list = *instance.current;
  UFMatch parent;
  parent.ptData = std::make_unique<LL2Data>();
  // Fetched before ptStepFrom is exchanged, so that a failure can return at once with the list as
  // it was.
  if (!parents.empty()) RETURN_IF_ERROR(FetchAddressAt(instance, parents[0], parent.ptData.get()));
  const ListContext context = ListContextOf(instance);
  UFMatch* const own = std::exchange(list.ptStepFrom, &parent);
  // The status is held until the list has its own ptStepFrom back; a pointer to the local parent
  // would dangle after the return.
  const KXStatus status = kernel::AtDoor([&] {
    GroupPicklist(context, list);
    return 0;
  });
  list.ptStepFrom = own;
  return status;
}

}  // namespace

KXStatus SearchAtServer(UFInstance& instance, const wire::Search& request) {
  return FillFromServer(instance, wire::kSearch, request);
}

KXStatus ufin_GetDataFromServer(UFInstance& instance, wire::DataMode mode,
                                std::span<const uint32_t> positions, bool without_limit) {
  // The status is held so that failures are traced too.
  const KXStatus status = FillFromServer(instance, wire::kGetData,
                                         DataRequest(instance, mode, positions, without_limit));
  TraceDump(instance, "ufin_GetDataFromServer");
  return status;
}

KXStatus FetchAddressAt(UFInstance& instance, uint32_t position, LL2Data* address) {
  wire::Reply reply;
  RETURN_IF_ERROR(AskServer(instance, wire::kGetData,
                            DataRequest(instance, wire::DataMode::kAddress, {&position, 1}, false),
                            &reply));
  // A reply that decodes well may still lack the address; then neither address nor reply_status is
  // changed.
  if (!reply.address) return KXReportError(transport::kMalformedMessage);
  instance.reply_status = static_cast<uint8_t>(reply.head.reset_mark);
  *address = std::move(*reply.address);
  return 0;
}

KXStatus FetchEntriesAt(UFInstance& instance, std::span<const uint32_t> positions) {
  RETURN_IF_ERROR(ufin_GetDataFromServer(instance, wire::DataMode::kExpand, positions, true));
  UFPicklist& list = *instance.current;
  // Fewer entries than positions may mean repeats: positions 7, 7 and 9 can come back as two
  // entries.
  if (list.entries.size() < positions.size()) DuplicateForRepeatedPositions(list, positions);
  return 0;
}

KXStatus FetchEntryWithParents(UFInstance& instance, std::span<const uint32_t> positions,
                               std::span<const uint32_t> parents) {
  wire::GetData request = DataRequest(instance, wire::DataMode::kExpand, positions, true);
  // Set even when parents is empty, unlike in the requests of ufin_GetDataFromServer, and before
  // Code() is asked.
  request.parents.emplace(parents.begin(), parents.end());
  RETURN_IF_ERROR(FillFromServer(instance, request.Code(), request));

  UFPicklist& list = *instance.current;
  Entries& found = list.entries;
  MergeEqualAddresses(list);
  // Three positions that leave two entries without parents become one entry; a single position
  // that gives two keeps both.
  if (found.size() > 1 && parents.empty() && positions.size() >= found.size()) {
    for (size_t i = 1; i < found.size(); ++i) MergeEntry(instance, *found[0], *found[i]);
    found.resize(1);
    list.dwMatches = 1;
  }
  const bool groups = found.size() > 1 && !instance.search.Has(search_flag::kFlattened) &&
                      ListHoldsObjects(list, MaskOf({datafiles::kPremise, datafiles::kName}));
  if (groups) RETURN_IF_ERROR(GroupBelowParent(instance, parents));
  // Counted anew, since merging and grouping may both have changed the entries.
  return found.size() == 1 && parents.empty() ? AllowReferredRange(instance, *found[0]) : 0;
}

}  // namespace framework
