#pragma once

#include <QDialog>

/// "Aktualizacja programu": the program in use, the newest one, and what its makers tell of it. That page came from
/// outside: it loads nothing, and its links open only pages of the web.
class ReleaseNotes : public QDialog {
    Q_OBJECT

public:
    ReleaseNotes(const QString &present, const QString &newest, bool isNewer, const QByteArray &page);
};
