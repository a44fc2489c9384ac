#include "base/codepages.h"
#include "contractors/printout.h"
#include "contractors/windows/kontrah.h"
#include "contractors/windows/papers.h"
#include "core/session.h"
#include "print/printout.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "templates/documents.h"
#include <QFile>
#include <QMenu>

namespace {

struct Printer : PrintoutViewer {
    Printer() : before(setPrintoutViewer(this)) { }
    ~Printer() override { setPrintoutViewer(before); }
    void show(Printout printout) override { shown.push_back(std::move(printout)); }
    void print(Printout printout) override { show(std::move(printout)); }
    std::vector<Printout> shown;
    PrintoutViewer *before;
};

QString textOf(const Printout &printout, size_t document = 0)
{
    QFile file(printout.documents()[document].pages[0].file);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    if (const QString folder = qEnvironmentVariable("LIDVAR_PICTURES"); !folder.isEmpty()) {
        QFile copy(folder + QString("/%1.htm").arg(printout.kind));
        if (copy.open(QIODevice::WriteOnly))
            copy.write(bytes);
    }
    return decodeWin1250(bytes);
}

TEST(ContractorPapers, AreForTheHighlightedOrTheCurrentOne)
{
    const OpenDatabase db;
    const ScriptedMessages user;
    Printer printer;
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","NazwaPelna") VALUES(1,'FIRMA',?1))", {"FIRMA S.C.\nŁódź"});
    for (const auto &[key, name, letters] : {std::tuple{1, "JEŻ", "ul. Leśna 1"}, {2, "LIS", ""}, {3, "RYŚ", ""}})
        storeUncounted(
            R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane","Dane do korespondencji") VALUES(?1,?2,?3,?4))",
            {key, name, QString(name) + " sp. z o.o.", letters});
    QzTable &contractors = dataModule<TKDM>().KontrT;
    contractors.open();
    registerContractorCard();
    findDocument(800)->check(findDocument(800)->standardLayout(), "standard"); // knows all tags

    QMenu menu;
    addContractorPapers(menu);
    const auto choose = [&](const QString &name) {
        for (const QAction *action : menu.findChildren<QAction *>() + menu.actions())
            if (action->text().startsWith(name) && !action->menu())
                return const_cast<QAction *>(action)->trigger();
        FAIL() << name.toStdString();
    };
    choose("Pełne dane");
    EXPECT_TRUE(textOf(printer.shown.back()).contains("JEŻ sp. z o.o."));
    choose("DL");
    EXPECT_EQ(printer.shown.back().documents().size(), 1u);
    EXPECT_TRUE(textOf(printer.shown.back()).contains("ul. Leśna 1")); // where his letters go
    EXPECT_EQ(printer.shown.back().paper, QSizeF(110, 220));

    contractors.HighlightAll();
    choose("C6");
    EXPECT_EQ(printer.shown.back().documents().size(), 3u);
    choose("Etykiety");
    const QString labels = textOf(printer.shown.back());
    EXPECT_TRUE(labels.contains("LIS sp. z o.o.") && labels.contains("RYŚ sp. z o.o."));
}

} // namespace
