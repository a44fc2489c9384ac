#include "vat/declarationrow.h"

#include "base/dates.h"
#include "base/errors.h"
#include "base/formats.h"

QString toText(const TypedOver &typedOver)
{
    QStringList parts;
    for (const auto &[column, amount] : typedOver.asKeyValueRange())
        parts << column + '=' + amount.toString(0);
    return parts.join(';');
}

TypedOver typedOverFrom(const QString &text)
{
    TypedOver typedOver;
    for (const QString &part : text == typedOverUnknown ? QStringList() : text.split(';', Qt::SkipEmptyParts))
        typedOver[part.section('=', 0, 0)] = Currency::fromText(part.section('=', 1)).value_or(0);
    return typedOver;
}

// --- Amounts that were typed over

static Vat7Figures settled(const Vat7Figures &figures, const DeclarationPeriod &period)
{
    return settleVat7(figures, period);
}

static Vat12Figures settled(const Vat12Figures &figures, const DeclarationPeriod &period)
{
    return settleVat12(figures, period.year);
}

Vat7Row settled(Vat7Row row)
{
    row.figures = settled(row.figures, row.period);
    return row;
}

Vat12Row settled(Vat12Row row)
{
    row.figures = settled(row.figures, row.period);
    return row;
}

template <typename Figures> static Currency &amountOf(Figures &figures, const QString &column)
{
    for (const ColumnAmount &amount : columnsOf(figures))
        if (amount.name == column)
            return *amount.amount;
    throw Error("Deklaracja nie ma kwoty " + column);
}

template <typename Figures>
static DeclarationRow<Figures> takeReckoned(DeclarationRow<Figures> row, const Figures &fresh)
{
    Figures rounded = settled(fresh, row.period);
    const ColumnAmounts from = columnsOf(rounded), to = columnsOf(row.figures);
    for (std::size_t i = 0; i < from.size(); ++i) {
        if (!isReckoned(from[i].name))
            continue;
        const auto typed = row.typedOver.find(from[i].name);
        (typed == row.typedOver.end() ? *to[i].amount : *typed) = *from[i].amount;
    }
    return settled(std::move(row));
}

Vat7Row reckoned(Vat7Row row, Vat7Figures gathered, Currency taxedShare, Currency carried)
{
    gathered.Udzial_so = taxedShare;
    gathered.Vz_poprz = carried;
    return takeReckoned(std::move(row), gathered);
}

Vat12Row reckoned(Vat12Row row, const Vat12Figures &gathered)
{
    return takeReckoned(std::move(row), gathered);
}

Vat7Row withCarried(Vat7Row row, Currency carried)
{
    const auto typed = row.typedOver.find("Vz_poprz");
    (typed == row.typedOver.end() ? row.figures.Vz_poprz : *typed) = carried;
    return settled(std::move(row));
}

Vat7Figures withLaterChanges(const Vat7Row &closed, const Vat7Figures &gathered)
{
    Vat7Row now = reckoned(closed, gathered, closed.figures.Udzial_so, closed.figures.Vz_poprz);
    for (const auto &[column, before] : closed.typedOver.asKeyValueRange())
        if (isReckoned(column) && column != "Udzial_so" && column != "Vz_poprz")
            amountOf(now.figures, column) += now.typedOver[column] - before;
    return settled(now.figures, now.period);
}

QStringList outdatedTyped(const Vat7Row &before, Vat7Row now)
{
    QStringList columns;
    for (const auto &[column, amount] : now.typedOver.asKeyValueRange())
        if (isReckoned(column) && amount != before.typedOver.value(column) && amount != amountOf(now.figures, column))
            columns << column;
    return columns;
}

bool hasTypedAmounts(const Vat7Row &row)
{
    Vat7Figures present = row.figures, plain;
    if (row.isFromBefore) {
        plain.Udzial_so = present.Udzial_so;
        return settled(plain, row.period) != present;
    }
    const ColumnAmounts from = columnsOf(present), to = columnsOf(plain);
    for (std::size_t i = 0; i < from.size(); ++i) {
        if (row.typedOver.contains(from[i].name))
            return true;
        if (isReckoned(from[i].name))
            *to[i].amount = *from[i].amount;
    }
    return settled(plain, row.period) != row.figures;
}

/// The reckoned columns in which two declarations differ, with what the first one has there.
template <typename Figures> static TypedOver differences(Figures first, Figures second)
{
    const ColumnAmounts ofFirst = columnsOf(first), ofSecond = columnsOf(second);
    TypedOver different;
    for (std::size_t i = 0; i < ofFirst.size(); ++i)
        if (isReckoned(ofFirst[i].name) && *ofFirst[i].amount != *ofSecond[i].amount)
            different[ofFirst[i].name] = *ofFirst[i].amount;
    return different;
}

TypedOver findTypedOver(const Vat7Row &row, Vat7Figures gathered)
{
    gathered.Udzial_so = row.figures.Udzial_so;
    gathered.Vz_poprz = row.figures.Vz_poprz;
    return differences(settled(gathered, row.period), row.figures);
}

TypedOver replacedAmounts(const Vat7Row &before, const Vat7Row &now)
{
    return before.isFromBefore ? differences(before.figures, now.figures) : TypedOver();
}

TypedOver replacedAmounts(const Vat12Row &before, const Vat12Row &now)
{
    return before.isFromBefore ? differences(before.figures, now.figures) : TypedOver();
}

