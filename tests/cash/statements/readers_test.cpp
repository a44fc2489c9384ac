#include "base/errors.h"
#include "cash/statements/filelines.h"
#include "cash/statements/formats.h"
#include "cash/statements/samples.h"
#include "support/day.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

namespace {

QString onOneLine(QString text)
{
    return text.replace("\r\n", "\\n");
}

QString told(const std::function<void()> &action)
{
    try {
        action();
    } catch (const Error &error) {
        return error.message;
    }
    return "nothing";
}

QByteArray mt940(const QByteArray &movements, const QByteArray &end = ":62F:C130115PLN1,00\r\n")
{
    return ":20:130115\r\n:25:PL74114020170000004002300011\r\n:28C:15\r\n" + movements + end;
}

StatementEntry payment(const char *date, Currency amount, const QString &account, const QString &number = {},
                       const QString &texts = {})
{
    return {.date = day(date).startOfDay(), .amount = amount, .account = account, .number = number, .texts = texts};
}

} // namespace

TEST(StatementReaders, ReadWhatBanksWrite)
{
    for (const auto &sample : sampleRows("cases.tsv")) {
        const QString file = sample["file"];
        if (!QFile::exists(SAMPLES "expected/" + file + ".tsv") || sample["outcome"] == "question")
            continue;
        const StatementTarget target{QDate::fromString(sample["from"], Qt::ISODate), sample["account"],
                                     file.section('.', 0, 0)};
        QStringList read, expected;
        for (const StatementEntry &entry :
             statementFormat(sample["system"]).read(sampleFile("files/" + file), target).entries)
            read << QStringList{entry.date.date().toString(Qt::ISODate),
                                entry.amount.toString(),
                                entry.otherSide(),
                                onOneLine(entry.texts),
                                onOneLine(entry.description),
                                entry.number}
                        .join('|');
        for (const auto &row : sampleRows("expected/" + file + ".tsv"))
            expected << QStringList{row["date"],  row["amount"],      row["account"],
                                    row["texts"], row["description"], row["number"]}
                            .join('|');
        EXPECT_THAT(read, testing::UnorderedElementsAreArray(expected)) << file;
    }
}

TEST(StatementReaders, RefuseDamagedFilesWithTheirLine)
{
    const QByteArray account = "\"ACC\",\"1\",\"55 1020 1068 0000 0001 0200 1055\",\"X\",\"PLN\",\"1.00\"\r\n";
    const QByteArray movement = ":61:1301150115CN1,00NTRF\r\nPRZELEW\r\n";
    const QByteArray header = "HDR,20130115,2\r\n", trailer = "999,,200,2\r\n",
                     counted = "\"01\",\"17501312\",\"20130115\",\"X\",\"2\"\r\n",
                     payer = "\"110\",\"20130115\",\"100\",\"\",\"\",\"\",\"41175013120000900000000103\","
                             "\"\",\"\",\"\",\"\",\"X\"\r\n";
    for (const auto &[system, bytes, text] : std::initializer_list<std::tuple<const char *, QByteArray, const char *>>{
             {"Multibank (MT940)", mt940(movement + ":86:020<20A\r\n", ""), "Plik jest niekompletny.\rLinia nr: 6"},
             {"Multibank (MT940)", mt940(movement + ":86:020<20A\r\n", ":20:130116\r\n"), "Linia nr: 7"},
             {"Multibank (MT940)", mt940(movement), "Oczekiwana linia :86:, niepoprawna linia: :62F:"},
             {"Multibank (MT940)", mt940(movement + ":86:020<38114020170000\r\n"), "W bloku :86: brak sekcji <20"},
             {"Multibank (MT940)", mt940(":61:130115X1,00NTRF\r\n"), "Nie można ustalić rodzaju operacji."},
             {"Multibank (MT940)", mt940(":61:130115C\r\n"), "Nie można ustalić kwoty operacji."},
             {"Multibank (MT940)",
              mt940(":60F:C130115PLN5,00\r\n" + movement + ":86:020<20A\r\n", ":62F:C130115PLN7,00\r\n"),
              "Saldo końcowe 7.00 nie wynika z operacji (6.00)"},
             {"Raiffeisen",
              "HDR\r\n\"110\",\"20130115\",\"123.45\",\"\",\"\",\"\",\"41175013120000900000000103\","
              "\"\",\"\",\"\",\"\",\"X\"\r\n",
              "Niepoprawna kwota 123.45"},
             {"VideoTEL", account + "\"TRN\",\"1\",\"8/01/2013\"", "Linia nr: 2"},
             {"VideoTEL", account, "Plik jest niekompletny.\rLinia nr: 1"},
             {"VideoTEL", account + "\"END\",\"1\",\"1.00\"\r\n", "Plik jest niekompletny.\rLinia nr: 2"},
             {"VideoTEL", account + "\"END\",\"0\",\"2.00\"\r\n", "Plik jest niekompletny.\rLinia nr: 2"},
             {"Raiffeisen", header + payer, "Plik jest niekompletny.\rLinia nr: 2"},
             {"Raiffeisen", "HDR\r\n" + payer + trailer, "Plik jest niekompletny.\rLinia nr: 3"},
             {"Raiffeisen", "HDR\r\n\"110\",\"20130115\",\"x\"\r\n", "Linia nr: 2"},
             {"Raiffeisen", counted + "\"02\",\"1\"," + payer, "Plik jest niekompletny.\rLinia nr: 2"},
             {"Raiffeisen", counted + "\"02\",\"1\"," + payer + "\"03\",\"2\"\r\n", "Linia nr: 3"},
             {"Raiffeisen", payer + payer.sliced(3) + payer, "Plik jest niekompletny.\rLinia nr: 2"},
             {"Raiffeisen", payer.trimmed() + ",\"51\"\r\n" + payer, "Plik jest niekompletny.\rLinia nr: 2"},
             {"PBSBank", "\r\n\"03-01-2013\",\"\",\"\",\"1\",\"1,2,3\",\"PLN\",\"\",\"\",\"\",\"\",\"\"\r\n",
              "Niepoprawna kwota 1,2,3\rLinia nr: 2"},
             {"PBSBank", "\"31-12-2009\",\"\",\"\",\"1\",\"1\",\"PLN\",\"\",\"\",\"\",\"\",\"\"\r\n",
              "Niepoprawny odczyt daty 31-12-2009"},
             {"BZWBK", "1|1|1|X|Y|97109025900000000001420077|PLN|\r\n\r\n1|03-01-2013||X|Y|||||||1,00|2",
              "Linia nr: 3"},
             {"ProfiPIEK", "|KASA|,1,|10-01-2013|,|Wp\r\n", "Linia nr: 1"}})
        EXPECT_THAT(told([&, &bytes = bytes, &system = system] {
                        statementFormat(system).read(bytes, {day("1.1.2013")});
                    }).toStdString(),
                    testing::HasSubstr(text))
            << system;
}

