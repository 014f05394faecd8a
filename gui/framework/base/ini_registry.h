// A layer of settings over one key of the user's store (user_store.h). The layer "UserIni" of
// zelfind shows the store's [zelfind\UserIni\KXDefault] as its section [KXDefault].
#pragma once

#include "gui/framework/base/ini_env.h"

class CIniRegistry : public CIniEnv {
 public:
  // Open and Save throw COrvoException. The path lies below the program's own key, unless it begins
  // with "\". Nothing is written before Save, so a store that cannot be written still serves.
  void Open(const std::string& path, uint32_t flags);
  void Close() override;
  // Writes what was changed since Open or the last Save. Another copy of the program may have saved
  // the rest meanwhile.
  void Save();

 private:
  KXIni text_;
  std::string saved_text_;
};
