// How letters look on paper, until the user changes it, and their printing.

#include "base/amounttext.h"
#include "base/formats.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "settlements/dtmpisma.h"
#include "templates/documents.h"
#include <map>

using enum LetterKind;

namespace {

/// A column of the list in a letter: its title, and what stands in each row and below.
struct Column {
    const char *title, *cell, *sum;
};

/// What the standard layout of a kind says.
struct LetterText {
    const char *opening;
    const char *group; ///< of data, whose rows it lists
    std::vector<Column> columns;
    QStringList closing;
};

const char account[] = "<P>Rachunek bankowy: #AON##Rachunek##AOF#</P>";
const char payTo[] = "<P>Termin zapłaty: #AON##Termin##AOF#<BR>Rachunek bankowy: #AON##Rachunek##AOF#</P>";
const char signature[] = R"(<P align="right"><BR><BR>.........................................<BR>podpis</P>)";

const LetterText &textOf(LetterKind kind)
{
    static const Column number{"Nr dokumentu", "#WDK_Nr_dokumentu#", ""},
        issued{"Data wystawienia", "#WDK_Data_wystawienia#", ""}, due{"Termin płatności", "#WDK_Termin#", ""},
        days{"Dni zwłoki", "#WDK_Dni_zwłoki#", ""}, amount{"Kwota #Waluta#", "#WDK_Kwota#", "#SUM WDK_Kwota#"},
        rates{"Stawka %", "#WDK_Stawka_%#", ""}, interest{"Odsetki #Waluta#", "#WDK_Odsetki#", "#SUM WDK_Odsetki#"};
    static const LetterText texts[]{
        {"Uprzejmie przypominamy o zapłacie następujących należności:",
         "Windykacja",
         {number, issued, due, days, amount},
         {"<P>Razem do zapłaty: #AON##Kwota# #Waluta##AOF#</P>", payTo,
          "<P>Jeżeli zapłata została już dokonana, prosimy uznać to pismo za nieaktualne.</P>", signature}},
        {"Wzywamy do zapłaty następujących należności w ciągu #Dni# dni od otrzymania tego pisma:",
         "Windykacja",
         {number, issued, due, days, amount, interest},
         {"<P>Razem do zapłaty z odsetkami na dzień #Data#: #AON##Razem# #Waluta##AOF# (#Słownie#)</P>", account,
          "<P>W razie braku zapłaty w tym terminie skierujemy sprawę na drogę postępowania sądowego, co narazi Państwa "
          "na dodatkowe koszty. To wezwanie jest próbą pozasądowego rozwiązania sporu.</P>",
          signature}},
        {"Obciążamy Państwa odsetkami za opóźnienie w zapłacie następujących należności:",
         "Windykacja",
         {number, amount, due, {"Data zapłaty", "#WDK_Data_zapłaty#", ""}, days, rates, interest},
         {"<P>Razem odsetki do zapłaty: #AON##Odsetki# #Waluta##AOF# (#Słownie#)</P>", payTo, signature}},
        {"Prosimy o potwierdzenie salda na dzień #Data#:",
         "Płatność (potw.sald)",
         {{"Nr dokumentu", "#PLAT_Nr_dokumentu#", ""},
          {"Data wystawienia", "#PLAT_Data_wystawienia#", ""},
          {"Termin płatności", "#PLAT_Termin#", ""},
          {"Na naszą korzyść #Waluta#", R"~(#IF PLAT_Strona="Wn (+)"##PLAT_Kwota##ENDIF#)~", ""},
          {"Na Państwa korzyść #Waluta#", R"~(#IF PLAT_Strona="Wn (+)"##ELSE##PLAT_Kwota##ENDIF#)~", ""}},
         {"<P>Saldo: #AON##Kwota# #Waluta##AOF# #NaKorzyść#</P>", signature, "<HR>",
          "<P>Saldo zgodne / niezgodne *) z powodu: "
          "...............................................................</P>",
          R"(<P align="right"><BR><BR>.........................................<BR>data i podpis kontrahenta</P>)",
          "<P>#SON#*) niepotrzebne skreślić#SOF#</P>"}},
        {"Zawiadamiamy o potrąceniu następujących wierzytelności:",
         "Windykacja",
         {{"Nasza należność", "#WDK_Nr_dokumentu#", ""},
          {"z dnia", "#WDK_Data_wystawienia#", ""},
          {"Państwa należność", "#WDK_Nr_dok._przeciwnego#", ""},
          {"z dnia", "#WDK_Data_dok._przeciwnego#", ""},
          {"Potrącono #Waluta#", "#WDK_Kwota#", "#SUM WDK_Kwota#"}},
         {"<P>Wierzytelności umorzyły się wzajemnie do wysokości wierzytelności niższej (art. 498 i 499 Kodeksu "
          "cywilnego).</P>",
          "<P>Z tych dokumentów pozostaje: #AON##Pozostaje# #Waluta##AOF# #NaKorzyść#</P>", signature}},
        {"Stwierdzamy, że przewidywane koszty procesowe i egzekucyjne związane z dochodzeniem następujących "
         "wierzytelności są równe albo wyższe od ich kwoty:",
         "Windykacja",
         {number, issued, due, days, amount},
         {"<P>Kwota wierzytelności: #AON##Kwota# #Waluta##AOF#<BR>Przewidywane koszty: #AON##Koszty# #Waluta##AOF#</P>",
          signature}},
    };
    return texts[int(kind)];
}

class LetterDocument : public TMKL {
public:
    explicit LetterDocument(const LetterKindFacts &facts)
        : TMKL(facts.printout, facts.name, "_wdk" + QString::number(int(facts.kind)),
               {.leftMargin = 15, .rightMargin = 15, .fontSize = 11}),
          m_facts(facts)
    {
        for (const auto &[tag, description] : std::initializer_list<std::pair<const char *, const char *>>{
                 {"#Numer#", "Numer pisma"},
                 {"#Data#", "Data wystawienia"},
                 {"#Termin#", "Termin zapłaty"},
                 {"#Dni#", "Dni na zapłatę"},
                 {"#Adresat#", "Nazwa i adres adresata"},
                 {"#NIPAdresata#", "NIP adresata"},
                 {"#Waluta#", "Waluta kwot"},
                 {"#Kwota#", "Suma kwot"},
                 {"#Odsetki#", "Suma odsetek"},
                 {"#Razem#", "Kwota z odsetkami"},
                 {"#Słownie#", "To, co jest do zapłaty, słownie"},
                 {"#Koszty#", "Przewidywane koszty dochodzenia"},
                 {"#Pozostaje#", "Co pozostaje po kompensacie"},
                 {"#NaKorzyść#", "Na czyją korzyść jest saldo"},
                 {"#Rachunek#", "Rachunek bankowy firmy"}})
            AddTag(tag, description);
    }

protected:
    QStringList Body() const override
    {
        const LetterText &text = textOf(m_facts.kind);
        QString titles, cells, sums;
        int unsummed = 0;
        for (const Column &column : text.columns) {
            const QString cell = column.cell;
            const bool number = *column.sum || cell.contains("Kwota") || cell.contains("Dni");
            titles += "<TD>" + QString(column.title) + "</TD>";
            cells += (number ? R"(<TD align="right">)" : "<TD>") + cell + "</TD>";
            if (*column.sum || !sums.isEmpty())
                sums += R"(<TD align="right">)" + QString(column.sum) + "</TD>";
            else
                ++unsummed;
        }
        QStringList lines{R"(<TABLE width="100%"><TR valign="top">)",
                          R"(  <TD width="55%">#AON##F_Pełna_nazwa##AOF#<BR>NIP: #F_NIP#</TD>)",
                          R"(  <TD align="right">)" + townAndDate("#Data#") + "<BR>#OryginałKopia#</TD>",
                          "</TR></TABLE>",
                          "",
                          R"(<TABLE width="100%"><TR valign="top">)",
                          R"(  <TD width="55%"></TD><TD>#AON##Adresat##AOF#)",
                          R"(  #IF NIPAdresata=""##ELSE#<BR>NIP: #NIPAdresata##ENDIF#</TD>)",
                          "</TR></TABLE>",
                          "",
                          R"(<H2 align="center">#TytułDokumentu#<BR>nr #Numer#</H2>)",
                          "",
                          "<P>" + QString(text.opening) + "</P>",
                          R"(<TABLE width="100%" border="1" cellspacing="0" cellpadding="3">)",
                          R"(  <TR #bgJasny# align="center">)" + titles + "</TR>",
                          "  #LOOP " + QString(text.group) + "#",
                          "  <TR>" + cells + "</TR>",
                          "  #ENDLOOP#"};
        if (!sums.isEmpty())
            lines << QString(R"(  <TR><TD colspan="%1" align="right">#AON#Razem#AOF#</TD>)").arg(unsummed) + sums
                    + "</TR>";
        return lines + QStringList{"</TABLE>"} + text.closing;
    }

