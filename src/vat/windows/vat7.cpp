#include "vat/windows/vat7.h"

#include "core/fieldhelpers.h"
#include "edecl/filing.h"
#include "edecl/windows/edekhist.h"
#include "edecl/windows/ordzu.h"
#include "print/books/books.h"
#include "print/forms/declarations.h"
#include "print/forms/vat/vatsource.h"
#include "print/windows/bookdialogs.h"
#include "transfers/windows/polprzel.h"
#include "ui/controls/amountsblock.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "vat/closing.h"
#include "vat/storeddeclarations.h"
#include "vat/vatdeclarations.h"
#include "vat/windows/vatcel.h"
#include <QBoxLayout>
#include <QGroupBox>
#include <QMenu>
#include <QTabWidget>

namespace {

const QList<AmountsLine> sales{
    {"Sprzedaż zwolniona", {"S_zw"}},
    {"Dostawa towarów i świadczenie usług poza terytorium kraju", {"S_eksp_usl"}},
    {"   w tym usługi dla podatników z UE (art.100 ust.1 pkt 4)", {"S_WewExpUsl"}},
    {"Sprzedaż ze stawką 0%", {"S_0"}},
    {"   w tym podróżnemu (art.129)", {"S_0p"}},
    {"Sprzedaż ze stawką 3% albo 5%", {"S_3", "Vs_3"}},
    {"Sprzedaż ze stawką 7% albo 8%", {"S_7", "Vs_7"}},
    {"Sprzedaż ze stawką 22% albo 23%", {"S_22", "Vs_22"}},
    {"Wewnątrzwspólnotowa dostawa towarów", {"S_wdt"}},
    {"Eksport towarów", {"S_eksp"}},
    {"Wewnątrzwspólnotowe nabycie towarów", {"S_wnt", "Vs_wnt"}},
    {"Import towarów (art.33a)", {"S_ImpTow", "Vs_ImpTow"}},
    {"Import usług", {"S_imp", "Vs_imp"}},
    {"   w tym art.28b", {"S_ImpUsl28b", "Vs_ImpUsl28b"}},
    {"Dost.tow.,podatn.nabywca", {"S_nab", "Vs_nab"}},
    {"Podatek od towarów objętych spisem z natury", {"", "Vs_spis"}},
    {"Podatek od wewnątrzwspólnotowego nabycia środków transportu", {"", "Vs_sam"}},
    {"Razem", {"=S_razem", "=Vs_razem"}},
};

const QList<AmountsLine> purchases{
    {"Nadwyżka z poprzedniej deklaracji", {"", "Vz_poprz"}},
    {"Podatek od towarów objętych spisem z natury", {"", "Vz_spis"}},
    {"Zakupy do sprzedaży opodatkowanej: środki trwałe", {"Zo_st", "Vzo_st"}},
    {"Zakupy do sprzedaży opodatkowanej: pozostałe", {"Zo_pz", "Vzo_pz"}},
    {"Zakupy do sprzedaży opodatkowanej i zwolnionej: środki trwałe", {"Zm_st", "Vzm_st"}},
    {"Zakupy do sprzedaży opodatkowanej i zwolnionej: pozostałe", {"Zm_pz", "Vzm_pz"}},
    {"Udział sprzedaży opodatkowanej z ubiegłego roku [%]", {"", "Udzial_so"}},
    {"   z tego do odliczenia: środki trwałe", {"", "=Vzmo_st"}},
    {"   z tego do odliczenia: pozostałe", {"", "=Vzmo_pz"}},
    {"Nabycie środków trwałych", {"=Z_st", "=Vz_st"}},
    {"Nabycie pozostałych towarów i usług", {"=Z_pz", "=Vz_pz"}},
    {"Korekta podatku od środków trwałych", {"", "Vz_kor_st"}},
    {"Korekta podatku od pozostałych zakupów", {"", "Vz_kor_pz"}},
    {"Razem podatek naliczony do odliczenia", {"", "=Vz_razem"}},
};

const QList<AmountsLine> settlement{
    {"Kwota zakupu kas rejestr.do odliczenia", {"V_kf_do_odlicz"}},
    {"Kwota podatku objęta zaniechaniem poboru", {"V_zaniech"}},
    {"Do urzędu", {"=V_do_zaplaty"}},
    {"Kwota zakupu kas rejestr.przysł.do zwrotu", {"V_kf_do_zwrotu"}},
    {"Nadwyżka podatku naliczonego nad należnym", {"=V_nadwyzka"}},
    {"Kwota do zwrotu na rachunek bankowy", {"V_do_zwrotu"}},
    {"   w terminie 25 dni", {"V_do_zwr25"}},
    {"   w terminie 60 dni", {"V_do_zwr60"}},
    {"   w terminie 180 dni", {"V_do_zwr180"}},
    {"Kwota do przeniesienia na następny okres rozl.", {"=V_do_przen"}},
};

const QList<AmountsLine> advances{
    {"Zaliczka za pierwszy miesiąc kwartału", {"V7d_zaliczka_1m"}},
    {"Zaliczka za drugi miesiąc kwartału", {"V7d_zaliczka_2m"}},
    {"Nadpłata z poprzedniego kwartału", {"V7d_nadplata_poprzednia"}},
    {"Suma zaliczek", {"=V7d_Zaliczka"}},
    {"Pozostaje do zapłaty", {"=V7d_do_zaplaty"}},
    {"Nadpłata", {"=V7d_nadplata"}},
    {"Nadpłata na poczet przyszłych zobowiązań (NAD-ZP)", {"NADZP-Kwota"}},
};

const QStringList refundReasons{
    "1. sprzedaż tylko poza terytorium kraju",
    "2. brak czynności opodatkowanych w okresie rozliczeniowym",
    "3. zakupy finansowane ze środków bezzwrotnej pomocy zagranicznej",
    "4. inne przypadki",
};

QWidget *inBox(const char *title, QWidget *content)
{
    auto *box = new QGroupBox(title);
    auto *layout = new QVBoxLayout(box);
    layout->addWidget(content);
    return box;
}

} // namespace

