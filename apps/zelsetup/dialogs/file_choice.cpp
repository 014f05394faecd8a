#include "apps/zelsetup/dialogs/file_choice.h"

#include <QStringList>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/texts.h"
#include "apps/zelsetup/texts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/files/path.h"

namespace zelsetup {
namespace {

// A filter reads "Name (*.a)|*.a|Name (*.b)|*.b||". Qt finds the patterns in the names.
QString NameFilter(gui::TextId filter) {
  const QStringList parts = gui::QtText(filter).split(u'|', Qt::SkipEmptyParts);
  QStringList names;
  for (qsizetype name = 0; name < parts.size(); name += 2) names << parts[name];
  return names.join(";;");
}

// Empty when the person cancels.
std::string AskPath(QWidget* parent, gui::FileQuestion question, const std::string& start) {
  std::string host_path;
  if (KXHostPath(start.c_str(), &host_path) == 0)
    question.start = QString::fromStdString(host_path);
  return gui::FileNameFromQt(gui::AskFile(parent, question));
}

}  // namespace

std::string ChoosePasteFile(QWidget* parent, const std::string& present, bool for_servers) {
  const QString filter = NameFilter(text::kTextFileFilter);
  const std::string path = AskPath(parent,
                                   {.kind = gui::FileQuestion::kSave,
                                    .title = gui::QtText(text::kPasteFileTitle),
                                    .filter = for_servers ? filter.section(";;", 0, 0) : filter},
                                   present);
  return for_servers ? path.substr(path.find_last_of("/\\:") + 1) : path;
}

SharedDataSet ChooseDataSet(QWidget* parent, CCfgConfiguration& configuration,
                            const std::string& folder) {
  const gui::FileQuestion question{.title = gui::QtText(text::kActivateTitle),
                                   .filter = NameFilter(text::kDataFileFilter),
                                   .button = gui::QtText(text::kActivateButton)};
  for (std::string path = folder; !(path = AskPath(parent, question, path)).empty();) {
    const gui::WaitCursor reading;
    SharedDataSet set;
    const KXStatus status = configuration.GetDataSetInfo(path, set);
    if (status == 0) return set;
    const QString cause = gui::QtText(text::kCauseOfFailure, KXErrorText(status));
    gui::Tell(parent, gui::QtText(text::kNotADataset, path) + "\n\n" + cause);
  }
  return nullptr;
}

}  // namespace zelsetup
