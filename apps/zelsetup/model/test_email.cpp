/*
 * Composes a test message about an address discrepancy and hands it to the server through a
 * session opened just for that. The message is a fixed subject line followed by an XML document
 * that repeats the mail settings in use and the time.
 */
#include "apps/zelsetup/model/test_email.h"

#include <memory>
#include <utility>

#include "apps/zelsetup/model/texts.h"
#include "engine/transport/info_client.h"
#include "gui/framework/base/error_log.h"
#include "kernel/date.h"
#include "kernel/memory.h"
#include "kernel/text/text.h"
#include "kernel/xml/xml.h"

namespace zelsetup {
namespace {

constexpr char kTestEmailSubject[] = "XMC:Address Discrepancy Test\t";
// The server's row for an e-mail to the recipient of discrepancies.
constexpr uint32_t kNotificationApi = 1, kDiscrepancyEmailRow = 23;

KXStatus WriteTestDocument(const GeneralOptions& options, std::string_view time_stamp,
                           std::string* message) {
  time_stamp = kernel::Trim(time_stamp);
  // The part before the first blank goes to At and the rest to On: "10:15 1 May" gives "10:15" and
  // "1 May". Without a blank, npos + 1 is 0 and both get the whole text.
  const size_t blank = time_stamp.find(' ');
  const std::pair<const char*, std::string> elements[] = {
      {"Message", "Test data discrepancy email"},
      {"From", options.server_email},
      {"Using", options.mail_server},
      {"On", std::string(time_stamp.substr(blank + 1))},
      {"At", std::string(time_stamp.substr(0, blank))}};

  KXXMLInstance* xml = nullptr;
  RETURN_IF_ERROR(KXXMLCreate(&xml));
  // Destroys the document on every return from here on, including the early ones.
  const std::unique_ptr<KXXMLInstance, void (*)(KXXMLInstance*)> owner(xml, KXXMLDestroy);
  uint32_t document = 0;
  RETURN_IF_ERROR(KXXMLNewDocument(xml, &document));
  RETURN_IF_ERROR(KXXMLAddChild(xml, document, "Test"));
  for (const auto& [name, value] : elements) {
    RETURN_IF_ERROR(KXXMLAddChild(xml, document, name, value.c_str()));
    // Goes back up to Test; otherwise From would end up inside Message.
    KXXMLParent(xml, document);
  }

  char* dumped = nullptr;
  RETURN_IF_ERROR(KXXMLDumpDocument(xml, document, &dumped));
  *message = std::string(kTestEmailSubject) + kernel::Block<char>(dumped).get();
  return 0;
}

}  // namespace

KXStatus ComposeTestEmail(const GeneralOptions& options, std::string_view time_stamp,
                          std::string* message) {
  // The work is in a function of its own, so its early returns cannot skip KXXMLTerm, and its
  // document is destroyed before that call.
  RETURN_IF_ERROR(KXXMLInit());
  const KXStatus status = WriteTestDocument(options, time_stamp, message);
  KXXMLTerm();
  return status;
}

KXStatus SendTestEmail(const GeneralOptions& options, COMConnection* connection) {
  ACGOpenSession open{.connection = connection};
  if (const KXStatus status = ACGDispatch(open); status != 0) {
    return CErrorLog::Instance().Report(status, gui::Text(text::kSaveFailed));
  }

  char now[32];
  KXTimeStampText(now);
  std::string message;
  RETURN_IF_ERROR(ComposeTestEmail(options, now, &message));
  ACGSetInfo send{.session = open.session.get(),
                  .api = kNotificationApi,
                  .row = kDiscrepancyEmailRow,
                  .value = ACCValue::Text(std::move(message), 0)};
  // The session belongs to `open`, which must therefore live until this has returned.
  return ACGDispatch(send);
}

}  // namespace zelsetup