template <typename Figures>
static DeclarationRow<Figures> noteTyped(DeclarationRow<Figures> row, const QString &column, Currency before)
{
    row.figures = settled(row.figures, row.period);
    if (isReckoned(column)) {
        const Currency reckoned = row.typedOver.value(column, before);
        if (amountOf(row.figures, column) == reckoned)
            row.typedOver.remove(column);
        else
            row.typedOver[column] = reckoned;
    }
    return row;
}

Vat7Row typed(Vat7Row row, const QString &column, Currency before)
{
    if (column == "V_do_zwrotu" && row.figures.V_do_zwrotu.isZero())
        row.figures.V_do_zwr25 = row.figures.V_do_zwr60 = row.figures.V_do_zwr180 = 0;
    return noteTyped(std::move(row), column, before);
}

Vat12Row typed(Vat12Row row, const QString &column, Currency before)
{
    return noteTyped(std::move(row), column, before);
}

// --- Limits of what is typed

namespace {

struct Limit {
    const char *column;
    Currency (*most)(const Vat7Figures &);
    const char *message; ///< %1 is that limit
};

constexpr Limit limits[]{
    {"V_kf_do_odlicz", [](const Vat7Figures &f) { return f.Vs_razem - f.Vz_razem; },
     "\"Kwota zakupu kas rejestr.do odliczenia\" nie może być większa od %1 (\"Razem podatek należny\"-\"Razem podatek "
     "naliczony do odliczenia\")"},
    {"V_zaniech", [](const Vat7Figures &f) { return f.Vs_razem - f.Vz_razem - f.V_kf_do_odlicz; },
     "\"Kwota podatku objęta zaniechaniem poboru\" nie może być większa od %1 (\"Razem podatek należny\"-\"Razem "
     "podatek naliczony do odliczenia\"-\"Kwota zakupu kas rejestr.do odliczenia\")"},
    {"V_do_zwrotu", [](const Vat7Figures &f) { return f.V_nadwyzka; },
     "\"Kwota do zwrotu na rachunek bankowy\" nie może być większa od %1 (\"Razem nadw.pod.naliczonego nad "
     "należnym\")"},
    {"V_do_zwr180", [](const Vat7Figures &f) { return f.V_do_zwrotu - f.V_do_zwr60 - f.V_do_zwr25; },
     "\"Kwota do zwrotu w terminie 180 dni\" nie może być większa od %1, tzn. od \"Kwota do zwrotu na rachunek "
     "bankowy\" - (\"Kwota do zwrotu w terminie 60 dni\"+\"Kwota do zwrotu w terminie 25 dni\")"},
    {"V_do_zwr60", [](const Vat7Figures &f) { return f.V_do_zwrotu - f.V_do_zwr180 - f.V_do_zwr25; },
     "\"Kwota do zwrotu w terminie 60 dni\" nie może być większa od %1, tzn. od \"Kwota do zwrotu na rachunek "
     "bankowy\" - (\"Kwota do zwrotu w terminie 180 dni\"+\"Kwota do zwrotu w terminie 25 dni\")"},
    {"V_do_zwr25", [](const Vat7Figures &f) { return f.V_do_zwrotu - f.V_do_zwr180 - f.V_do_zwr60; },
     "\"Kwota do zwrotu w terminie 25 dni\" nie może być większa od kwoty %1, tzn. od \"Kwota do zwrotu na rachunek "
     "bankowy\" - (\"Kwota do zwrotu w terminie 180 dni\" + \"Kwota do zwrotu w terminie 60 dni\")"},
};

[[noreturn]] void refuse(const QString &text)
{
    throw Error(ErrorKind::InvalidValue, text);
}

} // namespace

void checkTyped(const Vat7Figures &figures, const QString &column, Currency typed)
{
    if (column == "V_kf_do_odlicz" && typed < 0)
        refuse("\"Kwota zakupu kas rejestr.do odliczenia\" nie może być ujemna.");
    if ((column == "NADZP-Kwota" || column == "V7d_nadplata_poprzednia") && typed < 0)
        refuse("Ta kwota nie może być ujemna");
    if (column == "Udzial_so" && (typed < 0 || typed > 100))
        refuse("Wartość wpisana w polu \"Udział sprzedaży opodatkowanej z ubiegłego roku\" musi mieścić się w zakresie "
               "od 0 do 100.");
    for (const Limit &limit : limits) {
        const Currency most = positive(limit.most(figures));
        if (column == limit.column && typed > most)
            refuse(QString(limit.message).arg(formatAmount(most)));
    }
}

void checkTyped(const Vat12Figures &figures, const QString &column, Currency typed)
{
    const Currency most = positive(figures.Vs_razem);
    if (column == "V_kf_do_odlicz" && typed > most)
        refuse(QString("\"Kwota zakupu kas rejestr.do odliczenia\" nie może być większa od kwoty %1 (czyli kwoty z "
                       "pozycji \"Vat należny\")")
                   .arg(formatAmount(most)));
}

// --- Which declarations there are

std::vector<DeclarationPeriod> dueVat7(int year, QDate today, std::span<const VatPeriod> periods)
{
    int last = 12;
    if (today.year() == year) {
        last = today.month();
        while (vatDeclarationOf(periods, today) != VatDeclaration::Monthly && !IsQuarterEndMonth(year, last))
            ++last;
    }
    std::vector<DeclarationPeriod> due;
    for (int month = 1; month <= last; ++month) {
        const VatDeclaration declaration = vatDeclarationOf(periods, QDate(year, month, 1));
        if (declaration == VatDeclaration::Monthly || IsQuarterEndMonth(year, month))
            due.push_back({year, month - 1, declaration});
    }
    return due;
}

std::vector<DeclarationPeriod> dueVat12(int year, QDate today)
{
    return dueVat7(year, today, {});
}
