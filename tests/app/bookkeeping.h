/*
 * Lets a test keep a firm's books month by month. Documents are given as short texts and go in
 * either through the ledger window, key by key, or straight into the same tables; declarations are
 * then opened, read, paid and closed, and payments and cash reports follow. The helpers share the
 * program's data modules, its session and its clock, so workIn() has to set the month before
 * documents of that month are entered.
 */
#pragma once

#include "app/openwindows.h"
#include "app/program.h"
#include "base/clock.h"
#include "base/codepages.h"
#include "base/files.h"
#include "cash/dtmkasa.h"
#include "contractors/kdm.h"
#include "core/fieldhelpers.h"
#include "currencies/currencylist.h"
#include "data/dm.h"
#include "entries/books.h"
#include "entries/columns.h"
#include "entries/currententry.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/ksiega.h"
#include "pit/dtmpit.h"
#include "pit/zusregister.h"
#include "print/printout.h"
#include "support/uncounted.h"
#include "transfers/windows/polprzel.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/grid/datagrid.h"
#include "vat/windows/vat7.h"
#include <QCheckBox>
#include <QMenu>
#include <QPushButton>
#include <QRegularExpression>
#include <QTabWidget>
#include <iostream>

/// A document as it is typed: "7 23 1000" is a position in column 7 with 23 % of 1000, "-" leaves a field as it is.
struct TypedDocument {
    // The date of the entry isn't part of this: enter() and store() get it apart.
    QString kind, number, contractor;
    int day;
    // Typed by enter() as the gross amount; store() doesn't use it and works from the positions.
    QString total;
    // The words are column, rate, amount and purpose. store() takes two words as column and
    // amount, so "7 1000" has no rate. In enter() a position that starts with "advance" is handled
    // on its own.
    QStringList positions;
    // The object name of a button on the entry's form, which enter() clicks; null clicks nothing.
    const char *mark = nullptr;
    bool recurs = false; ///< from month to month
    QString event = {}; ///< in his own words
};

/// Agrees to everything but internal invoices.
struct AgreeingBookkeeper : ScriptedMessages {
    // The answer is scripted right before the base class handles the question. The text is
    // compared whole, so a question worded otherwise gets a Yes.
    Answer confirm(const QString &text, Buttons set, Answer first) override
    {
        answer(text == "Wystawić fakturę wewnętrzną?" ? Answer::No : Answer::Yes);
        return ScriptedMessages::confirm(text, set, first);
    }
    // Nothing is scripted for a warning; the other kinds get a Yes first.
    CondReply conditional(const QString &text, CondKind kind) override
    {
        if (kind != CondKind::Warning)
            answer(Answer::Yes);
        return ScriptedMessages::conditional(text, kind);
    }
};

/// The text of a page, without its markup.
inline QString textOf(const PrintoutPage &page)
{
    QString text = decodeWin1250(readFile(page.written()));
    // The style sheet goes first and with its content: removing just the tags would leave its
    // rules in the text.
    text.remove(
        QRegularExpression("<style.*</style>",
                           QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption));
    // Tags turn into spaces, so that neighbouring cells don't run together, and runs of blanks
    // shrink to one: "<td>10</td><td>&nbsp;20</td>" becomes " 10 20 ".
    return text.replace(QRegularExpression("<[^>]*>"), " ").replace(QRegularExpression("(&nbsp;|\\s)+"), " ");
}

// A newline ends each page and occurs nowhere else, as textOf() turns those inside a page into
// spaces.
inline QString allPages(const Printout &printout)
{
    QString text;
    for (const PrintoutDocument &document : printout.documents())
        for (const PrintoutPage &page : document.pages)
            text += textOf(page) + '\n';
    return text;
}

// Counts from 1: 1 is the last page of the last document, 2 the one before it. There must be a
// document with at least that many pages, as nothing is checked here.
inline QString lastPage(const Printout &printout, int fromEnd = 1)
{
    const auto &pages = printout.documents().back().pages;
    return textOf(pages[pages.size() - size_t(fromEnd)]);
}

// Looks for plain substrings, so "10,00" is also found within "110,00". Each missing amount is
// reported, with the last 700 characters of the page.
inline void expectOn(const QString &page, const QStringList &amounts)
{
    for (const QString &amount : amounts)
        EXPECT_TRUE(page.contains(amount)) << amount << " isn't on " << page.right(700);
}

