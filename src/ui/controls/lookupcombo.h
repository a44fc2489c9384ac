#pragma once

#include "ui/controls/dbcontrol.h"
#include <QComboBox>

class LookupList;
class QzTable;

/// Chooses a row of another table: bound to a lookup field, it shows that field and writes the key behind it. Its list
/// drops down with the first letter typed and finds the rows that begin with it; F2 opens the dictionary,
/// and Enter or Tab chooses the row and goes on to the next control.
class QzDBLookupComboBox : public QComboBox, public DBControl {
    Q_OBJECT

public:
    explicit QzDBLookupComboBox(QWidget *parent = nullptr);
    QzDBLookupComboBox(DataSource &source, const QString &field, QWidget *parent = nullptr);
    ~QzDBLookupComboBox() override;

    QStringList ListFields; ///< what the list shows; empty: the field looked up
    QString ListOrder; ///< an index of the table looked into, for a field without a lookup dataset
    QString ListFilter; ///< which rows such a list offers: "[@I_WALUTY]=2"
    int DropDownRows = 12;
    bool MayClear = true; ///< by Delete, Backspace, and Shift+Esc in the list
    bool Kartoteka = true; ///< the dictionary is offered
    /// Opens the dictionary to pick a row. `key` asked for it (0 for F2 and the mouse), `current` is the present key, 0
    /// for none; answers the chosen one, 0 for none.
    std::function<int(int key, int current)> OnKartotekaClick;
    /// Makes a row of what was typed and isn't in the list; answers its key, 0 for none.
    std::function<int(const QString &text)> OnUnknown;
    std::function<QString(const QString &text)> Searched; ///< what typed text is in the list: "779-00" is "77900"
    std::function<void()> OnDropDown; ///< before the list opens
    std::function<void()> OnCloseUp;

    void OpenLibrary(int key = 0);
    void ClearValue();
    void Choose(const QVariant &key); ///< null for none

    bool isOpen() const;
    void showPopup() override;
    void hidePopup() override { closeList(false); }
    bool closeList(bool accept); ///< answers whether a row was chosen

protected:
    void showField(const Field *field) override;
    void storeField(Field &field) override;
    Field *targetField() const override;
    void initStyleOption(QStyleOptionComboBox *option) const override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    Dataset *list() const; ///< the open table that is looked into; null when there is none
    static int rowWith(const Dataset &table, const QString &field, const QVariant &value);
    bool listKey(QKeyEvent &key);

    mutable std::unique_ptr<QzTable> m_table;
    QString m_text;
    QVariant m_chosen;
    QPointer<LookupList> m_list;
};
