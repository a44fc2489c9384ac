// The register of insurance contributions, as the owner enters his payments.

#include "base/dates.h"
#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "pit/dtmpit.h"
#include "pit/zusregister.h"

/// Whether the edited card changes what its owner has to pay, or deducts.
static bool changesContributions(const QzTable &owner)
{
    return std::ranges::any_of(
        std::initializer_list<const char *>{
            "Ubezp. E.", "Ubezp. R.", "Ubezp. C.", "Ubezp. W.", "Ubezp. Z.", "Podstawa E-R", "Podstawa C-W",
            "Podstawa Zdr", "PStInd", "Obnizone_podstawy_ERCW", "ZusDataZapl", "Ilosc_skladek", "Ilosc_skladek_zdrow",
            "Skl_wypadk_proc", "EwidencjaSkladekZUS", "DataStartZus"},
        [&](const char *column) { return owner[column].value() != owner[column].oldValue(); });
}

/// The card has no dates: it holds from the month of work on.
static void keepEarlierContributions(int owner)
{
    const QDate month = StartOfMonthDate(WorkingDate());
    for (const TaxKind settlement : {TaxKind::Pit5, TaxKind::Pit5L, TaxKind::Pit28})
        for (const auto &[year] : rowsOf<int>("SELECT DISTINCT \"Rok\" FROM bin." + quotedName(taxTable(settlement))
                                                  + R"( WHERE "@IOwner"=?1 AND "Rok"<=?2 ORDER BY "Rok")",
                                              {owner, month.year()}))
            TaxYear(owner, settlement, year).keepContributionsBefore(month);
}

static void newPayment(QzTable &row)
{
    const QDate month = WorkingDate().addMonths(-1); // it is paid in the month after
    row["Rodzaj"] = int(ContributionRow::Payment);
    row["Closed"] = false;
    row["Rok"] = month.year();
    row["MC"] = month.month();
    row["Data"] = WorkingDate();
    if (const QList<int> types = contributionTypesOf(CurrentRow(DM().OwnerT)); types.size() == 1)
        row["Typ"] = types.first();
}

/// A new payment is over what is still due for its month.
void TdtmPIT::proposePayment()
{
    QzTable &row = tblZUS;
    const bool typed = row["Paid"].asCurrency() != m_proposedPayment;
    if (row.state() != DatasetState::Insert || row["Typ"].isNull() || typed)
        return;
    m_proposedPayment =
        Currency::fromDouble(database()
                                 .value(R"(SELECT "Saldo" FROM bin."ZUSOWNER" WHERE "@IOwner"=?1 AND "Rodzaj"=?2
                                                              AND "Rok"=?3 AND "MC"=?4 AND "Typ"=?5)",
                                        {CurrentOwner(), int(ContributionRow::Due), row["Rok"].value(),
                                         row["MC"].value(), row["Typ"].value()})
                                 .toDouble());
    if (m_proposedPayment.isZero())
        row["Paid"].clear();
    else
        row["Paid"] = m_proposedPayment;
}

/// What of a payment for health insurance is deducted from the tax: as much as of what was due.
static void splitHealthPayment(QzTable &row)
{
    if (ContributionRow(row["Rodzaj"].asInteger()) != ContributionRow::Payment)
        return;
    if (row["Typ"].asInteger() != HealthInsurance || row["MC"].asInteger() < 1)
        return row["DoOdliczenia"].clear();
    const Contributions due =
        contributionsDue(CurrentRow(DM().OwnerT), QDate(row["Rok"].asInteger(), row["MC"].asInteger(), 1));
    if (!due.health.isZero())
        row["DoOdliczenia"] = row["Paid"].asCurrency().share(due.healthDeducted, due.health, 2);
}

/// A payment counts in the declaration of the month in which it was made.
static void refuseIfDeclared(const QzTable &row)
{
    if (ContributionRow(row["Rodzaj"].asInteger()) != ContributionRow::Payment)
        return;
    for (const QVariant &date : {row["Data"].value(), row["Data"].oldValue()})
        if (const QString closed = date.isNull() ? "" : ClosedDeclarationFor(CurrentOwner(), date.toDate());
            !closed.isEmpty())
            throw Error("Właściciel " + DM().OwnerT["NazwiskoImie"].asString() + " ma już zamkniętą deklarację "
                        + closed + '.');
}

struct Contribution {
    Currency due, paid;
};

static Contribution contributionOf(const QzTable &row)
{
    Contribution all;
    for (const auto &[kind, toPay, payment] : rowsOf<ContributionRow, Currency, Currency>(
             R"(SELECT "Rodzaj",sum("ToPay"),sum("Paid") FROM bin."ZUSOWNER"
                WHERE "@IOwner"=?1 AND "Rok"=?2 AND "MC"=?3 AND "Typ"=?4 GROUP BY "Rodzaj")",
             {row["@IOwner"].value(), row["Rok"].value(), row["MC"].value(), row["Typ"].value()}))
        (kind == ContributionRow::Due ? all.due : all.paid) = kind == ContributionRow::Due ? toPay : payment;
    return all;
}

static bool isNewPayment(const QzTable &row)
{
    return row.state() == DatasetState::Insert
        && ContributionRow(row["Rodzaj"].asInteger()) == ContributionRow::Payment;
}

