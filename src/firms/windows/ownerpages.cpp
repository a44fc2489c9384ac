// The pages of the owner's card.

#include "banks/windows/banks.h"
#include "firms/dtmowners.h"
#include "firms/windows/localities.h"
#include "firms/windows/owners.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"
#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

namespace {

/// Beside a higher part it keeps its lines together.
QWidget *atTop(QWidget *part)
{
    QWidget *holder = column({part});
    holder->layout()->setContentsMargins({});
    return holder;
}

GridColumn choice(const char *field, const QStringList &texts, const QString &title = {})
{
    GridColumn column(field, 110, title);
    column.pickList = texts;
    return column;
}

} // namespace

void TfrmOwners::makeEntry()
{
    addControl({}, namesBlock(entryFields(), {{"&Nazwisko", "Nazwisko"}, {"&Imię", "Imię"}, {"Rodzaj", "Rodzaj"}}, 3));
    FirstEntryControl = entryFields().control("Nazwisko");
    m_tabs = tabsOf({{makePersonalPage(), "&Dane personalne"},
                     {makeTransfersPage(), "Dane do &przelewów"},
                     {makeAddressesPage(), "Ad&resy"},
                     {makeInsurancePage(), "Składki &ZUS"},
                     {makeTaxesPage(), "Podat&ki"}});
    addControl({}, m_tabs);
}

QWidget *TfrmOwners::makePersonalPage()
{
    return column({namesBlock(entryFields(),
                              {{"NIP", "NIP"},
                               {"Pesel", "PESEL"},
                               {"Drugie imię", "Drugie imię"},
                               {"Nazwisko rodowe", "Nazwisko rodowe"},
                               {"Płeć", "Plec"},
                               {"Data urodzenia", "Data urodzenia"},
                               {"Miejsce urodzenia", "Miejsce urodzenia"},
                               {"Imię ojca", "Imię ojca"},
                               {"Imię matki", "Imię matki"},
                               {"Rodzaj dokumentu", "Rodzaj dokumentu"},
                               {"Seria i nr", "Seria i nr"},
                               {"Organ wydający", "Organ wydający"},
                               {"Obywatelstwo", "Obywatelstwo"}},
                              2)});
}

QWidget *TfrmOwners::makeTransfersPage()
{
    QWidget *page = column({namesBlock(entryFields(),
                                       {{"Nazwa i adres", "Nazwa 1"},
                                        {"", "Nazwa 2"},
                                        {"Konto", "Konto", "Pełny numer konta bankowego"},
                                        {"Bank", "Bank", "Bank, w którym masz swoje konto"}})});
    offerBanks(*entryFields().control("Bank"));
    putBehind(*entryFields().control("Konto"), {new QLabel(" Lk: "), checkDigitsField(Source, "Lk")});
    return page;
}

QWidget *TfrmOwners::makeAddressPage(const QString &prefix, QWidget *option)
{
    QList<EntryField> entries{{"Kraj", "Kraj"},
                              {"Miejscowość", "Miejscowość"},
                              {"Gmina", "Gmina"},
                              {"Powiat", "Powiat"},
                              {"Województwo", "Województwo"},
                              {"Ulica", "Ulica"},
                              {"Nr domu", "Nr domu_7"},
                              {"lokalu", "Nr lokalu_7"},
                              {"Kod pocztowy", "Kod pocztowy"},
                              {"Poczta", "Poczta"},
                              {"Data", "Data", "Adres ważny od tej daty"},
                              {"Telefon", "Telefon"},
                              {"Fax", "Fax"},
                              {"E-mail", "E-mail"}};
    QByteArrayList names; // while the controls are made
    for (EntryField &entry : entries)
        entry.field = names.emplace_back(prefix.toUtf8() + entry.field).constData();
    QWidget *fields =
        beside(atTop(namesBlock(entryFields(), entries.first(8))), atTop(namesBlock(entryFields(), entries.sliced(8))));
    m_addressPages[prefix] = {fields, addLocalityChooser(*fields, *Table, prefix)};
    return option ? column({option, fields}) : column({fields});
}