    void FillTags() override
    {
        const QzTable &letter = dataModule<TdtmPisma>().tblPisma;
        if (!letter.active() || letter.isEmpty())
            return; // the layout is only looked at
        const int currency = letter["@IWaluta"].asInteger();
        const QString code = isForeignCurrency(currency) ? dataModule<TdtmWaluty>().CodeOf(currency) : "zł";
        const QDate day = letter["Data"].asDate(), due = letter["Termin"].asDate();
        const Currency amount = letter["Kwota"].asCurrency(), interest = letter["Odsetki"].asCurrency();
        const Currency remains = letter["Pozostaje"].asCurrency();
        const bool note = m_facts.kind == InterestNote;
        const Currency balance = m_facts.kind == Compensation ? remains : amount;
        SetTagValue("#Numer#", letter["Numer"].asString());
        SetTagValue("#Data#", formatDate(day));
        SetTagValue("#Termin#", formatDate(due));
        SetTagValue("#Dni#", due.isValid() ? int(day.daysTo(due)) : 0);
        SetTagValue("#Adresat#", Html::lines(letter["Dane"].asString().trimmed()));
        SetTagValue("#NIPAdresata#", letter["Nip"].asString());
        SetTagValue("#Waluta#", code);
        SetTagValue("#Kwota#", formatAmount(m_facts.kind == Balance ? amount.abs() : amount));
        SetTagValue("#Odsetki#", formatAmount(interest));
        SetTagValue("#Razem#", formatAmount(amount + interest));
        SetTagValue("#Słownie#", inWords(note ? interest : amount + interest, code));
        SetTagValue("#Koszty#", formatAmount(letter["Koszty"].asCurrency()));
        SetTagValue("#Pozostaje#", formatAmount(remains.abs()));
        const QString favour = balance > 0 ? "na naszą korzyść" : "na Państwa korzyść";
        SetTagValue("#NaKorzyść#", balance.isZero() ? QString() : favour);
        SetTagValue("#Rachunek#", letter["Konto"].asString(), "................................................");
    }

private:
    static QString inWords(Currency amount, const QString &code)
    {
        return code == "zł" ? CurrencyInWords(Words::Zloty, amount)
                            : CurrencyInWords(Words::Hundredths, amount) + ' ' + code;
    }

