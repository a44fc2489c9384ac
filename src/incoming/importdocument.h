#pragma once

#include "base/currency.h"
#include "data/codes.h"
#include <QDate>
#include <QStringList>
#include <map>
#include <optional>
#include <vector>

/// A document of another program on its way into the books: what its import text says, and what a converter fills. What
/// is missing follows from the choices of the user and from the rules of the ledger.
struct ImportDocument {
    struct Rate {
        Currency rate; ///< 0: not told
        QDate day{};
        QString table{}; ///< of the central bank, "051/A/NBP/2024"
    };

    /// Identifiers in the program that the document comes from; 0 for none.
    struct Origin {
        int invoice = 0;
        int corrected = 0; ///< the invoice that this one corrects
        int receipt = 0; ///< of the goods, for a purchase
        int correctedReceipt = 0;
    };

    enum class Type { Ordinary, Advance, Final };

    struct Contractor {
        QString shortName{};
        QString account{}; ///< of full accounting
        QStringList name{}; ///< with the address: up to three lines, which may hold line breaks themselves
        std::optional<QStringList> remarks{}; ///< three lines; nothing: the document doesn't tell
        QString nip{};
        std::optional<int> country{}; ///< "Kraj"
    };

    /// An amount in a column of the books.
    struct Row {
        QString column; ///< "S", "1" to "14": see `columnOf`
        Currency net;
        QString rate; ///< "23", "zw"
        Currency vat, gross;
        std::optional<Purpose> purpose{};
        std::optional<Currency> netForeign{}, grossForeign{}; ///< in the document's currency
        QString account{}; ///< of full accounting; not read
    };

    struct Payment {
        Currency toPay; ///< in its currency, as the document shows it: above 0 also for a purchase
        QDate due{};
        QString form{};
        Currency paid{};
        QDate paidOn{};
        QString cashDocument{}; ///< "KP"
        Currency rate{};
        QString currency{}; ///< "": that of the document
        int origin = 0; ///< identifier in the other program …
        int setOffWith = 0; ///< … and that of the payment with which it was set off
        QString formOfPartner{};
    };

    EntryKind kind = EntryKind::None; ///< None: the direction and the user's choice decide
    QString currency{}; ///< "EUR"; "" for the zł
    Rate rate{}, vatRate{};
    std::optional<bool> vatInPln{}; ///< its VAT is owed in zł; nothing: the rows tell it
    bool buyerIsTaxpayer = false;
    bool fiscalReceipt = false;
    std::optional<QDate> entered{}; ///< the day of entry, where the document names one
    QDate date{}; ///< of a sale: its issue; of a purchase: its receipt
    std::optional<QDate> vatDate{}; ///< when the VAT is settled
    QDate other{}; ///< of a sale: the day of sale; of a purchase: its issue
    QDate supplied{}; ///< of a purchase
    QDate due{};
    QString number{};
    QString contract{};
    std::optional<bool> cash{}; ///< how it is paid: in cash or by transfer
    std::optional<Origin> origin{};
    QString vatMode{}; ///< its name
    Type type = Type::Ordinary;
    Contractor contractor{};
    QString numberInSource{"0"}; ///< of the contractor; not read
    QString sum{}; ///< as the source has it; not read
    QString event{}; ///< what happened
    QString eventSecondLine{};
    std::vector<Row> rows{};
    std::vector<Payment> payments{};
    /// Dates of the source that are none, by their tags in the import text: they are written as they stand there, so
    /// that this document alone is refused.
    std::map<QString, QString> wrongDates{};

    /// A purchase has its dates in another order than a sale.
    bool isDatedAsPurchase() const { return kind == EntryKind::Purchase || kind == EntryKind::BuyerIsTaxpayer; }
};

/// The column of the ledger that a row's code stands for; nothing for an unknown one.
std::optional<int> columnOf(const QString &code);
/// Whether a document whose first row has that code is a sale.
bool isCodeOfSale(const QString &code);
