#pragma once

#include "maintenance/restoring.h"
#include "maintenance/windows/archivedialog.h"

class QCheckBox;
class QLabel;

/// "Odtwarzanie": shows what an archive tells of itself, and puts the chosen parts back.
class TfrmNewActual : public ArchiveDialog {
    Q_OBJECT

public:
    /// Begins with that file, or with the last one that this computer's user had.
    explicit TfrmNewActual(QWidget *parent = nullptr, const QString &file = {});

    /// Closes windows and tables, and runs it. The dialog closes after it, however it ended.
    std::function<void(const Restoring &chosen)> restore;

private:
    QString chooseFile() override;
    void fileChosen() override
    {
        m_shown.clear(); // also the same once more
        readTyped();
    }
    void readTyped(); ///< unless it is shown already
    void readArchive(const std::function<QString(const QString &name)> &askFolder);
    void showInfo();
    void enableButtons();
    void OKBtnClick() override;
    QList<Restoring::Choice> choices() const;
    bool isSure(const QList<Restoring::Choice> &choices, const QString &copy) const;
    bool acceptsVersion() const;

    ChosenArchive m_archive;
    QString m_shown; ///< the name whose archive is on display
    QLabel *lblUser;
    QLabel *lblDate;
    QLabel *lblTime;
    QLabel *lblVersion;
    QCheckBox *m_decode; ///< only for a coded archive
};
