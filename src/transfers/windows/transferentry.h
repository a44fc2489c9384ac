#pragma once

#include "ui/controls/fieldcontrols.h"
#include <QAction>
#include <QPointer>
#include <QStackedWidget>
#include <memory>

class QLabel;
class QzTable;
class TPrzDM;

/// The entry of a transfer: a page for each kind, as the bank's forms have their boxes.
class TransferEntry : public QStackedWidget {
    Q_OBJECT

public:
    TransferEntry(DataSource &source, TPrzDM &transfers, QWidget *parent = nullptr);
    ~TransferEntry() override;

    bool SearchLib = true; ///< libraries open on the row that the transfer has already

    void readFirm(); ///< the names by which its own transfers are known
    void follow(); ///< another row is current, or one of its values changed
    QWidget *firstControl() const;
    void setAmountInWords(bool words) { m_words = words; } ///< else in syllables of its digits

Q_SIGNALS:
    void pageChanged();

private:
    enum Kind { Ordinary, Tax, NewZus, OldZus, Kinds };
    struct Page {
        std::unique_ptr<FieldControls> fields;
        QWidget *first = nullptr;
        QWidget *payerAccount = nullptr; ///< where a deposit has the amount in words
        QLabel *payerLabel = nullptr;
        QString payerText;
        QLabel *inWords = nullptr;
        QAction *pickPayeeAccount = nullptr;
        QAction *pickPayerAccount = nullptr;
    };
    using Pick = void (TransferEntry::*)();

    // The pages, line by line
    class Lines;
    void makeOrdinary();
    void makeTax();
    void makeNewZus();
    void makeOldZus();
    void addPayer(Lines &lines, Page &page, const QString &account, const QString &name);

    Kind kindOfRow() const;
    const Page &page() const { return m_pages[currentIndex()]; }
    void followForm();
    void followIdentifier();
    void followHints();
    void hint(const char *field, const QString &text);
    QString bankHint(const QString &number);
    void takeIdentifier(const QString &kind);

    // What is picked from other windows (transferentry_pickers.cpp)
    void pickPayee();
    void pickPayer();
    void pickPayeeAccount();
    void pickPayerAccount();
    void pickTaxOffice();
    void pickTitle();
    void pickSymbol();
    void pickObligation();
    bool paysItself() const; ///< the payee is the firm
    bool isOwnFirm() const; ///< the payer is
    bool edit();
    void focus(const char *field);

    QzTable &table() const;

    DataSource &m_source;
    TPrzDM &m_transfers;
    Page m_pages[Kinds];
    QList<QWidget *> m_officeAccount; ///< of ZUS until 2017: by the kind of contribution …
    QWidget *m_ownZusAccount = nullptr; ///< … and since then the payer's own
    QPointer<QWidget> m_identifier;
    std::pair<QString, QString> m_bank; ///< looked up last, with its name
    bool m_words = true;
    QString m_firm[3]; ///< "Nazwa 1", "Nazwa 2" and "Nazwa"
};
