#include "cash/windows/automatic.h"

#include "base/formats.h"
#include "base/plurals.h"
#include "base/polish.h"
#include "cash/dtmkasa.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "payments/dtmplatnosc.h"
#include "settlements/lateinterest.h"
#include "ui/controls/choicebox.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/icons.h"
#include "ui/controls/periodbox.h"
#include "ui/grid/orderby.h"
#include "ui/windows/registry.h"
#include "ui/windows/statuspanels.h"
#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

static const Choices ranges{{int(BookableRange::Paid), "Zapłacone"},
                            {int(BookableRange::Unpaid), "Niezapłacone"},
                            {int(BookableRange::Overdue), "Przeterminowane"},
                            {int(BookableRange::All), "Nierozliczone"}};
static const Choices dueWeeks{{int(DueWeek::Any), "dowolny"},           {int(DueWeek::This), "w tym tygodniu"},
                              {int(DueWeek::OneAgo), "1 tydzień temu"}, {int(DueWeek::TwoAgo), "2 tygodnie"},
                              {int(DueWeek::ThreeAgo), "3 tygodnie"},   {int(DueWeek::FourAgo), "4 tygodnie"},
                              {int(DueWeek::Earlier), "dawniej"},       {int(DueWeek::Chosen), "inny termin"}};

static Choices formsOfPayment()
{
    Choices forms;
    for (const auto &[id, name] : rowsOf<int, QString>(R"(SELECT "@I","Forma" FROM bin."FORMA" ORDER BY "Forma","@I")"))
        forms.append({id, name});
    return forms;
}

TfrmKpAuto::TfrmKpAuto(QWidget *parent) : T_frmQueryForm(parent), m_sums(new QLabel)
{
    setObjectName("frmKpAuto");
    setWindowTitle("AUTOMATYCZNE");
    setWindowIcon(themeIcon("wallet-open"));
    HelpTopic = "2003";
    letChoose();
    m_sums->setTextInteractionFlags(Qt::TextSelectableByMouse);
    resize(width() * 7 / 5, height()); // all columns
    FGrid->emptyText = "Brak takich płatności. Zakres, formę i termin zmieniają właściwości (F4).";
    auto &rows = static_cast<QBoxLayout &>(*layout());
    rows.insertWidget(rows.indexOf(StatusBar), m_sums);

    for (const ColumnDef &column : std::initializer_list<ColumnDef>{{"Range", FieldType::Smallint},
                                                                    {"Due", FieldType::Smallint},
                                                                    {"OnlyCorrect", FieldType::Boolean},
                                                                    {"OnlyCorrectDate", FieldType::Boolean},
                                                                    {"@IForma", FieldType::Integer},
                                                                    {"TerminOd", FieldType::Date},
                                                                    {"TerminDo", FieldType::Date},
                                                                    {"Nr dokumentu", FieldType::Text, 30}})
        tblU.addColumn(column);
    tblU.on.newRecord += [this] {
        tblU["Range"] = int(BookableRange::Paid);
        tblU["Due"] = int(DueWeek::Any);
        tblU["OnlyCorrect"] = tblU["OnlyCorrectDate"] = true;
    };
    addProperty("Zakres", new ChoiceBox(Parameters, "Range", [] { return ranges; }));
    addProperty({},
                m_ofReport =
                    new DBCheckBox(Parameters, "OnlyCorrectDate", "Data zapłaty w okresie jaki obejmuje ten raport"));
    addProperty({}, new DBCheckBox(Parameters, "OnlyCorrect", "Forma płatności właściwa dla tego raportu"));
    auto *form = new ChoiceBox(Parameters, "@IForma", formsOfPayment);
    form->MayClear = true;
    addProperty("Forma", m_form = form);
    addProperty("Nr dokumentu", new QzDBEdit(Parameters, "Nr dokumentu"));
    addProperty("Termin płatności", new ChoiceBox(Parameters, "Due", [] { return dueWeeks; }));
    m_due = new PeriodBox("Inny termin płatności");
    m_due->onChange = [this] { dueChanged(); };
    addProperty({}, m_due);
    tblU["Due"].onChange += [this](const Field &) { dueChanged(); };
    const auto follow = [this](const Field &) {
        m_ofReport->setVisible(tblU["Range"].asInteger() == int(BookableRange::Paid));
        m_form->setEnabled(!tblU["OnlyCorrect"].asBoolean());
        if (tblU["OnlyCorrect"].asBoolean() && !tblU["@IForma"].isNull())
            tblU["@IForma"].clear();
    };
    tblU["Range"].onChange += follow;
    tblU["OnlyCorrect"].onChange += follow;
}

