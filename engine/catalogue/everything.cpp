#include "engine/catalogue/everything.h"

#include "engine/catalogue/key_finder_engine.h"
#include "engine/format/addenza/addenza_server.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/server/glue.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/typing/key_finder/server.h"
#include "engine/typing/sagora/client.h"
#include "engine/typing/single_line/client.h"
#include "engine/typing/single_line/server.h"
#include "engine/typing/typedown/client.h"
#include "engine/typing/typedown/server.h"
#include "engine/verification/client/search/search_client.h"
#include "engine/verification/matching/core/driver/server.h"
#include "kernel/lasting.h"

namespace catalogue {
namespace {

// The row of an engine whose door is the overloaded function.
UFCatalogue::Engine Row(uint32_t number, KXStatus (*information)(UFEngineInformation&),
                        KXStatus (*create)(UFEngineCreate&)) {
  return {number, information, create};
}

struct Suite {
  UFCatalogue catalogue = {
      .engines =
          {
              Row(framework::kSingleLineEngine, BKCDispatch, BKCDispatch),
              Row(framework::kTypedownEngine, UTDDispatch, UTDDispatch),
              Row(framework::kBatchEngine, SLCDispatch, SLCDispatch),
              Row(framework::kVerificationEngine, SLCDispatch, SLCDispatch),
              Row(framework::kKeyFinderEngine, KeyFinderDispatch, KeyFinderDispatch),
              Row(framework::kSagoraEngine, ITMDispatch, ITMDispatch),
              Row(framework::kClassifyingEngine, ITMDispatch, ITMClassifyDispatch),
          },
      .servers =
          {
              HKGInit,
              DS2RegisterServer,
              BKGRegister,
              TIGRegister,
              KFSRegister,
              USGRegister,
              SLGRegisterModule,
          },
  };
};

}  // namespace

const UFCatalogue& Everything() { return kernel::OfProcess<Suite>().catalogue; }

}  // namespace catalogue
