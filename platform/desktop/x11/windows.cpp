#include "platform/desktop/x11/windows.h"

#include <poll.h>

#include <algorithm>
#include <array>
#include <span>
#include <thread>

#include "kernel/patient_clock.h"
#include "platform/desktop/process_status.h"
#include "platform/desktop/rest.h"

namespace desktop::x11 {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view kBlockedProperty = "_ZELHOOK_DISABLED";
constexpr uint32_t kIconicState = 3;
constexpr uint32_t kEveryWorkspace = 0xFFFFFFFF;
// Window managers obey a pager, which acts for the person, where they would refuse a program.
constexpr uint32_t kFromPager = 2;
constexpr uint32_t kToWindowManager =
    XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;

constexpr auto kLongestActivation = 1s;
constexpr auto kActivationRepeat = 100ms;
constexpr auto kFocusPoll = 2ms;
constexpr auto kRestPoll = 1ms;

bool SendMessage(Connection& x, xcb_window_t receiver, uint32_t mask, xcb_window_t about,
                 std::string_view type, const std::array<uint32_t, 3>& words) {
  xcb_client_message_event_t event = {};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = about;
  event.type = x.Atom(type);
  std::ranges::copy(words, event.data.data32);
  return x.Succeeded(xcb_send_event_checked(x.Get(), false, receiver, mask,
                                            reinterpret_cast<const char*>(&event)));
}

bool Lists(Connection& x, const std::vector<uint32_t>& atoms, std::string_view name) {
  return std::ranges::count(atoms, x.Atom(name)) != 0;
}

WindowKind KindOf(Connection& x, xcb_window_t id) {
  const std::vector<uint32_t> types = x.Numbers(id, "_NET_WM_WINDOW_TYPE");
  if (Lists(x, types, "_NET_WM_WINDOW_TYPE_DESKTOP")) return WindowKind::kDesktop;
  if (Lists(x, types, "_NET_WM_WINDOW_TYPE_DOCK")) return WindowKind::kPanel;
  if (Lists(x, types, "_NET_WM_WINDOW_TYPE_SPLASH")) return WindowKind::kSplash;
  return WindowKind::kNormal;
}

std::string TitleOf(Connection& x, xcb_window_t id) {
  const std::string title = x.Text(id, "_NET_WM_NAME");
  return title.empty() ? x.Text(id, "WM_NAME") : title;
}

// The property holds the instance's name and then the class, each ended by a NUL.
std::string ClassOf(Connection& x, xcb_window_t id) {
  const std::string names = x.Text(id, "WM_CLASS");
  return names.c_str() + (names.find('\0') + 1);
}

bool IsOnOtherWorkspace(Connection& x, xcb_window_t id) {
  const auto own = x.Number(id, "_NET_WM_DESKTOP");
  const auto current = x.Number(x.Root(), "_NET_CURRENT_DESKTOP");
  return own && current && own != kEveryWorkspace && own != current;
}

auto AttributesOf(Connection& x, xcb_window_t id) {
  return x.Ask(xcb_get_window_attributes, xcb_get_window_attributes_reply, id);
}

// From the bottom up, without menus and tips.
std::vector<xcb_window_t> UnmanagedWindows(Connection& x) {
  const auto tree = x.Ask(xcb_query_tree, xcb_query_tree_reply, x.Root());
  if (!tree) return {};
  const xcb_window_t* first = xcb_query_tree_children(tree.get());
  std::vector<xcb_window_t> ids(first, first + tree->children_len);
  std::erase_if(ids, [&](xcb_window_t id) {
    const auto attributes = AttributesOf(x, id);
    return !attributes || attributes->override_redirect ||
           attributes->_class == XCB_WINDOW_CLASS_INPUT_ONLY;
  });
  return ids;
}

void AskForFocus(Connection& x, xcb_window_t id, Time time) {
  if (HasWindowManager(x)) {
    SendMessage(x, x.Root(), kToWindowManager, id, "_NET_ACTIVE_WINDOW", {kFromPager, time});
    return;
  }
  const uint32_t on_top = XCB_STACK_MODE_ABOVE;
  x.Succeeded(xcb_configure_window_checked(x.Get(), id, XCB_CONFIG_WINDOW_STACK_MODE, &on_top));
  x.Succeeded(
      xcb_set_input_focus_checked(x.Get(), XCB_INPUT_FOCUS_POINTER_ROOT, id, XCB_CURRENT_TIME));
}

}  // namespace

