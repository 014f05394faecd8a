// A program that can be popped up: test_popup NAME KEY_CODE LAYOUT. It prints a line when it is
// ready and one for each message, and shows or hides its window as it is told.
#include <unistd.h>

#include <cstdio>
#include <future>

#include "platform/desktop/desktop.h"
#include "platform/desktop/hook_exports.h"
#include "platform/desktop/x11/connection.h"

namespace {

void PrintRequest(desktop::PopupReason reason) {
  constexpr uint16_t kRoom = 100;
  char layout[kRoom], country[kRoom], search[kRoom];
  KXPopupSection(layout, kRoom);
  KXPopupSubSection(country, kRoom);
  KXPopupQuery(search, kRoom);
  KXPopupReset();
  std::printf("restore %d %s/%s/%s\n", static_cast<int>(reason), layout, country, search);
}

}  // namespace

int main(int argc, char** argv) {
  desktop::x11::Connection x;
  if (argc != 4 || !x.IsOpen()) return 1;
  const std::unique_ptr<desktop::Desktop> desktop = desktop::Open();
  std::setvbuf(stdout, nullptr, _IOLBF, 0);

  const xcb_window_t window = xcb_generate_id(x.Get());
  xcb_create_window(x.Get(), XCB_COPY_FROM_PARENT, window, x.Root(), 0, 0, 200, 100, 0,
                    XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
  // As toolkits do. Whoever keeps typing for the window looks whether this process is alive.
  const auto process = static_cast<uint32_t>(getpid());
  xcb_change_property(x.Get(), XCB_PROP_MODE_REPLACE, window, x.Atom("_NET_WM_PID"),
                      XCB_ATOM_CARDINAL, 32, 1, &process);
  x.Sync();
  const int defined = KXPopupDefine(argv[1], std::atoi(argv[2]), argv[3]);
  KXPopupWindow(window);
  std::printf("ready %d\n", defined);

  // Qt too takes them in a thread of its own.
  const auto next_event = [&] {
    return std::async(std::launch::async, xcb_wait_for_event, x.Get()).get();
  };
  while (const desktop::x11::Reply<xcb_generic_event_t> event{next_event()}) {
    const std::optional<desktop::PopupMessage> message = desktop->ReadPopupMessage(event.get());
    if (!message) continue;
    if (message->command == desktop::PopupCommand::kClose) break;

    if (message->command == desktop::PopupCommand::kRestore) {
      x.Succeeded(xcb_map_window_checked(x.Get(), window));
      while (x.IsOpen() && !desktop->Activate(window, message->time)) continue;
      PrintRequest(message->reason);
    } else {
      x.Succeeded(xcb_unmap_window_checked(x.Get(), window));
      std::puts("minimise");
    }
  }
  return 0;
}
