#include "vat/debtcorrections.h"

#include "base/dates.h"
#include "base/formats.h"
#include "core/desktop.h"
#include "core/latestday.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/remembered.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/readtogether.h"
#include "ledger/storedrows.h"
#include "vat/storeddeclarations.h"
#include <algorithm>
#include <ranges>

static Currency vatOf(const std::vector<VatRow> &rows)
{
    Currency sum;
    for (const VatRow &row : rows)
        sum += row.amounts.vat;
    return sum;
}

Currency DebtCorrections::vat() const
{
    Currency sum;
    for (const auto &[entry, corrections] : rows)
        sum += vatOf(corrections);
    return sum;
}

static bool haveAny(const std::map<int, std::vector<VatRow>> &rows, bool (*is)(const VatRow &))
{
    return std::ranges::any_of(rows, [is](const auto &entry) { return std::ranges::any_of(entry.second, is); });
}

bool DebtCorrections::increased() const
{
    return haveAny(rows, [](const VatRow &row) { return row.amounts.vat > 0; });
}

bool DebtCorrections::hasMixedPurposes() const
{
    return haveAny(rows, [](const VatRow &row) { return row.group.purpose == Purpose::Sm; });
}

namespace {

/// Corrections that the program made: those of entries with typed rows are their user's.
const char automaticRows[] = R"("Debt"=1 AND "Data Vat" BETWEEN ?1 AND ?2
    AND EXISTS (SELECT 1 FROM firm."KSIEGA" AS k WHERE k."@I"="KSIEGVAT"."@IKsiega" AND coalesce(k."KorektaVat",0)=0))";

/// Declarations that no open one of an earlier year follows: that one takes what they missed.
std::vector<PeriodDays> closedBeside(std::span<const DeclarationPeriod> open)
{
    std::vector<PeriodDays> closed;
    for (const Vat7Row &row : storedDeclarations<Vat7Figures>(R"("Rok"<=?1)", {open.back().year}))
        if (row.closed)
            closed.push_back({row.period.from(), row.period.to()});
        else if (row.period.to() < open.front().from())
            closed.clear();
    return closed;
}

/// The purchases of the firm that may have to be corrected, and what corrects them. Most were paid in time: indexes of
/// the payments leave them out, and nothing else of them is read.
class Purchases {
public:
    /// Instalments whose days of grace end after `today` may still be paid in time.
    Purchases(std::span<const DeclarationPeriod> open, const std::vector<PeriodDays> &closed, QDate today);

    const std::map<int, std::vector<Instalment>> &late() const { return m_late; }
    /// Whether a closed declaration before the period should have corrected it. `earlier` are those before it that are
    /// open.
    bool wasMissed(int entry, PeriodDays period, const std::vector<DebtCorrections> &earlier);
    /// Whether corrections of its VAT are left, which other ones may have to balance.
    bool isCorrected(int entry, const std::vector<DebtCorrections> &earlier) const;
    bool isPaidIn(int entry, PeriodDays period);
    bool hasTypedRows(int entry) const { return m_typed.contains(entry); }
    int supplierOf(int entry) const { return m_suppliers.value(entry); }
    /// The purchase and its corrections, as they stood at the end of a period.
    std::vector<DebtDocument> documentsOf(int entry, QDate periodEnd, const std::vector<DebtCorrections> &earlier);

private:
    struct Correction {
        int id;
        QDate entered;
    };
    struct Corrected {
        QDate last;
        bool isDeductedAgain = false; ///< some of it, by the last
        Currency vat; ///< what is still taken back
    };
    void readCorrected();
    void readLate();
    void readCorrections();
    QList<int> readEntries(const QList<int> &purchases); ///< answers those that are corrected when they are unpaid
    void noteTyped(int entry, bool typed);
    bool concernsOpen(int entry) const;
    bool missesClosed(int entry, PeriodDays period) const; ///< by its payments; `wasMissed` asks for the rest
    void readDocuments(const QList<int> &purchases);
    const DebtDocument &document(int entry);
    bool isOpen(QDate date) const;
    bool isReplaced(int entry, QDate date) const;

