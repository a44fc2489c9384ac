#include "ui/dialogs/textdialog.h"

#include <QDialog>
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QVBoxLayout>

void showText(const QString &caption, const QStringList &lines, QWidget *parent)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(caption);
    auto *memo = new QPlainTextEdit(lines.join(u'\n'));
    memo->setReadOnly(true);
    memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    memo->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    (new QVBoxLayout(&dialog))->addWidget(memo);
    dialog.resize(dialog.fontMetrics().averageCharWidth() * 100, dialog.fontMetrics().lineSpacing() * 25);
    dialog.exec();
}

void ShowSqlText(const QStringList &lines, QWidget *parent)
{
    showText("SQL", lines, parent);
}
