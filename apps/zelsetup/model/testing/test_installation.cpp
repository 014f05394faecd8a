/*
 * Makes installations for tests in folders of their own, and reports what a test changed in them.
 * Each has its own kxwserve.ini, found through KXWSERVE, so the copy used last is the one in
 * force. Reading and writing take the whole file each time; nothing is cached, and changes made by
 * other code are seen at once. A server is created while KXWSERVE names its copy, and the variable
 * is put back afterwards.
 */
#include "apps/zelsetup/model/testing/test_installation.h"

#include <algorithm>
#include <set>

#include "kernel/ini/ini.h"
#include "kernel/text/text.h"
#include "samples/testing/running_server.h"

namespace zelsetup {
namespace {

constexpr char kServerFile[] = "kxwserve.ini";

// Each line that is not empty, behind the header of its section.
std::multiset<std::string> PlacedLines(const std::string& whole) {
  // A multiset, so a line that stands twice in a section counts twice. The order of lines within a
  // section is not recorded.
  std::multiset<std::string> lines;
  std::string section;
  for (const std::string_view line : kernel::Split(whole, '\n')) {
    if (line.starts_with('[')) section = line;
    if (!line.empty()) lines.insert(line == section ? section : section + std::string(line));
  }
  return lines;
}

}  // namespace

SampleCopy::SampleCopy(Data data) {
  namespace fs = std::filesystem;
  const std::string samples = ZEL_SAMPLE_DATA;
  if (data == Data::kShared) {
    fs::copy_file(samples + "/" + kServerFile, folder.Path(kServerFile));
  } else {
    fs::copy(samples, folder.Path(), fs::copy_options::recursive);
    std::string whole = Text();
    // The search goes on behind the inserted path; otherwise a folder whose path contains that of
    // the samples would be found again without end.
    for (size_t at = 0; (at = whole.find(samples, at)) != whole.npos; at += folder.Path().size()) {
      whole.replace(at, samples.size(), folder.Path());
    }
    SetText(whole);
  }
  Use();
}

void SampleCopy::Use() const { setenv("KXWSERVE", folder.Path().c_str(), 1); }

std::string SampleCopy::Text() const {
  std::string whole = folder.Read(kServerFile);
  std::erase(whole, '\r');
  return whole;
}

void SampleCopy::SetText(std::string_view text) const { folder.Write(kServerFile, text); }

std::string SampleCopy::Value(const char* section, const char* key) const {
  KXIni ini = kernel::IniFromText(Text());
  KXIniSetMode(ini, kIniNoDefault);
  std::string value;
  for (const std::string& line : kernel::IniLines(ini, section, key)) value += line + "\n";
  if (!value.empty()) value.pop_back();
  return value;
}

void SampleCopy::Set(const char* section, const char* key, const char* value) const {
  KXIni ini = kernel::IniFromText(Text());
  std::vector<std::string> lines;
  for (const std::string_view line : kernel::Split(kernel::OrEmpty(value), '\n')) {
    lines.emplace_back(line);
  }
  // An empty value still has to be one line, or it would delete the key as null does.
  if (value != nullptr && lines.empty()) lines.emplace_back();
  EXPECT_EQ(kernel::IniSetLines(ini, section, key, lines), 0);
  SetText(kernel::IniToText(ini));
}

void SampleCopy::KeepMappings(const std::vector<std::string>& ids) const {
  const std::string all = Value("KXDefault", "DataMappings");
  std::string kept;
  for (const std::string_view line : kernel::Split(all, '\n')) {
    // The id is all that precedes the first comma and must match whole: "GB" does not keep a line
    // that begins with "GBR,".
    if (std::count(ids.begin(), ids.end(), line.substr(0, line.find(','))) == 0) continue;
    kept.append(kept.empty() ? "" : "\n").append(line);
  }
  Set("KXDefault", "DataMappings", kept.empty() ? nullptr : kept.c_str());
}

std::vector<std::string> SampleCopy::ChangesSince(const std::string& before) const {
  std::multiset<std::string> gone = PlacedLines(before);
  std::vector<std::string> changes;
  for (const std::string& line : PlacedLines(Text())) {
    if (const auto same = gone.find(line); same != gone.end()) {
      // Takes out one copy only, so a line that was there once and is there twice now gives a
      // single "+".
      gone.erase(same);
    } else {
      changes.push_back("+" + line);
    }
  }
  for (const std::string& line : gone) changes.push_back("-" + line);
  return changes;
}

// Defined here, where RunningServer is a complete type, as the unique_ptr needs to delete one.
SampleServer::SampleServer() = default;
SampleServer::~SampleServer() = default;

void SampleServer::Start() {
  // Copied at once, since the next setenv may invalidate what getenv returned.
  const std::string before = kernel::OrEmpty(std::getenv("KXWSERVE"));
  copy.Use();
  process_ = std::make_unique<RunningServer>(port_.Place());
  setenv("KXWSERVE", before.c_str(), 1);
}

void SampleServer::Kill() { process_.reset(); }

std::string ThreeServers::Start() {
  std::string lines;
  for (SampleServer& server : servers_) {
    server.Start();
    // The first line has the key and the others continue its value: "ServerAddress=a", "+b", "+c".
    lines += (lines.empty() ? "ServerAddress=" : "+") + server.Address() + "\n";
  }
  return lines;
}

}  // namespace zelsetup