    const QDate m_today;
    std::vector<PeriodDays> m_open, m_closed;
    QHash<int, Corrected> m_corrected; ///< by purchase, in declarations that stay
    /// Purchases that may have to be corrected, with the instalments that call for it in these periods.
    std::map<int, std::vector<Instalment>> m_late;
    QSet<int> m_typed;
    QHash<int, int> m_suppliers; ///< by purchase
    QHash<int, QList<Correction>> m_corrections; ///< by the entry that they name
    QHash<int, int> m_corrects;
    std::map<int, DebtDocument> m_documents;
};

const QString areThese = " IN (SELECT value FROM json_each(?1))";

Purchases::Purchases(std::span<const DeclarationPeriod> open, const std::vector<PeriodDays> &closed, QDate today)
    : m_today(today), m_closed(closed)
{
    for (const DeclarationPeriod &period : open)
        m_open.push_back({period.from(), period.to()});
    if (!closed.empty())
        readCorrected();
    readLate();
    std::erase_if(m_late, [this](const auto &late) { return !concernsOpen(late.first); });
    readCorrections();
    for (const auto &[entry, corrected] : m_corrected.asKeyValueRange())
        if (!corrected.vat.isZero())
            m_late.try_emplace(entry);
    const auto late = std::views::keys(m_late);
    readDocuments(readEntries(QList<int>(late.begin(), late.end())));
}

void Purchases::readCorrected()
{
    const auto rows = rowsOf<int, QDate, Currency>(R"(SELECT "@IKsiega","Data Vat","Vat" FROM firm."KSIEGVAT"
                                                      WHERE "Debt"=1 AND "Data Vat">'' ORDER BY "Data Vat","@I")");
    QList<int> inOpen;
    for (const auto &[entry, day, vat] : rows)
        if (isOpen(day))
            inOpen << entry;
    for (const auto &[entry, typed] :
         rowsOf<int, bool>(R"(SELECT "@I","KorektaVat" FROM firm."KSIEGA" WHERE "@I")" + areThese, {jsonOf(inOpen)}))
        noteTyped(entry, typed);
    for (const auto &[entry, day, vat] : rows) {
        if (isReplaced(entry, day))
            continue;
        Corrected &corrected = m_corrected[entry];
        corrected.isDeductedAgain = (corrected.last == day && corrected.isDeductedAgain) || vat > 0;
        corrected.last = day;
        corrected.vat += vat;
    }
}

/// Those whose deadline may lie in the periods or a closed one before, and those that were paid in them or later.
void Purchases::readLate()
{
    const QDate from = m_open.front().from, to = m_open.back().to;
    const QDate first = m_closed.empty() ? from : std::min(from, m_closed.front().from);
    const QString sql =
        R"(SELECT "@IDoc","Termin","Data" FROM firm."PLATNOSC" WHERE "Data">"Termin" AND "Data">=?3
             AND "Termin"<=?2 AND "Rodzaj"=1 AND coalesce("Paid",0)<>0
           UNION ALL SELECT "@IDoc","Termin",NULL FROM firm."PLATNOSC"
           WHERE (coalesce("Paid",0)=0 OR "Data" IS NULL) AND "Rodzaj"=1 AND "Termin" BETWEEN ?1 AND ?2)";
    for (const auto &[entry, due, paid] :
         rowsOf<int, QDate, QDate>(sql, {first.addDays(-mostDaysOfGrace), to.addDays(-leastDaysOfGrace), from}))
        if (const Instalment instalment{{}, due, paid};
            entry != 0 && graceEnd(due) <= m_today && mayBecomeBadDebt(instalment))
            m_late[entry].push_back(instalment);
}

bool Purchases::concernsOpen(int entry) const
{
    return std::ranges::any_of(m_open, [&](PeriodDays period) {
        return isBadDebtCandidate(m_late.at(entry), period) || missesClosed(entry, period);
    });
}

