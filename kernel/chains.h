// Chains of handlers by which the kernel asks the modules above it. A module links a node of its
// own, a static object, once per process; the chains survive a kernel stop. Chains are called
// newest first, without any lock, so a handler may link and unlink nodes.
#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

#include "kernel/thread.h"
#include "kernel/types.h"

struct KXList;

// Guards all chains.
KXLock& KXChainLock();

template <typename Handler>
struct KXHookNode {
  Handler handler = nullptr;
};

template <typename Handler>
class KXHookChain {
 public:
  // The handlers at this moment, newest first.
  std::vector<Handler> Handlers() const {
    std::lock_guard guard(KXChainLock());
    std::vector<Handler> handlers;
    for (const KXHookNode<Handler>* node : nodes_) handlers.push_back(node->handler);
    return handlers;
  }
  // Links the node at the front; one that is linked already only gets the new handler; none unlinks
  // it.
  void Register(KXHookNode<Handler>& node, Handler handler) {
    std::lock_guard guard(KXChainLock());
    auto place = std::find(nodes_.begin(), nodes_.end(), &node);
    if (handler == nullptr) {
      if (place != nodes_.end()) nodes_.erase(place);
    } else if (place == nodes_.end()) {
      nodes_.insert(nodes_.begin(), &node);
    }
    node.handler = handler;
  }

 private:
  std::vector<KXHookNode<Handler>*> nodes_;
};

using KXTextHandler = const char* (*)(KXStatus code, uint16_t language);  // null: not mine
using KXLevelHandler = uint16_t (*)(KXStatus code);                       // 0: no opinion
using KXLanguageHandler = void (*)();
using KXStopHandler = KXStatus (*)(int notice);  // 1: the kernel is stopping
using KXSystemInfoHandler = void (*)(KXList* lines);

KXHookChain<KXTextHandler>& KXChainText();
KXHookChain<KXLevelHandler>& KXChainLevel();
KXHookChain<KXLanguageHandler>& KXChainLanguage();
KXHookChain<KXStopHandler>& KXChainStop();
KXHookChain<KXSystemInfoHandler>& KXChainSystemInfo();

template <typename Handler>
KXStatus KXHookRegister(KXHookChain<Handler>& chain, KXHookNode<Handler>& node,
                        std::type_identity_t<Handler> handler) {
  chain.Register(node, handler);
  return 0;
}
