/*
 * Joins a QLabel, which paints, with a DBControl, which ties it to a field, and keeps the field's
 * bytes between showing and storing.
 */
#pragma once

#include "ui/controls/dbcontrol.h"
#include <QLabel>

/// The firm's logo. Its menu loads, saves and removes the picture.
class FirmLogo : public QLabel, public DBControl {
    Q_OBJECT

public:
    explicit FirmLogo(DataSource &source, QWidget *parent = nullptr);

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void showMenu(QPoint at);
    void load();
    void save();
    void change(const QByteArray &picture);

    // The picture file's bytes, not the scaled pixmap; empty when there is no logo.
    QByteArray m_picture;
};
