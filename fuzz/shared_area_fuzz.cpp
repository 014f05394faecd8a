// Any bytes as the memory that the users of zelhook share. Every other input has the entries and
// the queue made ours, since those of dead processes would just be dropped.
#include "apps/zelhook/popup.h"
#include "apps/zelhook/replay.h"
#include "platform/desktop/hook_exports.h"
#include "platform/desktop/testing/fake_desktop.h"

namespace {

void Fill(hook::SharedMemory& memory, const uint8_t* bytes, size_t size) {
  const auto area = memory.Lock();
  auto* target = reinterpret_cast<uint8_t*>(area.operator->());
  for (size_t i = 0; i < sizeof(PopupSharedArea); ++i) target[i] = bytes[i % size];
  if (size % 2 == 0) return;

  const hook::Process own = hook::Process::Own();
  area->replay_owner = own;
  for (PopupEntry& entry : area->entries.items) entry.process = own;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  if (size == 0) return 0;
  hook::SharedMemory memory;
  Fill(memory, bytes, size);
  FakeDesktop fake;
  fake.windows = {{.id = 1}};

  hook::Replay replay(memory, fake);
  replay.Queue('A');
  replay.End();

  hook::PopupTable table(memory);
  table.RequestedCountry();
  table.RequestedSearch();
  table.Define("name", 'A', nullptr);
  table.SetOwnWindow(1);
  table.Activate(fake, "name", kPopupToggle, nullptr, nullptr);
  table.ToggleFor(fake, {bytes[0], 0, 0});
  table.RemoveOwn();
  return 0;
}
