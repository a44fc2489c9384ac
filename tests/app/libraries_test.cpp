#include "app/program.h"
#include "base/files.h"
#include "contractors/kdm.h"
#include "data/dm.h"
#include "firms/windows/konwert00.h"
#include "support/uncounted.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/tlform.h"
#include <QLabel>
#include <QProgressBar>
#include <QTabWidget>

// The change of libraries on the firm's card, in the running program.

namespace {

class LibrariesInProgram : public Program {
protected:
    LibrariesInProgram()
    {
        start();
        DM().FirmT.BeforePostConfirmation = false;
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Tel1") VALUES(1,'MŁYN','111'),(2,'ZBĘDNY',NULL))");
        database().exec(R"(INSERT INTO bin."KONTRAH"("@I","Skrot","Tel1") VALUES(1,'OBCY',NULL),(2,'MŁYN','222'))");
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","@IKontrah") VALUES(1,1))");
    }

    /// What the desktop's editor reads after "Raport".
    QString reportOf(const QWidget &dialog) const
    {
        const QString editor = home.filePath("xdg-open");
        const QString read = home.filePath("read");
        replaceFile(editor, "#!/bin/sh\ncp \"$1\" ~/part && mv ~/part ~/read\n");
        QFile::setPermissions(editor, QFile::ReadOwner | QFile::ExeOwner);
        const QByteArray path = qgetenv("PATH");
        qputenv("PATH", home.path().toUtf8() + ':' + path);
        click(dialog, "&Raport");
        qputenv("PATH", path);
        return QTest::qWaitFor([&] { return QFile::exists(read); }) ? QString::fromUtf8(readFile(read)) : QString();
    }
    static QString contractors()
    {
        QStringList names;
        for (QzTable &table = *open("actKontrahenci").Table; names.size() < table.recordCount();) {
            const RowPeek peek(table, int(names.size()));
            names << table["Skrot"].asString();
        }
        return names.join(' ');
    }
    /// Ticks or clears boxes on the card, confirms it, and does `inWindow` in the window of the conversion.
    void change(const QStringList &boxes, std::initializer_list<Answer> answers,
                const std::function<void(TfrmKonwert00 &)> &inWindow)
    {
        TLForm &card = open("actFirmy");
        if (!card.Table->isEditing())
            press(Qt::Key_F6);
        for (const QString &text : boxes)
            for (QCheckBox *box : card.findChildren<QCheckBox *>())
                if (box->text() == text) {
                    for (QWidget *page = box; page != &card; page = page->parentWidget())
                        if (auto *tabs = qobject_cast<QTabWidget *>(page->parentWidget()->parentWidget()))
                            tabs->setCurrentWidget(page);
                    box->setFocus();
                    press(Qt::Key_Space);
                }
        picture(card, "libraries-card");
        for (const Answer answer : answers)
            user.answer(answer);
        bool shown = false;
        inDialog<TfrmKonwert00>([&](TfrmKonwert00 &dialog) { shown = true, inWindow(dialog); });
        press(Qt::Key_PageDown);
        EXPECT_TRUE(shown);
        EXPECT_FALSE(card.Table->isEditing());
        EXPECT_TRUE(card.isVisible());
        showAndActivate(card); // as a desktop does after a dialog
        picture(card, "libraries-after");
    }
    static QString focusedText() { return focused()->property("text").toString(); }
    static QString lines(const QWidget &dialog)
    {
        QStringList texts;
        for (const QLabel *label : dialog.findChildren<QLabel *>())
            texts << label->text();
        return texts.join(", ");
    }
};

const QString contractorsBox = "Kontrahenci / Zdarzenia";
constexpr Answer Yes = Answer::Yes;
constexpr Answer No = Answer::No;

} // namespace

TEST_F(LibrariesInProgram, ChangeThereAndBack)
{
    EXPECT_EQ(contractors(), "MŁYN ZBĘDNY");
    change({contractorsBox}, {Yes, Yes, Yes, No}, [&](TfrmKonwert00 &dialog) {
        picture(dialog, "libraries-start");
        EXPECT_EQ(dialog.windowTitle(), "Konwersja bibliotek (lokalne -> globalne)");
        EXPECT_FALSE(WindowRegistry::instance().isOpen("actKontrahenci"));
        int steps = 0;
        QObject::connect(dialog.findChild<QProgressBar *>(), &QProgressBar::valueChanged, [&] {
            if (++steps == 7)
                picture(dialog, "libraries-running");
        });
        press(Qt::Key_Return);
        EXPECT_EQ(steps, 10);
        EXPECT_TRUE(user.take().contains("kontrahentami lokalnymi?\nI Konwersja została wykonana."));
        picture(dialog, "libraries-report");
        EXPECT_EQ(focusedText(), "&Raport") << "the telephones differ";
        EXPECT_TRUE(reportOf(dialog).contains("MŁYN"));
        click(dialog, "&Zamknij");
    });
    EXPECT_TRUE(DM().FirmT["KontraktGlobal"].asBoolean());
    EXPECT_EQ(dataModule<TKDM>().KontrT.sqlName(), R"(bin."KONTRAH")");
    EXPECT_EQ(contractors(), "MŁYN OBCY");

    change({"Kontrakty"}, {Yes, Yes, No}, [&](TfrmKonwert00 &dialog) {
        EXPECT_EQ(lines(dialog), "Przygotowanie konwersji kontraktów, Konwersja kontraktów");
        press(Qt::Key_Return); // nothing to report: it closes
    });
    const auto mayChooseContract = [] {
        for (auto *combo : open("actKontrahenci").findChildren<QzDBLookupComboBox *>())
            if (combo->fieldName() == "Kontrakt")
                return combo->isEnabled();
        return false;
    };
    EXPECT_FALSE(mayChooseContract());

    change({contractorsBox}, {Yes, Yes}, [&](TfrmKonwert00 &) { press(Qt::Key_Return); });
    EXPECT_EQ(contractors(), "MŁYN");
    EXPECT_TRUE(mayChooseContract());
    QzTable &own = dataModule<TKDM>().KontrT;
    own.append();
    own["Skrot"] = "NOWY";
    own.post();
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM firm."KONTRAH")"), 2);
    EXPECT_FALSE(user.take().contains("\nE "));
}

TEST_F(LibrariesInProgram, StayWhenGivenUpRefusedOrFailed)
{
    change({contractorsBox}, {Yes, Yes, Yes}, [&](TfrmKonwert00 &dialog) {
        Database other(database().root());
        other.setUserName("EWA");
        press(Qt::Key_Return);
        EXPECT_TRUE(user.take().contains("Aktualnie w programie pracują użytkownicy:\r\n\r\nEWA"));
        EXPECT_EQ(focusedText(), "&Start");
        click(dialog, "&Anuluj");
    });
    EXPECT_FALSE(DM().FirmT["KontrGlobal"].asBoolean());

    database().exec("CREATE TRIGGER bin.fails BEFORE INSERT ON KNTRKTKS BEGIN SELECT missing(); END");
    change({contractorsBox}, {Yes, Yes, Yes, Yes}, [&](TfrmKonwert00 &dialog) {
        database().exec(R"(UPDATE bin."KONTRAH" SET "Tel1"='111')");
        press(Qt::Key_Return);
        EXPECT_TRUE(user.take().contains("\nE "));
        picture(dialog, "libraries-failed");
        EXPECT_EQ(focusedText(), "&Zamknij");
        press(Qt::Key_Escape);
    });
    EXPECT_FALSE(DM().FirmT["KontrGlobal"].asBoolean());
    EXPECT_EQ(contractors(), "MŁYN ZBĘDNY");
}