TEST(StatementReaders, TakeWhatABankAddsBehindTheEnd)
{
    const QByteArray payment = ":61:1301150115CN1,00NTRF\r\n:86:020<20A<38\r\n";
    const QByteArray end = ":62F:C130115PLN1,00\r\n:64:C130115PLN1,00\r\n:86:Dziekujemy\r\n-}\r\n";
    EXPECT_EQ(statementFormat("Multibank (MT940)").read(mt940(payment, end) + mt940(payment, end), {}).entries.size(),
              2);
}

TEST(StatementReaders, NeedNoFieldBehindTheTextOfVideoTel)
{
    const QByteArray file = R"("ACC","1","55 1020 1068 0000 0001 0200 1055","X","PLN"
"TRN","1","30/12/2011","30/12/2011","55.00","PLN","","Czynsz"
"END"
)";
    EXPECT_EQ(statementFormat("VideoTEL").read(file, {day("1.12.2011")}).entries.at(0).texts, "Czynsz");
    EXPECT_THROW(statementFormat("VideoTEL").read(file, {day("1.1.2012")}), Error) << "there it is the next one";
}

/// On the cash method they decide in which period its VAT is.
TEST(StatementReaders, KnowTheDayOfEachPaymentInAMonthsStatement)
{
    const QByteArray movements = ":61:130103C1,00NTRF\r\nUznanie\r\n:86:A\r\n:61:130110D1,00NTRF\r\nZakup\r\n:86:B\r\n";
    const auto paid = statementFormat("Multibank (MT940)").read(mt940(movements), {}).entries;
    ASSERT_EQ(paid.size(), 2u);
    EXPECT_EQ(paid[0].date.date(), QDate(2013, 1, 3));
    EXPECT_EQ(paid[1].date.date(), QDate(2013, 1, 10));
}

/// Some banks name the account in the part before its usual one, where others have the bank's number.
TEST(StatementReaders, FindTheAccountInEitherPart)
{
    const QString account = "55102010680000000102001055";
    for (const char *parts :
         {">3055 1020 1068 0000 0001 0200 1055>32MLYN", ">3010201068>3155102010680000000102001055"}) {
        const QByteArray movement = QByteArray(":61:130115C1,00NTRF\r\n:86:073 >20FV 1") + parts + "\r\n";
        const auto entries = statementFormat("Multibank (MT940)").read(mt940(movement), {}).entries;
        ASSERT_EQ(entries.size(), 1u);
        EXPECT_EQ(entries[0].account, account) << parts;
    }
}