/// Two rows are soon typed twice, and each lowers the tax.
static void askAboutOverpaid(const QzTable &row, const Contribution &stored)
{
    const auto &[due, paid] = stored;
    if (paid.sign() > 0 && paid + row["Paid"].asCurrency() > due)
        GoOnOnlyIfConfirmed("Za ten miesiąc wpłacono już " + formatMoney(paid)
                            + (due.isZero() ? QString() : ", a należna składka to " + formatMoney(due))
                            + ". Czy zapisać jeszcze jedną wpłatę?");
}

static void checkPayment(const QzTable &row)
{
    if (const int type = row["Typ"].asInteger(); type < SocialInsurance || type > LabourFund)
        throw WrongField("Typ", "Nieokreślone pole Typ składki.");
    if (const int month = row["MC"].asInteger(); month < 1 || month > 12 || row["Rok"].asInteger() < 1)
        throw WrongField("MC", "Nieokreślony miesiąc, za który jest składka.");
    if (ContributionRow(row["Rodzaj"].asInteger()) != ContributionRow::Payment)
        return;
    if (row["Data"].isNull())
        throw WrongField("Data", "Nieokreślone pole Data wpłaty.");
    if (row["Paid"].isNull())
        throw WrongField("Paid", "Nieokreślone pole Kwota.");
    if (const QDate month(row["Rok"].asInteger(), row["MC"].asInteger(), 1), paid = row["Data"].asDate();
        paid < month || isFarFrom(month, paid))
        GoOnOnlyIfConfirmed("Wpłata z dnia " + formatDate(paid) + " jest "
                            + (paid < month ? "wcześniejsza" : "o ponad pół roku późniejsza")
                            + " niż miesiąc, za który jest składka (" + MonthName(month.month()) + ' '
                            + QString::number(month.year()) + "). Zapisać ją tak?");
}

void TdtmPIT::bindContributions()
{
    QzTable &card = DM().OwnerT;
    const auto isChanged = std::make_shared<bool>();
    card.inside.beforeWrite += [&card, isChanged] { *isChanged = changesContributions(card); };
    card.inside.afterWrite += [isChanged] {
        if (*isChanged)
            keepEarlierContributions(CurrentOwner());
    };
    QzTable &row = tblZUS;
    row.setIndexName("Czas");
    const QStringList months = [] {
        QStringList names;
        for (int month = 1; month <= 12; ++month)
            names << MonthName(month);
        return names;
    }();
    const QString wrong = "<błędna wartość>";
    row["MC"].alignment = row["Typ"].alignment = Qt::AlignLeft | Qt::AlignVCenter;
    row["MC"].onGetText = [months, wrong](const Field &month, bool) {
        return month.isNull() ? QString() : months.value(month.asInteger() - 1, wrong);
    };
    row["MC"].onSetText = [months](Field &month, const QString &text) {
        if (const auto place = months.indexOf(text); place >= 0)
            month = int(place) + 1;
    };
    row["Typ"].onGetText = [wrong](const Field &type, bool) {
        const bool known = type.asInteger() >= SocialInsurance && type.asInteger() <= LabourFund;
        return type.isNull() ? QString() : known ? QString::number(type.asInteger()) : wrong;
    };

    // Who stands on a contribution that is still to be paid enters its payment.
    const auto owed = std::make_shared<std::optional<Row>>();
    row.on.beforeInsert += [&row, owed] {
        const bool isOwed = !row.isEmpty() && ContributionRow(row["Rodzaj"].asInteger()) == ContributionRow::Due
            && row["Paid"].asCurrency() < row["ToPay"].asCurrency();
        *owed = isOwed ? std::optional(CurrentRow(row)) : std::nullopt;
    };
    row.on.newRecord += [this, &row, owed] {
        newPayment(row);
        m_proposedPayment = 0;
        proposePayment();
        if (*owed && !row.FillFromBuffer)
            for (const char *column : {"Rok", "MC", "Typ"})
                row[column] = (**owed)[column].asInteger();
    };
    for (const char *column : {"Typ", "MC", "Rok"})
        row[column].onChange += [this](Field &) { proposePayment(); };
    for (const char *column : {"Paid", "Typ", "MC", "Rok"})
        row[column].onChange += [&row](Field &) { splitHealthPayment(row); };
    const auto paidBefore = std::make_shared<Currency>();
    row.on.beforePost += [&row, paidBefore] {
        checkPayment(row);
        refuseIfDeclared(row);
        if (isNewPayment(row)) {
            const Contribution stored = contributionOf(row);
            *paidBefore = stored.paid;
            askAboutOverpaid(row, stored);
        }
    };
    row.inside.beforeWrite += [&row, paidBefore] { // nobody else writes any more
        if (isNewPayment(row) && !row.Silent() && contributionOf(row).paid != *paidBefore)
            throw Error("Inny użytkownik zapisał tymczasem wpłatę tej składki. Zobacz ją, zanim zapiszesz tę.");
    };
    row.on.beforeDelete += [&row] { refuseIfDeclared(row); };

    const auto touch = [this, &row] {
        m_touched.push_back({row["Rok"].asInteger(), row["MC"].asInteger(), row["Typ"].asInteger()});
        m_touched.push_back(
            {row["Rok"].oldValue().toInt(), row["MC"].oldValue().toInt(), row["Typ"].oldValue().toInt()});
    };
    row.inside.beforeWrite += touch;
    row.inside.beforeDelete += touch;
    row.inside.changed += [this] {
        for (const auto &[year, month, type] : std::exchange(m_touched, {}))
            allocatePayments(CurrentOwner(), year, month, type);
    };
    row.on.afterPost += row.on.afterDelete += [&row] { row.refresh(); };
}