QList<int> Purchases::readEntries(const QList<int> &purchases)
{
    QList<int> corrected;
    QSet<int> others(purchases.begin(), purchases.end());
    const QString sql =
        R"(SELECT "@I","Rodzaj","Sposob rozlicz. vat","KorektaVat","@IKontrah" FROM firm."KSIEGA" WHERE "@I")"
        + areThese;
    for (const auto &[entry, kind, vatMode, typed, supplier] :
         rowsOf<int, EntryKind, int, bool, int>(sql, {jsonOf(purchases)}))
        if (isCorrectedWhenUnpaid(kind, vatMode)) {
            corrected << entry;
            others.remove(entry);
            noteTyped(entry, typed);
            m_suppliers[entry] = supplier;
        }
    for (const int entry : std::as_const(others))
        m_late.erase(entry);
    return corrected;
}

void Purchases::readCorrections()
{
    const QString sql = R"(SELECT "@I","@KorektaDoI","Data wpisu","KorektaVat" FROM firm."KSIEGA"
                           WHERE "@KorektaDoI">0)";
    for (const auto &[correction, entry, entered, typed] : rowsOf<int, int, QDate, bool>(sql)) {
        noteTyped(correction, typed);
        m_corrections[entry].push_back({correction, entered});
        m_corrects[correction] = entry;
    }
}

void Purchases::noteTyped(int entry, bool typed)
{
    if (typed)
        m_typed.insert(entry);
}

/// All at once, however many they are.
void Purchases::readDocuments(const QList<int> &purchases)
{
    for (const int entry : purchases)
        m_documents[entry];
    const QVariantList entries{jsonOf(purchases)};
    const QString payments =
        R"(SELECT "@IDoc","ToPay","Termin",CASE WHEN coalesce("Paid",0)<>0 THEN "Data" END,"Rodzaj"
           FROM firm."PLATNOSC" WHERE "@IDoc")"
        + areThese + R"( ORDER BY "@IDoc","@I")";
    for (const auto &[entry, toPay, due, paid, side] : rowsOf<int, Currency, QDate, QDate, int>(payments, entries))
        m_documents[entry].instalments.push_back({toPay, graceEnd(due) <= m_today ? due : QDate(), paid, side});
    for (const auto &[entry, isDebt, row] : VatRowsWhere(R"("@IKsiega")" + areThese, entries)) {
        DebtDocument &document = m_documents[entry];
        (isDebt ? document.corrections : document.rows).push_back(row);
    }
}

bool Purchases::missesClosed(int entry, PeriodDays period) const
{
    const Corrected corrected = m_corrected.value(entry);
    const QDate last = corrected.isDeductedAgain ? QDate() : corrected.last; // the payment may have been taken off
    return std::ranges::any_of(m_late.at(entry), [&](const Instalment &instalment) {
        const auto closed = std::ranges::lower_bound(m_closed, graceEnd(instalment.due), {}, &PeriodDays::to);
        return closed != m_closed.end() && ::wasMissed(instalment, *closed, period, last);
    });
}

bool Purchases::wasMissed(int entry, PeriodDays period, const std::vector<DebtCorrections> &earlier)
{
    const auto isDeducted = [&](const VatRow &row) { return row.date.isValid() && row.date <= period.to; };
    return !hasTypedRows(entry) && missesClosed(entry, period)
        && std::ranges::none_of(earlier, [=](const DebtCorrections &one) { return one.rows.contains(entry); })
        && std::ranges::all_of(document(entry).rows, isDeducted);
}

bool Purchases::isCorrected(int entry, const std::vector<DebtCorrections> &earlier) const
{
    Currency vat = m_corrected.value(entry).vat;
    for (const DebtCorrections &one : earlier)
        if (const auto rows = one.rows.find(entry); rows != one.rows.end())
            vat += vatOf(rows->second);
    return !vat.isZero() && !hasTypedRows(entry);
}

bool Purchases::isPaidIn(int entry, PeriodDays period)
{
    return std::ranges::any_of(document(entry).instalments, [period](const Instalment &instalment) {
        return instalment.side == 1 && DateInRange(instalment.paid, period.from, period.to);
    });
}

const DebtDocument &Purchases::document(int entry)
{
    if (!m_documents.contains(entry))
        readDocuments({entry});
    return m_documents.at(entry);
}

bool Purchases::isOpen(QDate date) const
{
    return std::ranges::any_of(m_open, [date](PeriodDays period) { return DateInRange(date, period.from, period.to); });
}