QWidget *TfrmOwners::makeAddressesPage()
{
    auto *residence = new DBRadioGroup(Source, "@ZOps", {}, {"jak zameldowania", "inny adres"}, Qt::Horizontal);
    auto *mail =
        new DBRadioGroup(Source, "@KOps", {}, {"jak zameldowania", "jak zamieszkania", "inny adres"}, Qt::Horizontal);
    mail->setValues({int(MailAsRegistered), int(MailAsResidence), int(OwnMail)});
    m_addresses = tabsOf({{makeAddressPage({}), "Zameldowania"},
                          {makeAddressPage("Z ", residence), "Zamieszkania"},
                          {makeAddressPage("K ", mail), "Korespondencji"}});
    return column({m_addresses});
}

QWidget *TfrmOwners::makeInsurancePage()
{
    QWidget *kinds = entryFields().block({{"Ubezp. &emerytalne", "Ubezp. E."},
                                          {"Ubezp. rentowe", "Ubezp. R."},
                                          {"Ubezp. &chorobowe", "Ubezp. C."},
                                          {"Ubezp. &wypadkowe", "Ubezp. W."},
                                          {"Ubezp. zdrowotne", "Ubezp. Z."}});
    QWidget *counts = entryFields().block(
        {{"Ilość skł.społ.", "Ilosc_skladek", "Ilość składek na ubezpieczenie społeczne"},
         {"Ilość skł.zdrow.", "Ilosc_skladek_zdrow", "Ilość składek na ubezpieczenie zdrowotne"},
         {"Skł. wypadk. %", "Skl_wypadk_proc",
          "Wysokość składki wypadkowej (w procentach). \r\nJeśli pozostawimy pustą, standardowy procent składki "
          "ubezpieczenia wypadkowego \r\npobrany zostanie z parametrów naliczania (menu Ustawienia-Parametry "
          "naliczania). \r\nUWAGA! Składki o standardowej wysokości nie należy wpisywać, gdyż wtedy \r\nnie będzie ona "
          "aktualizowana na podstawie parametrów naliczania. "}});
    QWidget *bases = entryFields().block({{"Indywidualne", "PStInd"},
                                          {"emeryt.-rentowa", "Podstawa E-R"},
                                          {"chorob.-wypadk.", "Podstawa C-W"},
                                          {"zdrowotna", "Podstawa Zdr"}},
                                         1, "Podstawy");
    QWidget *payments = entryFields().block(
        {{"Obniżone podstawy ER i CW dla osób rozpoczynających działalność", "Obnizone_podstawy_ERCW"},
         {"Ewidencja składek", "EwidencjaSkladekZUS",
          "Wpłaty składek ZUS dla tego właściciela będą ewidencjonowane w systemie. \r\nJeżeli pole nie zostanie "
          "zaznaczone, to podczas naliczania PIT system przyjmie,\r\nże właściciel zawsze płaci składki ZUS w "
          "odpowiednim terminie (zgodnie z parametrem \r\nSkł.odl.z datą zapłaty)."},
         {"Ewidencja składek na FP (53)", "CzyZUS53"},
         {"Data rozpoczęcia ewid.", "DataStartZus"},
         {"Skł.odl.z datą zapłaty", "ZusDataZapl",
          "Jeżeli pole zostanie nie zaznaczone, to podczas naliczania PIT system przyjmie,\r\nże właściciel zapłacił "
          "składki ZUS w miesiącu, za który składka dotyczy.\r\nJeżeli pole zostanie zaznaczone, to podczas naliczania "
          "PIT system przyjmie,\r\nże właściciel zapłacił składki ZUS w miesiącu następującym po tym, \r\nktórego "
          "dotyczyła składka, ale przed upływem terminu zapłaty."}});
    connect(static_cast<DBCheckBox *>(entryFields().control("EwidencjaSkladekZUS")), &QCheckBox::clicked, this,
            [this] { guarded([this] { askAboutRegister(); }); });
    payments->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred); // the date stays near its label
    return column({beside(beside(kinds, atTop(counts)), bases), payments});
}

