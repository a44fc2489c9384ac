#include "pit/dtmpit.h"

#include "base/dates.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/remembered.h"
#include "core/session.h"
#include "engine/server/serverupkeep.h"
#include "firms/dtmowners.h"
#include "firms/firmfiles.h"
#include "pit/annual.h"
#include <QScopedValueRollback>

int currentOwner()
{
    return DM().OwnerT["@I"].asInteger();
}

void checkTaxModesCoverYear(TaxKind settlement, int year)
{
    if (taxModesOf(currentOwner()).cover(settlement, year, firstBusinessDay(sourcesOf(currentOwner()))))
        return;
    const bool lumpSum = settlement == TaxKind::Pit28;
    if (!confirmed(
            QString("Chcesz rozliczyć podatek dochodowy%1 za rok %2, ale parametry rozliczania podatku (%3) nie "
                    "obejmują w całości tego roku lub są w ogóle nieokreślone.\r\rKontynuować?")
                .arg(lumpSum ? " PIT28" : "")
                .arg(year)
                .arg(lumpSum ? "Właściciele-Podatki-PIT28" : "Właściciel - Podatki - Podatek dochodowy - Parametry")))
        throw AbortError();
}

QString ClosedDeclarationFor(int owner, QDate month)
{
    const auto closed = [&](const QString &table, const QString &quarterly) {
        return storedRows(table,
                          QString(R"("@IOwner"=?1 AND "Closed"<>0 AND "@Data">=?2
                                     AND "@Data"<CASE WHEN "%1"<>0 THEN ?4 ELSE ?3 END ORDER BY "@Data")")
                              .arg(quarterly),
                          {owner, StartOfMonthDate(month), StartOfMonthDate(month).addMonths(1),
                           StartOfMonthDate(month).addMonths(3)});
    };
    for (const Row &row : closed("PIT5", "@Pit5K"))
        return Pit5FormName(row) + " za " + periodText(taxPeriodOf(row));
    for (const Row &row : closed("PIT28", "@PIT28K"))
        return Pit28FormName(row) + " za " + periodText(taxPeriodOf(row));
    return {};
}

TdtmPIT::TdtmPIT() : DataModule("dtmPIT")
{
    auto &owners = dataModule<TdtmOwners>();
    tblPit5.setOutTableName("DEKLARACJA PIT5");
    tblPIT28.setOutTableName("DEKLARACJA PIT28");
    tblPozPit5.setOutTableName("DOCHODY PIT5");
    tblPozPit28.setOutTableName("DOCHODY PIT28");
    tblPrzychody.setOutTableName("PRZYCHODY");
    tblZUS.setOutTableName("SKŁADKI ZUS");
    for (QzTable *ofOwner : {&tblPit5, &tblPozPit5, &tblPIT28, &tblPozPit28, &tblPrzychody, &tblZUS})
        ofOwner->setMaster(&DM().OwnerT, "@I", "@IOwner");
    for (QzTable *rows : {&tblPit5, &tblPIT28}) {
        rows->setIndexFieldNames("Rok;Miesiac");
        bindRows(*rows);
    }
    for (QzTable *items : {&tblPozPit5, &tblPozPit28}) {
        items->setIndexFieldNames("Rok;Miesiac;@IFirma");
        bindItems(*items, items == &tblPozPit5 ? tblPit5 : tblPIT28);
    }
    tblPit5["P_podatek"].displayFormat = ",0.00"; // it is reckoned finer
    tblPit5.on.calcFields += [this] { calculatePit5Fields(); };
    tblPIT28.on.calcFields += [this] { calculatePit28Fields(); };
    tblPIT28.on.beforePost += [this] { checkForeignAmounts(); };
    tblPit5.on.beforePost += [this] {
        if (const auto notice = DecemberAdvanceNotice(
                {.period = taxPeriodOf(currentRow(tblPit5)), .T_do_zaplaty = tblPit5["T_do_zaplaty"].asCurrency()}))
            ShowCondWarning(CondMessage(notice->number), notice->text);
    };
    bindListedFirms();
    tblPrzychody.setReadOnly(true);
    tblUdzialy.setReadOnly(true);
    tblUdzialy.setMaster(&tblPrzychody, "@I", "@IPrzych");
    tblUdzialy.setIndexFieldNames("@IPrzych;Od");
    tblPrzychody["Nazwisko Imię"].lookupDataset = &owners.tblOwner;
    bindContributions();
}

