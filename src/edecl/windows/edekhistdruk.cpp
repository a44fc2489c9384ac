#include "edecl/windows/edekhistdruk.h"

#include "base/clock.h"
#include "base/errors.h"
#include "core/settings.h"
#include "edecl/windows/filingsahead.h"
#include "ui/controls/dateedit.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QApplication>
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>

void PrintEdekHistory(const OfficeFirms &firms, bool onlyVat7, bool onlyHighlighted)
{
    const QString section = "EdekHistDrukParams";
    auto *from = new QzDateEdit;
    auto *to = new QzDateEdit;
    auto *order = new RadioBox("Uporządkuj deklaracje wg ",
                               {"&Nazwy firmy", "Daty &wysłania deklaracji", "Ok&resu, którego dotyczy deklaracja"});
    auto *receipts = new RadioBox(
        "Potwierdzenia", {"Tylko niepotwierdzone (&brak UPO)", "Tylko potwierdzone (&jest UPO)", "W&szystkie"});
    auto *highlighted = new QCheckBox("&Tylko firmy podświetlone");
    from->setDate(Clock::today());
    to->setDate(Clock::today());
    order->choose(IniReadInteger(section, u"Uporz", 1, SentListChoice::ByFirm));
    receipts->choose(IniReadInteger(section, u"Status", 1, SentListChoice::Any));
    highlighted->setChecked(onlyHighlighted);

    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    rows->addRow(new QLabel("Deklaracje wysłane w okresie:"));
    rows->addRow("&Od", from);
    rows->addRow("&Do", to);
    rows->addRow(order);
    rows->addRow(receipts);
    rows->addRow(highlighted);
    SentListChoice choice;
    PanelDialog dialog("Historia e-deklaracji", panel, QApplication::activeWindow());
    dialog.EnterConfirms = true;
    dialog.onOk = [&] {
        choice = {from->date(),
                  to->date(),
                  SentListChoice::Order(order->chosen()),
                  SentListChoice::Receipts(receipts->chosen()),
                  highlighted->isChecked(),
                  onlyVat7};
        if (choice.from.isNull() || choice.to.isNull())
            throw Error("Nieokreślony okres.");
    };
    new FilingsAhead(firms, dialog);
    if (dialog.Execute() != PanelDialog::Ok)
        return;
    IniWriteInteger(section, u"Uporz", 1, choice.order);
    IniWriteInteger(section, u"Status", 1, choice.receipts);
    printSentDeclarations(firms, choice);
}