bool HasWindowManager(Connection& x) {
  // A window manager that died leaves the root's property behind, but not the window it names.
  constexpr std::string_view kCheck = "_NET_SUPPORTING_WM_CHECK";
  const auto witness = x.Number(x.Root(), kCheck);
  return witness && x.Number(*witness, kCheck) == witness;
}

std::vector<Window> Windows(Connection& x) {
  std::vector<xcb_window_t> ids;
  if (HasWindowManager(x)) {
    ids = x.Numbers(x.Root(), "_NET_CLIENT_LIST_STACKING");
    if (ids.empty()) ids = x.Numbers(x.Root(), "_NET_CLIENT_LIST");
  } else {
    ids = UnmanagedWindows(x);
  }

  std::vector<Window> windows;
  for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
    if (std::optional<Window> window = Describe(x, *id)) windows.push_back(std::move(*window));
  }
  return windows;
}

std::optional<Window> Describe(Connection& x, xcb_window_t id) {
  const auto attributes = AttributesOf(x, id);
  if (!attributes) return std::nullopt;

  const std::vector<uint32_t> states = x.Numbers(id, "_NET_WM_STATE");
  const bool is_elsewhere = IsOnOtherWorkspace(x, id);
  // Some window managers also call the windows of other workspaces iconic.
  const bool is_iconic = !is_elsewhere && x.Number(id, "WM_STATE") == kIconicState;
  return Window{
      .id = id,
      .process = x.Number(id, "_NET_WM_PID").value_or(0),
      .title = TitleOf(x, id),
      .class_name = ClassOf(x, id),
      .kind = KindOf(x, id),
      .visible = attributes->map_state == XCB_MAP_STATE_VIEWABLE && !is_elsewhere,
      .minimised = is_iconic || Lists(x, states, "_NET_WM_STATE_HIDDEN"),
      .above = Lists(x, states, "_NET_WM_STATE_ABOVE"),
      .enabled = !x.Number(id, kBlockedProperty),
  };
}

// The real focus is asked for, since the window manager's own record of it comes later. It may lie
// in a child of the program's window.
xcb_window_t ActiveWindow(Connection& x) {
  const auto focus = x.Ask(xcb_get_input_focus, xcb_get_input_focus_reply);
  if (!focus || focus->focus == XCB_INPUT_FOCUS_POINTER_ROOT) return XCB_NONE;

  xcb_window_t id = focus->focus;
  while (id != XCB_NONE && !x.Number(id, "WM_STATE")) {
    const auto tree = x.Ask(xcb_query_tree, xcb_query_tree_reply, id);
    if (tree && tree->parent == x.Root()) break;
    id = tree ? tree->parent : xcb_window_t{XCB_NONE};
  }
  return id;
}

bool Activate(Connection& x, xcb_window_t id, Time time) {
  kernel::PatientClock clock;
  const auto give_up = clock.Now() + kLongestActivation;

  // The request is repeated because a window that is just being shown cannot take the focus yet.
  auto ask_again = clock.Now();
  do {
    if (!AttributesOf(x, id)) return false;
    if (clock.Now() >= ask_again) {
      AskForFocus(x, id, time);
      ask_again = clock.Now() + kActivationRepeat;
    }
    if (ActiveWindow(x) == id) return true;
    std::this_thread::sleep_for(kFocusPoll);
  } while (clock.Now() < give_up);
  return ActiveWindow(x) == id;
}

