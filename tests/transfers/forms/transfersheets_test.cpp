/*
 * Checks how a transfer becomes text, ink and paper. `transfer` builds a row as the books hold it,
 * `formTexts` turns it into the texts of the fields, and `sheetsOf` picks the rows that can be
 * printed in one run and gives reasons for the rest. The sheets are then painted or written as a
 * PDF. Places are checked by looking for dark pixels in a small area, so a change elsewhere on the
 * form fails no test. The last two tests, of lists and of print settings, work on an open
 * database.
 */
#include "transfers/forms/transfersheets.h"

#include "base/codepages.h"
#include "base/files.h"
#include "core/settings.h"
#include "support/day.h"
#include "support/open_database.h"
#include "transfers/forms/transferlists.h"
#include <QImage>
#include <QPainter>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The defaults make a complete transfer, so a test names only the columns it is about; `values`
// are set last and win over them. The kind also decides the title and the Zus flag: 1 comes with
// "PIT-36L", 2 with Zus true.
Row transfer(int kind, std::initializer_list<std::pair<const char *, QVariant>> values = {})
{
    Row row{{"Rodzaj", kind},
            {"WP", "P"},
            {"Data", day("12.3.2012")},
            {"Waluta", "PLN"},
            {"Kwota", QVariant::fromValue(1234.56_zl)},
            {"Lk", "83"},
            {"Nr banku", "10101023"},
            {"Nr rachunku odbiorcy", "0000 2613 9510 0000"},
            {"Nazwa odbiorcy 1", "Zakład Energetyczny"},
            {"Nazwa odbiorcy 2", "ul. Polna 5, 00-001 Warszawa"},
            {"ZLk", "94"},
            {"Nr rachunku zleceniodawcy", "10901522 0000 0000 5225 5177"},
            {"Nazwa zleceniodawcy 1", "Jan Kowalski Handel"},
            {"Tytułem 1", kind == 1 ? "PIT-36L" : "Faktura 125/2012"},
            {"NIP płatnika", "5260250274"},
            {"Typ identyfikatora", "N"},
            {"Rok", 12},
            {"Typ okresu", "M"},
            {"Nr okresu", "03"},
            {"Zus", kind == 2},
            {"Nr rachunku ZUS", "UZ"}};
    row.set(values);
    return row;
}