bool TfrmKpAuto::book(const QString &caption, int side, const CashReport &report)
{
    m_report = report;
    m_side = side;
    m_booked = false;
    IniSection = isForeignCurrency(report.currency) ? "KpAutoWal" : "KpAuto";
    setWindowTitle(PolishUpperCase(caption));
    exec();
    return m_booked;
}

void TfrmKpAuto::FormShow()
{
    T_frmQueryForm::FormShow();
    Highlighted.clear();
    RunQuery();
    showState();
}

// --- What it shows

void TfrmKpAuto::dueChanged()
{
    const auto week = DueWeek(tblU["Due"].asInteger());
    m_due->setEnabled(week == DueWeek::Chosen);
    const ChosenPeriod period = m_due->period();
    const auto [from, to] = week == DueWeek::Chosen ? std::pair(period.from, period.to) : dueDays(week, WorkingDate());
    setParameter("TerminOd", from);
    setParameter("TerminDo", to);
}

void TfrmKpAuto::DefaultParameters()
{
    T_frmQueryForm::DefaultParameters();
    setParameter("Range", int(BookableRange::Paid));
    for (const char *field : {"OnlyCorrect", "OnlyCorrectDate"})
        setParameter(field, true);
    for (const char *field : {"@IForma", "Nr dokumentu"})
        setParameter(field, {});
    setParameter("Due", int(DueWeek::Any));
    m_due->setPeriod({});
    OkresBox->setPeriod({});
    OkresComboChange();
}

void TfrmKpAuto::AfterFilterChange()
{
    RunQuery();
    showState();
}

BookablePayments TfrmKpAuto::wanted() const
{
    return {.side = m_side,
            .range = BookableRange(tblU["Range"].asInteger()),
            .ownForm = tblU["OnlyCorrect"].asBoolean(),
            .form = tblU["@IForma"].asInteger(),
            .ofReport = tblU["OnlyCorrectDate"].asBoolean(),
            .byNumber = !tblU["Nr dokumentu"].isNull()};
}

void TfrmKpAuto::RunQuery()
{
    const int row = Query.active() && !Query.isEmpty() ? Query["@I"].asInteger() : 0;
    SelectionAtLastRun = tblU["Selekcja"].asInteger();
    QString conditions = bookableCondition(m_report, wanted());
    Query.close();
    for (const auto &[field, name, condition] :
         {std::tuple{"DataOd", "IssuedFrom", R"(B."Data wystawienia">=:IssuedFrom)"},
          {"DataDo", "IssuedTo", R"(B."Data wystawienia"<=:IssuedTo)"},
          {"TerminOd", "DueFrom", R"(A."Termin">=:DueFrom)"},
          {"TerminDo", "DueTo", R"(A."Termin"<=:DueTo)"}})
        if (!tblU[field].isNull()) {
            conditions += "\nAND " + QString(condition);
            Query.setParameter(name, tblU[field].value());
        }
    if (wanted().byNumber)
        Query.setParameter("Number", '%' + tblU["Nr dokumentu"].asString().trimmed() + '%');
    const QString contractors = sqlNameOf("KONTRAH");
    Query.sql = {
        R"(SELECT A."@I",B."Nr dowodu" AS "NrDokumentu",C."Skrot" AS "Kontrahent",B."Data wystawienia" AS "DataW",
A."ToPay",A."ToPayWaluta",A."Termin",F."Forma",A."Paid",A."PaidWaluta",A."Data")",
        R"(FROM firm."PLATNOSC" A JOIN firm."KSIEGA" B ON B."@I"=A."@IDoc")",
        "LEFT JOIN " + contractors + R"( C ON C."@I"=B."@IKontrah")",
        R"(LEFT JOIN bin."FORMA" F ON F."@I"=A."@IForma")",
        "WHERE " + conditions,
        HighlightWhere(),
        R"(ORDER BY A."Termin",A."@I")"};
    SortQueryBy(Query, SortField, SortDescending);
    Query.open();
    FGrid->setColumns({{"NrDokumentu", 140, "Nr dokumentu"},
                       {"DataW", 90, "Data wyst."},
                       {"Kontrahent", 160},
                       {"ToPay", 95, "Do zapłaty"},
                       {"Termin", 90},
                       {"Forma", 90},
                       {"Paid", 95, "Zapłacono"},
                       {"Data", 90}});
    if (row != 0)
        Query.locateKnown("@I", {row});
    showSums();
    UpdateButtons();
}

