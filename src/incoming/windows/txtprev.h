#pragma once

#include "base/codepages.h"
#include <QDialog>

class QPlainTextEdit;

/// Shows a text file that is about to be imported, and lets the user correct it.
class TTxtPreviewF : public QDialog {
public:
    explicit TTxtPreviewF(QWidget *parent);
    /// Until it is closed. Throws when the file can't be read.
    void ShowFile(const QString &file, CodePage page);

    void done(int result) override; ///< asks whether to keep what was changed

private:
    QPlainTextEdit *m_memo;
    QString m_file;
    QByteArray m_before; ///< what it holds
    CodePage m_page = CodePage::Win1250;
};
