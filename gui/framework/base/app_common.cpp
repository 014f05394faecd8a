/*
 * Holds one set of names, links and support details for the process and builds links, branded
 * texts and store sections from them. Names come from the language file once CreateLanguageManager
 * has succeeded, and ReadOverrides takes others from the settings. Both can write web_link and
 * company_name, so the later call wins. A brand_name read from the settings reaches the loaded
 * names only at the next LoadProductStrings, while Branded uses it at once.
 */
#include "gui/framework/base/app_common.h"

#include <algorithm>

#include "gui/framework/base/exception.h"
#include "gui/framework/base/ini_env.h"
#include "gui/framework/base/language.h"
#include "gui/framework/base/user_store.h"
#include "kernel/lasting.h"
#include "kernel/list.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

constexpr char kIdentityBrand[] = "Kestrane Zim";
constexpr char kIdentityLink[] = "https://www.example.com/kestrane";

struct FlagRow {
  std::string_view code_start, flag;
};
constexpr FlagRow kFlagRows[] = {
    {"AP", "gb"}, {"AU", "au"}, {"BE", "be"}, {"CA", "ca"}, {"CH", "ch"},
    {"DE", "de"}, {"DN", "dk"}, {"ES", "es"}, {"FI", "fi"}, {"FR", "fr"},
    {"GB", "gb"}, {"GR", "gr"}, {"IR", "ie"}, {"IT", "it"}, {"LP", "gb"},
    {"LU", "lu"}, {"ME", "mx"}, {"NL", "nl"}, {"NO", "no"}, {"NZ", "nz"},
    {"PR", "pt"}, {"SG", "sg"}, {"SW", "se"}, {"US", "us"}, {"WL", "wales"},
};

// Held through a pointer so that DeleteInstance can swap in a new object; references got from
// Instance before that are no longer valid.
struct TheAppCommon {
  std::unique_ptr<CAppCommon> instance = std::make_unique<CAppCommon>();
};

// A value as it may stand in the query of a link.
std::string PercentEncoded(std::string_view value) {
  std::string encoded;
  // Works on the bytes of the UTF-8 form, so the single character 0xFC becomes C3 BC and is
  // written %C3%BC.
  for (const char c : kernel::ToUtf8(value)) {
    const bool plain = kernel::IsLetter(c) || kernel::IsDigit(c) || kernel::IsAmong(c, "-._~");
    encoded += plain ? std::string(1, c) : kernel::Format("%%%02X", static_cast<uint8_t>(c));
  }
  return encoded;
}

std::string StoreSectionOf(const std::string& sub_key) {
  return sub_key.empty() ? gui::kSuiteSection : sub_key;
}

}  // namespace

// The first row whose letters begin the code wins, whatever the case: GBR and GBN both give "gb".
// The view points into a literal and stays valid.
std::string_view gui::FlagOfDataSet(std::string_view code) {
  for (const FlagRow& row : kFlagRows) {
    if (kernel::StartsWithNoCase(code, row.code_start)) return row.flag;
  }
  return {};
}

// Defaulted here because the header only declares CBabelFish, and unique_ptr needs the whole type
// to destroy it.
CAppCommon::CAppCommon() = default;
CAppCommon::~CAppCommon() = default;

CAppCommon& CAppCommon::Instance() { return *kernel::OfProcess<TheAppCommon>().instance; }

void CAppCommon::DeleteInstance() { kernel::OfProcess<TheAppCommon>() = TheAppCommon(); }

void CAppCommon::SetKernelStarted(bool started) {
  kernel_started_ = started;
  if (started) KXRegisterLibrary("KXMFCLD", "4.10", ":139 :1.211");
}

// A text of no or one character counts as missing and leaves its member alone. The alternative
// names load after the usual ones to replace them, and branding comes last to cover whichever was
// loaded.
void CAppCommon::LoadProductStrings() {
  auto load = [](gui::TextId id, std::string& member) {
    const std::string loaded = gui::Pattern(id);
    if (loaded.size() > 1) member = loaded;
    return loaded.size() > 1;
  };
  const gui::ProductTexts& texts = product_texts;
  if (!load(texts.name, product_name)) load(texts.title, product_name);
  load(texts.short_name, short_product_name);
  if (alternative_branding) {
    load(texts.alternative_name, product_name);
    load(texts.alternative_short_name, short_product_name);
  }
  load(texts.web_link, web_link);
  if (!load(texts.company, company_name)) load(text::kCompanyName, company_name);
  load(texts.title, application_name);

  for (std::string* name : {&product_name, &short_product_name, &application_name}) {
    ApplyBrandName(*name);
  }
}

// A read that fails throws at once, and the members read before it keep their new values.
void CAppCommon::ReadOverrides(CIniEnv& settings) {
  auto read = [&](const char* key, std::string& member) {
    ThrowIfError(settings.ReadString(key, member, member), text::kOverridesUnreadable);
  };
  // Done before the link is read, so that one from the settings can replace it.
  if (brand_name == kIdentityBrand) web_link = kIdentityLink;
  read("OrvoOnTheWeb", web_link);
  ThrowIfError(settings.ReadBool("MedlynMode", false, alternative_branding),
               text::kOverridesUnreadable);
  read("OrvoCompanyName", company_name);
  read("OrvoSupportLink", support_link);
  read("OrvoSupportLinkLabel", support_link_label);
  read("BrandName", brand_name);
  // A log that cannot be set up has said so, and does not keep the program from its work.
  (void)KXComponentLogConfig(settings.GetIni());
  read("UserName", user_name);
  read("OrvoZODWebSiteLink", zod_link);
}

