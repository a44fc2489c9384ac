#pragma once

#include "ui/windows/tlprform.h"
#include <deque>

class QLabel;
class QTabWidget;

/// Once a day, where the service's address is set: offers newer sets to whoever may change the parameters.
void checkForNewParameters();

/// "Parametry naliczania": what the law sets for taxes, contributions and allowances, by periods.
class TParametryF : public TLPRForm {
    Q_OBJECT

public:
    explicit TParametryF(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void GridPopupMenuPopup() override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void makePages();
    QWidget *block(const QString &title, const QString &fields, int columns = 1);
    void readFile();
    void writeFiles();

    QWidget *m_end = nullptr; ///< "Do"
    QTabWidget *m_pages;
    QLabel *m_outdated; ///< shows when the last set has ended
    QWidget *m_school = nullptr;
    bool m_inserting = false; ///< the row being stored is a new one
    std::deque<QByteArray> m_texts; ///< labels and names of the fields
};
