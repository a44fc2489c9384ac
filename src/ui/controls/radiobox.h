#pragma once

#include <QGroupBox>
#include <functional>

class QButtonGroup;

/// A choice of one of some texts, known by their place from 0.
class RadioBox : public QGroupBox {
    Q_OBJECT

public:
    RadioBox(const QString &title, const QStringList &texts, Qt::Orientation direction = Qt::Vertical);

    int chosen() const; ///< -1: none
    void choose(int place); ///< stays as it is for a place that isn't there
    std::function<void()> onChange; ///< the user chose another

private:
    QButtonGroup *m_buttons;
};
