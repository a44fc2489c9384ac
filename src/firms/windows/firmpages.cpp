/*
 * Builds the tabs of the firm card from lists of entries, each giving a caption, a field name and
 * sometimes a hint. The page methods hand their lists to fields, which makes a titled or plain
 * block, and stack the blocks with column or set them side by side with beside. All the controls
 * are made through the one m_fields, so control can find one by its field name, but only after the
 * page holding it has been built.
 */
#include "firms/windows/firmpages.h"

#include "engine/catalogue.h"
#include "ui/controls/entryparts.h"
#include <QBoxLayout>
#include <QGroupBox>

// The catalogue has to know FIRM before this runs, since the result of find is dereferenced at
// once.
FirmPages::FirmPages(DataSource &firm) : m_fields(firm, *Catalogue::instance().find("FIRM"))
{
}

// Passing m_fields along is what makes the new controls reachable through control afterwards;
// transfers depends on that.
QWidget *FirmPages::fields(const QList<EntryField> &entries, int columns, const QString &title)
{
    return namesBlock(m_fields, entries, columns, title);
}

QWidget *FirmPages::data()
{
    auto *name = new QGroupBox("Nagłówek dokumentów (pełna nazwa)");
    auto *layout = new QVBoxLayout(name);
    // The caption is empty because the group box around the control already carries the title.
    QWidget *lines = m_fields.make({"", "NazwaPelna"});
    // Keeps the full name at its preferred height at least, so that the block below cannot squeeze
    // it.
    lines->setMinimumHeight(lines->sizeHint().height());
    layout->addWidget(lines);
    QWidget *page =
        column({name,
                fields({{"NIP", "NIP"},
                        {"R&EGON", "Regon"},
                        {"Da&ta rozp.działaln.", "Data rozp. działalności", "Data rozpoczęcia działalności"},
                        {"Płatnik &Vat", "EnableVat",
                         "Pole tylko do odczytu, pokazuje ostatnią wartość określoną na zakładce Ustawienia-Vat w "
                         "tabelce Parametry"},
                        {"Zakład Pracy Chronionej", "ZPCHR"},
                        {"Rodzaj podatnika", "RodzajPodatnika"},
                        {"Rozliczenia", "Ksiegowosc"}},
                       2)});
    // Item 0 is the group with the full name, so it takes the spare height of the page. The cast
    // is unchecked and needs column to lay its page out with a QBoxLayout.
    static_cast<QBoxLayout *>(page->layout())->setStretch(0, 1);
    return page;
}

// The order matters here: the block is built first, and only then can the button go in at position
// 1, right below it, and the two controls be looked up. The button becomes a child of the page;
// stretch 0 and left alignment keep it at its own width.
QWidget *FirmPages::transfers(QWidget *accountsButton)
{
    QWidget *page = column({fields({{"", "Nazwa 1"}, {"", "Nazwa 2"}}, 1, "Na&zwa i adres do przelewów")});
    static_cast<QBoxLayout *>(page->layout())->insertWidget(1, accountsButton, 0, Qt::AlignLeft);
    for (const char *line : {"Nazwa 1", "Nazwa 2"}) { // as banks print them
        QFont font("Courier New");
        // Where "Courier New" is not installed, the hint makes Qt look for another font of fixed
        // width, so the characters still line up.
        font.setStyleHint(QFont::Monospace);
        control(line)->setFont(font);
        // Room for 55 characters plus 16 pixels for the frame and margins: at 8 pixels a character
        // that is 456.
        control(line)->setMinimumWidth(QFontMetrics(font).averageCharWidth() * 55 + 16);
    }
    return page;
}

// The second string of an entry is the key to the column and must be spelled exactly as there,
// which is why "Miejscowosc" stands without Polish letters and "Województwo" with them. Captions
// can be reworded freely. "lokalu" reads on from "Nr domu", so these two entries should stay
// neighbours.
QWidget *FirmPages::address()
{
    return column({fields({{"&Kraj", "Kraj"},
                           {"Miejscowość", "Miejscowosc"},
                           {"Gmina", "Gmina"},
                           {"Powiat", "Powiat"},
                           {"Województwo", "Województwo"},
                           {"Ulica", "Ulica"},
                           {"Nr domu", "Nr domu_7"},
                           {"lokalu", "Nr lokalu_7"},
                           {"Kod pocztowy", "Kod pocztowy"},
                           {"Poczta", "Poczta"},
                           {"Telefon", "Telefon"},
                           {"Fax", "Fax"},
                           {"E-mail", "Email"},
                           {"Sąd gospodarczy", "SadGospodarczy"},
                           {"Data", "Data", "Adres ważny od tej daty"},
                           {"Urząd skarbowy", "UrzadSkarbowy"}},
                          2)});
}