TfrmVAT7::TfrmVAT7(QWidget *parent) : DeclarationsWindow(parent), m_vat(dataModule<VatDeclarations>())
{
    setObjectName("frmVAT7");
    Table = &m_vat.tblVat7;
    IniSection = "Vat7";
    LGrid->setColumns({{"Okres", 120},
                       {"S_razem", 85, "Sprzedaż"},
                       {"Vs_razem", 80},
                       {"Vz_razem", 90},
                       {"V_do_zaplaty", 80},
                       {"V_nadwyzka", 80},
                       {"V_do_przen", 90, "Na nast.okres"},
                       {"Closed", 72},
                       {"STATUS", 90, "e-Deklaracja"}});
    HelpTopic = "vat";
    ListWidth = 900;
    makeCommands();
    addButton({.icon = "document-send", .hint = "e-Deklaracja VAT", .click = [this] { fileElectronically(); }});
    addButton({.icon = "view-financial-account-cash", .hint = "Przelew", .click = [this] { pay(); }});
    Marks = std::make_unique<TypedOverMarks>([this](const QString &field) { return m_vat.reckonedVat7(field); });
    setPages(*makePages());
}

QTabWidget *TfrmVAT7::makePages()
{
    FieldControls &fields = entryFields();
    m_advances = amountsBlock(fields, Source, "VAT-7D", {"Kwota"}, advances);
    auto *reason = new DBRadioGroup(Source, "VatZZ-Powód", "VAT-ZZ: powód zwrotu", refundReasons);
    const QStringList netAndTax{"Netto", "Podatek"};
    QTabWidget *pages = tabsOf(
        {{column({amountsBlock(fields, Source, {}, netAndTax, sales)}), "Podatek &należny"},
         {column({amountsBlock(fields, Source, {}, netAndTax, purchases)}), "Podatek na&liczony"},
         {column({beside(amountsBlock(fields, Source, {}, {"Kwota"}, settlement), m_advances)}), "&Rozliczenie"},
         {column({fields.block({{"Wniosek o zwrot podatku", "Zwrot"},
                                {"Przyspieszenie terminu zwrotu", "Przyspiesz"},
                                {"Zwiększono podatek naliczony (art.89b ust.4)", "ZwiekszenieVatDebt"}},
                               1, "Wnioski"),
                  fields.block({{"art.86 ust.8 pkt 1", "Czyn1"},
                                {"art.119", "Czyn2"},
                                {"art.120 ust.4", "Czyn3"},
                                {"art.122", "Czyn4"},
                                {"art.136", "Czyn5"}},
                               5, "Podatnik wykonywał w okresie czynności, o których mowa w"),
                  fields.block({{"Podatek od paliw niepodlegający odliczeniu", "Vi_paliwo"},
                                {"Podatek od nabycia lub leasingu samochodów", "Vi_leasing"}},
                               1, "Informacje"),
                  fields.block({{"&Imię", "Imie"},
                                {"Na&zwisko", "Nazwisko"},
                                {"&Telefon", "Telefon"},
                                {"&Data wypełnienia", "Data_wyp"}},
                               2, "Osoba reprezentująca podatnika")}),
          "In&formacje"},
         {column({reason, inBox("VAT-ZZ: uzasadnienie wniosku o zwrot", fields.make({"", "VatZZ-Uzasadnienie", "", 4})),
                  inBox("VAT-ZT: uzasadnienie przyspieszenia zwrotu", fields.make({"", "VatZT-Uzasadnienie", "", 4})),
                  inBox("NAD-ZP: uzasadnienie", fields.make({"", "NADZP-Uzasadnienie", "", 4}))}),
          "Załą&czniki"}});
    fields.control("ZwiekszenieVatDebt")->setEnabled(false);
    for (const auto *lines : {&sales, &purchases})
        for (const AmountsLine &line : *lines)
            for (const QString &field : line.fields)
                if (QWidget *typed = fields.control(field))
                    Marks->watch(*typed);
    return pages;
}

