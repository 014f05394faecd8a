/*
 * Carries out each request by calling the LL2Search member that does the work and writing its
 * results into the same request. Apart from opening and closing, all operations pass through With,
 * which answers a null instance itself and runs the rest inside kernel::AtDoor. The requests for
 * one instance share its current position: the moves change it, and the requests for data, chain
 * and reference answer for wherever it stands. A request that opens a set must therefore come
 * first, and its start decides where the others begin.
 */
#include "engine/datafiles/dispatch.h"

#include "kernel/error.h"

namespace {

// Runs one operation of an opened instance.
template <typename Operation>
KXStatus With(LL2Search* search, Operation operation) {
  if (search == nullptr) return datafiles::ReportNotStarted();
  return kernel::AtDoor([&] { return operation(*search); });
}

}  // namespace

KXStatus LL2Dispatch(LL2OpenRequest& request) {
  return kernel::AtDoor([&] {
    // Held locally until the start position is accepted too. If either step fails, the new
    // instance is destroyed here and request.search keeps what it had. With 18 positions, a start
    // of 18 gives -2404 and no instance.
    std::unique_ptr<LL2Search> search;
    KXStatus status =
        LL2Search::Open(request.name, request.directory, request.cache, &search, &request.info);
    if (status == 0) status = search->SetPosition(request.start);
    if (status == 0) request.search = std::move(search);
    return status;
  });
}

KXStatus LL2Dispatch(LL2CloseRequest& request) {
  // Both a null pointer and an already empty one give 0, so closing twice does no harm.
  if (request.search != nullptr) request.search->reset();
  return 0;
}

KXStatus LL2Dispatch(LL2AddSetRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.AddSet(request.name, request.directory, request.cached_parts, &request.info);
  });
}

KXStatus LL2Dispatch(LL2AdditionalSetsRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    request.sets = search.AdditionalSets();
    request.position_limit = search.PositionLimit();
    request.megabytes = search.SizeInMegabytes();
    return KXStatus{0};
  });
}

KXStatus LL2Dispatch(LL2SetPositionRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.SetPosition(request.position, &request.object);
  });
}

KXStatus LL2Dispatch(LL2NextSiblingRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.NextSibling(&request.position, &request.object);
  });
}

KXStatus LL2Dispatch(LL2ParentRequest& request) {
  return With(request.search,
              [&](LL2Search& search) { return search.Parent(&request.position, &request.object); });
}

KXStatus LL2Dispatch(LL2FirstChildRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.FirstChild(&request.position, &request.object);
  });
}

KXStatus LL2Dispatch(LL2GetPositionDataRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.GetData(&request.data, request.above, request.merge_ranges);
  });
}

KXStatus LL2Dispatch(LL2ChainRequest& request) {
  return With(request.search, [&](LL2Search& search) -> KXStatus {
    std::span<const uint32_t> chain;
    // The chain is copied out of the instance, and std::copy returns the place behind the last
    // entry, where the 0 goes. The array has kMaxDepth + 1 places, so a chain may have at most
    // kMaxDepth entries. A chain of 1, 2, 3 becomes 1, 2, 3, 0 with a count of 4.
    RETURN_IF_ERROR(search.Chain(&chain));
    *std::copy(chain.begin(), chain.end(), request.positions.begin()) = 0;
    request.count = static_cast<uint32_t>(chain.size()) + 1;
    return 0;
  });
}

KXStatus LL2Dispatch(LL2PositionsToShowRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.PositionsToShow(request.positions, &request.shown);
  });
}

KXStatus LL2Dispatch(LL2LinkedSetsRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.GetLinkedSets(request.position, &request.sets);
  });
}

KXStatus LL2Dispatch(LL2RelatedDataRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    // The source must not be null: it is dereferenced here, and With looks at the instance only.
    return search.GetRelatedData(*request.source, request.option, &request.data, &request.found);
  });
}

KXStatus LL2Dispatch(LL2IsCompleteRequest& request) {
  return With(request.search, [&](LL2Search& search) {
    return search.IsComplete(request.position, &request.complete);
  });
}

KXStatus LL2CurrentDataRef(LL2Search* search, LL2DataRef& reference) {
  return With(search, [&](LL2Search& opened) { return opened.CurrentDataRef(&reference); });
}