// Window managers ask the same to find programs that hang. The answer goes to all who watch the
// root window, here on a connection of its own, whose events nobody else reads.
bool CatchesUp(const Window& window, std::chrono::milliseconds longest) {
  constexpr std::string_view kProtocols = "WM_PROTOCOLS", kPing = "_NET_WM_PING";
  using Clock = std::chrono::steady_clock;
  const Clock::time_point start = Clock::now();
  const auto passed = [&] {
    return std::chrono::floor<std::chrono::milliseconds>(Clock::now() - start);
  };
  Connection x;
  if (!Lists(x, x.Numbers(window.id, kProtocols), kPing)) {
    // It takes turns, so after two the server has come to all that the program asked of it.
    const auto sync = [&] {
      for (int turn = 0; turn < 2; ++turn) x.Sync();
    };
    // On another computer nothing can be seen.
    bool has_taken_keys = StateOf(window.process) == '\0';
    while (passed() < longest) {
      if (HasDone(Work::kAll, window.process, sync)) return true;
      // A program may never be done, as with a clock that runs. What it takes long after these keys
      // it also comes to after them.
      has_taken_keys |= passed() < longest / 3 && HasDone(Work::kTakingKeys, window.process, sync);
      std::this_thread::sleep_for(kRestPoll);
    }
    return has_taken_keys;
  }

  // Qt sends its answers as events of the first kind, all others as those of the second.
  const uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
  xcb_change_window_attributes(x.Get(), x.Root(), XCB_CW_EVENT_MASK, &events);
  // The time comes back too, and tells the answers apart.
  const std::array<uint32_t, 3> question = {x.Atom(kPing),
                                            static_cast<uint32_t>(start.time_since_epoch() / 1ms),
                                            static_cast<uint32_t>(window.id)};
  SendMessage(x, window.id, XCB_EVENT_MASK_NO_EVENT, window.id, kProtocols, question);

  pollfd source = {xcb_get_file_descriptor(x.Get()), POLLIN, 0};
  while (x.IsOpen()) {
    while (const auto event = x.NextEvent()) {
      const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(*event);
      if (TypeOf(*event) == XCB_CLIENT_MESSAGE &&
          std::ranges::equal(question, std::span(message.data.data32).first<question.size()>()))
        return true;
    }
    const auto left = longest - passed();
    if (left.count() <= 0) break;
    poll(&source, 1, static_cast<int>(left.count()));
  }
  return false;
}

bool HasFocusProxy(Connection& x, xcb_window_t id) {
  const auto tree = x.Ask(xcb_query_tree, xcb_query_tree_reply, id);
  if (!tree) return false;
  const std::span children(xcb_query_tree_children(tree.get()),
                           static_cast<size_t>(xcb_query_tree_children_length(tree.get())));
  return std::ranges::any_of(children, [&](xcb_window_t child) {
    return x.Text(child, "WM_CLASS").starts_with("Focus-Proxy-Window");
  });
}

void MoveToCurrentWorkspace(Connection& x, xcb_window_t id) {
  if (!IsOnOtherWorkspace(x, id)) return;
  const uint32_t current = x.Number(x.Root(), "_NET_CURRENT_DESKTOP").value_or(0);
  SendMessage(x, x.Root(), kToWindowManager, id, "_NET_WM_DESKTOP", {current, kFromPager});
}

void PutBehind(Connection& x, xcb_window_t id, xcb_window_t front) {
  SendMessage(x, x.Root(), kToWindowManager, id, "_NET_RESTACK_WINDOW",
              {kFromPager, front, XCB_STACK_MODE_BELOW});
}

void SetEnabled(Connection& x, xcb_window_t id, bool enabled) {
  const xcb_atom_t property = x.Atom(kBlockedProperty);
  const uint32_t yes = 1;
  x.Succeeded(enabled ? xcb_delete_property_checked(x.Get(), id, property)
                      : xcb_change_property_checked(x.Get(), XCB_PROP_MODE_REPLACE, id, property,
                                                    XCB_ATOM_CARDINAL, 32, 1, &yes));
}

void AnswerHotKey(Connection& x, xcb_window_t id, Time time, bool comes) {
  const std::array<uint32_t, 2> answer = {time, comes};
  x.Succeeded(xcb_change_property_checked(x.Get(), XCB_PROP_MODE_REPLACE, id,
                                          x.Atom(kAnswerProperty), XCB_ATOM_CARDINAL, 32,
                                          answer.size(), answer.data()));
}

bool Post(Connection& x, xcb_window_t id, const PopupMessage& message) {
  // Without a mask the event goes to the program that made the window.
  return SendMessage(x, id, XCB_EVENT_MASK_NO_EVENT, id, kPopupMessage,
                     {static_cast<uint32_t>(message.command), static_cast<uint32_t>(message.reason),
                      message.time});
}

std::optional<PopupMessage> ReadPopupMessage(Connection& x, const xcb_generic_event_t& event) {
  if (TypeOf(event) != XCB_CLIENT_MESSAGE) return std::nullopt;
  const auto& message = reinterpret_cast<const xcb_client_message_event_t&>(event);
  if (message.format != 32 || message.type != x.Atom(kPopupMessage)) return std::nullopt;

  const uint32_t* words = message.data.data32;
  return PopupMessage{PopupCommand{words[0]}, PopupReason{words[1]}, words[2]};
}

}  // namespace desktop::x11