// One pass, so that a brand name with "Orvo" in it is not replaced in its turn.
void CAppCommon::ApplyBrandName(std::string& text) const {
  constexpr std::string_view kMaker = "Orvo", kProduct = "Orvo Zim";
  if (brand_name.empty()) return;
  for (size_t at = text.find(kMaker); at != text.npos;
       at = text.find(kMaker, at + brand_name.size())) {
    // Both constants begin alike, so the longer one is tested at each hit; otherwise the product's
    // second word would be left standing after the brand.
    const bool is_product = text.compare(at, kProduct.size(), kProduct) == 0;
    text.replace(at, is_product ? kProduct.size() : kMaker.size(), brand_name);
  }
}

std::string CAppCommon::Branded(std::string text) const {
  ApplyBrandName(text);
  return text;
}

bool CAppCommon::CreateLanguageManager(const std::string& program_key, int argc,
                                       const char* const* argv) {
  language_manager_ = std::make_unique<CBabelFish>();
  // A failed Init leaves LanguageManager() null and the names as they were; an earlier manager is
  // gone by then as well.
  if (!language_manager_->Init(program_key, argc, argv)) {
    language_manager_.reset();
    return false;
  }
  LoadProductStrings();
  return true;
}

// The details are blocks of an empty line, a heading and the entries.
void CAppCommon::SetDetail(const std::string& section, const std::string& name, const char* value) {
  // The colon and tab are part of the match, so "Set" does not find a line that begins with
  // "Settings:".
  auto names = [](const std::string& label) {
    return [start = label + ":\t"](const std::string& line) { return line.starts_with(start); };
  };
  auto heading = std::ranges::find_if(details_, names(section));
  if (heading == details_.end()) {
    if (value == nullptr) return;
    heading = details_.insert(details_.end(), {"", section + ":\t "}) + 1;
  }

  const auto block_end = std::find(heading, details_.end(), "");
  // The search ends at the block's closing empty line, so an entry of the same name in a later
  // section stays untouched. Inserting at block_end puts a new entry last in its own block.
  const auto entry = std::find_if(heading + 1, block_end, names(name));
  if (value == nullptr) {
    if (entry != block_end) details_.erase(entry);
  } else if (entry != block_end) {
    *entry = name + ":\t" + value;
  } else {
    details_.insert(block_end, name + ":\t" + value);
  }
}

std::vector<std::string> CAppCommon::GetApplicationDetails() const {
  const kernel::List system(KXSystemInfoList());
  std::vector<std::string> lines;
  if (system) lines = kernel::ListTexts(system.get());
  lines.insert(lines.end(), details_.begin(), details_.end());
  return lines;
}

// The link must not have a query yet, since "?" is added unchecked. Callers may append more
// "&name=value" pairs, as ShowErrorDialog does.
std::string CAppCommon::WithProgram(const std::string& link) const {
  const KXProgramInfo program = KXGetProgramInfo();
  return link + "?appname=" + PercentEncoded(program.name) +
         "&appver=" + PercentEncoded(program.version);
}

std::string CAppCommon::WithCustomer(const std::string& link) const {
  return WithProgram(link) + "&custid=" + PercentEncoded(customer_id);
}

// profile_name goes before program_name. ReadRegistryDWORD and WriteRegistryDWORD do not add this
// prefix themselves; a caller passes them the result.
std::string CAppCommon::ProgramKey(const std::string& sub_key) const {
  const std::string& program = profile_name.empty() ? program_name : profile_name;
  return program.empty() ? sub_key : program + "\\" + sub_key;
}

uint32_t CAppCommon::ReadRegistryDWORD(const std::string& sub_key, const char* name,
                                       uint32_t fallback) const {
  KXIni store = gui::ReadUserStore();
  return static_cast<uint32_t>(
      KXIniGetLong(store, StoreSectionOf(sub_key).c_str(), name, static_cast<int32_t>(fallback)));
}

bool CAppCommon::WriteRegistryDWORD(const std::string& sub_key, const char* name,
                                    uint32_t value) const {
  return gui::ChangeUserStore([&](KXIni& store) {
           return KXIniSetStr(store, StoreSectionOf(sub_key).c_str(), name,
                              std::to_string(value).c_str());
         }) == 0;
}

// With ";" as separator "a;b" returns "a" and leaves "b". Two separators in a row give an empty
// token, so an empty token alone does not mark the end.
std::string KXMfcNextToken(std::string& text, std::string_view separators) {
  const size_t end = text.find_first_of(separators);
  std::string token = text.substr(0, end);
  // Without a separator the whole text goes. Adding 1 to npos would wrap to 0 and erase nothing,
  // and a caller's loop would not end.
  text.erase(0, end == text.npos ? end : end + 1);
  return token;
}
