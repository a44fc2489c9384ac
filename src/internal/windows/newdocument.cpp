#include "internal/windows/newdocument.h"

#include "base/dates.h"
#include "base/formats.h"
#include "base/plurals.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/typednow.h"
#include "internal/generators.h"
#include "internal/windows/dw.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QApplication>
#include <QFormLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QPushButton>
#include <QScopeGuard>

namespace {

struct NewDocument {
    const char *command, *caption, *icon, *help;
    StoredInternalDocument (*make)(const DocumentPeriod &period);
    /// What keeps the dialog open, and the questions that come before.
    void (*check)(const DocumentPeriod &period) = nullptr;
    void (*checkStart)() = nullptr;
    bool byMonths = false; ///< a first day of a month brings its last one along, and the document stays in the year
};

// --- What speaks against a date

void checkDate(const DocumentPeriod &period)
{
    if (period.date.year() < 1990)
        throw Error("Niepoprawna data.");
    if (const QDate closed = GeneralCloseDate(); closed.isValid() && period.date <= closed)
        throw Error("Niepoprawna data. Okres do daty " + formatDate(closed) + " (włącznie) został już zamknięty.");
}

void checkDebtYear()
{
    if (WorkingPeriodEnd().year() < 2013)
        throw Error("Opcja nie jest dostępna przed dniem 01.01.2013.");
}

void checkDebtDate(const DocumentPeriod &period)
{
    if (period.to != period.date)
        goOnOnlyIfConfirmed(
            "Wybrałeś datę utworzenia DW (" + formatDate(period.date) + ") inną niż ostatni dzień wybranego okresu ("
            + formatDate(period.to)
            + "). Korekty kosztów ze złych długów powinny być generowane na koniec okresu, aby ująć prawidłowo "
              "wszystkie przeterminowane płatności wraz z ewentualnymi późniejszymi zapłatami i korektami. "
              "Kontynuować?");
    if (period.date < WorkingPeriodBegin() || period.date > WorkingPeriodEnd())
        throw Error("Wybrana data utworzenia DW nie należy do aktualnego okresu przeglądania (F12 lub menu Ustawienia "
                    "- Bieżąca data i okres).");
}

StoredInternalDocument correctDebts(const DocumentPeriod &period)
{
    const BadDebtDocument made = CorrectCostsForBadDebts(period);
    InfoMsg("OK. Skorygowano " + QString::number(made.count) + ' ' + AccusativePozycja(made.count) + " na kwotę "
            + formatMoney(made.amount) + ". Utworzono dowód wewnętrzny nr " + made.document.number
            + ". Pamiętaj, żeby go zaksięgować.");
    return made.document;
}

constexpr NewDocument newDocuments[]{
    {.command = "actDWSprzedazOkresowa",
     .caption = "DW - Zestawienie sprzedaży",
     .icon = "view-calendar",
     .help = "634",
     .make = makeSalesSummary},
    {.command = "actRozniceKurs",
     .caption = "DW - Różnice kursowe",
     .icon = "office-chart-line",
     .help = "639",
     .make = makeExchangeDifferences,
     .check = checkDate},
    {.command = "actPitDebtDW",
     .caption = "DW - Złe długi - korekta kosztów",
     .icon = "view-financial-category",
     .help = "644",
     .make = correctDebts,
     .check = checkDebtDate,
     .checkStart = checkDebtYear,
     .byMonths = true},
    {.command = "actVatRR",
     .caption = "DW - VAT RR w koszty",
     .icon = "view-calendar-list",
     .help = "641",
     .make = makeFarmPurchases},
};

// --- The dialog

/// The day of the new document and the period that it holds; nothing when the user gives it up.
std::optional<DocumentPeriod> askForPeriod(const NewDocument &document, QWidget *parent)
{
    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    const auto dateEdit = [](QDate date, const char *hint) {
        auto *edit = new QzDateEdit;
        edit->setDate(date);
        edit->setToolTip(hint);
        return edit;
    };
    auto *date = dateEdit(WorkingPeriodEnd(), "Data z jaką zostanie utworzony dowód wewnętrzny");
    auto *from = dateEdit(WorkingPeriodBegin(), "Data wystawienia"),
         *to = dateEdit(WorkingPeriodEnd(), "Data wystawienia");
    auto *period = new QGroupBox("Za okres");
    auto *dates = new QHBoxLayout(period);
    for (const auto &[text, edit] : {std::pair{"&od", from}, {"&do", to}}) {
        dates->addWidget(labelFor(text, edit));
        dates->addWidget(edit);
    }
    if (document.byMonths) {
        from->onChange = [=] {
            if (const QDate day = from->date(); day != WorkingPeriodBegin() && day.day() == 1)
                to->setDate(day.addMonths(1).addDays(-1));
        };
        date->onChange = [=] {
            if (date->date().year() != WorkingPeriodEnd().year())
                date->setDate(WorkingPeriodEnd());
        };
    }
    rows->addRow("D&ata", date);
    rows->addRow(period);

    DocumentPeriod chosen;
    PanelDialog dialog(document.caption, panel, parent, document.help);
    dialog.setWindowIcon(themeIcon(document.icon));
    dialog.okButton->setText("Utwórz dowód wewn.");
    dialog.onOk = [&] {
        chosen = {date->date(), from->date(), to->date()};
        if (!chosen.date.isValid() || !chosen.from.isValid() || !chosen.to.isValid() || chosen.to < chosen.from)
            throw Error("Niepoprawna data.");
        if (document.check)
            document.check(chosen);
    };
    return dialog.Execute() == PanelDialog::Ok ? std::optional(chosen) : std::nullopt;
}

void run(const NewDocument &document)
{
    if (document.checkStart)
        document.checkStart();
    const auto period = askForPeriod(document, QApplication::activeWindow());
    if (!period)
        return;
    askAboutTyping(period->from, period->to);
    StoredInternalDocument made;
    {
        QApplication::setOverrideCursor(Qt::WaitCursor);
        const auto restore = qScopeGuard([] { QApplication::restoreOverrideCursor(); });
        made = document.make(*period);
    }
    showInternalDocument(made.id);
}

} // namespace

void registerNewDocuments(WindowRegistry &windows)
{
    for (const NewDocument &document : newDocuments)
        windows.add({.name = document.command,
                     .kind = ModuleWindow::Kind::Dialog,
                     .caption = document.caption,
                     .icon = document.icon,
                     .right = "GO_DW",
                     .visible = [] { return false; }, // the ledger offers them
                     .run = [&document] { run(document); }});
}