/// What is earned follows from revenue and costs, unless it is typed.
void TdtmPIT::bindListedFirms()
{
    QzTable &items = tblPozPit5A;
    items.setOutTableName("DOCHODY PIT5A");
    items.setMaster(&tblPit5, "@I", "@IPit5");
    items.addField({"Firma", FieldType::Text, 60}, Field::Kind::Lookup).lookup = {
        .from = "FIRM", .key = "@IFirma", .fromKey = "@I", .result = "Nazwa"};
    items["Firma"].required = true;
    items.on.newRecord += [&items] {
        items["Rodzaj"] = BusinessIncome;
        items["Udzial"] = 100;
    };
    for (const char *typed : {"Przychod", "Koszty"})
        items[typed].onChange += [&items](const Field &) {
            const Currency income = items["Przychod"].asCurrency() - items["Koszty"].asCurrency();
            setFieldOrNull(items["Dochod"], positive(income));
            setFieldOrNull(items["Strata"], positive(-income));
        };
    items.on.beforeEdit += items.on.beforeInsert += items.on.beforeDelete += [this] {
        if (tblPit5["Closed"].asBoolean())
            throw Error("Miesiąc zamknięty");
    };
}

/// With the cards of owners and firms, which colleagues change meanwhile, too.
static QList<qint64> booksNow()
{
    QList<qint64> changes =
        changesOf({"OWNERS", "PITTYPE", "PIT28TYPE", "PRZYCH", "UDZIAL", "ZUSOWNER", "FIRM", "PARAM"});
    for (const IncomeSource &source : sourcesOf(currentOwner()))
        if (const QString folder = folderOfFirm(source.firm); database().tableExists(folder, "KSIEGA"))
            changes += changesOf({"KSIEGA", "KSIEGPOZ"}, folder);
    return changes;
}

bool TdtmPIT::booksChanged() const
{
    return !m_reckonedFrom.isEmpty() && m_reckonedFrom != booksNow();
}

void TdtmPIT::reckon(TaxKind settlement, int year)
{
    TaxYear opened(currentOwner(), settlement, year);
    const QList<qint64> books = booksNow(); // before they are read: others go on while it asks
    opened.gather();
    m_reckonedFrom = books;
    if (!rowsOf(settlement).Window) { // who opens a closed period there was told before
        const bool isReturnDue = WorkingDate().month() <= 4; // late documents of December come in January
        if (isReturnDue)
            TaxYear(currentOwner(), settlement, year - 1).tellChangesSinceClosing();
        opened.tellChangesSinceClosing();
    }
}

static bool areAllBooksOpen()
{
    const QSet<int> closed = firmsClosedToUser(database());
    return std::ranges::none_of(sourcesOf(currentOwner()),
                                [&](const IncomeSource &source) { return closed.contains(source.firm); });
}

void TdtmPIT::openYear(TaxKind settlement, int year)
{
    if (!areAllBooksOpen()) {
        m_reckonedFrom.clear();
        InfoMsg("Ten właściciel ma udziały także w firmach, do których nie masz dostępu.\r\r"
                "Widzisz kwoty obliczone ostatnio przez użytkownika, który ma dostęp do wszystkich.");
    } else if (!mayWrite(database(), database().installationFolder())) {
        m_reckonedFrom.clear();
        TaxYear(currentOwner(), settlement, year).tellOutdated();
    } else {
        reckon(settlement, year);
    }
    for (QzTable *table : {&rowsOf(settlement), &itemsOf(settlement)})
        if (!table->EnsureOpen())
            table->refresh();
}

void TdtmPIT::takeFromBooks(QzTable &items)
{
    const QScopedValueRollback unasked(items.BeforePostConfirmation, false);
    EditWithRetry(items);
    items["Wpisany"] = false;
    PostWithFieldCheck(items);
    const bool lumpSum = &items == &tblPozPit28;
    TaxYear(currentOwner(), lumpSum ? TaxKind::Pit28 : settlementOf(currentRow(items)), items["Rok"].asInteger())
        .gather();
    items.refresh();
    (lumpSum ? tblPIT28 : tblPit5).refresh();
}

