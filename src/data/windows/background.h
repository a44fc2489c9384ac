#pragma once

#include <QPixmap>
#include <QWidget>

class QLabel;
class QSlider;

/// The picture behind the program's windows, and how much of the desktop shows through it.
class TfrmSetTlo : public QWidget {
    Q_OBJECT

public:
    TfrmSetTlo();
    void Execute(QWidget *parent = nullptr);

private:
    void show(const QString &picture); ///< "" is the standard one
    void choose();

    QSlider *m_contrast;
    QLabel *m_preview;
    QString m_picture;
};

/// The picture that everybody has who chose no other; "" when there is none.
QString standardBackground();
/// The one that was chosen, or for "" the standard one; empty when it can't be shown.
QPixmap backgroundPicture(const QString &chosen);
