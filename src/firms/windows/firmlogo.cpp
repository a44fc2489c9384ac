/*
 * Shows the bytes of a picture field as a scaled label and lets the user replace, remove or export
 * them. The mouse and the keyboard both lead to showMenu or load. Loading and removing meet in
 * change, which asks typed for leave to edit, replaces m_picture and has storeField write it to
 * the field, while save only reads m_picture.
 */
#include "firms/windows/firmlogo.h"

#include "base/errors.h"
#include "base/files.h"
#include "ui/controls/guarded.h"
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QMenu>
#include <QPixmap>

static constexpr QSize room(130, 55);
static const QString pictures = "Pliki graficzne (*.bmp *.png)";

FirmLogo::FirmLogo(DataSource &source, QWidget *parent) : QLabel(parent), DBControl(static_cast<QWidget &>(*this))
{
    setFixedSize(room);
    setFrameShape(QFrame::StyledPanel);
    setAlignment(Qt::AlignCenter);
    setFocusPolicy(Qt::TabFocus);
    setToolTip("Logo firmy: dwukrotne kliknięcie lub Spacja wczytuje i zmienia obraz");
    bind(&source, "Logo");
}

void FirmLogo::showField(const Field *field)
{
    m_picture = field ? field->asBytes() : QByteArray();
    QPixmap picture;
    // Empty or unreadable bytes leave the pixmap null, and the word "Logo" stands in for it. A
    // picture is shrunk to fit 126 x 51, the room less 4 each way, but not enlarged: 400 x 100
    // becomes 126 x 31, while 40 x 20 stays as it is.
    picture.loadFromData(m_picture);
    if (picture.isNull())
        setText("Logo");
    else
        setPixmap(picture.scaled(picture.size().boundedTo(room - QSize(4, 4)), Qt::KeepAspectRatio,
                                 Qt::SmoothTransformation));
}

void FirmLogo::storeField(Field &field)
{
    // No picture is stored as null, not as an empty byte array.
    field.setValue(m_picture.isEmpty() ? QVariant() : QVariant(m_picture));
}

void FirmLogo::contextMenuEvent(QContextMenuEvent *event)
{
    showMenu(event->globalPos());
}

void FirmLogo::mouseDoubleClickEvent(QMouseEvent *)
{
    // With no picture there is nothing to remove or save, so the menu is skipped and the file
    // dialog opens directly.
    m_picture.isEmpty() ? guarded([this] { load(); }) : showMenu(mapToGlobal(QPoint()));
}

void FirmLogo::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Space)
        showMenu(mapToGlobal(QPoint(0, height())));
    else
        QLabel::keyPressEvent(event);
}

void FirmLogo::showMenu(QPoint at)
{
    QMenu menu;
    menu.addAction("Wczytaj", this, [this] { guarded([this] { load(); }); });
    menu.addAction("Usuń", this, [this] { guarded([this] { change({}); }); })->setEnabled(!m_picture.isEmpty());
    menu.addAction("Zapisz", this, [this] { guarded([this] { save(); }); })->setEnabled(!m_picture.isEmpty());
    menu.exec(at);
}

void FirmLogo::load()
{
    const QString file = QFileDialog::getOpenFileName(this, "Wczytaj logo", {}, pictures);
    if (file.isEmpty())
        return;
    const QByteArray picture = readFile(file);
    // Decoded only as a test, before change is called, so a file that is no picture leaves the row
    // and the old logo alone.
    if (QPixmap shown; !shown.loadFromData(picture))
        throw Error("Plik " + file + " nie zawiera obrazu.");
    change(picture);
}

void FirmLogo::change(const QByteArray &picture)
{
    if (!typed()) // puts the row into edit
        return;
    m_picture = picture;
    storeTyped();
}

void FirmLogo::save()
{
    if (const QString file = QFileDialog::getSaveFileName(this, "Zapisz logo", "logo.png", pictures); !file.isEmpty())
        replaceFile(file, m_picture);
}
