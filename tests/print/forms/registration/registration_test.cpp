/*
 * Prints the registration forms for tax offices and the business register and checks what stands
 * in their boxes. registrationValues joins the cards of firm and owner, the user's answers and a
 * date into one row; printRegistrationForm prints from that row, and missingData lists what it
 * lacks for a given form. Boxes with a number are read by boxesOf, while text without one is
 * searched for on the whole page. Accounts and places are put in order beforehand by
 * accountsToPrint and placesToPrint, and form and attachments then take their shares of the same
 * list.
 */
#include "boxes.h"
#include "print/forms/registration/forms.h"
#include "print/forms/registration/registrant.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The letters left after the marks are removed become the bank's name, so tests can follow an
// account by it. The list returned is already sorted and filtered, as the forms expect it.
std::vector<Row> accounts(std::initializer_list<const char *> kinds)
{
    std::vector<Row> rows;
    for (const QString kind : kinds) // "*A": a default one; "A-": closed; "A!": not to be printed
        rows.push_back({{"Bank", QString(kind).remove(QRegularExpression("[^A-Z]"))},
                        {"Domyślny", kind.startsWith('*')},
                        {"NIP2Status",
                         kind.endsWith('-')       ? 1
                             : kind.endsWith('!') ? 2
                                                  : 0}});
    return accountsToPrint(rows);
}

// A natural person. The owner's tax number 525 differs from the firm's 111, so a test can tell
// which card a form was filled from.
Registrant lis()
{
    return {.firm = {{"RodzajPodatnika", 0}, {"Nazwa", "LIS"}, {"NIP", "111"}, {"Nazwa 1", "Lis"}, {"Nazwa 2", "Anna"}},
            .owner = Row{{"Nazwisko", "Lis"},
                         {"Imię", "Anna"},
                         {"NIP", "525"},
                         {"Data urodzenia", QDate(1970, 5, 17)},
                         {"Z Miejscowość", "Gdynia"}}};
}

// A firm that isn't a natural person and has no owner's card; number, name and town can only come
// from the firm.
Registrant partnership()
{
    return {.firm = {{"RodzajPodatnika", 1}, {"NazwaPelna", "LIS I RAK"}, {"NIP", "222"}, {"Miejscowosc", "Sopot"}}};
}

/// The boxes of all pages of a printed form; those of attachments one after the other.
std::vector<std::map<int, QString>> print(int kind, const Registrant &registrant, const Row &answers = {})
{
    Printout printout(kind);
    printout.noPictures = true;
    // The date is fixed, so results don't depend on the day the tests run.
    printRegistrationForm(printout, registrationValues(registrant, answers, QDate(2014, 5, 6)));
    std::vector<std::map<int, QString>> documents;
    for (const PrintoutDocument &document : printout.documents()) {
        documents.emplace_back();
        for (const PrintoutPage &page : document.pages) {
            EXPECT_TRUE(fitsOneSheet(page.file)) << page.file;
            // Justified text followed by <BR> in the same line of the file would have its words
            // pulled apart up to the margin.
            static const QRegularExpression spreadLine("text-align:justify[^\n]*<BR>");
            EXPECT_FALSE(pageText(page.file).contains(spreadLine)) << "words are spread over a line that ends early";
            // merge keeps what is already there: if a number came again on a later page, the first
            // value would stay.
            documents.back().merge(boxesOf(page.file));
        }
    }
    return documents;
}

// For text outside numbered boxes: one page of the first document, counted from 1, with tags
// removed and white space reduced to single spaces, so a sentence is found even when it runs over
// several lines.
QString page(int kind, const Registrant &registrant, const Row &answers, size_t number)
{
    Printout printout(kind);
    printout.noPictures = true;
    printRegistrationForm(printout, registrationValues(registrant, answers, QDate(2014, 5, 6)));
    return plainText(pageText(printout.documents()[0].pages[number - 1].file)).simplified();
}

} // namespace

