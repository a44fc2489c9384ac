#pragma once

#include "ui/controls/dbcontrol.h"
#include <QLineEdit>

/// A date, typed or picked in a calendar. What is no date is refused when the edit is left.
class QzDateEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit QzDateEdit(QWidget *parent = nullptr);

    QDate date() const; ///< null when empty; throws when the text is no date
    void setDate(QDate date);
    std::function<void()> onChange; ///< the user gave another date

protected:
    virtual void accept(QDate date); ///< from the calendar or a shortcut
    virtual QDate startDate() const; ///< where the calendar opens
    void admit(const QString &orPattern); ///< what else than a date can be typed
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void showCalendar();
};

/// The same on a date field. While typing, "14d" gives the date 14 days from today, and "3m" moves the field's date
/// into March.
class QzDBDate : public QzDateEdit, public DBControl {
    Q_OBJECT

public:
    explicit QzDBDate(QWidget *parent = nullptr);
    QzDBDate(DataSource &source, const QString &field, QWidget *parent = nullptr);

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
    void takeBack() override { typeAnew(*this); } // a date is typed whole
    void accept(QDate date) override;
    QDate startDate() const override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void onEdited();
};

/// The date that a typed shortcut stands for; nothing when `text` holds none. `field` is the date so far.
std::optional<QDate> dateFromShortcut(const QString &text, QDate field, QDate today);