// --- Rows

/// What is typed for a period has a 0 in its name; amounts from abroad are those since January.
static bool isTyped(const Field &field)
{
    return field.type() == FieldType::Currency
        && ((field.name().size() > 2 && field.name()[1] == u'0') || field.name().endsWith("_zagr"));
}

/// A period is shown and typed by its name; a quarter is stored by its last month.
static void nameMonths(QzTable &rows)
{
    Field &month = rows["Miesiac"];
    month.alignment = Qt::AlignLeft | Qt::AlignVCenter;
    month.onGetText = [&rows](const Field &shown, bool) {
        return shown.isNull() ? QString() : periodText(taxPeriodOf(currentRow(rows)), false);
    };
    month.onSetText = [&rows](Field &typed, const QString &text) {
        const bool quarterly = taxPeriodOf(currentRow(rows)).quarterly;
        for (int number = quarterly ? 2 : 0; number < 12; number += quarterly ? 3 : 1)
            if (periodText({0, number, quarterly}, false).compare(text, Qt::CaseInsensitive) == 0)
                typed = number;
    };
}

void TdtmPIT::bindRows(QzTable &rows)
{
    rows.BeforePostConfirmation = true;
    nameMonths(rows);
    rows.on.beforeEdit += [&rows] {
        if (rows["Closed"].asBoolean())
            throw Error("Miesiąc zamknięty");
    };
    rows.on.afterEdit += [this, &rows] {
        const bool lumpSum = &rows == &tblPIT28;
        m_edited.emplace(rows["@IOwner"].asInteger(), lumpSum ? TaxKind::Pit28 : settlementOf(currentRow(rows)),
                         rows["Rok"].asInteger());
        m_edited->readParameters();
    };
    for (const auto &field : rows.fields())
        if (isTyped(*field))
            field->onChange += [this, &rows](Field &) { reckon(rows); };
    rows.inside.afterWrite += [this, &rows] {
        if (m_edited)
            m_edited->recalculate(rows["Miesiac"].asInteger()); // a colleague may have done so since the edit began
    };
    rows.on.afterPost += [this, &rows] {
        m_edited.reset();
        rows.refresh();
    };
    rows.on.afterCancel += [this] { m_edited.reset(); };
}

void TdtmPIT::reckon(QzTable &rows)
{
    if (rows.isCompleting() || !m_edited)
        return;
    const auto completing = rows.completing();
    const ControlsDisabled together(rows);
    for (const auto &[column, value] : m_edited->reckon(currentRow(rows)))
        if (Field &field = rows[column]; field.value() != value)
            field.setValue(value);
}

/// They are typed as sums since January, so they can't become smaller.
void TdtmPIT::checkForeignAmounts()
{
    if (!m_edited)
        return;
    Row before;
    for (const Row &row : m_edited->rows())
        if (row["Miesiac"].asInteger() < tblPIT28["Miesiac"].asInteger())
            before = row;
    for (const auto &[column, what] : {std::pair{"Przychody_zagr", "przychodów uzyskanych"},
                                       {"Ryczalt_zagr", "ryczałtu zapłaconego"},
                                       {"Podatek_zagr", "podatku zapłaconego"}})
        if (tblPIT28[column].asCurrency() < before[column].asCurrency())
            throw Error(
                ErrorKind::InvalidValue,
                QString("Kwota %1 za granicą jest mniejsza niż kwota wykazana w poprzednim miesiącu").arg(what));
}

static Currency sumOfRates(const QzTable &row, const QString &family, const char *others)
{
    Currency sum = row[others].asCurrency();
    for (int rate = 1; rate <= 6; ++rate)
        sum += row[family + "_p" + QString::number(rate)].asCurrency();
    return sum;
}

void TdtmPIT::calculatePit5Fields()
{
    QzTable &row = tblPit5;
    const TaxPeriod period = taxPeriodOf(currentRow(row));
    row["Okres"] = periodText(period);
    row["Kwartał"] = period.quarterly ? MonthRoman(period.month / 3 + 1) : QString();
    row["Doch_razem"] = row["R0_dochod"];
    setFieldOrNull(row["Odl_od_doch"],
                   sumOf(row,
                         {"S0_zwolniony", "S0_straty", "O0_spoleczne", "O0_odliczenia", "O0_ub_lata", "O0_wydatki",
                          "O0_inne", "O0_obnizka", "O0_premia", "O0_zwolniony"}));
    setFieldOrNull(row["Odl_od_pod"],
                   sumOf(row, {"L0_zdrowotne", "L0_art27g", "L0_inwest", "L0_uczniowie", "L0_inne"}));
}

