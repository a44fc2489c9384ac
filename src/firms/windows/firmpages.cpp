#include "firms/windows/firmpages.h"

#include "engine/catalogue.h"
#include "ui/dateedit.h"
#include "ui/dbcontrols.h"
#include "ui/lookupcombo.h"
#include <QGridLayout>
#include <QLabel>

namespace {

/// Places of the pages' parts, one under the other.
QWidget *column(const QList<QWidget *> &parts)
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    for (QWidget *part : parts)
        layout->addWidget(part);
    layout->addStretch();
    return page;
}

QWidget *beside(QWidget *left, QWidget *right)
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(left);
    layout->addWidget(right);
    return row;
}

QWidget *memo(DataSource &source, const QString &field, int lines)
{
    auto *control = new DBMemo(source, field);
    if (lines > 0)
        control->setMinimumHeight(control->fontMetrics().lineSpacing() * lines + 12);
    return control;
}

} // namespace

QWidget *FirmPages::makeControl(const Entry &entry)
{
    const TableDef &table = *Catalogue::instance().find("FIRM");
    const ColumnDef *column = table.column(entry.field);
    if (!column) { // a lookup
        auto *combo = new QzDBLookupComboBox(m_firm, entry.field);
        combo->Kartoteka = false;
        return combo;
    }
    if (column->type == FieldType::Boolean)
        return new DBCheckBox(m_firm, entry.field, entry.label);
    if (column->type == FieldType::Date)
        return new QzDBDate(m_firm, entry.field);
    if (!column->values.isEmpty()) {
        auto *combo = new QzDBComboBox(m_firm, entry.field);
        combo->SetItems(column->values); // in the order of the stored numbers
        combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        qsizetype longest = 4;
        for (const QString &text : column->values)
            longest = std::max(longest, text.size());
        combo->setMinimumContentsLength(int(std::min<qsizetype>(longest, 34)));
        return combo;
    }
    auto *edit = new QzDBEdit(m_firm, entry.field);
    edit->FirstLetterBig =
        column->type == FieldType::Text && !QString(entry.field).contains("mail", Qt::CaseInsensitive);
    return edit;
}

QWidget *FirmPages::fields(const QList<Entry> &entries, int columns, const QString &title)
{
    QWidget *box = title.isEmpty() ? new QWidget : new QGroupBox(title);
    auto *layout = new QGridLayout(box);
    if (title.isEmpty())
        layout->setContentsMargins({});
    const int rows = (int(entries.size()) + columns - 1) / columns;
    for (int i = 0; i < entries.size(); ++i) {
        const Entry &entry = entries[i];
        QWidget *control = makeControl(entry);
        control->setToolTip(entry.hint);
        m_controls.insert(entry.field, control);
        const int row = i % rows;
        const int place = i / rows * 2;
        if (dynamic_cast<DBCheckBox *>(control)) {
            layout->addWidget(control, row, place, 1, 2);
            continue;
        }
        auto *label = new QLabel(entry.label);
        label->setBuddy(control);
        layout->addWidget(label, row, place);
        layout->addWidget(control, row, place + 1);
    }
    for (int i = 0; i < columns; ++i)
        layout->setColumnStretch(i * 2 + 1, 1);
    return box;
}

QWidget *FirmPages::data()
{
    auto *name = new QGroupBox("Nagłówek dokumentów (pełna nazwa)");
    auto *layout = new QVBoxLayout(name);
    QWidget *lines = memo(m_firm, "NazwaPelna", 5);
    m_controls.insert("NazwaPelna", lines);
    layout->addWidget(lines);
    QWidget *page =
        column({name,
                fields({{"&NIP:", "NIP"},
                        {"&REGON:", "Regon"},
                        {"&Data rozp.działaln.:", "Data rozp. działalności", "Data rozpoczęcia działalności"},
                        {"Płatnik &Vat", "EnableVat",
                         "Pole tylko do odczytu, pokazuje ostatnią wartość określoną na zakładce Ustawienia-Vat w "
                         "tabelce Parametry"},
                        {"Zakład Pracy Chronionej", "ZPCHR"},
                        {"Rodzaj podatnika:", "RodzajPodatnika"},
                        {"Rozliczenia:", "Ksiegowosc"}},
                       2)});
    static_cast<QBoxLayout *>(page->layout())->setStretch(0, 1);
    return page;
}

QWidget *FirmPages::transfers()
{
    QWidget *page = column({fields({{"", "Nazwa 1"}, {"", "Nazwa 2"}}, 1, "&Nazwa i adres do przelewów")});
    for (const char *line : {"Nazwa 1", "Nazwa 2"}) { // as banks print them
        QFont font("Courier New");
        font.setStyleHint(QFont::Monospace);
        control(line)->setFont(font);
        control(line)->setMinimumWidth(QFontMetrics(font).averageCharWidth() * 55 + 16);
    }
    return page;
}

QWidget *FirmPages::address()
{
    return column({fields({{"&Kraj:", "Kraj"},
                           {"Miejscowość:", "Miejscowosc"},
                           {"Gmina:", "Gmina"},
                           {"Powiat:", "Powiat"},
                           {"Województwo:", "Województwo"},
                           {"Ulica:", "Ulica"},
                           {"Nr domu:", "Nr domu_7"},
                           {"lokalu:", "Nr lokalu_7"},
                           {"Kod pocztowy:", "Kod pocztowy"},
                           {"Poczta:", "Poczta"},
                           {"Telefon:", "Telefon"},
                           {"Fax:", "Fax"},
                           {"E-mail:", "Email"},
                           {"Sąd gospodarczy:", "SadGospodarczy"},
                           {"Data:", "Data", "Adres ważny od tej daty"},
                           {"Urząd skarbowy:", "UrzadSkarbowy"}},
                          2)});
}