/// What a sheet looks like, 5 pixels for a millimetre.
QImage painted(const TransferSheets &sheets, const char *name)
{
    // The image is as large as the paper times 5, and `paint` gets the same 5 as its scale. Both
    // must change together, and `hasInk` with them.
    QImage image((sheets.paper * 5).toSize(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    sheets.paint(painter, 0, 5);
    // The pictures are kept only if this variable names a folder; otherwise they live in memory.
    if (const QString folder = qEnvironmentVariable("LIDVAR_PICTURES"); !folder.isEmpty())
        image.save(folder + '/' + name + ".png");
    return image;
}

/// Whether something black stands in that place, in millimetres.
bool hasInk(const QImage &image, const QRectF &place)
{
    // Antialiasing leaves grey edges, so a pixel counts only when it is darker than 100 of 255.
    // The place must lie within the image.
    for (int y = int(place.top() * 5); y < place.bottom() * 5; ++y)
        for (int x = int(place.left() * 5); x < place.right() * 5; ++x)
            if (qGray(image.pixel(x, y)) < 100)
                return true;
    return false;
}

} // namespace

TEST(TransferForms, HaveATextForEachField)
{
    // `text` holds `config` by reference, so the change to `amountInWords` further down reaches
    // it.
    TPrintPrzelCfg config;
    config.amountPattern = "*N*";
    const auto text = [&](const Row &row, const char *field) { return formTexts(row, config).value(field); };
    EXPECT_EQ(text(transfer(0), "payeeAccount"), "83101010230000261395100000");
    EXPECT_EQ(text(transfer(0), "payerAccount"), "94109015220000000052255177");
    EXPECT_EQ(text(transfer(0), "amount"), "*1234,56*");
    // For a transfer to ZUS the account follows "Nr rachunku ZUS" and not the account in the row:
    // "UZ" gives a number with 9520 where the row has 9510.
    EXPECT_EQ(text(transfer(2), "payeeAccount"), "78101010230000261395200000");
    EXPECT_EQ(text(transfer(2, {{"Nr rachunku ZUS", "52"}}), "payeeAccount"), "10101023-26-139-52");
    EXPECT_EQ(text(transfer(1), "identifier"), "5260250274");
    EXPECT_EQ(text(transfer(1, {{"Typ identyfikatora", "P"}, {"Identyfikator uzupełn.", "80010112345"}}), "identifier"),
              "80010112345");
    const Row deposit = transfer(0, {{"WP", "W"}});
    // A cash deposit has no account to be drawn from, so that field takes the amount in words, or
    // its digits one by one: 1234 becomes jed, dwa, trz, czt.
    EXPECT_EQ(text(deposit, "payerAccount"), "jeden tysiąc dwieście trzydzieści cztery 56/100");
    config.amountInWords = false;
    EXPECT_EQ(text(deposit, "payerAccount"), "*jed*dwa*trz*czt*56/100");
}

TEST(TransferForms, TakeOneSortOfPaperInARun)
{
    TPrintPrzelCfg plain, two, printed, none;
    two.layout = 1;
    printed.plainPaper = false;
    none.layout = 7;
    // A line about a sheet left out ends in " - " and the reason; only that last part is compared.
    const auto run = [](const QList<TransferSheets::Sheet> &sheets) {
        QStringList reasons;
        for (const QString &line : sheetsOf(sheets).leftOut)
            reasons << line.section(" - ", -1);
        return reasons;
    };
    // The first sheet sets the paper for the run. Kind 1 may follow kind 0 on plain paper because
    // the form is drawn as well, while on printed forms, in the next check, it would need another
    // form.
    EXPECT_THAT(run({{transfer(0), plain}, {transfer(1), plain}, {transfer(0), two}, {transfer(0), none}}),
                ElementsAre("drukowany na innym papierze", "wybrany układ formularza nie istnieje"));
    EXPECT_THAT(run({{transfer(0), printed}, {transfer(1), printed}}), ElementsAre("drukowany na innym formularzu"));
    // After the change of 2018 the account can't be worked out from the kind of contribution, so a
    // row without one is left out.
    const Row toZus = transfer(2, {{"Data", day("1.2.2018")}, {"Nr rachunku odbiorcy", QVariant()}});
    EXPECT_THAT(run({{toZus, plain}}), ElementsAre("nie wpisano numeru rachunku składkowego ZUS"));
}

TEST(TransferForms, PutTheDataWhereThePrintedFormHasItsBoxes)
{
    TPrintPrzelCfg config;
    // These four are only painted; with a folder set, their pictures can be looked at.
    painted(sheetsOf({{transfer(0), config}}), "transfer-form");
    painted(sheetsOf({{transfer(1), config}}), "transfer-form-tax");
    painted(sheetsOf({{transfer(2, {{"WP", "W"}}), config}}), "transfer-form-zus");
    config.layout = 1;
    painted(sheetsOf({{transfer(0), config}}), "transfer-form-four");

    config.plainPaper = false;
    // The account has 26 digits in boxes 5 mm wide that begin at 7 mm, so the last one begins at 7
    // + 5 * 25 = 132 mm. The second copy on the sheet lies 105 mm lower.
    const QRectF lastDigit(7 + 5 * 25, 21, 5, 5);
    const QImage image = painted(sheetsOf({{transfer(0), config}}), "transfer-data");
    EXPECT_TRUE(hasInk(image, lastDigit));
    EXPECT_TRUE(hasInk(image, lastDigit.translated(0, 105)));
    EXPECT_FALSE(hasInk(image, lastDigit.translated(5, 0))); // behind the account, and no form
    EXPECT_TRUE(hasInk(image, {47, 29.5, 5, 5})); // the "W" is struck out

    // Shifts are in tenths of a millimetre, and `fits` is indexed by the layout. The shift of the
    // form and that of the field add up: 30 and 100 move the digit 3 mm down and 10 mm to the
    // right.
    config.fits[1].shift = {0, 30}; // 3 mm down
    config.fits[1].fields.insert("payeeAccount", {100, 0});
    const QImage moved = painted(sheetsOf({{transfer(0), config}}), "transfer-data-moved");
    EXPECT_TRUE(hasInk(moved, lastDigit.translated(10, 3)));
    EXPECT_TRUE(hasInk(painted(testSheet(config), "transfer-test"), {18, 23.5, 2, 1}));
}

TEST(TransferForms, AreOnPaperInTrueSize)
{
    const QTemporaryDir folder;
    TPrintPrzelCfg config;
    config.plainPaper = false;
    config.layout = 1;
    sheetsOf({{transfer(0), config}}).writePdf(folder.filePath("a.pdf"), "Przelewy");
    // A PDF counts 72 points to an inch, so 421 points are 148.5 mm, half the length of A4.
    EXPECT_TRUE(readFile(folder.filePath("a.pdf")).contains("/MediaBox [0 0 421.0"))
        << readFile(folder.filePath("a.pdf"))
               .mid(readFile(folder.filePath("a.pdf")).indexOf("/MediaBox"), 40)
               .toStdString();
}

TEST(TransferLists, HaveTheirSums)
{
    const OpenDatabase db;
    const QList<Row> rows{transfer(0), transfer(1), transfer(0, {{"Waluta", "EUR"}})};
    const QString control = decodeWin1250(readFile(controlList(rows).firstFile()));
    // Two transfers of 1234,56 PLN make 2469,12; the one in EUR must stay out of that sum. The
    // space between the thousands may be written as an entity.
    EXPECT_TRUE(control.contains("2&nbsp;469,12") || control.contains("2 469,12"));
    const QString order = decodeWin1250(readFile(collectiveOrder(rows.first(2), "94 1090 (Główny)").firstFile()));
    EXPECT_TRUE(order.contains("dwa tysiące czterysta sześćdziesiąt dziewięć złotych dwanaście groszy"));
    const QString inEuro = decodeWin1250(readFile(collectiveOrder(rows.last(1), "94 1090").firstFile()));
    EXPECT_TRUE(inEuro.contains("Kwota EUR") && inEuro.contains("/100 EUR"));
}

TEST(TransferPrintSettings, AreSharedOrTheUsersOrOfOneAccount)
{
    const OpenDatabase db;
    programIni().open(db.folder() + "/BIN/program.ini");
    userIni(1).open(db.folder() + "/BIN/user1.ini");
    TPrintPrzelCfg config;
    // Loading overwrites `config`, so what is saved afterwards starts from the settings loaded
    // last.
    const auto layoutOf = [&](const char *section) {
        config.Load(TransferKind::Tax, section, true);
        return config.layout;
    };
    config.kind = TransferKind::Tax;
    config.layout = 1;
    config.Save("Przelew", true);
    EXPECT_EQ(layoutOf("Przelewy do rachunku 3"), 1);
    ProgIniWriteBool(u"Przelew", u"UserCanChange", true);
    // From here on a save is the user's own: "Przelew" gives 2, while the section of account 3
    // still falls back on the shared 1.
    config.layout = 2;
    config.incomeTaxSymbols[2] = "PPE";
    config.fits[2].fields.insert("payee", {3, -4});
    config.Save("Przelew", true);
    EXPECT_EQ(layoutOf("Przelew"), 2);
    EXPECT_EQ(config.fits[2].fields.value("payee"), QPoint(3, -4));
    EXPECT_EQ(layoutOf("Przelewy do rachunku 3"), 1);

    IniWriteString(u"Przelew", u"BGZFN", 1, "/home/jan/a.txt");
    database().exec(R"(INSERT INTO bin."USERS"("@I","Nazwa") SELECT 1,'A' WHERE NOT EXISTS
                       (SELECT 1 FROM bin."USERS" WHERE "@I"=1))");
    // Forgetting removes the users' layouts but leaves their other entries, such as the file name,
    // and the tax symbols, which are shared.
    forgetUsersTransferPrint();
    EXPECT_EQ(layoutOf("Przelew"), 1);
    EXPECT_EQ(IniReadString(u"Przelew", u"BGZFN", 1, {}), "/home/jan/a.txt");
    EXPECT_EQ(incomeTaxSymbol(IncomeTax::LumpSum), "PPE");
    TPrintPrzelCfg::RestoreDefaults("Przelew");
    EXPECT_EQ(layoutOf("Przelew"), 0);
    EXPECT_EQ(incomeTaxSymbol(IncomeTax::LumpSum), "PIT-28");
    // The ini files lie in the folder of `db`, so they are closed while it still exists.
    programIni().close();
    userIni(1).close();
}
