#include "vat/windows/vat7.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "data/dm.h"
#include "data/typednow.h"
#include "edecl/filing.h"
#include "edecl/windows/edekhist.h"
#include "edecl/windows/ordzu.h"
#include "ledger/advances.h"
#include "ledger/currententry.h"
#include "ledger/laterrates.h"
#include "ledger/registerrows.h"
#include "print/books/books.h"
#include "print/forms/declarations.h"
#include "print/forms/vat/vatsource.h"
#include "print/windows/bookdialogs.h"
#include "transfers/windows/polprzel.h"
#include "ui/controls/amountsblock.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "vat/eusummaries.h"
#include "vat/formerfirm.h"
#include "vat/leftstock.h"
#include "vat/openadvances.h"
#include "vat/sharecorrection.h"
#include "vat/soldassets.h"
#include "vat/storeddeclarations.h"
#include "vat/unpaidsales.h"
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
    setWindowIcon(themeIcon("taxes-finances"));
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
    MakeCommands();
    AddButton({.icon = "document-send", .hint = "e-Deklaracja VAT", .click = [this] { fileElectronically(); }});
    AddButton({.icon = "view-financial-account-investment", .hint = "Przelew", .click = [this] {
                   PayVat(*Table, VatForm::Vat7, this);
               }});
    Marks = std::make_unique<TypedOverMarks>([this](const QString &field) { return m_vat.ReckonedVat7(field); });
    SetPages(*makePages());
}

QTabWidget *TfrmVAT7::makePages()
{
    FieldControls &fields = Fields();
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
    m_vat.CheckVatParamsCoverYear(Year());
    m_vat.OpenVat7Year(Year());
    setWindowTitle(QString("DEKLARACJE VAT-7 - %1").arg(Year()));
    ShowModalView();
}

bool TfrmVAT7::isQuarterly() const
{
    return (*Table)["@VAT7K"].asBoolean() || (*Table)["@VAT7D"].asBoolean();
}

int TfrmVAT7::firstMonth() const
{
    return m_vat.FirstMonthHere(Year());
}

Currency TfrmVAT7::toPay() const
{
    return vatTransfer(CurrentRow(*Table), VatForm::Vat7).amount;
}

QStringList TfrmVAT7::doubtsBeforeClosing()
{
    const DeclarationPeriod period = m_vat.Vat7Period();
    const Currency refund = (*Table)["V_do_zwrotu"].asCurrency(), surplus = (*Table)["V_nadwyzka"].asCurrency();
    if (refund > surplus)
        throw Error("\"Kwota do zwrotu na rachunek bankowy\" nie może być większa od " + formatAmount(surplus)
                    + " (\"Razem nadw.pod.naliczonego nad należnym\")");
    const bool correctsUnpaid = DM().CurrentFirmValue("AutoVatDebt").toBool();
    (correctsUnpaid ? AskAboutTypingAndPayments(period.from(), period.to())
                    : AskAboutTyping(period.from(), period.to()));
    QStringList doubts;
    const auto tell = [&doubts](const QString &what, const QStringList &found, const QString &how) {
        if (!found.isEmpty())
            doubts << what + ":\r" + firstLines(found) + "\r\r" + how;
    };
    tell("Od tych sprzedaży nie można zmniejszyć podatku należnego jako od złych długów", reliefsWithoutRight(period),
         "Usuń to zmniejszenie na zakładce \"Rozliczenie VAT\" tych wpisów.");
    const ReliefsAndPayments reliefs = reliefsAgainstPayments(period);
    const QDate closed = GeneralCloseDate();
    const bool isClosedInPart = closed >= period.from() && closed < period.to();
    tell(
        "Od tych sprzedaży zmniejszono podatek należny jako od złych długów, a potem zapłacono za nie. Ten podatek "
        "trzeba zapłacić w okresie, w którym wpłynęły pieniądze",
        reliefs.paid,
        "Dopisz go na zakładce \"Rozliczenie VAT\" tych wpisów, z plusem, datą zapłaty i znakiem \"Tak\" w kolumnie ZD."
            + (isClosedInPart ? " Dni do " + formatDate(closed) + " są zamknięte: zamiast nich wpisz "
                       + formatDate(closed.addDays(1)) + '.'
                              : QString()));
    tell("Za te sprzedaże policzono znów podatek należny, bo po uldze na złe długi zapłacono za nie, ale tej zapłaty "
         "nie ma już w ewidencji",
         reliefs.unpaidAgain,
         "Skojarz ją w rozrachunkach, a jeżeli jej nie było, usuń ten podatek na zakładce \"Rozliczenie VAT\" tych "
         "wpisów.");
    tell("Tych faktur zaliczkowych nie rozliczono, a ich kontrahenci mają w tym okresie następne",
         AdvancesBesideInvoices(period),
         "Jeżeli to faktury końcowe, VAT od zaliczek jest policzony drugi raz. Rozlicza je w księdze \"Rozliczenie "
         "faktur zaliczkowych\" (F3).");
    tell("W tych fakturach końcowych odjęto zaliczki, które do nich nie należą albo mają teraz inną kwotę",
         invoicesWithWrongAdvances(period.from(), period.to()),
         "VAT jest w nich nieprawidłowy. Otwórz je w księdze i zapisz: program zapyta o poprawkę.");
    tell("Tych pieniędzy nie skojarzono z żadnym dokumentem, a dokumenty tych kontrahentów czekają z VAT na zapłatę",
         PaymentsBesideWaitingVat(period),
         "Jeżeli to zapłaty za nie, ich VAT należy do deklaracji za okres, w którym zapłacono: skojarz je najpierw w "
         "rozrachunkach.");
    const Vat7Row closing = declarationOf<Vat7Figures>(CurrentRow(*Table));
    const std::vector<SoldAsset> sold = soldAssets(period);
    return doubts << doubtAboutLaterRates(period.from(), period.to()) << doubtAboutYearBefore()
                  << doubtsAboutFormerFirm(closing) << doubtAboutShareCorrection(closing, correctionBySales(sold))
                  << doubtAboutSoldAssets(sold, closing) << doubtAboutLeftStock(closing);
}