QWidget *TfrmOwners::makeTaxesPage()
{
    QWidget *office = entryFields().block({{"&Urząd skarbowy", "Urząd Skarbowy"}});
    offerTaxOffices(*entryFields().control("Urząd Skarbowy"));

    m_scale = new QGroupBox("Podatek wg skali");
    auto *scale = new QHBoxLayout(m_scale);
    scale->addWidget(new DBRadioGroup(Source, "Ograniczenie_podatku", "Ograniczenie podatku",
                                      (*Table)["Ograniczenie_podatku"].codedValues, Qt::Horizontal),
                     1);
    scale->addWidget(entryFields().make({"Kwota wolna", "Kwota_wolna"}));

    auto &rules = dataModule<TdtmOwners>();
    const QStringList advances{"kwartalna", "miesięczna"}; // the first text of a list stands for true
    const QString howToEnter = "należy okreslić datę 'Od'\r\njako  pierwszy dzień stycznia roku, w którym rozpoczęto "
                               "działalność, a datę 'Do' pozostawić pustą.\r\nJeśli w trakcie pracy z programem "
                               "następowały zmiany, należy wpisać okresy obowiązywania tych zmian.";
    auto *income = new DetailsBox(
        "Parametry", rules.tblPitType,
        {{"Od", 100},
         {"Do", 100},
         choice("Pit5L", {"liniowy", "wg skali"}),
         choice("Pit5K", advances),
         {"KwotaUpr", 110, "Kwota upr."}},
        "Rodzaj podatku dochodowego (wg skali lub liniowy) oraz sposób płacenia zaliczki (miesięcznie lub kwartalnie)."
        "\r\nJeśli przez cały okres prowadzenia działalności rodzaj podatku i zaliczki się nie zmienia, "
            + howToEnter
            + "\r\nJeżeli chcemy zastosować uproszczoną formę rozliczania, to kwotę miesięcznej zaliczki należy "
              "wpisać\r\nw kolumnę 'Kwota upr.'.");
    auto *lumpSum = new DetailsBox(
        "Parametry", rules.tblPit28Type,
        {{"Od", 100},
         {"Do", 100},
         choice("Pit28K", advances, "Zaliczka"),
         choice("Ryczalt", lumpSumMethods(false)),
         choice("Udzial", lumpSumMethods(false))},
        "Parametry naliczania ryczałtu.\r\nJeśli przez cały okres prowadzenia działalności parametry się nie "
        "zmieniają, "
            + howToEnter);
    lumpSum->source.listen([lumpSum, &periods = rules.tblPit28Type](DataEvent, Field *) {
        const QStringList methods = lumpSumMethods(periods["Pit28K"].asBoolean());
        for (const GridColumn &shown : lumpSum->grid->columns())
            if ((shown.field == "Ryczalt" || shown.field == "Udzial") && shown.pickList != methods)
                lumpSum->grid->changeColumn(shown.field, [&](GridColumn &method) { method.pickList = methods; });
    });

    m_taxes = tabsOf(
        {{makePeriodsPage(m_scale, *income), "Podatek doc&hodowy"}, {makePeriodsPage(nullptr, *lumpSum), "PIT-&28"}});
    return column({office, m_taxes});
}

QWidget *TfrmOwners::makePeriodsPage(QWidget *above, DetailsBox &periods)
{
    periods.navigator->setHints({"Pierwszy", "", "Poprzedni", "Następny", "", "Ostatni", "Nowy", "Usuń", "",
                                 "Wprowadź zmiany", "Anuluj zmiany"});
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    if (above)
        layout->addWidget(above);
    layout->addWidget(&periods, 1);
    return page;
}
