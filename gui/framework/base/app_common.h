// What every window of a program knows of the product: its names, links and branding, the details
// for support, and the display language. One object a process, used by the thread of the windows.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "gui/framework/base/texts.h"

class CBabelFish;
class CIniEnv;

namespace gui {

// A program's own names for the product. One that is left out keeps the value it has, unless the
// language file holds its number.
struct ProductTexts {
  TextId title = {57344, ""};
  TextId name = {21901, ""};
  TextId short_name = {21902, ""};
  TextId web_link = {21903, ""};
  TextId company = {21904, ""};
  TextId alternative_short_name = {21906, ""};
  TextId alternative_name = {21907, ""};
};

// The name of the flag that stands for a data set, "gb" for "GBR"; empty when none does.
std::string_view FlagOfDataSet(std::string_view code);

}  // namespace gui

class CAppCommon {
 public:
  CAppCommon();
  ~CAppCommon();
  static CAppCommon& Instance();
  // The next Instance is a fresh one.
  static void DeleteInstance();

  void SetKernelStarted(bool started);
  bool KernelStarted() const { return kernel_started_; }
  void LoadProductStrings();
  // Throws COrvoException.
  void ReadOverrides(CIniEnv& settings);
  void ApplyBrandName(std::string& text) const;
  std::string Branded(std::string text) const;

  bool CreateLanguageManager(const std::string& program_key, int argc = 0,
                             const char* const* argv = nullptr);
  CBabelFish* LanguageManager() const { return language_manager_.get(); }

  // Sets or replaces a line of the details; none as value removes it.
  void SetDetail(const std::string& section, const std::string& name, const char* value);
  // Lines "name:<tab>value": the kernel's system information, then the details.
  std::vector<std::string> GetApplicationDetails() const;

  const std::string& GetSupportLink() const { return support_link; }
  const std::string& GetSupportLinkLabel() const { return support_link_label; }
  // The link with a query that names program and version, or the customer as well.
  std::string WithProgram(const std::string& link) const;
  std::string WithCustomer(const std::string& link) const;

  // The section of the user's store for a sub-key of this program: "zelfind\Settings".
  std::string ProgramKey(const std::string& sub_key) const;
  // Numbers in the user's store. No sub-key means what the suite's programs share.
  uint32_t ReadRegistryDWORD(const std::string& sub_key, const char* name, uint32_t fallback) const;
  bool WriteRegistryDWORD(const std::string& sub_key, const char* name, uint32_t value) const;

  std::string program_name, version, revision, configuration_file;
  // The folder of the user's store, and the program's key in it; without one its name serves.
  std::string registry_key = "Orvo Systems", profile_name;
  gui::ProductTexts product_texts;
  std::string application_name, product_name, short_product_name, notice;
  std::string company_name = "Halvorn";
  std::string brand_name;
  std::string web_link = "https://www.example.com";
  std::string support_link = "https://support.example.com";
  std::string support_link_label = support_link;
  std::string zod_link = "https://www.example.com/zod";
  std::string user_name, customer_id;
  bool alternative_branding = false;

 private:
  std::vector<std::string> details_;
  bool kernel_started_ = false;
  std::unique_ptr<CBabelFish> language_manager_;
};

// Cuts what stands before the first separator off the text, with the separator, and returns it.
std::string KXMfcNextToken(std::string& text, std::string_view separators);
