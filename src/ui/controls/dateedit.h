#pragma once

#include "ui/controls/dbcontrol.h"
#include <QLineEdit>

/// A date, typed or picked in a calendar. Of the date that stands there only what differs is typed: "15", or "15-3".
/// What is no date is refused when the edit is left.
class QzDateEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit QzDateEdit(QWidget *parent = nullptr);

    QDate date() const; ///< null when empty; throws when the text is no date
    void setDate(QDate date);
    std::function<void()> onChange; ///< the user gave another date

protected:
    virtual void accept(QDate date); ///< from the calendar or a shortcut
    virtual QDate replaced() const; ///< the date that stood there before the user typed, or today
    void admit(const QString &orPattern); ///< what else than a date can be typed
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void showCalendar();

    QDate m_set;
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
    QDate replaced() const override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void onEdited();
};

/// The date of which a day, or day and month, were typed; nothing when `text` is more or less than that.
std::optional<QDate> dateFromPart(const QString &text, QDate replaced);
/// The date that a typed shortcut stands for; nothing when `text` holds none. `field` is the date so far.
std::optional<QDate> dateFromShortcut(const QString &text, QDate field, QDate today);