/// Corrections in open declarations are about to be reckoned anew.
bool Purchases::isReplaced(int entry, QDate date) const
{
    return isOpen(date) && !hasTypedRows(entry);
}

std::vector<DebtDocument> Purchases::documentsOf(int entry, QDate periodEnd,
                                                 const std::vector<DebtCorrections> &earlier)
{
    std::vector<int> family{entry};
    for (const int corrected : std::set{entry, m_corrects.value(entry, entry)})
        for (const Correction &one : m_corrections.value(corrected))
            if (one.id > entry && one.entered <= periodEnd)
                family.push_back(one.id);
    std::ranges::sort(family);

    std::vector<DebtDocument> documents;
    for (const int member : family) {
        DebtDocument known = document(member);
        std::erase_if(known.corrections,
                      [&](const VatRow &row) { return row.date > periodEnd || isReplaced(member, row.date); });
        for (const DebtCorrections &before : earlier)
            if (const auto rows = before.rows.find(member); rows != before.rows.end())
                known.corrections.insert(known.corrections.end(), rows->second.begin(), rows->second.end());
        documents.push_back(std::move(known));
    }
    return documents;
}

/// A line for each purchase: its "Lp" where the books have one, number, day and contractor.
QString nameOf(int entry)
{
    const bool isLedger = !DM().IsFullAccounting();
    const auto [entered, number, contractor, ordinal] =
        rowsOf<QDate, QString, QString, QString>(
            QString(R"(SELECT k."Data wpisu",k."%1",c."Skrot",k."Lp" FROM firm."KSIEGA" AS k
                   LEFT JOIN %2 AS c ON c."@I"=k."@IKontrah" WHERE k."@I"=?1)")
                .arg(isLedger ? "Nr dowodu" : "@NrDekretu", sqlNameOf("KONTRAH")),
            {entry})
            .at(0);
    return (isLedger ? "Lp. " + ordinal + " - " : QString()) + number + " z " + formatDate(entered) + ' ' + contractor;
}

/// What a message has room for.
QString firstOf(QStringList lines)
{
    constexpr qsizetype most = 10;
    if (lines.size() > most) {
        const qsizetype others = lines.size() - most;
        lines = lines.first(most) << "… i jeszcze " + QString::number(others);
    }
    return lines.join('\r');
}

/// All that the corrections of some declarations depend on, beside the books.
struct Question {
    std::vector<DeclarationPeriod> open;
    std::vector<PeriodDays> closed;
    bool automatic = false;
    std::set<int> leaveOut;
    QDate today;

    bool operator==(const Question &) const = default;
};

/// Those that the register has for a declaration.
std::map<int, std::vector<VatRow>> storedIn(const DeclarationPeriod &period)
{
    std::map<int, std::vector<VatRow>> stored;
    for (const auto &[entry, isDebt, row] : VatRowsWhere(automaticRows, {period.from(), period.to()}))
        stored[entry].push_back(row);
    return stored;
}

/// `debts` are those of the periods before.
void correct(DebtCorrections &corrections, Purchases &purchases, DebtsOfYear &debts, const std::set<int> &leaveOut)
{
    const PeriodDays days{corrections.period.from(), corrections.period.to()};
    const auto &late = purchases.late();
    Progress progress(100, int(late.size()), "Złe długi - korekta VAT",
                      "Sprawdzanie okresu od " + formatDate(days.from) + " do " + formatDate(days.to));
    for (const auto &[entry, instalments] : late) {
        progress.step();
        if (progress.broken())
            throw AbortError();
        const bool isCorrected = purchases.isCorrected(entry, debts.periods),
                   isDue = isBadDebtCandidate(instalments, days) || (isCorrected && purchases.isPaidIn(entry, days));
        // Its terms, amount or payments have changed since: what was taken back is too much, or too little.
        const auto hasChanged = [&] {
            const QDate before = days.from.addDays(-1);
            return !vatOf(badDebtRows(purchases.documentsOf(entry, before, debts.periods), before)).isZero();
        };
        const bool isLeftOut = leaveOut.contains(entry),
                   missed = !isLeftOut
            && (purchases.wasMissed(entry, days, debts.periods) || (isCorrected && !isDue && hasChanged()));
        if (!missed && !isDue && (isLeftOut || !isCorrected))
            continue;
        if (purchases.hasTypedRows(entry)) {
            debts.manual.insert(entry);
            continue;
        }
        auto rows = badDebtRows(purchases.documentsOf(entry, days.to, debts.periods), days.to);
        if (rows.empty())
            continue;
        if (missed)
            debts.missed.insert(entry);
        if (const int supplier = purchases.supplierOf(entry); supplier != 0 && vatOf(rows) < 0)
            corrections.suppliers.insert(supplier);
        corrections.rows[entry] = std::move(rows);
    }
}

