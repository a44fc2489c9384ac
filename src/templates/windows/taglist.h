#pragma once

#include <QWidget>
#include <functional>

class QLineEdit;
class QTreeWidget;
class TMKL;

/// Everything that a layout of a document may say, by groups, with a line that narrows it to what has a text in it.
class TagList : public QWidget {
public:
    explicit TagList(const TMKL &document);

    /// The user chose an entry: a tag, or the two parts of a command.
    std::function<void(const QString &begin, const QString &end)> onChoose;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void narrow();
    void chooseCurrent();

    QLineEdit *m_search;
    QTreeWidget *m_tree;
};
