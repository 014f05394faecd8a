// An engine for tests of the framework, and a catalogue with it. It asks the framework's own server
// for everything below the root that fits the text, and says "collect". Only tests include this.
#pragma once

#include "engine/format/addenza/addenza_server.h"
#include "engine/format/formatted_address.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/catalogue.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/base/prompt_set.h"
#include "engine/framework/base/search_wire.h"
#include "engine/framework/server/glue.h"
#include "engine/transport/housekeeping/housekeeping_server.h"

namespace framework {

class TestEngine : public UFEngineClient {
 public:
  static constexpr uint32_t kFirstField = 1;

  // Lets a test change what the engine says of an entry, or of the whole search.
  struct Script {
    std::function<void(UFEngineResult&)> result = {};
    std::function<void(UFEngineResultCount&)> count = {};
    KXStatus search_status = 0;
  };

  TestEngine(COMConnection* connection, const Script* script)
      : connection_(connection), script_(script) {}

  using UFEngineClient::Dispatch;

  KXStatus Dispatch(UFEngineSearch& request) override {
    ByteWriter body;
    wire::Write(
        wire::Search{.text = std::string(request.text), .positions = {0}, .threshold = 5000}, body);
    auto keep = [this](COMConnection&, const COMMessage& reply) {
      return reply.code == wire::kSearchReply ? wire::Read(reply.bytes, &found_) : 0;
    };
    RETURN_IF_ERROR(COMDispatch(COMTransact{.connection = connection_,
                                            .code = wire::kSearch,
                                            .parameter = wire::kVersion,
                                            .bytes = body.View(),
                                            .reply = keep}));
    return script_->search_status;
  }
  // The value of the view's first field is what it searches for.
  KXStatus Dispatch(UFEngineTemplateSearch& request) override {
    request.search.text = *request.view->Value(kFirstField);
    return Dispatch(request.search);
  }
  KXStatus Dispatch(UFEngineEndSearch&) override {
    found_ = {};
    return 0;
  }
  KXStatus Dispatch(UFEngineResultCount& request) override {
    request.held = request.found = static_cast<uint32_t>(found_.entries.size());
    request.collect = true;
    if (script_->count) script_->count(request);
    return 0;
  }
  KXStatus Dispatch(UFEngineResult& request) override {
    const wire::ReplyEntry& found = found_.entries.at(request.index);
    request.data = &found.data;
    request.score = 100;
    if ((found.flags & wire::kLeaf) != 0 || ChosenRun(found.data)) request.flags = entry::kBottom;
    if (script_->result) script_->result(request);
    return 0;
  }
  KXStatus Dispatch(UFEngineFormatEntry& request) override {
    formatted_.lines = {{"Entry " + std::to_string(request.index)}};
    request.address = &formatted_;
    return 0;
  }

 private:
  COMConnection* connection_;
  const Script* script_;
  wire::Reply found_;
  KXFAddr formatted_;
};

// It answers as single line and as verification; the latter is usable only for GBR.
inline UFCatalogue TestCatalogue(const TestEngine::Script* script) {
  auto information = [](UFEngineInformation& request) {
    request.usable = request.number == kSingleLineEngine || request.data_map->name == "GBR";
    request.name = "Test " + std::to_string(request.number);
    return 0;
  };
  auto create = [script](UFEngineCreate& request) {
    request.client = std::make_unique<TestEngine>(request.connection, script);
    return 0;
  };
  return {.engines = {{kSingleLineEngine, information, create},
                      {kVerificationEngine, information, create}},
          .servers = {HKGInit, DS2RegisterServer, USGRegister}};
}

}  // namespace framework
