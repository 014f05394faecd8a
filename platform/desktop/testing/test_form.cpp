// The program that tests type into: test_form FILE FIELDS FIRST_TEXT. It keeps what it holds in the
// file. Without fields it is an editor. Its menu bar is there to catch a stray tap of Alt.
#include <QApplication>
#include <QFormLayout>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <cstdio>
#include <fstream>

int main(int argc, char** argv) {
  if (argc != 4) return 1;
  const std::string file = argv[1];
  const int field_count = std::atoi(argv[2]);
  const QString first_text = QString::fromUtf8(argv[3]);

  QApplication application(argc, argv);
  QMainWindow window;
  window.setWindowTitle("Test form");
  window.menuBar()->addMenu("&File")->addAction("&Nothing");
  window.setCentralWidget(new QWidget);
  auto* rows = new QFormLayout(window.centralWidget());

  QPlainTextEdit* editor = nullptr;
  QList<QLineEdit*> fields;
  const auto save = [&] {
    QStringList texts;
    if (editor != nullptr) texts << editor->toPlainText();
    for (const QLineEdit* field : fields) texts << field->text();
    std::ofstream(file + ".new") << texts.join('|').toUtf8().constData();
    std::rename((file + ".new").c_str(), file.c_str());
  };

  if (field_count == 0) {
    editor = new QPlainTextEdit(first_text);
    rows->addRow(editor);
    QObject::connect(editor, &QPlainTextEdit::textChanged, save);
  }
  for (int i = 0; i < field_count; ++i) {
    fields << new QLineEdit(i == 0 ? first_text : QString());
    rows->addRow(QString("Line %1").arg(i + 1), fields.back());
    QObject::connect(fields.back(), &QLineEdit::textChanged, save);
  }
  QObject::connect(&application, &QApplication::focusChanged, &window, save);

  window.show();
  const int status = application.exec();
  application.disconnect(&window);
  return status;
}