/// The books of a firm, kept through the program's windows and rules from month to month.
class Bookkeeping : public Program {
protected:
    explicit Bookkeeping(QDate firstDay)
    {
        // Set before start(), so that the program already starts on that day.
        Clock::set(QDateTime(firstDay, QTime(9, 0)));
        start();
        database().setDurable(false);
        storeUncounted(R"(UPDATE bin."URZSKARB" SET "VAT"='35777788882223000000111122' WHERE "@I"=1)");
        // The statement above wrote past this table, which has to read its rows again to show the
        // new account.
        DM().UrzSkarbT.refresh();
        euro =
            database().value(R"(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=?1)", {currencyPlace("EUR")}).toInt();
    }
    // The clock is shared by the tests of the process, so it is released here for the next one.
    // After a failure the messages are printed, as a refusal among them may explain it.
    ~Bookkeeping() override
    {
        Clock::set({});
        if (HasFailure())
            std::cerr << "He was told:\n" << him.take().toStdString() << '\n';
    }

    // Serves a current row and one just appended: the latter is in editing already and keeps the
    // values it has. The row is posted at the end, so a call has to bring the fields it can't be
    // posted without.
    static void set(QzTable &table, std::initializer_list<std::pair<const char *, QVariant>> values)
    {
        if (!table.isEditing())
            table.edit();
        for (const auto &[field, value] : values)
            table[field].setValue(value);
        table.post();
    }
    /// A month is kept at the beginning of the next one, with all before it closed; a quarter, too.
    static void workIn(QDate first, int months = 1)
    {
        // For 2014-03-01 the clock shows 2014-04-08 9:00, the period is 03-01 to 03-31 with kind
        // 3, and the books are closed up to 02-28. With 3 months from 2014-01-01 it is 04-08
        // again, but the period runs from 01-01 to 03-31 and its kind is FromTo. The date of work
        // is the last day of the period, not the clock's day.
        Clock::set(QDateTime(first.addMonths(months).addDays(7), QTime(9, 0)));
        WorkDates dates = session().dates();
        dates.date = dates.periodEnd = first.addMonths(months).addDays(-1);
        dates.periodBegin = first;
        dates.periodKind = months == 1 ? first.month() : months == 12 ? WholeYear : FromTo;
        dates.year = first.year();
        dates.useSystemDate = false;
        dates.generalClose = first.addDays(-1);
        session().setDates(dates);
    }