void TdtmPIT::calculatePit28Fields()
{
    QzTable &row = tblPIT28;
    row["Okres"] = periodText(taxPeriodOf(currentRow(row)));
    const Currency revenue = sumOf(row, {"R0_razem", "A0_razem"});
    setFieldOrNull(row["Przychod_ogolem"],
                   row["RyczaltMiesiecznie"].asBoolean() ? revenue : sumOf(row, {"R_razem", "A_razem"}));
    setFieldOrNull(row["Odliczenia_ogolem"], sumOfRates(row, "OR", "OA_razem"));
    setFieldOrNull(row["Podstawa_ogolem"], sumOfRates(row, "PR", "PA_razem"));
    setFieldOrNull(row["Ryczalt_ogolem"], sumOfRates(row, "RR", "RA_razem"));
    setFieldOrNull(row["Przychody r-m"], revenue);
    setFieldOrNull(row["Odl.od.przych."],
                   sumOf(row, {"O0_straty", "O0_spoleczne", "O0_odliczenia", "O0_odsetki", "O0_mieszk"}));
    setFieldOrNull(row["Odl.od.rycz."], sumOf(row, {"L0_zdrowotne", "L0_odlicz", "L0_mieszk"}));
    row["Do zapłaty"] = row["T_do_zaplaty"];
}

// --- Items

void TdtmPIT::bindItems(QzTable &items, QzTable &rows)
{
    const bool lumpSum = &rows == &tblPIT28;
    const TaxKind settlement = lumpSum ? TaxKind::Pit28 : TaxKind::Pit5; // their columns are the same
    items.BeforePostConfirmation = true;
    items.on.calcFields += [&items, &rows, lumpSum] {
        const QVariantList year = rows.lookupKnown("Rok;Miesiac", {items["Rok"].value(), items["Miesiac"].value()},
                                                   lumpSum ? "@PIT28K" : "@Pit5K");
        items["Okres"] = periodText({items["Rok"].asInteger(), items["Miesiac"].asInteger(), year.value(0).toBool()});
        if (lumpSum)
            items["Przychód"] = sumOf(items, {"W_razem", "WA_razem"});
    };
    const auto isClosed = [this, &items] {
        return std::ranges::any_of(m_edited->rows(), [&items](const Row &row) {
            return row["Miesiac"].asInteger() == items["Miesiac"].asInteger() && row["Closed"].asBoolean();
        });
    };
    items.on.afterEdit += [this, &items, lumpSum, isClosed] {
        m_edited.emplace(items["@IOwner"].asInteger(), lumpSum ? TaxKind::Pit28 : settlementOf(currentRow(items)),
                         items["Rok"].asInteger());
        m_edited->readParameters();
        if (isClosed()) {
            m_edited.reset();
            items.cancel();
            throw Error("Miesiąc zamknięty");
        }
    };
    for (const ItemColumn &column : itemColumns(settlement))
        items[column.firms].onChange += [this, &items](Field &) { reckonItem(items); };
    items.inside.afterWrite += [this, &items, isClosed] {
        if (!m_edited)
            return;
        m_edited->recalculate(items["Miesiac"].asInteger());
        if (isClosed()) // by a colleague since the edit began
            throw Error("Miesiąc zamknięty");
    };
    items.on.afterPost += [this, &items, &rows] {
        m_edited.reset();
        items.refresh();
        rows.showWritten();
    };
    items.on.afterCancel += [this] { m_edited.reset(); };
}

void TdtmPIT::reckonItem(QzTable &items)
{
    if (items.isCompleting() || !m_edited)
        return;
    const auto completing = items.completing();
    items["Wpisany"] = true;
    for (const auto &[column, value] : m_edited->reckonItem(currentRow(items)))
        if (Field &field = items[column]; field.value() != value)
            field.setValue(value);
}
