#pragma once

#include "ui/controls/dateedit.h"
#include <QTimeEdit>

/// The time of a field with day and time, without seconds.
class DBTimeEdit : public QTimeEdit, public DBControl {
public:
    DBTimeEdit(DataSource &source, const QString &field, QWidget *parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void showField(const Field *field) override;
    void storeField(Field &field) override;
};

/// Day and time of a field that has both, each in an edit of its own.
class DBDateTime : public QWidget {
public:
    DBDateTime(DataSource &source, const QString &field, QWidget *parent = nullptr);

    QzDBDate *const day; ///< keeps the time
    DBTimeEdit *const time;
};
