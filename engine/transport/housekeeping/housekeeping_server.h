// The server half of housekeeping: answers what housekeeping clients ask (codes 3002 to 3009) and
// offers the management of data releases as API 1, "Housekeeping API". Each connection keeps the
// data environment that it was first served from until its client asks for a newer one.
//
//   client asks                        code  payload                   reply  payload
//   settings of a base set             3002  name, ids                 3015   id, settings
//   data details                       3003  u16 0, ids                3015   id, sets, maps
//   refresh                            3004                            -
//   server configuration               3005  ids                       3017   id, settings
//   to write the server configuration  3006  settings                  -
//   data sets of a file                3008  its full name             3019   sets
//   other data maps                    3009  settings                  -
//
// Ids are a u16 count and that many u32: the contents that the client's process holds already. When
// the reply's id is among them, the reply ends behind it. Sets, maps and settings stand in
// transfer_form.h; the parameter of 3003, 3008 and their replies is the version.
#pragma once

#include <memory>

#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/transport.h"

// Starts housekeeping at an end point. A configuration that is missing is no failure: a refresh
// finds it once it is there.
KXStatus HKGInit(transport::EndPoint& end_point);

// The data environment that a client is served from, for the modules that search its data; null
// while there is no configuration. Only for handlers, while they serve this client.
std::shared_ptr<const HKSDataEnvironment> HKGConnectionEnvironment(COMConnection& client);
