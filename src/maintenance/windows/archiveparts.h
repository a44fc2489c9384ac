#pragma once

#include "maintenance/archiveinfo.h"
#include <QGroupBox>

class QListWidget;

/// "Zawartość archiwum": which parts the user wants. All are ticked at first.
class ArchiveParts : public QGroupBox {
    Q_OBJECT

public:
    ArchiveParts();
    void show(const QList<ArchiveInfo::Part> &parts, bool ticksFirst = true);
    QList<ArchiveInfo::Part> ticked() const;

Q_SIGNALS:
    void changed();

private:
    void tickAll(bool on);

    QList<ArchiveInfo::Part> m_parts;
    QListWidget *m_list;
};

/// Where this computer's user has his archives: the last one that was written or read.
QString lastArchive();
void rememberArchive(const QString &file);

/// Asks for the folder of a volume, on a disk that may have to be changed first. Throws when the user gives up.
QString askVolumeFolder(const QString &caption, const QString &text, const QString &folder, QWidget *parent);