/// Within a year the window itself keeps the order. Books of earlier programs can have old years that nobody will
/// close.
QString TfrmVAT7::doubtAboutYearBefore()
{
    const QString surplus = formatAmount((*Table)["Vz_poprz"].asCurrency()) + " zł";
    if (const std::vector<DeclarationPeriod> missing = m_vat.MissingBeforeCurrent(); !missing.empty()) {
        const QString first = missing.front().text(), last = missing.back().text();
        return "Brakuje deklaracji VAT-7 za okres " + first + (first == last ? QString() : " - " + last)
            + ", więc nadwyżka z poprzedniej deklaracji (" + surplus + ") jest starsza. Zmień okres pracy na rok "
            + QString::number(missing.front().year) + " i otwórz jego deklaracje, a potem wróć do tej.";
    }
    if (const auto open = m_vat.OpenBeforeCurrent(); open && open->year < Year())
        return "Deklaracja VAT-7 za okres " + open->text() + " jest jeszcze otwarta, więc nadwyżka z niej (" + surplus
            + ") może się zmienić. Zmień okres pracy na rok " + QString::number(open->year)
            + " i zamknij ją, a potem wróć do tej.";
    return {};
}

void TfrmVAT7::closedChanged(bool closed)
{
    if (!closed)
        (*Table)["OtwieranaPoZamknieciu"] = true;
}

void TfrmVAT7::afterClosing()
{
    tellVatThatIsCost();
    if (const QString tooMuch = TooMuchForQuarterlyEuSummary(m_vat.Vat7Period()); !tooMuch.isEmpty())
        WarningMsg("VAT-UE trzeba składać co miesiąc, bo przekroczono kwotę dla kwartalnych:\r" + tooMuch
                   + ".\r\rZaznacz \"Vat-UE mies.\" w danych firmy (Ustawienia, VAT) i wpisz, od kiedy.");
    FollowVat(*Table, VatForm::Vat7, this);
}

/// Only the declaration knows how much VAT of purchases for taxed and exempt sales isn't deducted, at once or when the
/// year is over. While such a purchase is unpaid, what was deducted changes, but not its cost.
void TfrmVAT7::tellVatThatIsCost() const
{
    const Vat7Row closed = declarationOf<Vat7Figures>(CurrentRow(*Table));
    const auto left = [&](VatGroup::Kind kind) {
        Currency vat;
        for (const RegisterRow &row :
             rowsOfPeriod(registersOfYear(closed.period.year, RegisterPart::Entries), closed.period))
            if (isPurchase(row.entry) && row.purpose == Purpose::Sm && row.kind == kind)
                vat += row.vat;
        return vat - vat.share(closed.figures.Udzial_so, 100, 2);
    };
    const bool isLedger = BooksOfFirm().isLedger(), isFirst = closed.period.from().month() == 1,
               isCorrected = isLedger && (isFirst || !soldAssets(closed.period).empty());
    const Currency cost = isLedger ? left(VatGroup::Kind::Purchase) : Currency(),
                   value = left(VatGroup::Kind::FixedAssets),
                   corrected = isCorrected ? closed.figures.Vz_kor_pz + closed.figures.Vz_kor_st : Currency();
    QStringList told;
    if (!cost.isZero() || !value.isZero())
        told << "VAT od zakupów do sprzedaży opodatkowanej i zwolnionej (sm), którego ta deklaracja nie odlicza:";
    if (!cost.isZero())
        told << "- " + formatMoney(cost) + " jest kosztem: wpisz go do księgi dowodem wewnętrznym";
    if (!value.isZero())
        told << "- " + formatMoney(value) + " powiększa wartość początkową środków trwałych";
    if (!corrected.isZero())
        told << (isFirst ? "Roczna korekta" : "Korekta") + QString(" VAT (art.91), ") + formatMoney(corrected.abs())
                + ", jest " + (corrected < 0 ? "kosztem" : "przychodem") + ": wpisz ją do księgi dowodem wewnętrznym";
    if (told.isEmpty())
        return;
    QString text = told.join('\r');
    if ((*Table)["OtwieranaPoZamknieciu"].asBoolean())
        text +=
            "\r\rTa deklaracja była już zamknięta. Jeżeli te kwoty są już zaksięgowane, popraw je tylko wtedy, gdy się "
            "zmieniły.";
    WarningMsg(text); // each month has its own amount: nobody may switch that off
}

