// Settings in layers. A layer is one configuration text; layers are linked into a chain, the most
// specific on top, and a read that misses falls through to the next one down. The Exchange
// functions let one list of calls load, store or reset an object's members, as the chain's mode
// says:
//
//   top.SetMode(IniMode::kLoad);
//   top.ExchangeBool("UIShowMenu", true, show_menu);
//
// Layers belong to one thread. ini_file.h and ini_registry.h give them their texts.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "gui/framework/base/texts.h"
#include "kernel/ini/ini.h"

inline constexpr KXStatus kIniAlreadyOpen = -4201;
inline constexpr KXStatus kIniLocked = -4202;
inline constexpr KXStatus kIniNoEnvironment = -4203;
inline constexpr KXStatus kIniNotOpen = -4204;
inline constexpr KXStatus kIniReadOnly = -4205;
inline constexpr KXStatus kIniSectionNotFound = -4206;
inline constexpr KXStatus kIniMirrorFailed = -4207;
inline constexpr KXStatus kIniRegistryError = -4208;

// Flags with which a layer is opened.
inline constexpr uint32_t kLayerCreate = 1, kLayerReadOnly = 2;

enum class IniMode { kStore = 0, kLoad = 1, kDefaults = 2, kNothing = 3, kLoadFromLower = 4 };

// A row of a table of named values. The last row has no name and holds the default.
struct IniEnumRow {
  int value;
  const char* name;
};

class CIniEnv {
 public:
  using Lines = std::vector<std::string>;

  CIniEnv() = default;
  virtual ~CIniEnv();
  CIniEnv(const CIniEnv&) = delete;
  CIniEnv& operator=(const CIniEnv&) = delete;

  // The text of one of the codes above; empty for any other.
  static std::string GetErrorText(KXStatus code);

  // The text stays the caller's.
  void Attach(KXIni* ini) { ini_ = ini; }
  void Detach() { ini_ = nullptr; }
  KXIni* GetIni() const { return ini_; }
  [[nodiscard]] KXStatus CheckWritable() const;

  virtual void Close() { Detach(); }
  // Reads pass over a layer that says so.
  virtual bool IsSkipped() const { return false; }

  // Every mode but kStore goes down the chain. A layer whose text sets OverrideIniLoadChain makes
  // those above it load from it and not from their own.
  virtual void SetMode(IniMode mode);

  void LinkAbove(CIniEnv& layer);
  void LinkBelow(CIniEnv& layer);
  void SetFallThrough(bool fall_through, bool all_lower = false);

  void SetSection(const char* name, bool all_lower = false);
  const char* GetSection() const { return section_.empty() ? nullptr : section_.c_str(); }
  // Returns what was set before.
  uint32_t SetIniFlags(uint32_t bits, bool all_lower = false);
  std::string GetKeyPrefix() const;

  void DeleteSection(const char* name);
  [[nodiscard]] KXStatus RenameSection(const char* old_name, const char* new_name);
  [[nodiscard]] KXStatus CopySection(const char* from, const char* to);

  // Writes go to this layer. None as value deletes the key.
  [[nodiscard]] KXStatus WriteString(const char* name, const char* value);
  [[nodiscard]] KXStatus WriteStringList(const char* name, const Lines& lines);
  [[nodiscard]] KXStatus WriteInt(const char* name, int32_t value);
  [[nodiscard]] KXStatus WriteBool(const char* name, bool value);
  // A missing key is no failure.
  [[nodiscard]] KXStatus ReadString(const char* name, std::string fallback, std::string& value);
  [[nodiscard]] KXStatus ReadStringList(const char* name, Lines fallback, Lines& lines);
  [[nodiscard]] KXStatus ReadInt(const char* name, int32_t fallback, int32_t& value);
  [[nodiscard]] KXStatus ReadBool(const char* name, bool fallback, bool& value);

  // These throw COrvoException.
  void ExchangeString(const char* name, const std::string& fallback, std::string& member);
  void ExchangeStringList(const char* name, const Lines& fallback, Lines& member);
  // Storing a value that no row has deletes the key.
  void ExchangeEnum(const char* name, std::span<const IniEnumRow> table, int& member);
  void ExchangeInt(const char* name, int32_t fallback, int32_t& member);
  void ExchangeULong(const char* name, uint32_t fallback, uint32_t& member);
  void ExchangeShort(const char* name, int32_t fallback, int16_t& member);
  void ExchangeBool(const char* name, bool fallback, bool& member);

 protected:
  CIniEnv* upper_ = nullptr;
  IniMode mode_ = IniMode::kDefaults;
  std::string name_;
  bool read_only_ = false;

 private:
  CIniEnv* Fallback() const { return fall_through_ ? lower_ : nullptr; }
  CIniEnv* FindLayerWithSection(const char* name);
  void Unlink();
  // The lines of a value in the first layer that has it; none when no layer does.
  [[nodiscard]] KXStatus Find(const char* name, Lines& lines);
  [[nodiscard]] KXStatus DuplicateSection(const char* from, const char* to, gui::TextId missing,
                                          bool keep_source);
  template <typename Member, typename Write, typename Read>
  void Exchange(const char* name, const Member& fallback, Member& member, Write write, Read read);

  KXIni* ini_ = nullptr;
  std::string section_;  // empty: the text's own current section
  CIniEnv* lower_ = nullptr;
  bool fall_through_ = true;
};
