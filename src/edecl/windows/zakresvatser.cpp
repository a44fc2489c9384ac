#include "edecl/windows/zakresvatser.h"

#include "core/messages.h"
#include "edecl/windows/monthedit.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QApplication>
#include <QVBoxLayout>

/// The box has room for the first ones.
static QString named(const QStringList &firms)
{
    constexpr int room = 20;
    const QString first = "\r\n- " + firms.first(std::min<qsizetype>(firms.size(), room)).join("\r\n- ");
    return firms.size() > room ? first + "\r\n- ..." : first;
}

void printVat7Serially(const OfficeFirms &firms, int shownFirm)
{
    QWidget panel;
    auto *month = declarationMonthEdit();
    auto *range = new RadioBox("Wydruk zostanie wykonany dla firmy", {"A&ktualnej", "Wszys&tkich"}, Qt::Horizontal);
    range->choose(0);
    auto *rows = new QVBoxLayout(&panel);
    rows->addWidget(month);
    rows->addWidget(range);
    PanelDialog dialog("Wydruk VAT-7", panel, QApplication::activeWindow(), "648");
    dialog.EnterConfirms = true;
    if (dialog.Execute() != PanelDialog::Ok)
        return;

    OfficeFirms chosen = firms;
    const bool all = range->chosen() == 1;
    if (!all)
        chosen.removeIf([shownFirm](const OfficeFirm &firm) { return firm.number != shownFirm; });
    const Vat7Prints prints = printClosedVat7(chosen, month->month());
    if (prints.printed == 0)
        return InfoMsg("Brak zamkniętych deklaracji VAT-7 lub VAT-7K tym okresie.");
    QString summary = "Liczba poprawnie wydrukowanych deklaracji : " + QString::number(prints.printed);
    if (prints.quarterlyWithAdvances > 0)
        summary += "\r\nLiczba firm mających deklarację Vat-7D w podanym okresie: "
            + QString::number(prints.quarterlyWithAdvances);
    if (!prints.missing.isEmpty())
        summary += "\r\nLiczba firm nie mających zamkniętej deklaracji Vat-7(K) w podanym okresie: "
            + QString::number(prints.missing.size()) + named(prints.missing);
    InfoMsg(summary);
}
