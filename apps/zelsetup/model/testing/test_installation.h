// Installations for the editor's tests, which must never work in the build's sample_data.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/transport/testing/test_port.h"
#include "kernel/testing/test_folder.h"

class RunningServer;

namespace zelsetup {

// A kxwserve.ini of the samples in a folder of its own. The one made last is what KXWSERVE names.
class SampleCopy {
 public:
  enum class Data { kShared, kCopied };  // kCopied: for whatever deletes files

  explicit SampleCopy(Data data = Data::kShared);
  // Points KXWSERVE here.
  void Use() const;

  // With line feeds, whatever the file has.
  std::string Text() const;
  void SetText(std::string_view text) const;
  // The key with its prefix, in this section alone. Lines are joined by line feeds.
  std::string Value(const char* section, const char* key) const;
  // None as value deletes the key.
  void Set(const char* section, const char* key, const char* value) const;
  // Leaves only these lines of DataMappings, which makes a test faster: {"GBR", "GBN"}.
  void KeepMappings(const std::vector<std::string>& ids) const;
  // The lines that came and went since the text was `before`: "+[Orders]GBRComment=x".
  std::vector<std::string> ChangesSince(const std::string& before) const;

  const TestFolder folder;
};

// An engine_server with its own copy. Change that first; it serves from Start on.
class SampleServer {
 public:
  SampleServer();
  ~SampleServer();

  void Start();
  void Kill();
  std::string Address() const { return port_.Address(); }

  const SampleCopy copy;

 private:
  const TestPort port_;
  std::unique_ptr<RunningServer> process_;
};

class ThreeServers {
 public:
  SampleServer& operator[](size_t index) { return servers_[index]; }
  SampleServer* begin() { return servers_; }
  SampleServer* end() { return servers_ + std::size(servers_); }

  // Starts them, and gives the lines of KXDefault by which the editor's own file names them.
  std::string Start();

 private:
  SampleServer servers_[3];
};

}  // namespace zelsetup
