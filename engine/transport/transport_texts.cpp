#include "engine/transport/transport_texts.h"

#include "engine/transport/transport.h"
#include "kernel/language.h"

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
};

}  // namespace

const char* MessageText(KXStatus code, uint16_t) { return kernel::FindMessage(kTexts, code); }

}  // namespace transport
