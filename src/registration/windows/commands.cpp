#include "registration/windows/commands.h"

#include "base/errors.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "data/dm.h"
#include "print/forms/registration/forms.h"
#include "registration/registrants.h"
#include "registration/windows/ceidgdialog.h"
#include "registration/windows/formquestions.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/paneldialog.h"
#include <QMenu>

namespace {

int shownFirm()
{
    return DM().FirmT["@I"].asInteger();
}

void show(int kind, const Registrant &registrant, const Row &answers = {})
{
    showRegistrationForm(kind, registrationValues(registrant, answers, WorkingDate()));
}

/// Asks what the card doesn't tell, and shows the form.
void ask(int kind, const std::vector<QuestionPage> &questions,
         const std::function<void(Row &proposed, const Row &firm)> &propose, QWidget &window)
{
    const int firm = shownFirm();
    const Registrant registrant = registrantOf(firm);
    const QString section = "Firma_" + QString::number(firm);
    Row proposed;
    if (propose)
        propose(proposed, registrant.firm);
    QuestionPanel panel(questions);
    panel.load(section, proposed);
    PanelDialog dialog(registrationForm(kind)->symbol, panel, &window, "314");
    Row answers;
    dialog.onOk = [&] { answers = panel.answers(); }; // a mistyped date keeps it open
    if (dialog.Execute() != PanelDialog::Ok)
        return;
    panel.save(section);
    show(kind, registrant, answers);
}

void proposeRepresentative(Row &proposed, const Row &firm)
{
    proposed.set("eImie1", firm["Imię os. reprez."].value());
    proposed.set("eNazwisko1", firm["Nazwisko os. reprez."].value());
    proposed.set("eNip1", firm["NIPOsReprez"].value());
    proposed.set("dtData", firm["Data rozp. działalności"].value());
}

void proposeSigner(Row &proposed, const Row &firm)
{
    proposed.set("Imie", firm["Imię os. (PIT)"].value());
    proposed.set("Nazwisko", firm["Nazwisko os. (PIT)"].value());
    proposed.set("DataWyp", WorkingDate());
    proposed.set("OstDeklOkres", 1);
    proposed.set("OstDeklRok", WorkingYear());
}

void proposePeriod(Row &proposed, const Row &)
{
    proposed.set("eKraj", "POLSKA");
    proposed.set("eDataWyp", WorkingDate());
}

void proposeBegin(Row &proposed, const Row &firm)
{
    proposePeriod(proposed, firm);
    proposed.set("eDataBegin", WorkingDate());
}

void proposeEnd(Row &proposed, const Row &firm)
{
    proposePeriod(proposed, firm);
    proposed.set("eDataEnd", WorkingDate());
}

} // namespace

void addFirmForms(QMenu &menu, QWidget &window)
{
    const QzTable &firm = DM().FirmT;
    const bool stored = firm.active() && !firm.isEmpty() && firm.state() != DatasetState::Insert;
    const bool known = stored && !firm["RodzajPodatnika"].isNull();
    const bool person = known && firm["RodzajPodatnika"].asInteger() == 0;
    Row values;
    if (known && (!person || hasOwner(shownFirm())))
        values = registrationValues(registrantOf(shownFirm()), {}, WorkingDate());

    const auto entry = [&menu](const QString &caption, bool enabled, const std::function<void()> &click) {
        addEntry(menu, caption, click)->setEnabled(enabled);
    };
    menu.addSeparator();
    entry(!known       ? "NIP-?"
              : person ? "NIP-1"
                       : "NIP-2",
          values["filled"].asBoolean(), [&window, person] {
              person ? ask(PrintKind::Nip1, nip1Questions(), {}, window)
                     : ask(PrintKind::Nip2, nip2Questions(), proposeRepresentative, window);
          });
    for (const int kind : {PrintKind::NipB, PrintKind::NipC}) {
        const QString symbol = registrationForm(kind)->symbol;
        entry(symbol, values[symbol].asInteger() > 0, [kind] { show(kind, registrantOf(shownFirm())); });
    }
    entry("VAT-R", stored, [&window] { ask(PrintKind::VatR, vatRQuestions(), proposeSigner, window); });
    entry("VAT-Z", stored, [&window] { ask(PrintKind::VatZ, vatZQuestions(), proposeSigner, window); });
    entry("UPL-1", stored, [&window] { ask(PrintKind::Upl1, attorneyQuestions(false), proposeBegin, window); });
    entry("OPL-1", stored, [&window] { ask(PrintKind::Opl1, attorneyQuestions(true), proposeEnd, window); });
    menu.addSeparator();
}

void addOwnerForms(QMenu &menu, QWidget &window)
{
    const QzTable &owner = DM().OwnerT;
    const bool chosen = !owner.isEmpty() && !owner.isEditing();
    addEntry(menu, "CEIDG-1", [&window] {
        const Row owner = currentRow(DM().OwnerT);
        if (const auto application = askCeidg1(owner, &window))
            show(PrintKind::Ceidg1, application->registrant, application->answers);
    })->setEnabled(chosen);
    addEntry(menu, "CEIDG-RB", [] {
        const Row owner = currentRow(DM().OwnerT);
        const int firm = ownBusinessOf(owner["@I"].asInteger());
        if (!firm)
            throw Error("Ten właściciel nie ma powiązanej firmy w kartotece firm.");
        show(PrintKind::CeidgRB, ownerAsRegistrant(owner, firm));
    })->setEnabled(chosen);
}
