// The chain of layers, its sections, and plain reads and writes.
#include "gui/framework/base/ini_env.h"

#include <utility>

#include "gui/framework/base/error_log.h"
#include "kernel/memory.h"
#include "kernel/text/text.h"

namespace {

struct LayerCodeText {
  KXStatus code;
  gui::TextId text;
};
constexpr LayerCodeText kLayerCodeTexts[] = {
    {kIniAlreadyOpen, text::kConfigurationAlreadyOpen},
    {kIniLocked, text::kConfigurationLocked},
    {kIniNoEnvironment, text::kNoConfiguration},
    {kIniNotOpen, text::kConfigurationNotOpen},
    {kIniReadOnly, text::kConfigurationReadOnly},
    {kIniSectionNotFound, text::kSectionNotFound},
    {kIniMirrorFailed, text::kMirrorFailed},
};

}  // namespace

// Closes the gap in the chain, or the neighbours would keep pointers to a layer that is gone.
CIniEnv::~CIniEnv() { Unlink(); }

std::string CIniEnv::GetErrorText(KXStatus code) {
  for (const LayerCodeText& row : kLayerCodeTexts) {
    if (row.code == code) return gui::Text(row.text);
  }
  return {};
}

// Reads ask this too: outside kStore it only tests that a text is attached, so a read-only layer
// can be loaded from, while in kStore it is refused.
KXStatus CIniEnv::CheckWritable() const {
  if (ini_ == nullptr) return kIniNoEnvironment;
  return mode_ == IniMode::kStore && read_only_ ? kIniReadOnly : 0;
}

// The layer's own mode is set before the call goes down, so that a lower layer can still change
// it. With an override in the file below the user's layer, loading first sets the user's layer to
// kLoad, and the file's SetMode then turns it into kLoadFromLower.
void CIniEnv::SetMode(IniMode mode) {
  mode_ = mode;
  const bool overrides = mode == IniMode::kLoad && ini_ != nullptr &&
                         KXIniGetBool(*ini_, nullptr, "OverrideIniLoadChain", false);
  for (CIniEnv* layer = upper_; overrides && layer != nullptr; layer = layer->upper_) {
    layer->mode_ = IniMode::kLoadFromLower;
  }
  // Storing stops here: the lower layers keep the mode they had.
  if (mode != IniMode::kStore && lower_ != nullptr) lower_->SetMode(mode);
}

void CIniEnv::Unlink() {
  if (upper_ != nullptr) upper_->lower_ = lower_;
  if (lower_ != nullptr) lower_->upper_ = upper_;
  upper_ = lower_ = nullptr;
}

void CIniEnv::LinkAbove(CIniEnv& layer) {
  // Must come first, as it may change layer.upper_ when the two were neighbours already. Put above
  // A in a chain of C over A, this layer ends up between them.
  Unlink();
  lower_ = &layer;
  upper_ = std::exchange(layer.upper_, this);
  if (upper_ != nullptr) upper_->lower_ = this;
}

void CIniEnv::LinkBelow(CIniEnv& layer) {
  Unlink();
  upper_ = &layer;
  lower_ = std::exchange(layer.lower_, this);
  if (lower_ != nullptr) lower_->upper_ = this;
}

void CIniEnv::SetFallThrough(bool fall_through, bool all_lower) {
  fall_through_ = fall_through;
  if (all_lower && lower_ != nullptr) lower_->SetFallThrough(fall_through, true);
}

void CIniEnv::SetSection(const char* name, bool all_lower) {
  // A null name becomes an empty one, for which GetSection returns null again.
  section_ = kernel::OrEmpty(name);
  if (all_lower && lower_ != nullptr) lower_->SetSection(name, true);
}

uint32_t CIniEnv::SetIniFlags(uint32_t bits, bool all_lower) {
  if (all_lower && lower_ != nullptr) lower_->SetIniFlags(bits, true);
  return ini_ != nullptr ? KXIniSetMode(*ini_, bits) : 0;
}

std::string CIniEnv::GetKeyPrefix() const { return ini_ != nullptr ? ini_->prefix : ""; }

CIniEnv* CIniEnv::FindLayerWithSection(const char* name) {
  // Layers without a text are passed over, whereas Find fails on them. A layer with fall-through
  // off ends the search.
  for (CIniEnv* layer = this; layer != nullptr; layer = layer->Fallback()) {
    if (layer->ini_ != nullptr && KXIniHasSection(*layer->ini_, name)) return layer;
  }
  return nullptr;
}

