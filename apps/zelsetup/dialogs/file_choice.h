// The editor's file dialogs. Names go in and come out as the configuration holds them.
#pragma once

#include <string>

#include "apps/zelsetup/model/hkc_remote.h"

class CCfgConfiguration;
class QWidget;

namespace zelsetup {

// Empty when the person cancels. Servers take only the name of a text file, without a folder.
std::string ChoosePasteFile(QWidget* parent, const std::string& present, bool for_servers);

// Asks for the description file of a base set until one can be read. Null when the person cancels.
SharedDataSet ChooseDataSet(QWidget* parent, CCfgConfiguration& configuration,
                            const std::string& folder);

}  // namespace zelsetup
