#include "engine/transport/transport_texts.h"

#include <mutex>

#include "engine/transport/tcp/sockets.h"
#include "engine/transport/transport.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"

namespace transport {

namespace {

constexpr kernel::MessageText kTexts[] = {
    {-2450, "Bad function code"},
    {kUnknownTransport, "Comms class not found"},
    {kNoHandler, "Listen function not specified in listen request"},
    {kTransportMissing, "Specified comms class is not yet implemented"},
    {kAlreadyListening, "Already listening on the specified port"},
    {-2455, "Bad transport function called (internal error)"},
    {kNotListening, "Destination is not listening"},
    {kInvalidHandle, "Invalid handle specified"},
    {kConnectionLost, "Connection was cancelled remotely"},
    {-2459, "Attempted to take a size of an uninitialised buffer"},
    {kMalformedMessage, "Get called but there are insufficient characters"},
    {kKernelNotStarted, "Kernel is not initialised"},
    {kNoTransaction, "Can't call send or receive unless a txn is in progress"},
    {kCodeMissing, "A transaction must have a non-zero transaction number"},
    {kClosedInCallback, "Talk was cancelled in the transaction callback"},
    {kUnknownMessage, "No registered function was found for this transaction number"},
    {kNoMessage, "Receive called but no message waiting"},
    {kServerOutOfMemory, "No server memory during transaction processing"},
    {kMessageTooLong, "Maximum transaction buffer size reached"},
    {-2469, "Comms handle specified is not a listen handle!"},
    {kTooManyConnections, "Maximum server connection count exceeded"},
    {kOwnConnection, "Can't delete own connection"},
    {kTimedOut, "A connection's transaction has timed out"},
    {kScanRunning, "Scan already in progress on another instance"},
    {kVersionNotSupported, "This version not supported at server"},
    {-2475, "Network service not accessible"},
    {-2476, "Listen Error"},
    {-2477, "Send Error"},
    {-2478, "Receive Error"},

    {-3600, "Orvo TCP/IP failure"},
    {-3601, "Sockets failed to clean up properly"},
    {kAcceptFailed, "Failed to accept new connection"},
    {kBindFailed, "Failed to bind socket"},
    {kListenFailed, "Failed to initialise listen"},
    {-3605, "Failed to initialise the talk"},
    {kCreateSocketFailed, "Failed to create socket"},
    {kConnectFailed, "Failed to connect to target"},
    {kAddressNotFound, "Error looking up internet address"},
    {kSendFailed, "Error sending data"},
    {kReceiveFailed, "Error receiving data"},
    {kSelectFailed, "Error selecting ready socket(s)"},
    {kTooLargeToSend, "Message too large to send"},
    {kPortInUse, "Cannot reuse port"},
    {kConnectRefused, "Connection not accepted at host"},
    {kSocketClosed, "Connection has been lost"},
    {kSocketOptionFailed, "Error setting socket option"},
    {kWaitTimedOut, "Wait timed out"},
    {kHostNotFound, "Host not found"},
    {kSocketNameFailed, "Error looking up socket address"},
    {kWouldBlock, "Socket call would block"},
    {kSocketError, "Unhandled TCP/IP error: please inform Orvo Technical support"},
    {kBadSocketCall, "Invalid function or argument for socket call"},
    {-3627, "No connected sockets"},
    {-3628, "Process is denied access"},
};

}  // namespace

void RegisterTexts() {
  static KXHookNode<KXTextHandler> node;
  static std::once_flag once;
  std::call_once(once, [] {
    KXHookRegister(KXChainText(), node,
                   [](KXStatus code, uint16_t) { return kernel::FindMessage(kTexts, code); });
  });
}

}  // namespace transport
