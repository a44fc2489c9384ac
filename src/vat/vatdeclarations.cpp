#include "vat/vatdeclarations.h"

#include "base/dates.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/repair.h"
#include "core/session.h"
#include "data/dm.h"
#include "entries/vatperiods.h"
#include "vat/storeddeclarations.h"

// What is typed into a declaration.

VatDeclarations::VatDeclarations() : DataModule("dtmVat")
{
    for (QzTable *table : {&tblVat7, &tblVat12}) {
        table->BeforePostConfirmation = true;
        table->on.beforeEdit += [table] {
            if ((*table)["Closed"].asBoolean())
                throw Error("Miesiąc zamknięty");
        };
        table->on.beforePost += [table] {
            if ((*table)["FullReady"].isNull())
                (*table)["FullReady"] = false;
        };
        table->inside.beforeWrite += [this, table] {
            const Field &closed = (*table)["Closed"];
            if (closed.asBoolean() && !closed.oldValue().toBool() && booksChanged())
                throw Error("Ktoś właśnie zapisał dokument w księgach. Zamknij deklarację jeszcze raz.");
        };
        table->on.afterPost += [table] { table->refresh(); }; // the rows behind it
        for (const char *column : {"Imie", "Nazwisko", "Telefon", "Data_wyp"})
            (*table)[column].onChange += [table](const Field &typed) {
                TypedOver typedOver = typedOverFrom((*table)["@Wpisane"].asString());
                typedOver[typed.name()] = 0;
                (*table)["@Wpisane"] = toText(typedOver);
            };
    }
    bindVat7();
    bindVat12();
}

DeclarationPeriod VatDeclarations::vat7Period() const
{
    return declarationOf<Vat7Figures>(currentRow(tblVat7)).period;
}

std::optional<Currency> VatDeclarations::reckonedVat7(const QString &column) const
{
    const TypedOver typedOver = typedOverFrom(tblVat7["@Wpisane"].asString());
    return typedOver.contains(column) ? std::optional(typedOver[column]) : std::nullopt;
}

std::optional<Currency> VatDeclarations::reckonedVat12(const QString &column) const
{
    const TypedOver typedOver = typedOverFrom(tblVat12["@Wpisane"].asString());
    return typedOver.contains(column) ? std::optional(typedOver[column]) : std::nullopt;
}

// --- Amounts

template <typename Figures> void VatDeclarations::bindAmounts(QzTable &table)
{
    Figures figures;
    for (const ColumnAmount &column : columnsOf(figures)) {
        table[column.name].onValidate += [this, &table](const Field &amount) { checkAmount<Figures>(table, amount); };
        table[column.name].onChange += [this, &table](const Field &amount) { amountTyped<Figures>(table, amount); };
    }
    table.inside.afterWrite += [&table] { // a colleague may have reckoned it anew since its edit began
        for (const auto &row : storedDeclarations<Figures>(R"("@I"=?1)", {table["@I"].value()}))
            if (const auto now = settled(row); !row.closed && !row.isFromBefore && now != row)
                storeDeclaration(now);
    };
}

template <typename Figures> void VatDeclarations::checkAmount(QzTable &table, const Field &amount) const
{
    if (!table.isCompleting())
        checkTyped(declarationOf<Figures>(currentRow(table)).figures, amount.name(), amount.asCurrency());
}

/// All that follows from the amount is shown at once.
template <typename Figures> void VatDeclarations::amountTyped(QzTable &table, const Field &amount)
{
    if (table.isCompleting())
        return;
    const auto completing = table.completing();
    const auto row =
        typed(declarationOf<Figures>(currentRow(table)), amount.name(), RowValue(amount.oldValue()).asCurrency());
    for (const auto &[column, value] : amountsOf(row))
        if (table[column].value() != value)
            table[column].setValue(value);
}