void CIniEnv::DeleteSection(const char* name) {
  if (ini_ != nullptr) KXIniDeleteSection(*ini_, name);
}

KXStatus CIniEnv::DuplicateSection(const char* from, const char* to, gui::TextId missing,
                                   bool keep_source) {
  // The copy is made in the layer that has the section, which may lie below this one.
  CIniEnv* layer = FindLayerWithSection(from);
  if (layer == nullptr) {
    return CErrorLog::Instance().Report(kIniSectionNotFound, gui::Text(missing, from));
  }
  KXIni& ini = *layer->ini_;
  char* held = KXIniGetSectionText(ini, from);
  const std::string lines = kernel::OrEmpty(held);
  KXMemFree(held);

  // Names that differ only in case are one section, which must go before it can come again.
  const bool same_section = kernel::EqualNoCase(from, to);
  if (same_section) KXIniDeleteSection(ini, from);
  const KXStatus status = KXIniAddSection(ini, to, lines.c_str());
  if (status != 0) {
    KXIniDeleteSection(ini, to);
  } else if (!keep_source && !same_section) {
    // Only after the copy is in. For B renamed to b this would delete the new section, as both
    // names mean the same one.
    KXIniDeleteSection(ini, from);
  }
  return status;
}

KXStatus CIniEnv::RenameSection(const char* old_name, const char* new_name) {
  return DuplicateSection(old_name, new_name, text::kNoSectionToRename, false);
}

KXStatus CIniEnv::CopySection(const char* from, const char* to) {
  return DuplicateSection(from, to, text::kNoSectionToCopy, true);
}

KXStatus CIniEnv::WriteString(const char* name, const char* value) {
  RETURN_IF_ERROR(CheckWritable());
  return KXIniSetStr(*ini_, GetSection(), name, value);
}

KXStatus CIniEnv::WriteStringList(const char* name, const Lines& lines) {
  RETURN_IF_ERROR(CheckWritable());
  return kernel::IniSetLines(*ini_, GetSection(), name, lines);
}

KXStatus CIniEnv::WriteInt(const char* name, int32_t value) {
  RETURN_IF_ERROR(CheckWritable());
  return KXIniSetLong(*ini_, GetSection(), name, value);
}

KXStatus CIniEnv::WriteBool(const char* name, bool value) {
  RETURN_IF_ERROR(CheckWritable());
  return KXIniSetBool(*ini_, GetSection(), name, value);
}

KXStatus CIniEnv::Find(const char* name, Lines& lines) {
  lines.clear();
  // The first layer with lines ends the search. One in kLoadFromLower is passed over while there
  // is a layer to fall to; the last in the chain is read even so. Reaching a layer without a text
  // ends the search with an error, even if a lower one has the key.
  for (CIniEnv* layer = this; layer != nullptr && lines.empty(); layer = layer->Fallback()) {
    RETURN_IF_ERROR(layer->CheckWritable());
    const bool yields = layer->mode_ == IniMode::kLoadFromLower && layer->Fallback() != nullptr;
    if (yields || layer->IsSkipped()) continue;
    lines = kernel::IniLines(*layer->ini_, layer->GetSection(), name);
  }
  return 0;
}

KXStatus CIniEnv::ReadString(const char* name, std::string fallback, std::string& value) {
  Lines lines;
  RETURN_IF_ERROR(Find(name, lines));
  // Of a value with several lines only the first is taken.
  value = std::move(lines.empty() ? fallback : lines.front());
  return 0;
}

KXStatus CIniEnv::ReadStringList(const char* name, Lines fallback, Lines& lines) {
  RETURN_IF_ERROR(Find(name, lines));
  if (lines.empty()) {
    // A single empty line is a list written as empty, so it does not bring the fallback.
    lines = std::move(fallback);
  } else if (lines.size() == 1 && lines.front().empty()) {
    lines.clear();
  }
  return 0;
}

KXStatus CIniEnv::ReadInt(const char* name, int32_t fallback, int32_t& value) {
  std::string written;
  RETURN_IF_ERROR(ReadString(name, "", written));
  // An empty value counts as missing here, though ReadString itself would return it in place of
  // its fallback.
  value = written.empty() ? fallback : kernel::ToLong(written);
  return 0;
}

KXStatus CIniEnv::ReadBool(const char* name, bool fallback, bool& value) {
  std::string written;
  RETURN_IF_ERROR(ReadString(name, "", written));
  value = written.empty() ? fallback : kernel::IsTrue(written);
  return 0;
}