void TfrmVAT7::OpenRegister()
{
    m_vat.CheckVatParamsCoverYear(year());
    m_vat.openVat7Year(year());
    setWindowTitle(QString("DEKLARACJE VAT-7 - %1").arg(year()));
    ShowModalView();
}

bool TfrmVAT7::isQuarterly() const
{
    return (*Table)["@VAT7K"].asBoolean() || (*Table)["@VAT7D"].asBoolean();
}

int TfrmVAT7::firstMonth() const
{
    return m_vat.firstMonthHere(year());
}

QString TfrmVAT7::waitingTransfer() const
{
    return ::waitingTransfer(linkOf(currentRow(*Table), VatForm::Vat7), {session().firm().number});
}

QStringList TfrmVAT7::doubtsBeforeClosing()
{
    return ::doubtsBeforeClosing(declarationOf<Vat7Figures>(currentRow(*Table)));
}

void TfrmVAT7::closedChanged(bool closed)
{
    if (!closed)
        (*Table)["OtwieranaPoZamknieciu"] = true;
}

bool TfrmVAT7::isOutdated() const
{
    return m_vat.booksChanged();
}

void TfrmVAT7::reckonAnew()
{
    m_vat.openVat7Year(year(), true);
}

void TfrmVAT7::followRow()
{
    DeclarationsWindow::followRow();
    if (!Table->active() || !m_advances)
        return;
    const QzTable &row = *Table;
    m_advances->setVisible(row["@VAT7D"].asBoolean());
    entryFields().control("VatZZ-Uzasadnienie")->setEnabled(row["Zwrot"].asBoolean());
    entryFields().control("VatZT-Uzasadnienie")->setEnabled(row["Przyspiesz"].asBoolean());
    entryFields().control("NADZP-Uzasadnienie")->setEnabled(!row["NADZP-Kwota"].asCurrency().isZero());
}