/// The default accounts come first, then the others that are to be printed; what the form has no room for goes on
/// attachments.
TEST(RegistrationForms, SpreadAccountsOverFormAndAttachments)
{
    struct Case {
        std::initializer_list<const char *> accounts;
        int kind, first; ///< box of the first bank
        std::vector<QString> banks;
        QString attachments;
    };
    // NIP-1 has room for three accounts and NIP-2 for two. Of C, A, D and E, the default A moves
    // to the front and E goes on one attachment. D is dropped because it isn't to be printed, yet
    // A in the last case stays, as it is a default account.
    for (const Case &c : {Case{{"C", "*A", "D", "E"}, PrintKind::Nip1, 64, {"A", "C", "D"}, "1"},
                          {{"C", "D!"}, PrintKind::Nip1, 64, {"C", "", ""}, "0"},
                          {{"*A!", "*B", "C"}, PrintKind::Nip2, 52, {"A", "B"}, "1"}}) {
        const bool person = c.kind == PrintKind::Nip1;
        Registrant registrant = person ? lis() : partnership();
        registrant.accounts = accounts(c.accounts);
        auto boxes = print(c.kind, registrant)[0];
        // An account takes five boxes, so the banks of NIP-1 stand in 64, 69 and 74. A place
        // without an account must be there and be empty.
        for (size_t i = 0; i < c.banks.size(); ++i)
            EXPECT_EQ(boxes[c.first + 5 * int(i)], c.banks[i]) << i;
        EXPECT_EQ(boxes[person ? 122 : 92], c.attachments);
    }
    Registrant many = partnership();
    // The form itself takes A and B, so the attachments begin with C. Ten accounts fit on one,
    // from box 4 to box 49, which leaves M alone on the second.
    many.accounts = accounts({"A", "B", "C-", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M"});
    auto attachments = print(PrintKind::NipB, many);
    ASSERT_EQ(attachments.size(), 2u);
    EXPECT_EQ(attachments[0][4], "C");
    EXPECT_EQ(attachments[0][7], "[x]") << "closed";
    EXPECT_EQ(attachments[0][49], "L");
    EXPECT_EQ(attachments[1][4], "M");
    EXPECT_EQ(attachments[1][9], "");
}

TEST(RegistrationForms, NumberThePlacesOfAttachments)
{
    Registrant registrant = partnership();
    for (const char *town : {"A", "B", "C", "D", "E", "F", "G", "H", "I", "J"})
        registrant.places.push_back({{"Miejscowość", town}, {"Aktywny", *town != 'B'}, {"Domyslny", *town == 'J'}});
    registrant.places = placesToPrint(registrant.places);
    auto attachments = print(PrintKind::NipC, registrant);
    ASSERT_EQ(attachments.size(), 2u);
    EXPECT_EQ(attachments[0][11], "A") << "the default place stands on the form";
    // Box 15 already belongs to the next place, B, whose activity has ended.
    EXPECT_EQ(attachments[0][15],
              "[ ] 1. prowadzenie działalności pod tym adresem. [x] 2. zakończenie działalności pod tym "
              "adresem.");
    EXPECT_EQ(attachments[0][95], "H");
    EXPECT_EQ(attachments[1][11], "I");
}

/// Of a natural person forms tell what the owner's card says, of others the firm's.
TEST(RegistrationForms, NameWhoPaysTheTaxes)
{
    // Each row gives a form, a box and what it must show for the person and for the partnership.
    // VAT-Z adds the date of birth to a person's name, UPL-1 doesn't.
    for (const auto &[kind, box, person, firm] : {std::tuple(PrintKind::VatR, 1, "525", "222"),
                                                  {PrintKind::VatR, 22, "Gdynia", "Sopot"},
                                                  {PrintKind::VatZ, 6, "Lis, Anna, 17-05-1970", "LIS I RAK"},
                                                  {PrintKind::VatZ, 14, "Gdynia", "Sopot"},
                                                  {PrintKind::Upl1, 4, "Lis, Anna", "LIS I RAK"}}) {
        EXPECT_EQ(print(kind, lis())[0][box], person) << kind << ' ' << box;
        EXPECT_EQ(print(kind, partnership())[0][box], firm) << kind << ' ' << box;
    }
}

TEST(RegistrationForms, PrintOnlyWhatWasAnswered)
{
    const Row first = {{"RGPrzeznaczenieForm", 0}}; // all about changes can't be answered then
    EXPECT_EQ(print(PrintKind::Nip1, lis(), first)[0][6], "[x] 1. nie [ ] 2. tak");
    const Row moved = {{"RGPrzeznaczenieForm", 1},
                       {"CheckBoxZmianaWlasNaczel", true},
                       {"edPoprzedniNaczelnikUS", "Wola"},
                       {"chk9", true}};
    auto boxes = print(PrintKind::Nip1, lis(), moved)[0];
    EXPECT_EQ(boxes[6], "[ ] 1. nie [x] 2. tak");
    EXPECT_EQ(boxes[7], "Wola");
    // The answer chk9 ticks only the mark with its own number, not its neighbours.
    EXPECT_TRUE(boxes[21].startsWith("[ ]8 [x]9 [ ]10")) << boxes[21].toStdString();

    // One answer for the year serves two places, and it is printed only where the period beside it
    // was answered too: here the month, not the quarter.
    auto vat = print(PrintKind::VatR, lis(), {{"edtMPRok", "2014"}, {"edtMPMiesiac", "5"}})[0];
    EXPECT_EQ(vat[41], "") << "a year without its quarter";
    EXPECT_EQ(vat[43], "2014");
}

/// Who has a tax number is known by it; the other kind of number is crossed out.
TEST(RegistrationForms, NameTheAttorney)
{
    // The tax number goes first, the PESEL stands in when it is empty, and with neither the box
    // stays empty.
    for (const auto &[nip, pesel, value] :
         {std::tuple("526", "700517", "526"), {"", "700517", "700517"}, {"", "", ""}}) {
        auto boxes = print(PrintKind::Upl1, lis(), {{"eNIP", nip}, {"ePESEL", pesel}})[0];
        EXPECT_EQ(boxes[18], value);
    }
    EXPECT_TRUE(
        page(PrintKind::Opl1, lis(), {{"eDataEnd", QDate(2014, 5, 31)}}, 2).contains("że z dniem 31-05-2014 odwołuję"));
    // Without a date the sentence keeps a dotted line to be filled in by hand.
    EXPECT_TRUE(page(PrintKind::Opl1, lis(), {}, 2).contains("że z dniem .................. odwołuję"));
}

/// An owner without a firm of his own registers as himself, whichever firm is open.
TEST(RegistrationForms, EnterAnOwnerIntoTheRegister)
{
    Registrant registrant = lis();
    // The Polish citizenship has a check mark of its own; what else is listed goes after "Inne".
    registrant.owner->set("Obywatelstwo", "Polskie, niemieckie");
    const Row answers = {{"chkNazwaSkrocona", true}, {"chkRachunekFirmowy", true}, {"chkFormaPodatku", true}};
    registrant.accounts = accounts({"A"});
    EXPECT_TRUE(page(PrintKind::Ceidg1, registrant, answers, 2).contains("07. Nazwa skrócona: LIS"));
    EXPECT_TRUE(page(PrintKind::Ceidg1, registrant, answers, 1).contains("[x] polskie Inne: niemieckie"));
    EXPECT_TRUE(page(PrintKind::Ceidg1, registrant, answers, 4).contains("(oddziału): A"));
    registrant.firm.set({{"Nazwa 1", QVariant()}, {"Nazwa 2", QVariant()}}); // its name for transfers was deleted
    EXPECT_TRUE(page(PrintKind::Ceidg1, registrant, answers, 4).contains("(oddziału): A"));
    // The account is still printed without the firm's name for transfers, and its absence adds
    // nothing to the list of gaps.
    EXPECT_EQ(missingData(PrintKind::Ceidg1, registrationValues(registrant, answers, QDate(2014, 5, 6))).size(), 1);
    // Now the answers still ask for a short name and an account, but no firm can supply them. The
    // name stays blank, the missing account is reported, and the form of taxation is still ticked.
    registrant.firm = {};
    registrant.accounts.clear();
    registrant.ownFirm = false;
    EXPECT_TRUE(page(PrintKind::Ceidg1, registrant, answers, 2).contains("07. Nazwa skrócona: [ ] 08."));
    EXPECT_TRUE(page(PrintKind::Ceidg1, registrant, answers, 3).contains("[x] 1. na zasadach ogólnych"));
    EXPECT_THAT(missingData(PrintKind::Ceidg1, registrationValues(registrant, answers, QDate(2014, 5, 6))),
                ElementsAre("Nieokreślony urząd skarbowy", "Brak rachunku firmowego"));
}

TEST(RegistrationForms, SayWhichAccountsTheRegisterHasNoRoomFor)
{
    Registrant registrant = lis();
    // The attachment starts with the second account, B, and has room for four. Five accounts
    // therefore fit exactly, while a sixth ticks the continuation mark and adds one entry to the
    // missing data.
    registrant.accounts = accounts({"A", "B", "C", "D", "E"});
    print(PrintKind::CeidgRB, registrant);
    const QString last = "5. Likwidacja [ ] [ ] Kontynuacja w załączniku CEIDG-RB 06.";
    EXPECT_TRUE(page(PrintKind::CeidgRB, registrant, {}, 1).contains("(oddziału): B 3."));
    EXPECT_TRUE(page(PrintKind::CeidgRB, registrant, {}, 1).contains("[ ] Kontynuacja"));
    EXPECT_TRUE(missingData(PrintKind::CeidgRB, registrationValues(registrant, {}, QDate())).isEmpty());
    registrant.accounts = accounts({"A", "B", "C", "D", "E", "F"});
    EXPECT_TRUE(page(PrintKind::CeidgRB, registrant, {}, 1).contains("[x] Kontynuacja"));
    EXPECT_EQ(missingData(PrintKind::CeidgRB, registrationValues(registrant, {}, QDate())).size(), 1);
}

TEST(RegistrationForms, AskOnceForWhatTheCardsLack)
{
    Row values = registrationValues(lis(), {}, QDate(2014, 5, 6));
    // Each form asks only for what it prints: VAT-Z needs the tax office, NIP-1 also two dates
    // from the owner's addresses. ElementsAre fixes the order and allows no repeats.
    EXPECT_THAT(missingData(PrintKind::VatZ, values), ElementsAre("Nieokreślony urząd skarbowy"));
    EXPECT_THAT(missingData(PrintKind::Nip1, values),
                ElementsAre("Nieokreślony urząd skarbowy",
                            "Nieokreślone pole \"Data zamieszkania\" w adresie zamieszkania właściciela",
                            "Nieokreślone pole \"Data zameldowania\" w adresie zameldowania właściciela"));
}

TEST(WholeAccountNumber, HasItsCheckDigitsOnce)
{
    const char *whole = "61 1090 1014 0000 0712 1981 2874";
    // A Polish number has 26 digits, the first two being check digits. With 24 digits they are
    // worked out and put in front, here 61; with 26 they are verified, and the number is only
    // grouped. Numbers with wrong check digits or from another country come back as typed.
    for (const auto &[typed, shown] : {std::pair(whole, whole),
                                       {"61109010140000071219812874", whole},
                                       {"10901014-0000071219812874", whole},
                                       {"DE89370400440532013000", "DE89370400440532013000"},
                                       {"62109010140000071219812874", "62109010140000071219812874"}, // mistyped
                                       {"", ""}})
        EXPECT_EQ(wholeAccountNumber(typed), shown) << typed;
}
