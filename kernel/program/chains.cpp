#include "kernel/program/chains.h"

namespace {

// Constants of the program's start without a destructor: threads still come here while it ends.
constinit KXHookChain<KXTextHandler> text_chain;
constinit KXHookChain<KXLevelHandler> level_chain;
constinit KXHookChain<KXLanguageHandler> language_chain;
constinit KXHookChain<KXStopHandler> stop_chain;
constinit KXHookChain<KXSystemInfoHandler> system_info_chain;

}  // namespace

KXLock& KXChainLock() {
  constinit static KXLock lock;
  return lock;
}

KXHookChain<KXTextHandler>& KXChainText() { return text_chain; }
KXHookChain<KXLevelHandler>& KXChainLevel() { return level_chain; }
KXHookChain<KXLanguageHandler>& KXChainLanguage() { return language_chain; }
KXHookChain<KXStopHandler>& KXChainStop() { return stop_chain; }
KXHookChain<KXSystemInfoHandler>& KXChainSystemInfo() { return system_info_chain; }
