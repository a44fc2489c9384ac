/*
 * Checks sets of parameters as they travel in text files of one "key=value" per line.
 * parameterFileOf() writes the current set, ImportParamFile() reads one in, and DownloadParams()
 * fetches a list of file names, offers those that bring something new and imports them. The
 * fixture starts with a single set for 2005, from which new ones take what their file doesn't
 * tell.
 */
#include "core/administratorsini.h"
#include "core/settings.h"
#include "data/parameters.h"
#include "network/fetchfile.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"

namespace {

struct ParameterFiles : testing::Test {
    ParameterFiles()
    {
        database().exec(R"(INSERT INTO bin."PARAM"("@I","Od","Do","Proc_skladki_Z","Podst_wlasciciel_ER_o","P1") VALUES
                           (1,'2005-01-01','2005-12-31',8.5,400.5,7))");
        sets.EnsureOpen();
    }
    // Key and value are filled with spaces to 20 characters, which the comparisons with the
    // written file rely on.
    static QByteArray line(const QByteArray &key, const QByteArray &value)
    {
        return key.leftJustified(20) + '=' + value.leftJustified(20) + "\r\n";
    }

    OpenDatabase db;
    ScriptedMessages user;
    TdtmParam &module = dataModule<TdtmParam>();
    QzTable &sets = module.tblParam;
};

} // namespace

TEST_F(ParameterFiles, ASetGoesOutAndComesBack)
{
    const QByteArray file = parameterFileOf(sets);
    EXPECT_EQ(file.count('\n'), 58);
    EXPECT_TRUE(file.startsWith(line("Od_daty", "01-01-2005") + line("Do_daty", "31-12-2005")));
    // The file's key isn't the column's name: it lacks one underscore and so has 20 characters
    // instead of 21.
    EXPECT_TRUE(file.contains(line("Podst_wlascicielER_o", "400,5")));

    // A set that begins on a new day becomes a new row. The end 30-12-1899 stands for none and is
    // stored as NULL. The empty value and the absent "P1" keep 8.5 and 7 from the set before,
    // 83,58 is divided by 100 into 0.8358, and the unknown key is passed over.
    module.ImportParamFile(line("Od_daty", "01-01-2006") + line("Do_daty", "30-12-1899") + line("Proc_skladki_Z", "")
                           + line("Podst_wlascicielER_o", "500,25") + line("Stawka_pow_900_ccm", "83,58")
                           + line("Nieznany", "1"));
    EXPECT_EQ(column(sets, "Od"), QStringList({"01-01-2005", "01-01-2006"}));
    EXPECT_TRUE(sets["Do"].isNull());
    EXPECT_EQ(sets["Proc_skladki_Z"].asCurrency(), 8.5_zl);
    EXPECT_EQ(sets["Podst_wlasciciel_ER_o"].asCurrency(), 500.25_zl);
    EXPECT_EQ(sets["Stawka_pow900_km"].asCurrency(), 0.8358_zl);
    EXPECT_EQ(sets["P1"].asCurrency(), 7);

    EXPECT_THROW(module.ImportParamFile("<html>"), Error);
    // A file that can't be read must leave neither a row in editing nor a third set.
    EXPECT_EQ(sets.state(), DatasetState::Browse);
    EXPECT_EQ(sets.recordCount(), 2);
}

TEST_F(ParameterFiles, OnlyNewOnesAreFetched)
{
    EXPECT_THROW(module.DownloadParams(), Error); // nobody set up where from
    administratorsIni().write(u"Serwis", u"Parametry", "https://parametry");
    fetchFile() = [](const QString &address) -> QByteArray {
        // The list names one file twice, as a link and as its text, and also a set that is already
        // there. Two are to be offered, sorted by date although the list isn't.
        if (address == "https://parametry/Lidvar/3.08/PARAM/")
            return "<a href=\"01-04-2006-31-12-2006.txt\">01-04-2006-31-12-2006.txt</a> 01-01-2006-31-03-2006.txt "
                   "01-01-2005-31-12-2005.txt";
        const QByteArray name = address.section(u'/', -1).toUtf8();
        // The name holds both dates: ten characters from the start and ten from position 11,
        // behind the hyphen.
        return line("Od_daty", name.left(10)) + line("Do_daty", name.mid(11, 10));
    };
    user.answer(Answer::Yes);
    module.DownloadParams();
    EXPECT_TRUE(user.take().contains("01-01-2006 - 31-03-2006\r01-04-2006 - 31-12-2006\r\rPobrać te parametry?"));
    EXPECT_EQ(column(sets, "Od"), QStringList({"01-01-2005", "01-01-2006", "01-04-2006"}));
    // After the import the latest set alone is active.
    EXPECT_EQ(column(sets, "Aktywny").join(','), "False,False,True");
    module.DownloadParams();
    EXPECT_EQ(user.take(), "I Brak nowszych parametrów do pobrania.");
    fetchFile() = [](const QString &) { return QByteArray("<html>Not found</html>"); };
    // A page without any file names is an error when the user asked, and not a sign that nothing
    // is new.
    EXPECT_THROW(module.DownloadParams(), Error) << "no list is no good news";
    module.offerSets("<html>Not found</html>", false);
    EXPECT_EQ(user.take(), "") << "nobody asked";
    fetchFile() = {};
}

TEST_F(ParameterFiles, TheLastSetIsOfferedAgainWhenItHoldsLonger)
{
    administratorsIni().write(u"Serwis", u"Parametry", "https://parametry");
    fetchFile() = [](const QString &address) -> QByteArray {
        // An address that ends in a slash is the list; any other is the file itself.
        return address.endsWith(u'/')
            ? "01-01-2005-30-06-2006.txt"
            : line("Od_daty", "01-01-2005") + line("Do_daty", "30-06-2006") + line("Proc_skladki_Z", "8,75");
    };
    user.answer(Answer::Yes);
    module.DownloadParams();
    EXPECT_TRUE(user.take().contains("01-01-2005 - 30-06-2006\r\rPobrać te parametry?"));
    // The file begins on the day of the stored set, so that row is changed, not joined by another.
    EXPECT_EQ(column(sets, "Do"), QStringList({"30-06-2006"})) << "one set, not two that begin on one day";
    EXPECT_EQ(sets["Proc_skladki_Z"].asCurrency(), 8.75_zl);
    EXPECT_EQ(sets["P1"].asCurrency(), 7) << "what the file doesn't tell stays";
    // Now the stored end equals the one in the file name, so nothing is offered a second time.
    module.DownloadParams();
    EXPECT_EQ(user.take(), "I Brak nowszych parametrów do pobrania.");
    fetchFile() = {};

    // A set without an end counts until 31 December of the year it begins in; a file is new when
    // it reaches beyond that day.
    const QList<ParameterPeriod> open{{QDate(2005, 1, 1), {}}};
    const auto offered = [&](QDate end) { return newParameterFiles({{QDate(2005, 1, 1), end}}, open).size(); };
    EXPECT_EQ(offered(QDate(2005, 12, 31)), 0) << "an open set holds for its year";
    EXPECT_EQ(offered(QDate(2006, 6, 30)), 1);
}
