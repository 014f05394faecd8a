// The sample installation with its housekeeping server, for tests of everything that asks it. Only
// tests include this.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/housekeeping/testing/test_installation.h"
#include "engine/transport/transport.h"

class TestHousekeeping {
 public:
  // Housekeeping as one program sees it: a connection and a client of its own.
  struct Program {
    transport::OwnedConnection connection;
    housekeeping::OwnedClient client;

    std::shared_ptr<const HKCDataDetails> Details() const {
      HKCGetDataDetails request{.client = client.get()};
      EXPECT_EQ(HKCDispatch(request), 0);
      return request.details;
    }
    // As "GBN With names".
    std::vector<std::string> Maps() const {
      std::vector<std::string> maps;
      const auto details = Details();
      for (const HKDataMap_t& map : details->maps) maps.push_back(map.name + " " + map.description);
      return maps;
    }
  };

  explicit TestHousekeeping(std::string_view kernel_settings = {}) : installation(kernel_settings) {
    COMOpenEndPoint open{.address = "KXLOCAL:", .in_callers_thread = true};
    EXPECT_EQ(COMDispatch(open), 0);
    end_point = std::move(open.end_point);
    EXPECT_EQ(HKGInit(*end_point), 0);
  }

  Program Start() const {
    COMConnect connect{.address = "KXLOCAL:"};
    EXPECT_EQ(COMDispatch(connect), 0);
    HKCCreateClient create{.connection = connect.connection.get()};
    EXPECT_EQ(HKCDispatch(create), 0);
    return {std::move(connect.connection), std::move(create.client)};
  }

  const TestInstallation installation;
  transport::OwnedEndPoint end_point;
};
