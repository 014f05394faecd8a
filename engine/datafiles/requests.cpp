/*
 * Each overload unpacks one request and hands its fields to the function that does the work,
 * writing results back into the request or through its pointers. Work that builds buffers, records
 * or codes runs inside kernel::AtDoor; the restart and the range test run outside it and return 0.
 */
#include "engine/datafiles/requests.h"

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/search_instance.h"
#include "kernel/error.h"

KXStatus LL2Dispatch(LL2PackRequest& request) {
  return kernel::AtDoor([&] {
    datafiles::PackData(*request.buffer, request.data, request.object_mask);
    return KXStatus{0};
  });
}

KXStatus LL2Dispatch(LL2PackReusingRequest& request) {
  return kernel::AtDoor([&] {
    // A named local, so that it lives until PackData has returned.
    KXAllocating what("Couldn't reallocate return buffer");
    request.reuse->PackData(*request.buffer, request.data, request.object_mask);
    return KXStatus{0};
  });
}

KXStatus LL2Dispatch(LL2RestartReuseRequest& request) {
  request.reuse->Restart();
  return 0;
}

KXStatus LL2Dispatch(LL2InRangeRequest& request) {
  // A record takes precedence: the text is then ignored.
  request.inside = request.data != nullptr
                       ? datafiles::InRange(*request.range, *request.data, request.element)
                       : datafiles::InRange(*request.range, request.text, request.element);
  return 0;
}

KXStatus LL2Dispatch(LL2MergeRequest& request) {
  return kernel::AtDoor([&] {
    // The order matters. Cutting comes before merging, so it touches levels of the source alone,
    // and expanding comes last, so it works on the merged record.
    request.data = *request.source;
    if (request.cut != 0) datafiles::CutData(request.data, request.cut);
    if (request.other != nullptr) datafiles::MergeData(request.data, *request.other);
    if (request.expand != nullptr) datafiles::ExpandRange(request.data, *request.expand);
    return KXStatus{0};
  });
}

KXStatus LL2Dispatch(LL2CodeTextRequest& request) {
  return kernel::AtDoor([&] {
    // Declared out here because `data` may point to it until CodeText is done.
    LL2Data current;
    const LL2Data* data = request.data;
    if (data == nullptr) {
      if (request.search == nullptr) return datafiles::ReportNotStarted();
      RETURN_IF_ERROR(request.search->GetData(&current));
      data = &current;
    }
    return datafiles::CodeText(*data, request.scheme, request.variant, request.parameter,
                               &request.text);
  });
}

KXStatus LL2Dispatch(LL2AncillaryRequest& request) {
  return kernel::AtDoor([&] {
    return datafiles::AncillaryFromCode(*request.level, request.code, request.scheme,
                                        request.parameter);
  });
}
