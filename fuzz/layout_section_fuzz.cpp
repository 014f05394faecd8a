// Any text as the section of a layout in the editor. Untouched, it is not changed by a byte; edited
// and written, it reads back as it was written.
#include <cstdlib>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/testing/test_installation.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr char kSection[] = "Fuzzed";

// It needs the files only while it opens.
struct Editor {
  Editor() {
    if (KXKernelStart("fuzz", "1", "", kStartIniOptional, nullptr, nullptr) != 0) std::abort();
    const zelsetup::SampleCopy copy;
    copy.KeepMappings({"GBN"});
    if (model.Open(copy.folder.Write("zelsetup.ini", "")) != 0) std::abort();
  }
  CCfgConfiguration model;
};

void Require(bool holds) {
  if (!holds) std::abort();
}

void Edit(KXLayout& layout) {
  for (KXAddrLine& line : layout.address_lines) line.InsertElement(layout.elements.front(), -1);
  for (KXAddrElem& element : layout.elements) element.flags ^= KXAddrElem::kCapitalise;
  layout.popup.query_lines.push_back("{Tab}");
  layout.paste_line.text += ' ';
}

void ReadAndWrite(CCfgConfiguration& model, KXLayout& layout) {
  const KXIni& copy = model.Remote().PrivateCopy();
  const std::string before = kernel::IniToText(copy);
  const bool readable = layout.ReadSection(model) == 0;
  Require(layout.WriteSection(model) == 0 && kernel::IniToText(copy) == before);
  if (!readable) return;

  Edit(layout);
  const std::unique_ptr<KXLayout> edited = layout.Clone();
  Require(layout.WriteSection(model) == 0 && layout.ReadSection(model) == 0);
  // A value loses the blanks at its end, which a token that is carried along may have had.
  const zelsetup::SectionLines read = layout.Contents(), written = edited->Contents();
  Require(std::equal(read.begin(), read.end(), written.begin(), written.end(),
                     [](const auto& a, const auto& b) {
                       return a.key == b.key && kernel::Trim(a.value) == kernel::Trim(b.value);
                     }));
  model.CopyLayoutToPreview(layout);
  model.PreparePreview();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  CCfgConfiguration& model = kernel::OfProcess<Editor>().model;
  const KXErrorSuppression quiet;
  std::string lines(bytes, bytes + size);
  std::erase(lines, ']');  // A header would begin another section, which would stay.

  KXIniAddSection(*model.Remote().GetIni(), kSection, (lines + "\n").c_str());
  KXDataMap& mapping = *model.CurrentDataMap();
  KXLayout* const layout = mapping.AddLayout(kSection, 0);
  ReadAndWrite(model, *layout);
  mapping.RemoveLayout(layout);
  model.DeleteSection(kSection);
  return 0;
}