    /// The firm's only bank account, 9.
    static void openAccount(const QString &number, const QString &statements = {})
    {
        // The old accounts go first, so that a second call doesn't collide with number 9.
        // newReport() refers to that number, so a bank report needs this call before it.
        storeUncounted(R"(DELETE FROM bin."BANKACC" WHERE "@IFirma"=1)");
        storeUncounted(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","Domyślny","@IWaluta","Uklad",
                                                    "Pierwszy","Wroku","Wmiesiacu","@SystemImp")
                          VALUES(9,1,'BANK',?1,1,1,'#/RR',1,2014,1,?2))",
                       {number, statements});
        DM().BankAccT.refresh();
    }

    // --- Documents
    static int contractor(const QString &name)
    {
        return database().value(R"(SELECT "@I" FROM firm."KONTRAH" WHERE "Skrot"=?1)", {name}).toInt();
    }
    /// The ledger has the keyboard: without a display a list or menu that closes leaves it to no window.
    static void stayIn(TfrmKsiega &books)
    {
        // An open list or menu keeps the keyboard: activating the ledger then would take it away
        // from the choice being made.
        if (!QApplication::focusWidget() && !QApplication::activePopupWidget())
            showAndActivate(books);
    }
    // Return leaves a field for the next one, so the texts must follow the order of the fields.
    // Both "-" and an empty text type nothing and just move on. The ledger is checked before each
    // step, as typing may open a list and Return may close it.
    static void fill(TfrmKsiega &books, const QStringList &texts)
    {
        for (const QString &text : texts) {
            stayIn(books);
            type(text == "-" ? "" : text);
            stayIn(books);
            press(Qt::Key_Return);
        }
        stayIn(books);
    }
    // The assertions leave this method alone; the caller goes on with its next document.
    static void enter(TfrmKsiega &books, const TypedDocument &document, const QString &date)
    {
        const auto goTo = [&books](const char *field) {
            stayIn(books);
            books.Pozycja->findChild<QWidget *>(field)->setFocus(Qt::TabFocusReason);
        };
        showAndActivate(books);
        books.LGrid->setFocus();
        // Insert opens the menu of kinds, so what is typed into it has to be ready before that
        // key.
        inDialog<QMenu>([&](QMenu &menu) { QTest::keyClicks(&menu, document.kind); });
        press(Qt::Key_Insert);
        showAndActivate(books);
        ASSERT_TRUE(books.Table->isEditing()) << document.number;
        // The two empty texts pass over the fields after the contractor.
        fill(books, {document.number, document.contractor, "", ""});
        if (!document.event.isEmpty()) {
            goTo("Zdarzenie2");
            fill(books, {document.event});
        }
        // Reached by name and not with Return, so that the fields in between, which a kind may or
        // may not have, don't matter.
        goTo("Data wpisu");
        fill(books, {date});
        if (document.mark)
            books.Pozycja->findChild<QAbstractButton *>(document.mark)->click();
        // Return after the total leads on to the positions, which are typed without another jump.
        goTo("Kwota brutto");
        fill(books, {document.total});
        for (const QString &position : document.positions) {
            if (!position.startsWith("advance")) {
                fill(books, position.split(' '));
                continue;
            }
            // "advance 500" becomes a new row of the grid on the first tab: column 7, rate np, the
            // mark set directly in the table, then 500. The mark has to come before the amount,
            // while the row is still being edited.
            auto *positions = books.Pozycja->findChild<QTabWidget *>()->widget(0)->findChild<DataGrid *>();
            positions->setFocus();
            press(Qt::Key_Insert);
            fill(books, {"7", "np"});
            dataModule<TdtmKsiega>().tblKsgPoz["R"] = 1; // was paid with the advance
            fill(books, {position.section(' ', 1)});
        }
        // Check boxes left after the last position are passed over as they are. Focus must then be
        // on the OK button; anywhere else means that a field still waited for a text.
        while (qobject_cast<QCheckBox *>(focused())) {
            press(Qt::Key_Return);
            stayIn(books);
        }
        EXPECT_TRUE(books.OKBtn->hasFocus()) << document.number << " isn't booked whole";
        press(Qt::Key_PageDown, Qt::AltModifier);
        // A row still in editing means that the program refused to save it.
        ASSERT_FALSE(books.Table->isEditing()) << document.number;
    }
    /// The same document without the window, which takes longer than all the rest.
    static void store(const TypedDocument &document, QDate date)
    {
        // Compares the first word of the offered name, so "7" fits a name that begins with "7 "
        // but not one with "17 ". A text that isn't offered throws, so a mistyped document can't
        // be stored with a wrong code.
        const auto codeOf = [](const Choices &choices, const QString &text) {
            for (const Choice &choice : choices)
                if (choice.name.section(' ', 0, 0) == text)
                    return choice.code;
            throw Error(text + " isn't offered");
        };
        auto &ledger = dataModule<TdtmKsiega>();
        const Books books = booksOfFirm();
        const auto kind = EntryKind(codeOf(offeredKinds(books), document.kind));
        QzTable &entries = ledger.tblKsiega, &positions = ledger.tblKsgPoz;
        // The entry stays in editing while its positions are added and is posted last. Its kind is
        // set first, and the columns, rates and purposes looked up below depend on the same kind.
        entries.append();
        entries["Rodzaj"] = int(kind);
        entries["Data wpisu"] = date;
        entries["Nr dowodu"] = document.number;
        if (!document.contractor.isEmpty())
            entries["@IKontrah"] = contractor(document.contractor);
        for (const QString &position : document.positions) {
            // "7 23 1000" gives column 7, rate 23 and amount 1000; with two words the second is
            // the amount; a fourth is the purpose. A "-" leaves column or purpose alone, but in
            // place of the rate it is looked up like any other text.
            const QStringList parts = position.split(' ');
            positions.append();
            if (parts[0] != "-")
                positions["Kolumna"] = codeOf(offeredColumns(books, kind), parts[0]);
            if (parts.size() > 2)
                positions["Vat%"] = codeOf(offeredRates(books, kind), parts[1]);
            if (parts.size() > 3 && parts[3] != "-")
                positions["Cel"] = codeOf(offeredPurposes(kind), parts[3]);
            // A currency numbered above 1 puts the amount into the foreign field. The amount is
            // used without a check, so it must be a text that reads as a number.
            const bool foreign = entries["@IWaluta"].asInteger() > 1;
            positions[foreign ? "NettoWaluta" : "Netto"] = *Currency::fromText(parts[parts.size() > 2 ? 2 : 1]);
            positions.post();
        }
        entries.post();
    }

    // --- What the program makes
    /// The amounts of the month's row, whose tax is paid and which is closed then.
    template <class Window>
    static QString declare(Window &window, const QStringList &columns, const std::function<void()> &pay = {})
    {
        // Read before anything is paid or closed, so these are the amounts as the window first
        // showed them, joined with spaces in the order of the columns.
        QStringList amounts;
        for (const QString &column : columns)
            amounts << (*window.Table)[column].asCurrency().toString();
        picture(window, "year-" + window.objectName() + (*window.Table)["Okres"].asString().replace(' ', '-'));
        if (pay) {
            // Waits for the dialog that pay() opens and accepts it as it stands.
            inDialog<PanelDialog>([](PanelDialog &dialog) { dialog.okButton->click(); });
            pay();
        }
        window.ToggleClosed();
        window.close();
        return amounts.join(' ');
    }
    static std::string declareVat()
    {
        QString amounts;
        // The steps run while open() below shows the window, and they fill the amounts by
        // reference; they are complete once it returns.
        inDialog<TfrmVAT7>([&](TfrmVAT7 &window) {
            amounts = declare(window, {"S_razem", "Vs_razem", "Vz_razem", "V_do_zaplaty"},
                              [&window] { payVat(*window.Table, VatForm::Vat7, &window); });
        });
        WindowRegistry::instance().open("actVat7");
        return amounts.toStdString();
    }
    // Column and table are put into the text, as SQL parameters can't stand for names. A sum over
    // no rows is null and comes out as zero.
    static Currency sum(const char *column, const char *table)
    {
        return Currency::fromDouble(
            database().value(QString(R"(SELECT sum("%1") FROM firm."%2")").arg(column, table)).toDouble());
    }

    // --- Money
    /// What these documents still ask for.
    static QList<int> instalmentsOf(const QStringList &documents)
    {
        // An instalment is open while its "@IKP" is null or 0. The result follows the order of the
        // given documents, then the row numbers within each. Finding none fails the test, but the
        // empty list is still returned.
        QList<int> payments;
        for (const QString &document : documents)
            for (const QVariantList &row :
                 database().select(R"(SELECT p."@I" FROM firm."PLATNOSC" p JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc"
                                      WHERE k."Nr dowodu"=?1 AND coalesce(p."@IKP",0)=0 ORDER BY p."@I")",
                                   {document}))
                payments << row[0].toInt();
        EXPECT_FALSE(payments.isEmpty()) << documents.join(' ').toStdString();
        return payments;
    }
    // Makes a report for a whole month and returns its row number: for 2014-02-01 it runs from
    // midnight that day to 02-28 23:59. The day given must be the first of the month.
    static int newReport(bool ofBank, QDate first)
    {
        auto &cash = dataModule<TdtmKasa>();
        cash.open();
        // Set ahead of append(), so that it already holds while the new row is made.
        cash.NewIsOfBank = ofBank;
        cash.tblKasa.append();
        if (ofBank) {
            cash.tblKasa["@IBankAcc"] = 9;
        } else {
            // The cash desk is made by the first cash report; later ones use the current row of
            // that table.
            if (cash.tblKasy.isEmpty()) {
                cash.tblKasy.append();
                set(cash.tblKasy, {{"Nazwa", "KASA"}});
            }
            cash.tblKasa["@IKasa"] = cash.tblKasy["@I"].asInteger();
        }
        set(cash.tblKasa,
            {{"Od", first.startOfDay()}, {"Do", QDateTime(first.addMonths(1).addDays(-1), QTime(23, 59))}});
        return cash.tblKasa["@I"].asInteger();
    }
    // January computes the contributions for twelve months at once. Another month adds one social
    // and one health row: for 2014-03-01 "MC" is 2, as months count from 0 there, and "Data" is
    // 03-10. The year is fixed at 2014, and the day must be the first.
    static void payInsurance(QDate month)
    {
        if (month.month() == 1) {
            ComputeZusContributions(currentRow(DM().OwnerT), month, month.addMonths(11), false);
            return;
        }
        QzTable &insurance = dataModule<TdtmPIT>().tblZUS;
        for (const int type : {SocialInsurance, HealthInsurance}) {
            insurance.append();
            set(insurance, {{"Typ", type}, {"Rok", 2014}, {"MC", month.month() - 1}, {"Data", month.addDays(9)}});
        }
    }
    // As a member it exists before the constructor's body calls start(), and it still holds its
    // messages when the destructor's body prints them.
    AgreeingBookkeeper him;
    // The row number of EUR in the table of currencies, looked up by the constructor.
    int euro = 0;
};
