#include "platform/desktop/x11/connection.h"

namespace desktop::x11 {
namespace {

constexpr uint32_t kLongestProperty = 4096;  // in words of 32 bits

}  // namespace

Connection::Connection() : connection_(nullptr, xcb_disconnect) {
  int screen = 0;
  connection_.reset(xcb_connect(nullptr, &screen));
  if (xcb_connection_has_error(Get()) != 0) return;

  xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(Get()));
  for (; screen > 0 && screens.rem > 0; --screen) xcb_screen_next(&screens);
  if (screens.rem > 0) root_ = screens.data->root;
}

bool Connection::Succeeded(xcb_void_cookie_t request) const {
  return Reply<xcb_generic_error_t>(xcb_request_check(Get(), request)) == nullptr && IsOpen();
}

void Connection::Sync() const { Ask(xcb_get_input_focus, xcb_get_input_focus_reply); }

Reply<xcb_generic_event_t> Connection::NextEvent() const {
  return Reply<xcb_generic_event_t>(xcb_poll_for_event(Get()));
}

xcb_atom_t Connection::Atom(std::string_view name) {
  if (const auto known = atoms_.find(name); known != atoms_.end()) return known->second;
  const auto reply = Ask(xcb_intern_atom, xcb_intern_atom_reply, false, name.size(), name.data());
  return reply ? atoms_[std::string(name)] = reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

Reply<xcb_get_property_reply_t> Connection::Property(xcb_window_t window,
                                                     std::string_view property) {
  return Ask(xcb_get_property, xcb_get_property_reply, false, window, Atom(property),
             XCB_GET_PROPERTY_TYPE_ANY, 0, kLongestProperty);
}

std::vector<uint32_t> Connection::Numbers(xcb_window_t window, std::string_view property) {
  const auto reply = Property(window, property);
  if (!reply || reply->format != 32) return {};
  const auto* first = static_cast<const uint32_t*>(xcb_get_property_value(reply.get()));
  return {first, first + reply->value_len};
}

std::optional<uint32_t> Connection::Number(xcb_window_t window, std::string_view property) {
  const std::vector<uint32_t> numbers = Numbers(window, property);
  return numbers.empty() ? std::nullopt : std::optional(numbers.front());
}

std::string Connection::Text(xcb_window_t window, std::string_view property) {
  const auto reply = Property(window, property);
  if (!reply || reply->format != 8) return {};
  return {static_cast<const char*>(xcb_get_property_value(reply.get())), reply->value_len};
}

}  // namespace desktop::x11
