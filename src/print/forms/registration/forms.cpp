#include "print/forms/registration/forms.h"

#include "core/messages.h"
#include <algorithm>

namespace {

const RegistrationForm forms[] = {
    {PrintKind::Nip1,
     "NIP-1",
     6,
     "NIP",
     "%1 / %2",
     {WriteNIP1_6Page1, WriteNIP1_6Page2, WriteNIP1_6Page3, WriteNIP1_6Page4}},
    {PrintKind::Nip2,
     "NIP-2",
     9,
     "NIP",
     "%1 / %2",
     {WriteNIP2_9Page1, WriteNIP2_9Page2, WriteNIP2_9Page3, WriteNIP2_9Page4}},
    {PrintKind::NipB, "NIP-B", 5, "NIB", "%1 / %2", {WriteNIPB_5Page1, WriteNIPB_5Page2}},
    {PrintKind::NipC, "NIP-C", 5, "NIC", "%1 / %2", {WriteNIPC_5Page1, WriteNIPC_5Page2}},
    {PrintKind::NipD, "NIP-D", 3, "NIP", "%1 / %2", {writeNIPD_3Page, writeNIPD_3Page}},
    {PrintKind::VatR, "VAT-R", 11, "_vr", "%1 %2/%3", {WriteVATR_11Page1, WriteVATR_11Page2, WriteVATR_11Page3}},
    {PrintKind::VatRUE, "VAT-R/UE", 1, "vru", "%1 %2/%3", {WriteVATRUE_1Page}},
    {PrintKind::VatZ, "VAT-Z", 4, "_vz", "%1 %2/%3", {WriteVATZ_4Page}},
    {PrintKind::Upl1, "UPL-1", 3, "_upl", "%1 %2/%3", {WriteUPL1_3Page1, WriteUPL1_3Page2}},
    {PrintKind::Opl1, "OPL-1", 3, "_upl", "%1 %2/%3", {WriteUPL1_3Page1, WriteUPL1_3Page2}},
    {PrintKind::Ceidg1,
     "CEIDG-1",
     0,
     "CEIDG",
     "CEIDG-1 / %2",
     {WriteCEIDG1Page1, WriteCEIDG1Page2, WriteCEIDG1Page3, WriteCEIDG1Page4}},
    {PrintKind::CeidgRB, "CEIDG-RB", 0, "CEIDGRB", "CEIDG-RB", {WriteCEIDGRBPage}},
};

bool always(const Row &)
{
    return true;
}
bool isPerson(const Row &values)
{
    return values["subject.person"].asBoolean();
}
bool isFirm(const Row &values)
{
    return !isPerson(values);
}
bool hasPlace(const Row &values)
{
    return values["places"].asInteger() > 0;
}
template <const char *name> bool isOn(const Row &values)
{
    return values[name].asBoolean();
}
bool wantsMailAtFirm(const Row &values)
{
    return values["chkAdresDoKorespondencji"].asBoolean() && values["cbAdresDoDoreczen"].asInteger() == 1;
}
constexpr char firmAccount[] = "chkRachunekFirmowy", secondPlace[] = "chkMPD2", ownFirm[] = "ownFirm";
constexpr char noOffice[] = "Nieokreślony urząd skarbowy";

constexpr struct {
    int kind;
    const char *value; ///< what is missed when it is null, "" or false
    bool (*asked)(const Row &values);
    const char *warning;
} asked[] = {
    {PrintKind::Nip1, "owner.office", always, noOffice},
    {PrintKind::Nip2, "firm.office", always, noOffice},
    {PrintKind::VatR, "subject.office", always, noOffice},
    {PrintKind::VatZ, "subject.office", always, noOffice},
    {PrintKind::VatZ, "subject.vatOffice", always, noOffice},
    {PrintKind::Upl1, "subject.office", always, noOffice},
    {PrintKind::Opl1, "subject.office", always, noOffice},
    {PrintKind::Ceidg1, "owner.office", always, noOffice},
    {PrintKind::Ceidg1, "firm.office", isOn<ownFirm>, noOffice},
    {PrintKind::Nip1, "owner.Z Data", always,
     "Nieokreślone pole \"Data zamieszkania\" w adresie zamieszkania właściciela"},
    {PrintKind::Nip1, "owner.Data", always,
     "Nieokreślone pole \"Data zameldowania\" w adresie zameldowania właściciela"},
    {PrintKind::Nip1, "place1.Wazny_od", hasPlace,
     "Nieokreślone pole \"Data\" w adresie głównego miejsca prowadzenia działalności"},
    {PrintKind::VatR, "subject.begun", isPerson, "Nieokreślona data urodzenia"},
    {PrintKind::VatR, "subject.begun", isFirm, "Nieokreślona data rozpoczęcia działalności"},
    {PrintKind::VatZ, "subject.begun", isPerson, "Nieokreślona data urodzenia"},
    {PrintKind::Upl1, "subject.anyNumber", isPerson, "Brak NIP oraz PESEL!"},
    {PrintKind::Opl1, "subject.anyNumber", isPerson, "Brak NIP oraz PESEL!"},
    {PrintKind::Ceidg1, "ownFirm", wantsMailAtFirm, "Brak skojarzonej firmy - nie można określić adresu dla doręczeń"},
    {PrintKind::Ceidg1, "secondPlace", isOn<secondPlace>,
     "Brak dodatkowego miejsca wykonywania działalności gospodarczej"},
    {PrintKind::Ceidg1, "account1.there", isOn<firmAccount>, "Brak rachunku firmowego"},
    {PrintKind::CeidgRB, "accountsFit", always,
     "Formularze CEIDG-1 i CEIDG-RB mieszczą pięć rachunków firmy. Pozostałe trzeba zgłosić osobno."},
};

} // namespace

const RegistrationForm *registrationForm(int kind)
{
    const auto found = std::ranges::find(forms, kind, &RegistrationForm::kind);
    return found == std::end(forms) ? nullptr : &*found;
}

void printRegistrationForm(Printout &printout, const Row &values)
{
    const RegistrationForm &form = *registrationForm(printout.kind);
    if (form.kind != PrintKind::NipB && form.kind != PrintKind::NipC)
        return writeForm(printout, 1, form, values);
    const int count = values["filled"].asBoolean() ? values[form.symbol].asInteger() : 1;
    for (int number = 1; number <= count; ++number)
        writeForm(printout,
                  printout.addDocument(QString("załącznik %1 %2(%3)").arg(number).arg(form.symbol).arg(form.version)),
                  form, values);
}

QStringList missingData(int kind, const Row &values)
{
    QStringList missing;
    for (const auto &question : asked) {
        const QVariant value = values[question.value].value();
        const bool given = !value.isNull() && value != false && value.toString() != "";
        if (question.kind == kind && !given && question.asked(values) && !missing.contains(question.warning))
            missing << question.warning;
    }
    return missing;
}

void showRegistrationForm(int kind, const Row &values)
{
    if (values["filled"].asBoolean())
        for (const QString &warning : missingData(kind, values))
            WarningMsg(warning);
    Printout printout(kind);
    printout.frame.header = false;
    printRegistrationForm(printout, values);
    ShowPrintout(std::move(printout));
}
