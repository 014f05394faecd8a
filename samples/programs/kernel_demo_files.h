// The files that kernel_demo works on, for the demonstration itself and for its test. Texts are
// Windows-1252.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "kernel/files/settings_block.h"

namespace samples {

struct DemoFile {
  std::string_view name;
  std::string content;
};

inline std::array<DemoFile, 3> KernelDemoFiles() {
  std::string payload(100, '\0');
  return {{{"kxdemo.ini",
            "[KXDefault]\r\n"
            "LogFile=demo\r\n"
            "LogError=Yes\r\n"
            "ComponentLog=KXUPIDATA,2\r\n"
            "Servers=KXLOCAL:\r\n"
            "+KXTCPIP:host:1234\r\n"
            "\r\n"
            "[Demo]\r\n"
            "Name=Demo\r\n"
            "044Name=Demo English\r\n"
            "033Name=D\xE9mo\r\n"
            "EngineLogKey=key.hex\r\n"},
           {"kxapi.ini", "[KXDefault]\r\nApiFile=api\r\n"},
           {"GBR.dts", payload + KXMakeSettingsBlock("[KXDefault]\r\n"
                                                     "Date=15/03/2006 Release 2\r\n"
                                                     "[GBR]\r\n"
                                                     "CountryName=United Kingdom\r\n",
                                                     payload.size())}}};
}

inline constexpr std::array<const char*, 4> kKernelDemoArguments = {"-INI:kxdemo", "-SECTION:Demo",
                                                                    "-LANG:33", "first.txt"};

}  // namespace samples