void VatDeclarations::bindVat7()
{
    tblVat7.setIndexName("Miesiąc");
    tblVat7.on.afterOpen += repair(tblVat7, noteTypedBefore);
    bindAmounts<Vat7Figures>(tblVat7);
    tblVat7["V_do_zwr25"].onChange +=
        [this](const Field &soon) { tblVat7["Przyspiesz"] = !soon.asCurrency().isZero(); };
    tblVat7["NADZP-Kwota"].onValidate += [this](const Field &credited) {
        checkTyped(Vat7Figures(), credited.name(), credited.asCurrency());
        if (credited.asCurrency() > tblVat7["V7d_nadplata"].asCurrency()
            && !confirmed("Kwota przeznaczona na poczet przyszłych zobowiązań jest większa od nadpłaty w tym okresie. "
                          "Kontynuować?"))
            throw AbortError();
    };
    tblVat7["Miesiac"].onGetText = [this](const Field &month, bool) {
        return month.isNull() ? QString() : vat7Period().text(false);
    };
    tblVat7.on.calcFields += [this] {
        const Vat7Row row = declarationOf<Vat7Figures>(currentRow(tblVat7));
        if (row.period.year == 0)
            return;
        tblVat7["Okres"] = row.period.text();
        tblVat7["Kwartał"] = row.period.quarterNumeral();
        setFieldOrNull(tblVat7["S_razem"], Vat7SalesTotal(row.figures));
    };
    tblVat7.on.beforePost += [this] {
        const Currency parts = tblVat7["V_do_zwr180"].asCurrency() + tblVat7["V_do_zwr60"].asCurrency()
            + tblVat7["V_do_zwr25"].asCurrency();
        if (parts != tblVat7["V_do_zwrotu"].asCurrency())
            WarningMsg("Suma kwot do zwrotu w poszczególnych okresach nie jest równa kwocie łącznej");
    };
    tblVat7.inside.afterWrite += [this] { carryOn(); };
    tblVat7.on.afterPost += [this] {
        warnOfNextYear(storedDeclarations<Vat7Figures>(R"("Rok"=(SELECT "Rok" FROM firm."VAT7" WHERE "@I"=?1))",
                                                       {tblVat7.lastPosted()})
                           .back());
    };
}

/// The open declarations behind this one in its year take over what it carries.
void VatDeclarations::carryOn()
{
    std::optional<Currency> carried;
    for (const Vat7Row &row : storedDeclarations<Vat7Figures>(R"("Rok"=?1 AND "Miesiac">=?2)",
                                                              {tblVat7["Rok"].value(), tblVat7["Miesiac"].value()})) {
        const Vat7Row now = row.closed || !carried ? row : withCarried(row, *carried);
        if (now != row)
            storeDeclaration(now);
        carried = carriedOn(now);
    }
}

void VatDeclarations::bindVat12()
{
    tblVat12.setIndexName("Miesiac");
    bindAmounts<Vat12Figures>(tblVat12);
    tblVat12["Miesiac"].onGetText = [](const Field &month, bool) {
        return month.isNull() ? QString() : MonthName(month.asInteger() + 1);
    };
    tblVat12["Okres"].onGetText = [this](const Field &, bool) {
        return declarationOf<Vat12Figures>(currentRow(tblVat12)).period.text();
    };
    tblVat12["S_razem"].onGetText = [this](const Field &, bool) { return tblVat12["S_3"].displayText(); };
}

void VatDeclarations::CheckVatParamsCoverYear(int year) const
{
    if (!coverYear(vatPeriodsOf(session().firm().number), year,
                   DM().CurrentFirmValue("Data rozp. działalności").toDate())
        && !confirmed(QString("Chcesz rozliczyć podatek VAT za rok %1, ale parametry rozliczania podatku "
                              "(Firma-Ustawienia-VAT-Parametry) nie obejmują w całości tego roku lub są w ogóle "
                              "nieokreślone.\r\rKontynuować?")
                          .arg(year)))
        throw AbortError();
}