DebtsOfYear reckon(const Question &question)
{
    const ReadTogether together(database());
    std::optional<Purchases> purchases;
    if (question.automatic)
        purchases.emplace(question.open, question.closed, question.today);
    DebtsOfYear debts;
    for (const DeclarationPeriod &period : question.open) {
        DebtCorrections corrections{.period = period, .stored = storedIn(period)};
        if (purchases)
            correct(corrections, *purchases, debts, question.leaveOut);
        debts.periods.push_back(std::move(corrections));
    }
    for (const DebtCorrections &period : debts.periods)
        for (const auto &[entry, rows] : period.stored)
            debts.missed.erase(entry); // it was corrected, though in another period
    return debts;
}

std::optional<Question> questionAbout(std::span<const DeclarationPeriod> open, const std::set<int> &leaveOut)
{
    constexpr int firstYear = 2013;
    if (open.empty() || open.front().year < firstYear)
        return {};
    return Question{{open.begin(), open.end()},
                    closedBeside(open),
                    DM().CurrentFirmValue("AutoVatDebt").toBool(),
                    leaveOut,
                    std::min(LatestDay(), open.back().to())};
}

QList<qint64> changesOfBooks()
{
    return changesOf({"KSIEGA", "KSIEGVAT", "PLATNOSC"});
}

Remembered<Question, DebtsOfYear> remembered;

} // namespace

DebtsOfYear CorrectVatForBadDebts(std::span<const DeclarationPeriod> open, const std::set<int> &leaveOut)
{
    const std::optional<Question> question = questionAbout(open, leaveOut);
    if (!question)
        return {};
    return remembered.get(*question, changesOfBooks(), [&] { return reckon(*question); });
}

/// Whether the register deducts or takes back VAT of a purchase only after that day.
static bool isSettledAfter(int entry, QDate day)
{
    return !database()
                .value(R"(SELECT 1 FROM firm."KSIEGVAT" WHERE "@IKsiega"=?1 AND (coalesce("Debt",0)=0 OR "Vat"<0)
                          AND "Data Vat">?2 LIMIT 1)",
                       {entry, day})
                .isNull();
}

static bool isUnpaid(int entry)
{
    return !database()
                .value(R"(SELECT 1 FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND "Rodzaj"=1
                          AND (coalesce("Paid",0)=0 OR "Data" IS NULL) LIMIT 1)",
                       {entry})
                .isNull();
}

QStringList DebtsLeftOutOfClosed(std::span<const DeclarationPeriod> closed, std::span<const DeclarationPeriod> open)
{
    if (closed.empty() || !DM().CurrentFirmValue("AutoVatDebt").toBool())
        return {};
    static Remembered<Question, DebtsOfYear> asIfOpen;
    const Question question{{closed.begin(), closed.end()}, {}, true, {}, std::min(LatestDay(), closed.back().to())};
    const DebtsOfYear &debts = asIfOpen.get(question, changesOfBooks(), [&] { return reckon(question); });

    std::map<int, Currency> tooMuch; // what is deducted up to a period, and shouldn't be
    std::map<int, QStringList> missing;
    std::set<int> leftOut;
    for (const DebtCorrections &period : debts.periods) {
        std::map<int, Currency> differences;
        for (const auto &[entry, rows] : period.rows)
            differences[entry] += vatOf(rows);
        for (const auto &[entry, rows] : period.stored)
            differences[entry] -= vatOf(rows);
        for (const auto &[entry, difference] : differences) {
            if (difference.isZero())
                continue;
            missing[entry] << formatMoney(difference) + " (" + period.period.text() + ')';
            tooMuch[entry] -= difference;
            if (tooMuch[entry] > 0 && !isSettledAfter(entry, period.period.to()))
                leftOut.insert(entry);
        }
    }
    // What is still missing after them may be for the next open declaration, which asks about it.
    const auto isAskedAbout = [&](int entry) {
        return !tooMuch[entry].isZero() && (isUnpaid(entry) || CorrectVatForBadDebts(open).missed.contains(entry));
    };
    QStringList lines;
    for (const int entry : leftOut)
        if (!isAskedAbout(entry))
            lines << "- " + nameOf(entry) + ": " + missing[entry].join(", ");
    return lines;
}

