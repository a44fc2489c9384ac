#include "data/windows/background.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/messages.h"
#include "core/program.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QSlider>

static const QString section = "PMainF";

QString standardBackground()
{
    for (const char *name : {"Tlo.png", "Tlo.bmp"})
        if (const QString file = sharedFileOnDisk(name); !file.isEmpty())
            return file;
    return {};
}

QPixmap backgroundPicture(const QString &chosen)
{
    const QString file = chosen.isEmpty() ? standardBackground() : chosen;
    QPixmap picture;
    try {
        if (QFileInfo(file).isFile()) // a pipe would be waited for, and nobody could start the program
            picture.loadFromData(readFile(file));
    } catch (const Error &) { // one works without it, too
    }
    return picture;
}

TfrmSetTlo::TfrmSetTlo() : m_contrast(new QSlider(Qt::Horizontal)), m_preview(new QLabel)
{
    setObjectName("frmSetTlo");
    m_contrast->setRange(0, 64);
    m_preview->setFixedSize(320, 200);
    m_preview->setFrameShape(QFrame::StyledPanel);
    m_preview->setAlignment(Qt::AlignCenter);
    QLabel *contrast = labelFor("&Kontrast", m_contrast);
    auto *layout = bareLayout<QGridLayout>(this);
    layout->addWidget(m_preview, 0, 0, 1, 2);
    layout->addWidget(contrast, 1, 0);
    layout->addWidget(m_contrast, 1, 1);
}

void TfrmSetTlo::show(const QString &picture)
{
    m_picture = picture;
    const QPixmap pixmap = backgroundPicture(picture);
    if (pixmap.isNull())
        m_preview->setText("(bez obrazu)");
    else
        m_preview->setPixmap(
            pixmap.scaled(m_preview->size() - QSize(4, 4), Qt::KeepAspectRatio, Qt::SmoothTransformation));
}

void TfrmSetTlo::choose()
{
    const QString file = QFileDialog::getOpenFileName(this, "Zmień tło", {}, "Obrazy (*.png *.bmp *.jpg *.jpeg)");
    if (!file.isEmpty())
        show(file);
}

void TfrmSetTlo::Execute(QWidget *parent)
{
    m_contrast->setValue(IniReadInteger(section, u"Kontrast", 1, 64));
    const QString picture = IniReadString(section, u"Pulpit", 1, {});
    show(pathExists(picture) ? picture : QString());

    PanelDialog dialog("Ustawienia tła", *this, parent);
    dialog.cancelButton->setText("Powrót");
    connect(dialog.addButton("&Zmień tło"), &QPushButton::clicked, this, [this] { guarded([this] { choose(); }); });
    connect(dialog.addButton("&Standardowe"), &QPushButton::clicked, this, [this] {
        if (standardBackground().isEmpty())
            ErrorMsg("Nie można odczytać tła standardowego");
        else
            show({});
    });
    if (dialog.Execute() != PanelDialog::Ok)
        return;
    IniWriteInteger(section, u"Kontrast", 1, m_contrast->value());
    IniWriteString(section, u"Pulpit", 1, m_picture);
    if (program().showBackground)
        program().showBackground();
}