void TfrmKpAuto::showState()
{
    const auto shown = [](const QString &label, const QString &text) {
        return text.isEmpty() ? QString() : ' ' + label + ": " + PolishUpperCase(text);
    };
    QString formName;
    for (const Choice &form : formsOfPayment())
        if (!tblU["OnlyCorrect"].asBoolean() && form.code == tblU["@IForma"].asInteger())
            formName = form.name;
    StatusBar->setText(0, shown("Zakres", ranges[tblU["Range"].asInteger()].name));
    StatusBar->setText(1, shown("Rodzaj", m_side == 0 ? "Wn (+)" : "Ma (-)"));
    StatusBar->setText(2, shown("Forma", formName));
    StatusBar->setText(4, shown("Nr dokumentu", tblU["Nr dokumentu"].asString()));
    StatusBar->setText(5, shown("Data wyst.", PeriodText()));
    StatusBar->setText(6, shown("Termin", dueWeeks[tblU["Due"].asInteger()].name));
}

void TfrmKpAuto::showSums()
{
    Currency all, picked;
    const QList<int> keys = chosen();
    const QSet<int> picks(keys.begin(), keys.end());
    for (int row = 0; Query.active() && row < Query.recordCount(); ++row) {
        const RowPeek peek(Query, row);
        const Currency amount = Query["ToPay"].asCurrency();
        all += amount;
        if (picks.contains(Query["@I"].asInteger()))
            picked += amount;
    }
    m_sums->setText("Razem " + formatAmount(all) + "   Wybrano " + formatAmount(picked) + "   Pozostaje "
                    + formatAmount(all - picked));
}

// --- Choosing and booking

/// Payments up to the closing date of payments stay as they are.
bool TfrmKpAuto::mayPick() const
{
    return DM().IsFullAccounting() || PaymentsCloseDate().isNull() || Query["DataW"].asDate() > PaymentsCloseDate();
}

void TfrmKpAuto::ToggleHighlight(int id, int high1)
{
    if (!IsHighlighted(id, high1) && !mayPick())
        return;
    T_frmQueryForm::ToggleHighlight(id, high1);
    showSums();
}

void TfrmKpAuto::AfterHighlightsChanged()
{
    for (int row = 0; row < Query.recordCount(); ++row) {
        const RowPeek peek(Query, row);
        if (!mayPick())
            Highlighted.remove({Query["@I"].asInteger(), 0});
    }
    showSums();
}

/// In the order in which they were highlighted.
QList<int> TfrmKpAuto::chosen()
{
    QList<int> keys = mapped(Highlighted.rows(), &HighlightedRows::Row::first);
    if (keys.isEmpty() && Query.active() && !Query.isEmpty() && mayPick())
        keys << Query["@I"].asInteger();
    return keys;
}

void TfrmKpAuto::btnCloseClick()
{
    if (tblU["Selekcja"].asInteger() == 1)
        throw Error("Nie można wybierać pozycji przy włączonej selekcji (F4-Selekcja-Podświetlone).");
    const QList<int> payments = chosen();
    if (payments.isEmpty())
        throw Error("Nie wybrano żadnej pozycji. Można wybrać tylko takie pozycje, które zostały wystawione po dacie "
                    "zamknięcia płatności.");
    const int count = int(payments.size());
    if (count > 1
        && !userAgrees("Wybrano " + QString::number(count) + ' ' + AccusativePozycja(count) + ". Kontynuować?"))
        return;
    QList<int> booked;
    {
        Progress progress(2, count, "Automatyczne KP/KW", "Wprowadzanie");
        booked = bookAutomatically(m_report, m_side, payments, [&](int done) {
            progress.setPosition(done);
            return !progress.broken();
        });
    }
    m_booked = !booked.isEmpty();
    CheckOdsetki(booked);
    close();
}

bool bookPayments(int side, QWidget *parent)
{
    auto &cash = dataModule<TdtmKasa>();
    cash.tblKP.checkInsert(); // the rights, and whether the report is open
    const CashReport report = cash.currentReport();
    static const char *const captions[2][2]{{"Automatyczne KP", "Automatyczne KW"},
                                            {"Automatyczny przychód", "Automatyczny rozchód"}};
    return TfrmKpAuto(parent).book(captions[report.ofBank][side], side, report);
}