static void store(const DebtsOfYear &debts)
{
    constexpr qsizetype atOnce = 1000; // more is too much to be kept at hand, a few would need statements of their own
    QStringList columns;
    QList<QVariantList> rows;
    const auto write = [&] {
        if (!rows.isEmpty())
            InsertRows("KSIEGVAT", columns, std::exchange(rows, {}));
    };
    for (const DebtCorrections &corrections : debts.periods)
        if (corrections.changed())
            database().exec(R"(DELETE FROM firm."KSIEGVAT" WHERE )" + QString(automaticRows),
                            {corrections.period.from(), corrections.period.to()});
    for (const DebtCorrections &corrections : debts.periods) {
        if (!corrections.changed())
            continue;
        for (const auto &[entry, ofEntry] : corrections.rows)
            for (const VatRow &row : ofEntry) {
                const ColumnValues values = valuesOf(row) + ColumnValues{{"@IKsiega", entry}, {"Debt", true}};
                QVariantList &stored = rows.emplace_back();
                stored.reserve(values.size());
                for (const auto &[column, value] : values) {
                    if (columns.size() < values.size())
                        columns << column;
                    stored << value;
                }
                if (rows.size() == atOnce)
                    write();
            }
    }
    write();
}

void StoreDebtCorrections(const DebtsOfYear &debts)
{
    const QList<qint64> before = changesOfBooks();
    store(debts);
    remembered.keepAfter(before, changesOfBooks(), [&debts](DebtsOfYear &known) {
        for (DebtCorrections &period : known.periods) // its user may not have agreed to all
            for (const DebtCorrections &now : debts.periods)
                if (now.period == period.period)
                    period.stored = now.rows;
        known.missed.clear(); // they have their corrections now
    });
}

std::set<int> AskAboutMissedDebts(const DebtsOfYear &debts, const QStringList &changed)
{
    std::map<int, QString> unpaid, paid;
    for (const DebtCorrections &period : debts.periods)
        for (const auto &[entry, rows] : period.rows)
            if (debts.missed.contains(entry) && !unpaid.contains(entry) && !paid.contains(entry))
                (vatOf(rows) > 0 ? paid : unpaid)[entry] =
                    nameOf(entry) + ": " + formatMoney(vatOf(rows)) + " (teraz " + period.period.text() + ')';
    std::set<int> refused;
    const auto ask = [&](const std::map<int, QString> &entries, const QString &before, const QString &after) {
        const auto names = std::views::values(entries);
        if (!entries.empty()
            && ConfirmMsg(before + ":\r" + firstOf(QStringList(names.begin(), names.end())) + "\r\r" + after)
                != Answer::Yes)
            refused.insert(std::views::keys(entries).begin(), std::views::keys(entries).end());
    };
    ask(unpaid,
        "Te zakupy nie są zapłacone, a podatek naliczony trzeba było skorygować w okresie, który jest już zamknięty",
        "Czy skorygować go teraz, w pierwszym otwartym okresie?\r\rJeżeli są zapłacone, odpowiedz \"Nie\" i uzupełnij "
        "ich płatności."
            + (changed.isEmpty() ? QString()
                                 : "\r\rRejestry VAT różnią się od zamkniętych deklaracji:\r" + changed.join('\r')
                       + "\rJeżeli taki zakup usunięto i wpisano jeszcze raz, deklaracja ma już jego korektę: "
                         "odpowiedz "
                         "\"Nie\" i otwórz tamtą deklarację (Shift+F4)."));
    ask(paid,
        "Podatek naliczony z tych zakupów skorygowano w zamkniętej deklaracji jako zły dług, a według obecnych kwot, "
        "terminów i zapłat nie trzeba było tego robić albo zapłacono je w okresie, który jest już zamknięty",
        "Czy odliczyć go ponownie teraz, w pierwszym otwartym okresie?\r\rJeżeli poprawisz zamkniętą deklarację albo "
        "termin przedłużono dopiero po jej okresie, odpowiedz \"Nie\".");
    return refused;
}