// Some captions repeat, and only the group titles tell the user which person is meant: "Imię" is
// "Imię os. reprez." in one group and "Imię os. (PIT)" in the other. "NIP" here is that of the
// representative, and "Pełna nazwa" is a different field from the full name on the first page.
QWidget *FirmPages::others()
{
    return column(
        {fields({{"Data REGON", "Data REGON", "Data otrzymania REGON"},
                 {"Data NIP", "Data NIP", "Data otrzymania NIP"},
                 {"Nazwa org.rejestr.", "OrganRejestrowy"},
                 {"Nazwa rejestru", "NazwaRejestru"},
                 {"Data rejestracji", "DataRejestracji"},
                 {"Numer w rejestrze", "NumerWRejestrze"},
                 {"Rodzaj działaln.", "RodzajDzialalnosci"},
                 {"Miejsce działaln.", "MiejsceDzialalnosci"},
                 {"Kod PKD", "EKD"},
                 {"Siedz.Sądu Pracy", "Siedz. Sądu Pracy"},
                 {"Siedz.Kom.Pojedn.", "Siedz. Kom. Pojedn."},
                 {"Pełna nazwa", "NazwaPelnaPIT", "Pełna nazwa podstawiana na PIT-ach"},
                 {"Forma prawna", "SzFormaPrawna", "Szczególna forma prawna drukowana na NIP-2"},
                 {"E-mail do informacji o pod.", "EMailInfoPodat",
                  "Adres, na który biuro rachunkowe wysyła informacje o podatkach. W przypadku spółek trafiają tam "
                  "informacje o wszystkich wspólnikach."}},
                2),
         beside(fields({{"Imię", "Imię os. reprez."},
                        {"Nazwisko", "Nazwisko os. reprez."},
                        {"Adres koresp.", "AdresKOsReprez"},
                        {"NIP", "NIPOsReprez"}},
                       2, "Osoba reprezentująca"),
                fields({{"Imię", "Imię os. (PIT)"}, {"Nazwisko", "Nazwisko os. (PIT)"}}, 1,
                       "Osoba wypełniająca deklaracje VAT"))});
}

// Every field name here starts with "B ", while many captions are the same as on the firm's own
// address page. Without the prefix an entry would be tied to the firm's column: "Kraj" is the
// firm's country, "B Kraj" the one on this page.
QWidget *FirmPages::office()
{
    return column({fields({{"Pro&w.dokument.rach.", "B Dokumentacja", "Prowadzenie dokumentacji rachunkowej"},
                           {"Biuro rachunkowe", "B Firma"},
                           {"NIP", "B NIP", "NIP biura rachunkowego lub innego podmiotu"},
                           {"Nazwa", "B Nazwa", "Nazwa pełna / Nazwisko i imię"},
                           {"Kraj", "B Kraj"},
                           {"Miejscowość", "B Miejscowosc"},
                           {"Gmina", "B Gmina"},
                           {"Powiat", "B Powiat"},
                           {"Województwo", "B Województwo"},
                           {"Ulica", "B Ulica"},
                           {"Nr domu", "B Nr domu_7"},
                           {"lokalu", "B Nr lokalu_7"},
                           {"Kod pocztowy", "B Kod pocztowy"},
                           {"Poczta", "B Poczta"},
                           {"Telefon", "B Telefon"},
                           {"Fax", "B Fax"},
                           {"E-mail", "B Email"}},
                          2)});
}

// Each block has its own column count and title. The last one passes neither, so it gets one
// column and no title.
QWidget *FirmPages::ledgerSettings()
{
    return column({fields({{"&W roku", "W roku"},
                           {"W miesią&cu", "WMiesiacu"},
                           {"Pierwsza s&trona", "Pierwsza strona"},
                           {"Pierwszy wpis", "Pierwszy wpis"}},
                          2, "BO"),
                   fields({{"Kontrahenci / Zdarzenia", "KontrGlobal"}, {"Kontrakty", "KontraktGlobal"}}, 2,
                          "Biblioteki globalne"),
                   fields({{"Miesięczna numeracja wpisów", "LpMonthly"}})});
}

// The "@" in three of the names is part of the key that is looked up and has to stay. "Włączona"
// occurs twice side by side, for "KasaWlaczona" and for "WindykacjaWlaczona", and the group titles
// tell them apart.
QWidget *FirmPages::otherSettings()
{
    return column(
        {fields({{"Podpowiadać nr ewid. jako KST/Grupa/Nr kolejny", "@STAutoNrEwid"},
                 {"Oddzielna amortyzacja podatkowa", "OddzielnaAmortyzacja"}},
                1, "Środki trwałe"),
         beside(fields({{"Włączona", "KasaWlaczona"}, {"Godziny", "KasaGodziny"}}, 1, "Kasa/Bank"),
                fields({{"Włączona", "WindykacjaWlaczona"}}, 1, "Windykacja")),
         fields({{"Import z programu", "@ImportDok",
                  "Określa z jakiego programu importowane są dokumenty sprzedaży i zakupu"},
                 {"Identyfikacja", "ImportIdent", "Sposób rozpoznawania importowanych kontrahentów"}},
                1, "Import"),
         fields({{"Minimalna wartość odsetek", "MinOdsetki"}, {"Pełna nazwa urzędu skarb.", "@USFullName"}}, 2)});
}

QWidget *FirmPages::notes()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    // As the only item of the layout the notes get the whole page. With no caption, the hint is
    // what tells the user that they are not printed.
    layout->addWidget(m_fields.make({"", "Notatki", "Notatki (dla naszej wygody - nigdzie nie drukowane)"}));
    return page;
}
