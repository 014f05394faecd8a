// Addresses of sockets as texts, and the names behind them. Look-ups may take seconds.
#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <charconv>
#include <climits>

#include "engine/transport/tcp/socket_trace.h"
#include "engine/transport/tcp/sockets.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

using transport::Trace;

namespace {

// The number is in network byte order, as the system's calls and KXTCPAddress::host have it.
std::string Dotted(uint32_t host) {
  char text[INET_ADDRSTRLEN] = "";
  inet_ntop(AF_INET, &host, text, sizeof text);
  return text;
}

// The first IPv4 address of a name and its official spelling.
KXStatus LookUp(const std::string& name, uint32_t* host, std::string* official) {
  Trace(kComponentTcpHostNames, "!KXTCPBuildAddress : Resolving : %s", name.c_str());
  addrinfo wanted = {};
  // Only IPv4 is asked for, which makes the cast to sockaddr_in below valid.
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  wanted.ai_flags = AI_CANONNAME;
  addrinfo* found = nullptr;
  const int error = getaddrinfo(name.c_str(), nullptr, &wanted, &found);
  if (error == EAI_NONAME) return KXReportError(transport::kHostNotFound, name.c_str());
  // Other failures are reported twice, first with the resolver's own reason; the caller gets
  // kAddressNotFound. The host keeps the value it had.
  if (error != 0) {
    KXReportError(transport::kSocketError, gai_strerror(error));
    return KXReportError(transport::kAddressNotFound, name.c_str());
  }
  *host = reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr;
  // The spelling belongs to the list that is freed next, so it has to be copied before.
  if (official != nullptr && found->ai_canonname != nullptr) *official = found->ai_canonname;
  freeaddrinfo(found);
  return 0;
}

// The host in "first:1777" or "first 1777".
std::string_view HostIn(std::string_view address) {
  return address.substr(0, address.find_first_of(": "));
}

}  // namespace

// "pc7" gives 0, as no port is named, and "pc7: 80" gives 80. "pc7:", "pc7:80x" and "pc7:70000"
// give nothing: no digits, something behind them, and more than 16 bits hold.
std::optional<uint16_t> transport::PortIn(std::string_view address) {
  address = kernel::Trim(address);
  address.remove_prefix(HostIn(address).size());
  if (address.empty()) return 0;
  const std::string_view digits = kernel::Trim(address.substr(1));
  uint16_t port = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), port);
  const bool is_port = error == std::errc() && end == digits.data() + digits.size();
  return is_port ? std::optional(port) : std::nullopt;
}

KXStatus KXTCPBuildAddress(const std::string& text, KXTCPAddress* address, std::string* name,
                           std::string* dotted) {
  // Trimmed as in PortIn, so that both split the text at the same place.
  const std::string host(HostIn(kernel::Trim(text)));
  const std::optional<uint16_t> port = transport::PortIn(text);
  *address = {INADDR_NONE, port.value_or(0)};
  if (!port) return KXReportError(transport::kAddressNotFound, text + ": no such port");
  KXStatus status = 0;
  in_addr numbers = {};
  // The name is set only for localhost and after a look-up; for "*" and for numbers it stays as
  // the caller left it.
  if (host == "*") {
    address->host = htonl(INADDR_ANY);
  } else if (kernel::EqualNoCase(host, "localhost")) {
    address->host = htonl(INADDR_LOOPBACK);
    if (name != nullptr) *name = "localhost";
  } else if (inet_pton(AF_INET, host.c_str(), &numbers) == 1) {
    address->host = numbers.s_addr;
  } else {
    status = LookUp(host, &address->host, name);
  }
  // After a failed look-up the host is still INADDR_NONE, so the dotted text reads
  // 255.255.255.255.
  const std::string found = Dotted(address->host);
  Trace(kComponentTcpHostNames, "!KXTCPBuildAddress : %s", found.c_str());
  if (dotted != nullptr) *dotted = found;
  return status;
}

void KXTCPGetAddress(const KXTCPAddress& address, std::string* dotted, std::string* name) {
  std::string found;
  if (name != nullptr) {
    sockaddr_in system = {};
    system.sin_family = AF_INET;
    system.sin_addr.s_addr = address.host;
    char text[NI_MAXHOST] = "";
    // NI_NAMEREQD makes a host without a name an error, where otherwise its digits would come back
    // as the name. The name is then empty.
    if (getnameinfo(reinterpret_cast<const sockaddr*>(&system), sizeof system, text, sizeof text,
                    nullptr, 0, NI_NAMEREQD) != 0) {
      Trace(kComponentTcpHostNames, "Retrieving ip name failed");
    }
    found = text;
    *name = found;
  }
  if (dotted == nullptr) return;
  *dotted = Dotted(address.host);
  if (dotted == name && !found.empty()) *dotted = found + ":" + *dotted;
}
