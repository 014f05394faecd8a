// The help window. It stays open beside the pages, and shows the topics of the one in front.
#pragma once

#include "apps/zelpaste/pages/window.h"

namespace zelpaste {

enum class Topic {
  kConfiguration = 0,
  kChoosingBehaviour = 1,
  kDefiningBehaviour = 2,
  kMappingType = 3,
  kMappingList = 4,
  kEditingMappings = 5,
  kKeypresses = 6,
  kWildcards = 7,
};

// Paragraphs, one a line. A line with a tab is a row of a table.
std::string_view TextOfTopic(Topic topic);

class HelpForm : public Window {
 public:
  HelpForm();
  ~HelpForm() override { FRMDestroyForm(form_); }

  void SetTopics(std::vector<Topic> topics);
  // Does nothing while it is open.
  void LSTShowHelp();

 private:
  void AddControls() override;
  int32_t OnPressed(ControlId control) override;
  void LSTFillHelp();

  std::vector<Topic> ghHelpTopics;
  std::vector<std::string> ghHelpText;
  const Rows rows_{ghHelpText};
};

}  // namespace zelpaste
