// One connection to the X server. It uses xcb, where a request about a window that has vanished
// simply has no reply: there is no process-wide error handler to take from the host program, and a
// server that goes away does not end the process.
#pragma once

#include <xcb/xcb.h>

#include <cstdlib>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace desktop::x11 {

struct FreeReply {
  void operator()(void* reply) const { std::free(reply); }
};
template <typename T>
using Reply = std::unique_ptr<T, FreeReply>;

class Connection {
 public:
  Connection();

  bool IsOpen() const { return root_ != XCB_NONE && xcb_connection_has_error(Get()) == 0; }
  xcb_connection_t* Get() const { return connection_.get(); }
  xcb_window_t Root() const { return root_; }

  // Sends a request and waits for its reply, which is null after an error:
  //   Ask(xcb_query_tree, xcb_query_tree_reply, window)
  template <typename Request, typename Receive, typename... Arguments>
  auto Ask(Request request, Receive receive, Arguments... arguments) const {
    xcb_generic_error_t* error = nullptr;
    auto* reply = receive(Get(), request(Get(), arguments...), &error);
    FreeReply()(error);
    return Reply<std::remove_pointer_t<decltype(reply)>>(reply);
  }
  // Waits for a request that was sent in its "checked" form.
  bool Succeeded(xcb_void_cookie_t request) const;
  // Returns when the server has done everything that was sent.
  void Sync() const;
  Reply<xcb_generic_event_t> NextEvent() const;

  xcb_atom_t Atom(std::string_view name);
  // All three are empty for a property or a window that does not exist.
  std::vector<uint32_t> Numbers(xcb_window_t window, std::string_view property);
  std::optional<uint32_t> Number(xcb_window_t window, std::string_view property);
  std::string Text(xcb_window_t window, std::string_view property);

 private:
  Reply<xcb_get_property_reply_t> Property(xcb_window_t window, std::string_view property);

  std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> connection_;
  xcb_window_t root_ = XCB_NONE;
  std::map<std::string, xcb_atom_t, std::less<>> atoms_;
};

// While this lives, the server serves nobody else. So no program can move the focus, and the whole
// desktop stands still: only a few requests may be made.
class ServerGrab {
 public:
  explicit ServerGrab(const Connection& x) : x_(x) { xcb_grab_server(x_.Get()); }
  ~ServerGrab() {
    xcb_ungrab_server(x_.Get());
    xcb_flush(x_.Get());
  }
  ServerGrab(const ServerGrab&) = delete;
  ServerGrab& operator=(const ServerGrab&) = delete;

 private:
  const Connection& x_;
};

// Without the bit that marks an event as sent by a program.
inline uint8_t TypeOf(const xcb_generic_event_t& event) { return event.response_type & 0x7F; }

}  // namespace desktop::x11