    const LetterKindFacts &m_facts;
};

} // namespace

void registerLetterLayouts()
{
    for (const LetterKindFacts &facts : letterKinds())
        RegisterDocument(std::make_shared<LetterDocument>(facts));
}

/// The one that the kind's definition names, or else the active one.
static Layout layoutOf(const LetterKindFacts &facts, int definition)
{
    const auto document = findDocument(facts.printout);
    document->WriteStandardLayout();
    const QString choice =
        database().value(R"(SELECT "Makieta" FROM firm."DOCTYPE" WHERE "@I"=?1)", {definition}).toString();
    return document->load(choice.isEmpty() ? activeLayoutFile(facts.printout) : chosenLayout(facts.printout, choice));
}

Printout TdtmPisma::print(const QList<int> &letters)
{
    constexpr int series = 774;
    tblPisma.EnsureOpen();
    tblPismaPoz.EnsureOpen();
    const FilteredMeanwhile all(tblPisma, {});
    std::optional<Printout> printout;
    std::map<std::pair<LetterKind, int>, Layout> layouts; ///< by kind and definition
    Progress progress(20, int(letters.size()), "Seryjny wydruk dokumentów", "Przygotowanie");
    for (const int key : letters) {
        progress.step();
        if (!tblPisma.Locate("@I", {key}))
            continue;
        const LetterKindFacts &facts = factsOf(LetterKind(tblPisma["Rodzaj"].asInteger()));
        const auto document = findDocument(facts.printout);
        const std::pair form(facts.kind, tblPisma["@IDef"].asInteger());
        if (!layouts.contains(form))
            layouts.emplace(form, layoutOf(facts, form.second));
        const Layout &layout = layouts.at(form);
        const QList<Html> copies =
            facts.kind == Balance ? copyMarks(Copies::OriginalAndCopy) : QList<Html>{copyMarks(Copies::Original)};
        if (!printout && letters.size() > 1) {
            printout.emplace(series, layout.page);
            printout->settings = printout->defaults;
            printout->frame.header = layout.header;
            printout->frame.numberDocuments = true; // each goes to somebody else
            printout->recipients = "kontrahentów";
        }
        if (printout)
            document->addTo(*printout, layout, &tblPisma, copies);
        else
            printout = document->Render(layout, &tblPisma, copies);
        PrintoutDocument &added = printout->document(int(printout->documents().size()));
        added.title = QString(facts.name) + " nr " + tblPisma["Numer"].asString();
        added.name = added.title + ' ' + session().firm().name.trimmed();
        for (const auto &[code, mail] :
             rowsOf<QString, QString>(R"(SELECT "Skrot","E-mail" FROM )" + sqlNameOf("KONTRAH") + R"( WHERE "@I"=?1)",
                                      {tblPisma["@IKontrah"].value()})) {
            added.contractorCode = code;
            added.mailAddress = mail;
        }
    }
    if (!printout)
        throw Error("Nie znaleziono pisma do wydrukowania.");
    return std::move(*printout);
}