/// What is unpaid is asked in words of its own: else SQLite would take the index of all unpaid payments, and read it
/// whole for each credit note.
QString creditNotesLeftOut(const DebtCorrections &corrections)
{
    if (corrections.suppliers.empty())
        return {};
    QStringList lines;
    for (const auto &[creditNote] : rowsOf<int>(
             R"(SELECT "c"."@I" FROM firm."KSIEGA" AS "c" WHERE "c"."Rodzaj"=?2 AND "c"."Data wpisu"<=?3
                  AND coalesce("c"."@KorektaDoI",0)=0 AND "c"."VatToPay"<0
                  AND "c"."@IKontrah")"
                 + areThese + R"(
                  AND EXISTS (SELECT 1 FROM firm."PLATNOSC" AS "p"
                              WHERE "p"."@IDoc"="c"."@I" AND "p"."Rodzaj"=0 AND ("p"."Paid" IS NULL OR "p"."Paid"=0))
                ORDER BY "c"."@I")",
             {jsonOf(corrections.suppliers), int(EntryKind::Purchase), corrections.period.to()}))
        lines << nameOf(creditNote);
    return lines.isEmpty() ? QString() : '\r' + firstOf(lines);
}

QString paymentsLeftOut(const std::set<int> &suppliers, QDate to)
{
    QStringList lines;
    if (!suppliers.empty())
        for (const auto &[name, paid] : rowsOf<QString, Currency>(
                 R"(SELECT "c"."Skrot",sum("p"."Paid") FROM firm."PLATNOSC" AS "p" JOIN )" + sqlNameOf("KONTRAH")
                     + R"( AS "c" ON "c"."@I"="p"."@IKontrah" WHERE "p"."@IKontrah")" + areThese
                     + R"( AND coalesce("p"."@IDoc",0)=0 AND coalesce("p"."@IKomp",0)=0 AND "p"."Rodzaj"=1
                           AND "p"."Paid">0 AND "p"."Data"<=?2 GROUP BY "c"."@I","c"."Skrot" ORDER BY "c"."Skrot")",
                 {jsonOf(suppliers), to}))
            lines << name + ' ' + formatMoney(paid);
    return lines.isEmpty() ? QString() : '\r' + firstOf(lines);
}

void ReportRemovedVatDebtCorrections(const DebtsOfYear &debts)
{
    QStringList lines;
    for (const DebtCorrections &period : debts.periods)
        for (const auto &[entry, rows] : period.stored)
            if (!period.rows.contains(entry))
                lines << nameOf(entry) + ": " + formatMoney(vatOf(rows)) + " (" + period.period.text() + ')';
    if (!lines.isEmpty())
        InfoMsg("Usunięto korekty podatku naliczonego VAT od złych długów, które w tych okresach nie wynikają już z "
                "ewidencji płatności:\r"
                + firstOf(lines));
}

void ReportManualVatDebtCorrections(const std::set<int> &manual)
{
    if (manual.empty()
        || ConfirmMsg(
               "Wśród dokumentów, od których vat naliczony powinien zostać skorygowany z powodu złych długów, są "
               "takie które zaksięgowano zaznaczając pola \"Korekta VAT\". Liczba takich dokumentów: "
               + QString::number(manual.size())
               + ".\r\rDla tych dokumentów należy samodzielnie zaksięgować odpowiednie korekty bezpośrednio na "
                 "zakładce \"Rozliczenie VAT\", zaznaczając przy nich pole \"ZD\" (Złe długi). Pokazać listę "
                 "tych dokumentów?")
            != Answer::Yes)
        return;
    QStringList lines;
    for (const int entry : manual)
        lines << nameOf(entry);
    ShowInEditor("KorektaVat.txt", lines.join('\n') + '\n');
}