int TfrmVAT7::printout() const
{
    const QzTable &row = *Table;
    return row["@VAT7D"].asBoolean() ? PrintKind::Vat7D
        : row["@VAT7K"].asBoolean()  ? PrintKind::Vat7K
                                     : PrintKind::Vat7;
}

bool TfrmVAT7::isCorrection() const
{
    return wasFiled(*Table, EdekTyp::Vat7);
}

bool TfrmVAT7::isCopyOfFirst() const
{
    const QzTable &row = *Table;
    return row["Closed"].asBoolean() && !row["OtwieranaPoZamknieciu"].asBoolean()
        && !::isCorrection(row["DOK_IMAGE"].asBytes());
}

void TfrmVAT7::GridPopupMenuPopup()
{
    DeclarationsWindow::GridPopupMenuPopup();
    if (!Table->isEditing() && !Table->isEmpty())
        addEntry(*GridPopupMenu, "e-Deklaracja VAT", [this] { fileElectronically(); });
    if (!Table->isEditing() && !Table->isEmpty())
        addEntry(*GridPopupMenu, "Przelew", [this] { pay(); });
    addEntry(*GridPopupMenu, "Historia e-deklaracji", [] { TfrmEdekHist::showVatHistory(year()); });
}

void TfrmVAT7::PrintMenuPopup()
{
    DeclarationsWindow::PrintMenuPopup();
    if (Table->isEmpty())
        return;
    PrintMenu->addSeparator();
    addEntry(*PrintMenu, vat7FormOf(currentRow(*Table)), [this] { printDeclaration(); });
    addAttachments();
}

/// What goes with the declaration to the tax office, as far as the row has it.
void TfrmVAT7::addAttachments()
{
    const QzTable &row = *Table;
    const auto add = [this](const char *text, int kind, bool has) {
        if (has)
            addEntry(*PrintMenu, text, [this, kind] { showDeclaration(kind, vatPrintOf(*Table, printout(), false)); });
    };
    add("VAT-ZZ - wniosek o zwrot podatku", PrintKind::VatZZ, row["Zwrot"].asBoolean());
    add("VAT-ZT - przyspieszenie terminu zwrotu", PrintKind::VatZT, row["Przyspiesz"].asBoolean());
    add("NAD-ZP - zaliczenie nadpłaty", PrintKind::NadZP, !row["NADZP-Kwota"].asCurrency().isZero());
    add("VAT-ZD - skorygowane złe długi", PrintKind::VatZD, true);
    addEntry(*PrintMenu, "ORD-ZU - uzasadnienie korekty",
             [this] { printOrdZu("VAT7", vatPrintOf(*Table, printout(), true), this); });
    PrintMenu->addSeparator();
    addEntry(*PrintMenu, "VAT-UE", [this] { showDeclaration(PrintKind::VatUE, vatUe()); });
    addEntry(*PrintMenu, "VAT-UEK", [this] { showDeclaration(PrintKind::VatUEK, vatUek()); });
    PrintMenu->addSeparator();
    for (const auto &[text, book] :
         {std::pair("Rejestr sprzedaży VAT", Book::SalesVat), {"Rejestr zakupów VAT", Book::PurchaseVat}})
        addEntry(*PrintMenu, text, [this, which = book] {
            const DeclarationPeriod period = m_vat.vat7Period(); // whatever the period of work
            if (const auto options = AskVatRegisterPrintOptions(which, this, period.from(), period.to()))
                PrintVatRegister(which, *options);
        });
}

void TfrmVAT7::pay()
{
    followBooks();
    payVat(*Table, VatForm::Vat7, this);
}

void TfrmVAT7::printDeclaration()
{
    const bool proposed = isCorrection() && !isCopyOfFirst();
    if (const auto correction = askWhetherCorrection(vat7FormOf(currentRow(*Table)), proposed, this))
        showDeclaration(printout(), vatPrintOf(*Table, printout(), *correction));
}
