// Any text as each of the scripts of a stage. What parses is put to the tokens of an address.
#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/scoring/stage_scripts/stage_scripts.h"
#include "engine/verification/matching/testing/test_engine.h"

// The engine is kept between inputs, so the address is typed and its tokens prepared anew each
// time. The same text is then tried as five kinds of script for stage 0.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static matching::TestEngine engine("GBR", "[Override.Velmora]\nScriptVar=a:OR($b,N)\n+b:SD\n");
  SLGInstance& instance = engine.instance;
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  engine.Type("Flat 2, 25 High Street, L:Anytown, C:AB1 2CD");
  SLGTextPrepareTokens(instance);

  // Without this, a script from the input before could remain in the stage and take part in this
  // run.
  instance.tables.stages.front() = {};
  (void)SLGParseEngineScript(text, &instance.tables.stages.front().engine);
  (void)SLGParseFilterScript(instance, 0, text);
  // The masks are applied only when the script was accepted, and the two steps below do likewise.
  if (SLGParseTermScript(instance, 0, text) == 0) SLGTextApplyStageTokenMasks(instance, 0);
  if (SLGParseEditDistanceScript(instance, 0, text) == 0) SLGStageEditDistance(instance, 0, 1);
  if (SLGParseMustHaveScript(instance, 0, text) == 0) SLGStageConditionsHold(instance, 0);
  return 0;
}
