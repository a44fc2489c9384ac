#include "ledger/windows/entrylook.h"

/// A column and when it is there.
struct Offered {
    bool shown;
    GridColumn column;
};

static QList<GridColumn> shownOnes(std::initializer_list<Offered> columns)
{
    QList<GridColumn> shown;
    for (const Offered &offered : columns)
        if (offered.shown)
            shown << offered.column;
    return shown;
}

/// Gives one column the room that the others leave.
static QList<GridColumn> filled(QList<GridColumn> columns, const QString &field, int width)
{
    GridColumn *wide = nullptr;
    for (GridColumn &column : columns) {
        width -= column.width;
        if (column.field == field)
            wide = &column;
    }
    if (wide)
        wide->width += std::max(width, 0);
    return columns;
}

QString whyLocked(const EntryLook &look)
{
    if (!look.isLocked())
        return {};
    if (look.closed)
        return "Okres tego wpisu jest zamknięty: można zmieniać tylko płatności i dopisać "
               "korektę VAT w późniejszym miesiącu.";
    return "Ten dokument jest zapłacony w raporcie albo skompensowany, dlatego jego numeru, kontrahenta, dat, kwot, "
           "pozycji, rat i sposobu rozliczenia VAT nie można zmienić. Żeby je poprawić, usuń najpierw płatność z "
           "raportu "
           "(okno Kasa/Bank) albo jej skojarzenie (okno Rozrachunki).";
}

QList<GridColumn> positionColumns(const EntryLook &look)
{
    const bool vat = look.hasVat();
    return filled(shownOnes({{true, {"Kolumna", 150}},
                             {vat, {"Vat%", 52}},
                             {!vat && look.foreign, {"BruttoWaluta", 90, "Kwota wal."}},
                             {!vat, {"Brutto", 90, "Kwota"}},
                             {vat && look.foreign, {"NettoWaluta", 74, "Netto wal."}},
                             {vat, {"Netto", 74}},
                             {vat, {"Vat", 64}},
                             {vat, {"Brutto", 74}},
                             {vat && look.kind == EntryKind::EuAcquisition, {"UE", 46}},
                             {vat && isPurchase(look.kind), {"Cel", 52}},
                             {vat && look.branches > 0, {"Rejestr", 70, "Oddział"}},
                             {true, {"Kontrakt"}},
                             {true, {"R", 56}}}),
                  "Kontrakt", vat ? 740 : 660); // the page is narrower without VAT
}

QList<GridColumn> instalmentColumns(const EntryLook &look)
{
    const QColor amount(0xff, 0xff, 0xe1);
    const bool foreign = look.foreign;
    const int width = foreign ? 72 : 110;
    auto columns = filled(shownOnes({{true, {"Lp", 22}},
                                     {true, {"Rodzaj", 48}},
                                     {look.vatInZloty, {"WalutaToPay", 50, "Waluta"}},
                                     {foreign, {"ToPayWaluta", 82, "Do zapł.wal."}},
                                     {true, {"ToPay", width, "Do zapłaty"}},
                                     {true, {"Termin", 78}},
                                     {true, {"Forma", foreign ? 64 : 80}},
                                     {foreign, {"PaidWaluta", width, "Zapł.wal."}},
                                     {foreign, {"Kurs", 55}},
                                     {true, {"Paid", width, "Zapłacono"}},
                                     {true, {"Data", 78}},
                                     {true, {"KP", 50, "KP/KW"}},
                                     {look.cashReports, {"K", 20}},
                                     {true, {"P", 20}},
                                     {true, {"W", 20}},
                                     {true, {"O", 20}},
                                     {true, {"N", 20}}}),
                          "KP", 760);
    for (GridColumn &column : columns) {
        if (column.field.startsWith("ToPay") || column.field.startsWith("Paid"))
            column.color = amount;
        if (column.field == "KP" && look.cashReports)
            column.button = GridColumn::Ellipsis;
        if (column.field.size() == 1) {
            column.alignment = Qt::AlignCenter;
            column.textColor = Qt::red;
        }
        column.readOnly = column.field.size() == 1 || column.field == "Lp" || column.field == "WalutaToPay";
    }
    return columns;
}

QList<GridColumn> vatRowColumns(const EntryLook &look)
{
    const bool plain = look.kind == EntryKind::Sale || look.kind == EntryKind::Purchase;
    const auto isUseful = [&](const Choices &offered) { return !look.vatTyped || !offered.isEmpty(); };
    GridColumn badDebt("Debt", 52);
    badDebt.pickList = {"Tak", "Nie"};
    return filled(shownOnes({{true, {"Rodzaj", 110}},
                             {look.branches > 0, {"Rejestr", 110, "Oddział"}},
                             {true, {"Vat%", 52}},
                             {true, {"Netto", 80}},
                             {true, {"Vat", 70}},
                             {true, {"Brutto", 80}},
                             {isUseful(offeredEuMarks(look.kind)), {"UE", 46}},
                             {isUseful(offeredPurposes(look.kind)), {"Cel", 52}},
                             {true, {"Data Vat", 90, "Data VAT"}},
                             {plain, badDebt}}),
                  "Rodzaj", 760);
}

QString fieldAfterAmount(const EntryLook &look, int column)
{
    if (look.hasVat() && look.kind == EntryKind::EuAcquisition)
        return "UE";
    if (look.hasVat() && isPurchase(look.kind) && purposeColumns.has(column))
        return "Cel";
    return look.hasVat() && look.branches > 1 ? "Rejestr" : "Kontrakt";
}

QString fieldAfterPurpose(const EntryLook &look)
{
    return look.hasVat() && look.branches > 0 ? "Rejestr" : "Kontrakt";
}
