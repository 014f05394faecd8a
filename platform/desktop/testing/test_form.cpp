// The program that tests type into: test_form FILE FIELDS FIRST_TEXT THIRD_CHOICES. It keeps what
// it holds in the file. Without fields it is an editor; with choices, "A|B", its third field is a
// combo box. Its menu bar is there to catch a stray tap of Alt.
#include <QApplication>
#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QMetaProperty>
#include <QPlainTextEdit>
#include <cstdio>
#include <fstream>

int main(int argc, char** argv) {
  if (argc != 5) return 1;
  const std::string file = argv[1];
  const int field_count = std::atoi(argv[2]);
  const QString first_text = QString::fromUtf8(argv[3]);
  const QString third_choices = QString::fromUtf8(argv[4]);

  QApplication application(argc, argv);
  QMainWindow window;
  window.setWindowTitle("Test form");
  window.menuBar()->addMenu("&File")->addAction("&Nothing");
  window.setCentralWidget(new QWidget);
  auto* rows = new QFormLayout(window.centralWidget());

  QPlainTextEdit* editor = nullptr;
  QList<QWidget*> fields;
  const auto save = [&] {
    QStringList texts;
    if (editor != nullptr) texts << editor->toPlainText();
    for (const QWidget* field : fields)
      texts << field->metaObject()->userProperty().read(field).toString();
    std::ofstream(file + ".new") << texts.join('|').toUtf8().constData();
    std::rename((file + ".new").c_str(), file.c_str());
  };

  if (field_count == 0) {
    editor = new QPlainTextEdit(first_text);
    rows->addRow(editor);
    QObject::connect(editor, &QPlainTextEdit::textChanged, save);
  }
  for (int i = 0; i < field_count; ++i) {
    if (i == 2 && !third_choices.isEmpty()) {
      auto* choices = new QComboBox;
      choices->addItems(third_choices.split('|'));
      QObject::connect(choices, &QComboBox::currentTextChanged, save);
      fields << choices;
    } else {
      auto* line = new QLineEdit(i == 0 ? first_text : QString());
      QObject::connect(line, &QLineEdit::textChanged, save);
      fields << line;
    }
    rows->addRow(QString("Line %1").arg(i + 1), fields.back());
  }
  QObject::connect(&application, &QApplication::focusChanged, &window, save);

  window.show();
  const int status = application.exec();
  application.disconnect(&window);
  return status;
}
