// One instance of the formatting engine with one layout loaded: the editor shows example addresses
// exactly as the capture program would write them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/format/formatter.h"

class KXDataMap;

class CCfgFormatter {
 public:
  // Loads the layout of a section under a prefix. The instance is made the first time and kept
  // until Free. After a failure there is no layout.
  [[nodiscard]] KXStatus Load(const KXDataMap& mapping, const KXIni& configuration,
                              const std::string& section, const std::string& prefix);
  // The same for the data set's own layout of the mapping's selected form of address.
  [[nodiscard]] KXStatus Load(const KXDataMap& mapping);
  void Free();

  bool HasLayout() const { return layout_ != nullptr; }
  // What is wrong with a layout that could not be loaded.
  const std::string& Objection() const { return objection_; }
  // Appends the lines, also after a warning such as format::kTruncated.
  [[nodiscard]] KXStatus FormatAddress(UFElementData address, std::vector<std::string>& lines);

  // The example with index 0 is an empty address.
  int GetExampleCount() const;
  [[nodiscard]] KXStatus GetExampleText(int index, std::string& description) const;
  [[nodiscard]] KXStatus GetExampleAddress(int index, UFElementData& address) const;

 private:
  [[nodiscard]] KXStatus Prepare(const KXDataMap& mapping);
  [[nodiscard]] KXStatus FindExample(int index, const FMTExample** example) const;

  std::shared_ptr<FMTInstance> instance_;
  std::unique_ptr<FMTLayoutSpec> layout_;  // goes before its instance
  std::string objection_;
};
