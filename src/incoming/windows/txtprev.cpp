#include "incoming/windows/txtprev.h"

#include "base/files.h"
#include "base/polish.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "incoming/filetext.h"
#include "ui/dialogs/arrowmeanwhile.h"
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QVBoxLayout>

TTxtPreviewF::TTxtPreviewF(QWidget *parent) : QDialog(parent), m_memo(new QPlainTextEdit)
{
    setObjectName("TxtPreviewF");
    setWindowTitle("Plik: ");
    setSizeGripEnabled(true);
    m_memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_memo->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    m_memo->setTabStopDistance(m_memo->fontMetrics().averageCharWidth() * 8);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_memo);
    resize(680, 458);
}

void TTxtPreviewF::ShowFile(const QString &file, CodePage page)
{
    m_file = file;
    m_page = page;
    try {
        m_before = readFile(findPath(file));
        m_memo->setPlainText(textOfFile(m_before, page).remove(u'\r'));
    } catch (const Error &error) {
        throw Error("Błąd otwarcia pliku " + PolishUpperCase(file) + " (" + reasonOf(error) + ')');
    }
    setWindowTitle("PLIK: " + file);
    const ArrowMeanwhile arrow;
    exec();
}

void TTxtPreviewF::done(int result)
{
    const bool changed = m_memo->document()->isModified();
    if (changed && userAgrees("Zawartość pliku uległa zmianie. Zapamiętać zmiany?")) {
        QString text = m_memo->toPlainText();
        if (!text.isEmpty() && !text.endsWith(u'\n'))
            text += '\n';
        replaceFile(findPath(m_file), fileWithText(text.replace(u'\n', "\r\n"), m_before, m_page));
    }
    m_memo->document()->setModified(false);
    QDialog::done(result);
}