bool TfrmVAT7::isOutdated() const
{
    return m_vat.IsOutdated();
}

void TfrmVAT7::reckonAnew()
{
    m_vat.OpenVat7Year(Year(), true);
}

void TfrmVAT7::FollowRow()
{
    DeclarationsWindow::FollowRow();
    if (!Table->active() || !m_advances)
        return;
    const QzTable &row = *Table;
    m_advances->setVisible(row["@VAT7D"].asBoolean());
    Fields().control("VatZZ-Uzasadnienie")->setEnabled(row["Zwrot"].asBoolean());
    Fields().control("VatZT-Uzasadnienie")->setEnabled(row["Przyspiesz"].asBoolean());
    Fields().control("NADZP-Uzasadnienie")->setEnabled(!row["NADZP-Kwota"].asCurrency().isZero());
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
    return WasFiled(*Table, EdekTyp::Vat7);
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
        addEntry(*GridPopupMenu, "Przelew", [this] { PayVat(*Table, VatForm::Vat7, this); });
    addEntry(*GridPopupMenu, "Historia e-deklaracji", [] { TfrmEdekHist::ShowVatHistory(Year()); });
}

void TfrmVAT7::PrintMenuPopup()
{
    DeclarationsWindow::PrintMenuPopup();
    if (Table->isEmpty())
        return;
    PrintMenu->addSeparator();
    addEntry(*PrintMenu, vat7FormOf(CurrentRow(*Table)), [this] { printDeclaration(); });
    addAttachments();
}

/// What goes with the declaration to the tax office, as far as the row has it.
void TfrmVAT7::addAttachments()
{
    const QzTable &row = *Table;
    const auto add = [this](const char *text, int kind, bool has) {
        if (has)
            addEntry(*PrintMenu, text, [this, kind] { ShowDeclaration(kind, vatPrintOf(*Table, printout(), false)); });
    };
    add("VAT-ZZ - wniosek o zwrot podatku", PrintKind::VatZZ, row["Zwrot"].asBoolean());
    add("VAT-ZT - przyspieszenie terminu zwrotu", PrintKind::VatZT, row["Przyspiesz"].asBoolean());
    add("NAD-ZP - zaliczenie nadpłaty", PrintKind::NadZP, !row["NADZP-Kwota"].asCurrency().isZero());
    add("VAT-ZD - skorygowane złe długi", PrintKind::VatZD, true);
    addEntry(*PrintMenu, "ORD-ZU - uzasadnienie korekty",
             [this] { PrintOrdZu("VAT7", vatPrintOf(*Table, printout(), true), this); });
    PrintMenu->addSeparator();
    addEntry(*PrintMenu, "VAT-UE", [this] { ShowDeclaration(PrintKind::VatUE, vatUe()); });
    addEntry(*PrintMenu, "VAT-UEK", [this] { ShowDeclaration(PrintKind::VatUEK, vatUek()); });
    PrintMenu->addSeparator();
    for (const auto &[text, book] :
         {std::pair("Rejestr sprzedaży VAT", Book::SalesVat), {"Rejestr zakupów VAT", Book::PurchaseVat}})
        addEntry(*PrintMenu, text, [this, which = book] {
            const DeclarationPeriod period = m_vat.Vat7Period(); // whatever the period of work
            if (const auto options = AskVatRegisterPrintOptions(which, this, period.from(), period.to()))
                PrintVatRegister(which, *options);
        });
}

void TfrmVAT7::printDeclaration()
{
    const bool proposed = isCorrection() && !isCopyOfFirst();
    if (const auto correction = askWhetherCorrection(vat7FormOf(CurrentRow(*Table)), proposed, this))
        ShowDeclaration(printout(), vatPrintOf(*Table, printout(), *correction));
}
