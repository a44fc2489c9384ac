#pragma once

#include <QWidget>

class DBCheckBox;
class DataSource;
class QLabel;
class QzDBEdit;

/// The number of a report or item on its entry page. A double click turns from the number to the pattern by which it is
/// written, and back. Where documents have no series, as in a bank report, a free text stands in its place.
class NumberBox : public QWidget {
public:
    explicit NumberBox(DataSource &source, QWidget *parent = nullptr);

    QLabel *const label;
    void showNumber(); ///< "@Nr" with the whole number beside it
    void showText(const QString &field); ///< a free text; "Numer" is only shown

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void show(const QString &field, const QString &title, const QString &hint);
    void followAutomatic();

    DataSource &m_source;
    QzDBEdit *m_edit;
    DBCheckBox *m_automatic;
    QWidget *m_whole;
};
