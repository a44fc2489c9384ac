// VAT register rows. They follow from the positions of their entry, except in a VAT correction, where the user types
// them.

#include "core/fieldhelpers.h"
#include "core/requiredvalues.h"
#include "ledger/dtmksiega.h"

void TdtmKsiega::bindVatRows()
{
    tblKsgVat.on.beforeInsert += [this] { EditWithRetry(tblKsiega); };
    tblKsgVat.on.beforeEdit += [this] { EditWithRetry(tblKsiega); };
    tblKsgVat.on.beforeDelete += [this] { EditWithRetry(tblKsiega); };
    tblKsgVat.on.newRecord += [this] {
        if (isSale(Kind()) || isPurchase(Kind()))
            tblKsgVat["Rodzaj"] = isSale(Kind()) ? 1 : 0;
    };
    tblKsgVat.on.beforePost += [this] { checkVatRow(); };
    tblKsgVat.inside.changed += [this] { storeSettled(tblKsgVat.OwnerId()); };
    for (auto *after : {&tblKsgVat.on.afterPost, &tblKsgVat.on.afterDelete})
        *after += [this] { SetPositionsChanged(); };
    tblKsgVat["Debt"].onGetText = [](const Field &debt, bool) { return QString(debt.asBoolean() ? "Tak" : "Nie"); };
    tblKsgVat["Debt"].onSetText = [](Field &debt, const QString &text) {
        debt.setValue(text.compare("tak", Qt::CaseInsensitive) == 0 ? QVariant(true) : QVariant());
    };
}

void TdtmKsiega::checkVatRow() const
{
    if (Kind() == EntryKind::ServiceExport)
        tblKsgVat["UE"] = tblKsiega["WewExpUsl"].asBoolean() ? 0 : 1;
    if (!tblKsiega["KorektaVat"].asBoolean())
        return;
    const auto lacks = [this](const char *column) { return tblKsgVat[column].isNull(); };
    RefuseWithout("ROZLICZENIU VAT",
                  {{"Rodzaj", !lacks("Rodzaj")},
                   {"Vat%", !lacks("Vat%")},
                   {"Netto", !tblKsgVat["Netto"].asCurrency().isZero()},
                   {"UE", !lacks("UE") || EuMarks().isEmpty()},
                   {"Cel", !lacks("Cel") || Purposes().isEmpty()}});

    const QDate settled = tblKsgVat["Data Vat"].asDate(), issued = tblKsiega["Data wystawienia"].asDate();
    if (!settled.isValid())
        GoOnOnlyIfConfirmed("Brak daty rozliczenia. Kontynuować?");
    else if (std::abs(issued.daysTo(settled)) > 100)
        GoOnOnlyIfConfirmed("Czy data rozliczenia VAT na pewno jest poprawna?");
    if (tblKsgVat["Netto"].asCurrency() + tblKsgVat["Vat"].asCurrency() != tblKsgVat["Brutto"].asCurrency())
        GoOnOnlyIfConfirmed("Suma kwot \"Netto\" i \"Vat\" jest różna od kwoty \"Brutto\". Kontynuować?");
}
