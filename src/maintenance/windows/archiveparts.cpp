#include "maintenance/windows/archiveparts.h"

#include "base/errors.h"
#include "core/settings.h"
#include "ui/controls/folderedit.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include <QDir>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

ArchiveParts::ArchiveParts() : QGroupBox("Zawartość archiwum"), m_list(new QListWidget)
{
    m_list->setObjectName("CheckListBox");
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(commandButton("Zaznacz wszystko", [this] { tickAll(true); }));
    buttons->addWidget(commandButton("Odznacz wszystko", [this] { tickAll(false); }));
    buttons->addStretch();
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_list);
    layout->addLayout(buttons);
    connect(m_list, &QListWidget::itemChanged, this, &ArchiveParts::changed);
}

void ArchiveParts::show(const QList<ArchiveInfo::Part> &parts, bool ticksFirst)
{
    m_parts = parts;
    m_list->clear();
    for (const ArchiveInfo::Part &part : parts) {
        auto *item = new QListWidgetItem(part.text(), m_list);
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        item->setCheckState(ticksFirst || m_list->count() > 1 ? Qt::Checked : Qt::Unchecked);
    }
    m_list->setCurrentRow(0);
    Q_EMIT changed();
}

QList<ArchiveInfo::Part> ArchiveParts::ticked() const
{
    QList<ArchiveInfo::Part> parts;
    for (int i = 0; i < m_list->count(); ++i)
        if (m_list->item(i)->checkState() == Qt::Checked)
            parts << m_parts[i];
    return parts;
}

void ArchiveParts::tickAll(bool on)
{
    for (int i = 0; i < m_list->count(); ++i)
        m_list->item(i)->setCheckState(on ? Qt::Checked : Qt::Unchecked);
}

QString lastArchive()
{
    return computerIni().read().readString(u"Archiwizacja", u"Plik", QDir::homePath() + "/Lidvar.spx");
}

void rememberArchive(const QString &file)
{
    rememberHere(u"Archiwizacja", u"Plik", file);
}

QString askVolumeFolder(const QString &caption, const QString &text, const QString &folder, QWidget *parent)
{
    QWidget panel;
    auto *edit = new FolderEdit(folder);
    auto *layout = new QVBoxLayout(&panel);
    layout->addWidget(new QLabel(text));
    layout->addWidget(edit);
    PanelDialog dialog(caption, panel, parent);
    if (dialog.Execute() != PanelDialog::Ok)
        throw Error("Operacja przerwana przez użytkownika");
    return edit->folder();
}
