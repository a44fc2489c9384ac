#pragma once

#include <QGroupBox>

class QButtonGroup;

/// A titled row of choices of which one is taken.
class ChoiceBox : public QGroupBox {
    Q_OBJECT

public:
    ChoiceBox(const QString &title, const QStringList &choices, QWidget *parent = nullptr);

    int index() const;
    void setIndex(int index); ///< tells nobody

Q_SIGNALS:
    void chosen(); ///< by the user

private:
    QButtonGroup *m_buttons;
};
