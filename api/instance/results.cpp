// Reading what a search brought: entries, formatted addresses and raw elements.
#include "api/instance/api_instance.h"
#include "api/instance/raw_xml.h"

namespace {

// Shared by the calls that refuse an entry of the list with the same words.
constexpr const char* kBeyondPickList = "Result offset greater than picklist size";

KXStatus RefuseWithoutSearch() {
  return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "Search has not been performed");
}

// Makes a text of an entry at its first reading.
template <typename Make>
KXStatus ReadOnce(std::optional<std::string>& kept, std::string* text, Make make) {
  // Only a success is kept. After a failure the entry stays unread, and the next call tries again.
  if (!kept) {
    RETURN_IF_ERROR(make(text));
    kept = *text;
  }
  *text = *kept;
  return 0;
}

}  // namespace

// The pointer leads into results_ and holds only as long as that list is not changed.
KXStatus CApiInstance::GetResult(int32_t entry, const XResult** result) const {
  if (list_source_ == ListSource::kNone) return RefuseWithoutSearch();
  if (!api::IsWithin(entry, results_.size()))
    return KXReportError(KX_ERR_BAD_INDEX, kBeyondPickList);
  *result = &results_[static_cast<size_t>(entry)];
  return 0;
}

KXStatus CApiInstance::GetPartialAddress(int32_t entry, std::string* text) {
  const XResult* result = nullptr;
  RETURN_IF_ERROR(GetResult(entry, &result));
  // Success without touching the text: for lists from another source and for this engine there is
  // no partial address to ask for. Callers should pass in an empty string.
  if (list_source_ != ListSource::kFramework || engine_ == KX_ENGINE_SAGORA) return 0;
  return ReadOnce(results_[static_cast<size_t>(entry)].partial_address, text,
                  [&](std::string* made) { return connection_->GetPartialAddress(entry, made); });
}

KXStatus CApiInstance::GetMoniker(int32_t entry, std::string* moniker) {
  const XResult* result = nullptr;
  RETURN_IF_ERROR(GetResult(entry, &result));
  // As with partial addresses, success here may leave the caller's string untouched.
  if (list_source_ != ListSource::kFramework || !results_have_monikers_) return 0;
  return ReadOnce(results_[static_cast<size_t>(entry)].moniker, moniker,
                  [&](std::string* made) { return connection_->GetMoniker(entry, made); });
}

// Checks the order of calls and the index before it asks for a connection, so a bad call is
// refused first. The entry is set only for a list from the framework; otherwise it keeps the value
// the caller gave it.
KXStatus CApiInstance::ChooseEntry(int32_t index, const char* refusal, CUfInstance::Entry* entry) {
  if (list_source_ == ListSource::kNone) return RefuseWithoutSearch();
  // KX_STEPPED_INTO is no position in the list, so it skips the range check.
  if (index != KX_STEPPED_INTO && !api::IsWithin(index, results_.size())) {
    return KXReportError(KX_ERR_BAD_INDEX, refusal);
  }
  if (list_source_ == ListSource::kFramework) *entry = index;
  return EnsureConnection(Need::kAnyEngine);
}

KXStatus CApiInstance::FormatResult(int32_t index, std::string_view extra_text) {
  // Cleared before any check, so that after a failure GetFormattedLine reports a missing address
  // instead of giving lines of the previous one.
  formatted_ = {};
  CUfInstance::Entry entry;
  RETURN_IF_ERROR(ChooseEntry(index, kBeyondPickList, &entry));
  // GetFormattedLine takes its labels from this layout, which keeps them in step with the address
  // even if layout_ is set anew later.
  formatted_layout_ = layout_;
  return connection_->FormatResult(entry, extra_text, &formatted_);
}

KXStatus CApiInstance::GetExampleCount(int32_t* count) {
  if (IsSpotting()) {
    return KXReportError(KX_ERR_SPOTTING, "Cannot get example count with country spotting enabled");
  }
  RETURN_IF_ERROR(EnsureConnection(Need::kAnyEngine));
  uint32_t examples = 0;
  RETURN_IF_ERROR(connection_->GetExampleCount(&examples));
  *count = static_cast<int32_t>(examples);
  return 0;
}

KXStatus CApiInstance::FormatExample(int32_t index, std::string* comment) {
  formatted_ = {};
  // GetExampleCount below would refuse too, but with a message about the count.
  if (IsSpotting()) {
    return KXReportError(KX_ERR_SPOTTING, "Cannot format example with country spotting enabled");
  }
  int32_t count = 0;
  RETURN_IF_ERROR(GetExampleCount(&count));
  // Valid indexes run from 0 to count - 1, so without examples every index is refused.
  if (index < 0 || index >= count)
    return KXReportError(KX_ERR_BAD_INDEX, "Example index too large");
  formatted_layout_ = layout_;
  return connection_->FormatExample(static_cast<uint32_t>(index), comment, &formatted_);
}

// Needs a successful FormatResult or FormatExample before it, since both fill formatted_ and the
// layout.
KXStatus CApiInstance::GetFormattedLine(int32_t line, std::string* text, std::string* label,
                                        uint32_t* flags) const {
  if (formatted_.lines.empty()) {
    return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "No formatted address to return");
  }
  if (!api::IsWithin(line, formatted_.lines.size())) {
    return KXReportError(KX_ERR_BAD_INDEX, "Result line offset too large");
  }
  const auto index = static_cast<size_t>(line);
  *text = formatted_.lines[index].text;
  *flags = formatted_.lines[index].flags;
  const auto& layout_lines = formatted_layout_->lines;
  // An address may have more lines than its layout; for those the label is left as the caller
  // passed it.
  if (index < layout_lines.size()) *label = layout_lines[index].description;
  return 0;
}

KXStatus CApiInstance::GetRawElementCount(int32_t index, int32_t* count) {
  // Emptied first, so a failed call leaves no elements of an earlier entry for GetRawElement to
  // return.
  raw_elements_.clear();
  CUfInstance::Entry entry;
  RETURN_IF_ERROR(ChooseEntry(index, "Result offset too large", &entry));
  uint32_t information = 0;
  RETURN_IF_ERROR(connection_->GetRawElements(entry, false, &raw_elements_, &information));
  *count = static_cast<int32_t>(raw_elements_.size());
  return 0;
}

// Reads what the last GetRawElementCount stored. Without that call the list is empty and every
// index is refused.
KXStatus CApiInstance::GetRawElement(int32_t index, std::string* name, std::string* value) const {
  if (list_source_ == ListSource::kNone) return RefuseWithoutSearch();
  if (!api::IsWithin(index, raw_elements_.size())) {
    return KXReportError(KX_ERR_BAD_INDEX, "Raw element offset too large");
  }
  *name = raw_elements_[static_cast<size_t>(index)].name;
  *value = raw_elements_[static_cast<size_t>(index)].value;
  return 0;
}

// Without a search the document lists the elements that there are, all empty.
KXStatus CApiInstance::GetRawElementXml(int32_t index, std::string* xml, uint32_t* information) {
  CUfInstance::Entry entry;
  // Without a search the index is not looked at, and the entry stays as constructed.
  RETURN_IF_ERROR(list_source_ == ListSource::kNone ? EnsureConnection(Need::kAnyEngine)
                                                    : ChooseEntry(index, kBeyondPickList, &entry));
  // A list of its own, so that asking for the document does not disturb the elements that
  // GetRawElement reads.
  std::vector<CUfInstance::XRawElement> elements;
  RETURN_IF_ERROR(connection_->GetRawElements(entry, true, &elements, information));
  return api::RawElementXml(elements, xml);
}