TEST(StatementReaders, KeepFieldsAndLinesApart)
{
    const QByteArray heading = "1|31-01-2013|20130131|FIRMA|X|97109025900000000001420077|PLN|5000,00|\r\n"
                               "LP|D|D|K|T|R||||| O|U|S|R|\r\n";
    const auto paid = statementFormat("BZWBK")
                          .read(heading
                                    + "2|03-01-2013|03-01-2013|EN|Prąd | gaz | woda|65103015080000000800450077|||||"
                                      "150,00||6080,00|A2|\r\n",
                                {})
                          .entries;
    ASSERT_EQ(paid.size(), 1u);
    EXPECT_EQ(paid[0].amount, -150_zl) << "a bar in the title moves no amount";
    EXPECT_EQ(paid[0].texts, "Prąd | gaz | woda - EN");

    QByteArray line = "\"03-01-2013\",\"\",\"\",\"1\",\"1\",\"PLN\",\"\",\"\",\"\",\"X\",\"Y\"\r";
    EXPECT_EQ(statementFormat("PBSBank").read(line + line, {}).entries.size(), 2u);
}

TEST(StatementReaders, KnowQuotesAndLettersOfAllKinds)
{
    const auto texts = [](const QByteArray &title) {
        const QByteArray line = "\"03-01-2013\",\"\",\"\",\"1\",\"1\",\"PLN\",\"\",\"\",\"\"," + title + ",\"Y\"\r\n";
        return statementFormat("PBSBank").read(line, {}).entries.at(0).description;
    };
    EXPECT_EQ(texts(R"("A, B")"), "A, B");
    EXPECT_EQ(texts(R"("FIRMA "X" S.A.")"), R"(FIRMA "X" S.A.)") << "quotes that were not doubled";
    EXPECT_EQ(texts(R"("FIRMA "X"")"), R"(FIRMA "X")");
    EXPECT_EQ(texts(R"("FIRMA ""X""")"), R"(FIRMA "X")");
    for (const char *letters : {"\"\xa1\xb1\xa6\xb6\xac\xbc\"", "\"\xa5\xb9\x8c\x9c\x8f\x9f\"", "\"ĄąŚśŹź\""})
        EXPECT_EQ(texts(letters), "ĄąŚśŹź");
}

TEST(StatementReaders, KnowTheLongRecordsOfRaiffeisen)
{
    const QByteArray file =
        R"("01","17501312","20130115"
"02","1","110","20130115","123.45","","","","41175013120000900000000103","","","","","CZYNSZ|STYCZEN",""
"99","1"
)";
    const BankStatement statement = statementFormat("Raiffeisen").read(file, {.file = "w0115"});
    ASSERT_EQ(statement.entries.size(), 1);
    EXPECT_EQ(statement.entries[0].amount, 123.45_zl) << "in zł, not in grosze";
    EXPECT_EQ(statement.entries[0].texts, "CZYNSZ\r\nSTYCZEN");
    EXPECT_EQ(statement.skipped(), 1);
}

TEST(StatementReaders, ShowAFileInItsLetters)
{
    for (const auto &[system, file, text] : {std::tuple{"Multibank (MT940)", "mt940-a.sta", "HURTOWNIA \"ŻÓŁW\""},
                                             {"Multibank (MT940)", "mt940-b.txt", "ŻÓŁW"},
                                             {"ProfiPIEK", "piek-a.txt", "KASA GŁÓWNA ŻORY"},
                                             {"PBSBank", "pbs-a.csv", "ŻÓŁW"}}) {
        const QByteArray bytes = sampleFile(QString("files/") + file);
        QString shown;
        for (const FileLine &line : linesOf(bytes, lettersOf(system, bytes)))
            shown += line.text;
        EXPECT_TRUE(shown.contains(text)) << file;
    }
}

TEST(CheckAccounts, RefuseOtherAccountsAndCurrencies)
{
    const StatementFormat &bzwbk = statementFormat("BZWBK"), &mt940 = statementFormat("Multibank (MT940)");
    const QString own = "74 1140 2017 0000 0040 0230 0011";
    checkAccounts({.accounts = {{"/PL74114020170000004002300011", "PLN"}}}, mt940, own);
    EXPECT_EQ(told([&] {
                  checkAccounts({.accounts = {{"PL471140201700", ""}}}, mt940, own);
              }),
              "Podany plik dotyczy konta \r\nPL471140201700\r\nnatomiast edytowany raport dotyczy konta "
              "74114020170000004002300011");
    EXPECT_EQ(told([&] { checkAccounts({.accounts = {{own, "EUR"}}}, mt940, own); }), otherCurrency);
    EXPECT_TRUE(told([&] { checkAccounts({.accounts = {{own, "EUR"}}}, bzwbk, own); }).endsWith("walutą jest: EUR"));
    EXPECT_EQ(told([] { statementFormat("?"); }), "Błąd w definicji systemów bankowych");
}

TEST(KeepInside, AsksOrRefuses)
{
    const StatementReport report{
        .name = "PBS", .from = day("4.1.2013").startOfDay(), .to = day("31.1.2013").startOfDay().addSecs(86340)};
    const auto file = [] {
        return BankStatement{
            .entries = {payment("3.1.2013", 1, ""), payment("31.1.2013", 2, "")}, .lines = 4, .empty = 2};
    };
    BankStatement statement = file();
    ScriptedMessages user{Answer::Yes};
    keepInside(statement, statementFormat("PBSBank"), report, {});
    EXPECT_EQ(
        user.take(),
        "? Wybrany plik zawiera pozycje z datą spoza zakresu dat raportu. \r\nŁączna liczba pozycji w pliku: 4, w "
        "tym:\r\nLiczba pozycji do odczytu w ramach bieżącego raportu 1.\r\nLiczba pozycji z niezgodną datą: "
        "1.\r\nLiczba pozycji w pliku z zerową kwotą lub walutą inną niż PLN: 2.\r\n Czy chcesz odczytać plik?");
    EXPECT_EQ(statement.entries.size(), 1);
    EXPECT_EQ(statement.skipped(), 3);

    statement = file();
    EXPECT_THROW(keepInside(statement, statementFormat("VideoTEL"), report, {}), AbortError);
    EXPECT_EQ(user.take(),
              "E W podanym pliku znajdują się operacje z okresu 03-01-2013 - 31-01-2013, a zakres dat "
              "bieżącego raportu to 04-01-2013 - 31-01-2013.");
    statement = {.entries = {payment("4.1.2013", 1, "")}};
    keepInside(statement, statementFormat("VideoTEL"), report, day("3.1.2013"));
    EXPECT_THROW(keepInside(statement, statementFormat("VideoTEL"), report, day("4.1.2013")), AbortError);
    EXPECT_EQ(user.take(), "E W podanym pliku znajdują się operacje z zamkniętego już okresu.");
    statement = {.entries = {payment("3.1.2013", 1, "")}, .lines = 1};
    EXPECT_THROW(keepInside(statement, statementFormat("ProfiPIEK"), report, {}), AbortError);
    EXPECT_EQ(
        user.take(),
        "I Wybrany plik nie zawiera żadnych operacji w ramach bieżącego raportu (PBS).\r\nŁączna liczba pozycji w "
        "pliku: 1, w tym:\r\nLiczba pozycji w pliku z niezgodną datą: 1.\r\nLiczba pozycji w pliku z zerową kwotą: "
        "0.");
}

TEST(ReadBefore, OneItemStandsForOnePayment)
{
    const QString account = "02102010680000001234567801";
    const KnownOperation known{day("3.1.2013"), 5, "02 1020 1068 0000 0012 3456 7801", "7", "Czynsz\r\nopłacone"};
    const auto same = payment("3.1.2013", 5, account, "7", "Czynsz");
    using enum OperationMark;
    for (const auto &[entry, mark, before] : std::initializer_list<std::tuple<StatementEntry, OperationMark, bool>>{
             {same, Number, true},
             {payment("3.1.2013", 5, account, "8", "Czynsz"), Number, false},
             {payment("3.1.2013", 5, account, "8", "Czynsz"), Texts, true},
             {payment("3.1.2013", 5, account, "7", "Prąd"), NumberAndTexts, false},
             {payment("4.1.2013", 5, account, "7"), Nothing, false},
             {payment("3.1.2013", -5, account, "7"), Nothing, false},
             {payment("3.1.2013", 5, "", "7"), Nothing, false}})
        EXPECT_EQ(readBefore({entry}, {known}, mark), std::vector{before}) << entry.number;
    EXPECT_EQ(readBefore({same, same}, {known}, Number), (std::vector{true, false})) << "both payments are real";
    EXPECT_EQ(
        readBefore({payment("3.1.2013", 5, account, "4/A1")}, {{day("3.1.2013"), 5, account, "1/A1"}}, LastNumber),
        std::vector{true})
        << "the next file counts its lines anew";
    StatementEntry fee = payment("3.1.2013", 5, "", "7");
    fee.payer = "BANK 12 2013 OPŁATA 01 31 2013 7";
    for (const QString &kept : {QString(), fee.payer}) // earlier ones were read without the text
        EXPECT_EQ(readBefore({fee}, {{day("3.1.2013"), 5, kept, "7"}}, Number), std::vector{true}) << kept;
}
