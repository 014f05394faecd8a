// Chains of handlers by which the kernel asks the modules above it. A module links a node of its
// own, a static object, once per process; the chains survive a kernel stop. Chains are called
// newest first, without any lock, so a handler may link and unlink nodes.
#pragma once

#include <mutex>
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
  KXHookNode* next = nullptr;
};

template <typename Handler>
class KXHookChain {
 public:
  // The handlers at this moment, newest first.
  std::vector<Handler> Handlers() const {
    std::lock_guard guard(KXChainLock());
    std::vector<Handler> handlers;
    for (const auto* node = first_; node != nullptr; node = node->next) {
      handlers.push_back(node->handler);
    }
    return handlers;
  }
  // Links the node at the front; one that is linked already only gets the new handler; none unlinks
  // it.
  void Register(KXHookNode<Handler>& node, Handler handler) {
    std::lock_guard guard(KXChainLock());
    KXHookNode<Handler>** place = &first_;
    while (*place != nullptr && *place != &node) place = &(*place)->next;
    const bool linked = *place != nullptr;
    if (handler == nullptr) {
      if (linked) *place = node.next;
    } else if (!linked) {
      node.next = first_;
      first_ = &node;
    }
    node.handler = handler;
  }

 private:
  KXHookNode<Handler>* first_ = nullptr;
};

// The text of a code, or null for one of another module. It must stay valid: a constant, or a
// buffer of the thread.
using KXTextHandler = const char* (*)(KXStatus code, uint16_t language);
using KXLevelHandler = uint16_t (*)(KXStatus code);  // 0: no opinion
using KXLanguageHandler = void (*)();
using KXStopHandler = KXStatus (*)(int notice);  // 1: the kernel is stopping
using KXSystemInfoHandler = void (*)(KXList* lines);

KXHookChain<KXTextHandler>& KXChainText();
KXHookChain<KXLevelHandler>& KXChainLevel();
KXHookChain<KXLanguageHandler>& KXChainLanguage();
KXHookChain<KXStopHandler>& KXChainStop();
KXHookChain<KXSystemInfoHandler>& KXChainSystemInfo();

// The texts and levels of a module's codes. A constant beside the texts makes them known as soon as
// the program runs: people look codes up before they use the module.
class KXModuleTexts {
 public:
  explicit KXModuleTexts(KXTextHandler text, KXLevelHandler level = nullptr) {
    KXChainText().Register(text_, text);
    KXChainLevel().Register(level_, level);
  }
  KXModuleTexts(const KXModuleTexts&) = delete;
  KXModuleTexts& operator=(const KXModuleTexts&) = delete;

 private:
  KXHookNode<KXTextHandler> text_;
  KXHookNode<KXLevelHandler> level_;
};

template <typename Handler>
KXStatus KXHookRegister(KXHookChain<Handler>& chain, KXHookNode<Handler>& node,
                        std::type_identity_t<Handler> handler) {
  chain.Register(node, handler);
  return 0;
}