QWidget *FirmPages::others()
{
    return column(
        {fields({{"Data REGON:", "Data REGON", "Data otrzymania REGON"},
                 {"Data NIP:", "Data NIP", "Data otrzymania NIP"},
                 {"Nazwa org.rejestr.:", "OrganRejestrowy"},
                 {"Nazwa rejestru:", "NazwaRejestru"},
                 {"Data rejestracji:", "DataRejestracji"},
                 {"Numer w rejestrze:", "NumerWRejestrze"},
                 {"Rodzaj działaln.:", "RodzajDzialalnosci"},
                 {"Miejsce działaln.:", "MiejsceDzialalnosci"},
                 {"Kod PKD:", "EKD"},
                 {"Siedz.Sądu Pracy:", "Siedz. Sądu Pracy"},
                 {"Siedz.Kom.Pojedn.:", "Siedz. Kom. Pojedn."},
                 {"Pełna nazwa:", "NazwaPelnaPIT", "Pełna nazwa podstawiana na PIT-ach"},
                 {"Forma prawna:", "SzFormaPrawna", "Szczególna forma prawna drukowana na NIP-2"},
                 {"E-mail do informacji o pod.:", "EMailInfoPodat",
                  "Adres, na który biuro rachunkowe wysyła informacje o podatkach. W przypadku spółek trafiają tam "
                  "informacje o wszystkich wspólnikach."}},
                2),
         beside(fields({{"Imię:", "Imię os. reprez."},
                        {"Nazwisko:", "Nazwisko os. reprez."},
                        {"Adres koresp.:", "AdresKOsReprez"},
                        {"NIP:", "NIPOsReprez"}},
                       2, "Osoba reprezentująca"),
                fields({{"Imię:", "Imię os. (PIT)"}, {"Nazwisko:", "Nazwisko os. (PIT)"}}, 1,
                       "Osoba wypełniająca deklaracje VAT"))});
}

QWidget *FirmPages::office()
{
    return column({fields({{"&Prow.dokument.rach.:", "B Dokumentacja", "Prowadzenie dokumentacji rachunkowej"},
                           {"Biuro rachunkowe:", "B Firma"},
                           {"NIP:", "B NIP", "NIP biura rachunkowego lub innego podmiotu"},
                           {"Nazwa:", "B Nazwa", "Nazwa pełna / Nazwisko i imię"},
                           {"Kraj:", "B Kraj"},
                           {"Miejscowość:", "B Miejscowosc"},
                           {"Gmina:", "B Gmina"},
                           {"Powiat:", "B Powiat"},
                           {"Województwo:", "B Województwo"},
                           {"Ulica:", "B Ulica"},
                           {"Nr domu:", "B Nr domu_7"},
                           {"lokalu:", "B Nr lokalu_7"},
                           {"Kod pocztowy:", "B Kod pocztowy"},
                           {"Poczta:", "B Poczta"},
                           {"Telefon:", "B Telefon"},
                           {"Fax:", "B Fax"},
                           {"E-mail:", "B Email"}},
                          2)});
}

QWidget *FirmPages::ledgerSettings()
{
    return column({fields({{"W &roku:", "W roku"},
                           {"W &miesiącu:", "WMiesiacu"},
                           {"Pierwsza &strona:", "Pierwsza strona"},
                           {"Pierwszy wpis:", "Pierwszy wpis"}},
                          2, "BO"),
                   fields({{"Kontrahenci / Zdarzenia", "KontrGlobal"}, {"Kontrakty", "KontraktGlobal"}}, 2,
                          "Biblioteki globalne"),
                   fields({{"Miesięczna numeracja wpisów", "LpMonthly"}})});
}

QWidget *FirmPages::otherSettings()
{
    return column(
        {fields({{"Podpowiadać nr ewid. jako KST/Grupa/Nr kolejny", "@STAutoNrEwid"},
                 {"Oddzielna amortyzacja podatkowa", "OddzielnaAmortyzacja"}},
                1, "Środki trwałe"),
         beside(fields({{"Włączona", "KasaWlaczona"}, {"Godziny", "KasaGodziny"}}, 1, "Kasa/Bank"),
                fields({{"Włączona", "WindykacjaWlaczona"}}, 1, "Windykacja")),
         fields({{"Import z programu:", "@ImportDok",
                  "Określa z jakiego programu importowane są dokumenty sprzedaży i zakupu"},
                 {"Identyfikacja:", "ImportIdent", "Sposób rozpoznawania importowanych kontrahentów"}},
                1, "Import"),
         fields({{"Minimalna wartość odsetek:", "MinOdsetki"}, {"Pełna nazwa urzędu skarb.", "@USFullName"}})});
}

QWidget *FirmPages::notes()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    QWidget *notes = memo(m_firm, "Notatki", 0);
    notes->setToolTip("Notatki (dla naszej wygody - nigdzie nie drukowane)");
    layout->addWidget(notes);
    return page;
}
