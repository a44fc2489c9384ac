#include "registration/windows/ceidgdialog.h"

#include "base/errors.h"
#include "base/mapped.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/settings.h"
#include "engine/server/serverupkeep.h"
#include "registration/registrants.h"
#include "registration/windows/formquestions.h"
#include "ui/dialogs/paneldialog.h"

namespace {

/// A first entry tells nearly everything; of a firm only when there is one.
void tickFirstEntry(QuestionPanel &panel, const Registrant &registrant)
{
    const Row &firm = registrant.firm;
    const bool own = registrant.ownFirm, shelteredWork = own && firm["ZPCHR"].asBoolean();
    for (const auto &[name, on] : {std::pair("chkOznaczeniePrzedsiebiorcy", true),
                                   {"chkDataRozp", true},
                                   {"chkRodzajeDzialalnosci", true},
                                   {"chkAdresPrzechowywania", true},
                                   {"chkNazwaSkrocona", own},
                                   {"chkDaneDoKontaktu", own},
                                   {"chkRodzajdokumentacji", own},
                                   {"chkDaneProwadzacego", own && firm["B Dokumentacja"].asInteger() == 1},
                                   {"chkZPCh", shelteredWork},
                                   {"chkZPChTak", shelteredWork}})
        panel.setAnswer(name, on);
}

Row proposals(const Registrant &registrant)
{
    const Row &owner = *registrant.owner;
    Row proposed = {
        {"chkW1", true}, {"chkAdresZamieszkania", true}, {"chkAdresZameldowania", true}, {"chkRachunekFirmowy", true}};
    proposed.set("edFirmaWniosekDotyczy",
                 registrant.ownFirm ? registrant.firm["NazwaPelnaPIT"].value()
                                    : QVariant(owner["Imię"].asString() + ' ' + owner["Nazwisko"].asString()));
    proposed.set("edPKD1", registrant.firm["EKD"].value());
    return proposed;
}

/// What the form can't do without; tells it and keeps the dialog open.
void check(QuestionPanel &panel)
{
    const auto refuse = [&panel](const char *control, const QString &why) {
        WarningMsg(why);
        panel.goTo(control);
        throw AbortError();
    };
    bool any = false;
    for (const char *kind : {"chkW1", "chkW2", "chkW3", "chkW4", "chkW5"})
        any = any || panel.isAnswered(kind);
    if (!any)
        refuse("chkW1", "Nie określono rodzaju wniosku");
    if (panel.isAnswered("chkW2") && !panel.isAnswered("dtDataPowstZmiany"))
        refuse("dtDataPowstZmiany", "Brak daty powstania zmiany");
    if (panel.isAnswered("chkW1") && !panel.isAnswered("edPracujacy"))
        refuse("edPracujacy", "Brak przewidywanej liczby osób pracujących");
    if (panel.isAnswered("chkW1") && !panel.isAnswered("edZatrudnieni"))
        refuse("edZatrudnieni", "Brak przewidywanej liczby osób zatrudnionych");
}

} // namespace

int ownBusinessOf(int owner)
{
    const std::vector<OwnedFirm> firms = ownBusinessesOf(owner);
    if (firms.empty())
        return 0;
    if (firms.size() > 1)
        WarningMsg("Ten właściciel ma kilka firm jako osoba fizyczna. Przyjęto dane z firmy " + firms.front().name);
    return firms.front().number;
}

std::optional<Ceidg1Application> askCeidg1(const Row &owner, QWidget *parent)
{
    const int number = owner["@I"].asInteger(), firm = ownBusinessOf(number);
    Registrant registrant = ownerAsRegistrant(owner, firm);
    // Without a firm of his own, or where the user can't write in that, the answers are the person's, not those of
    // whichever firm is open.
    const bool areTheFirms = firm && !firmsClosedToUser(database()).contains(firm)
        && mayWrite(database(), database().root() + "/DANE." + QString::number(firm));
    const QString section = areTheFirms ? Firm{firm, {}, {}}.section() : "Wlasciciel_" + QString::number(number);

    QuestionPanel panel(ceidg1Questions());
    const std::vector<OwnedFirm> partnerships = partnershipsOf(number);
    panel.setChoices("FirmComboBis", mapped(partnerships, &OwnedFirm::name));
    panel.load(section, proposals(registrant));
    for (const char *text : {"edFirmaWniosekDotyczy", "edPKD1"})
        if (!panel.isAnswered(text))
            panel.setAnswer(text, proposals(registrant)[text].value());
    if (ProgIniReadString(section, u"EDG1w1").isEmpty())
        tickFirstEntry(panel, registrant);
    panel.onAnswer = [&](const QString &name) {
        if (name == "chkW1" && panel.isAnswered(name))
            tickFirstEntry(panel, registrant);
        if (name == "chkW3")
            panel.setAnswer("chkNieZatrudniam", panel.answer(name));
    };

    PanelDialog dialog("CEIDG-1", panel, parent, "501");
    Row answers;
    dialog.onOk = [&] {
        check(panel);
        answers = panel.answers();
    };
    if (dialog.Execute() != PanelDialog::Ok)
        return {};
    constexpr int residenceElsewhere = 1; // "@ZOps"
    if (panel.isAnswered("chkAdresZameldowania") && owner["@ZOps"].asInteger() != residenceElsewhere)
        WarningMsg(
            "Zaznaczono opcję 05. Adres miejsca zameldowania, a adresy zamieszkania i zameldowania są takie same");
    panel.save(section);

    // Sections that are filled in as soon as there is something to tell.
    answers.set("chkPracujacy", panel.isAnswered("edPracujacy"));
    answers.set("chkZatrudnieni", panel.isAnswered("edZatrudnieni"));
    answers.set("chkDataZUS", panel.isAnswered("dtDataZUS"));
    if (answers["chkMPD2"].asBoolean()) {
        const RowValue chosen = answers["FirmComboBis"];
        if (!answers["ckMPD2DotyczySpolki"].asBoolean())
            registrant.secondPlace = secondPlaceOf(registrant, 0);
        else if (chosen.asInteger() >= 0 && chosen.asInteger() < int(partnerships.size()))
            registrant.secondPlace = secondPlaceOf(registrant, partnerships[size_t(chosen.asInteger())].number);
    }
    return Ceidg1Application{std::move(registrant), std::move(answers)};
}
