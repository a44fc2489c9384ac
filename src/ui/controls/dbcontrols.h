#pragma once

#include "ui/controls/dbcontrol.h"
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>

class QButtonGroup;

/// A line of text, a number or an amount. Keys that it has no use for go on to its window.
class QzDBEdit : public QLineEdit, public DBControl {
    Q_OBJECT

public:
    explicit QzDBEdit(QWidget *parent = nullptr);
    QzDBEdit(DataSource &source, const QString &field, QWidget *parent = nullptr);

    bool FirstLetterBig = false; ///< the first letter typed becomes a capital
    QSize sizeHint() const override; ///< as wide as its field needs, within reason

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
};

/// Lines of text; as high as so many of them, 0: as high as there is room.
class DBMemo : public QPlainTextEdit, public DBControl {
    Q_OBJECT

public:
    DBMemo(DataSource &source, const QString &field, int lines = 0, QWidget *parent = nullptr);
    QSize sizeHint() const override;

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override; ///< PgDn confirms the entry, as in every control

private:
    bool m_showing = false;
};

/// True or false; for a number 1 or 0.
class DBCheckBox : public QCheckBox, public DBControl {
    Q_OBJECT

public:
    DBCheckBox(DataSource &source, const QString &field, const QString &text, QWidget *parent = nullptr);

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
};

/// One button for each value of a field: the texts of a coded field, or those given here for 0, 1, 2 …
class DBRadioGroup : public QGroupBox, public DBControl {
    Q_OBJECT

public:
    DBRadioGroup(DataSource &source, const QString &field, const QString &title, const QStringList &texts,
                 Qt::Orientation direction = Qt::Vertical, QWidget *parent = nullptr);
    /// What the field holds for each button, where it isn't 0, 1, 2 …
    void setValues(const QVariantList &values);

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;

private:
    QButtonGroup *m_buttons;
    QVariantList m_values;
};

/// A list of fixed texts. A text field holds the chosen text, a number its place in the list from 0. Items are those
/// given, or the texts of a coded field. Delete and Backspace empty the field.
class QzDBComboBox : public QComboBox, public DBControl {
    Q_OBJECT

public:
    explicit QzDBComboBox(QWidget *parent = nullptr);
    QzDBComboBox(DataSource &source, const QString &field, QWidget *parent = nullptr);

    void SetItems(const QStringList &texts); ///< without the empty ones
    bool TrueFirst = true; ///< of a boolean field: the first item stands for true
    bool MayClear = true;
    void ClearValue();

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
    void keyPressEvent(QKeyEvent *event) override;
};

/// A value on an entry page that is only looked at: it can be copied, but takes neither Tab nor typing.
QWidget *shownField(DataSource &source, const QString &field);
/// Several of them in a line, each behind its label.
QWidget *shownFields(DataSource &source, const QList<std::pair<const char *, const char *>> &labelsAndFields);
QWidget *checkDigitsField(DataSource &source, const QString &field); ///< such a one, beside a bank account
