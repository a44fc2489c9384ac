/*
 * Puts one firm and one contractor into the open database and lets a test book entries through the
 * program's own tables. An entry is begun, gets its positions while it is still open, and is
 * posted last; `add` does all three. Results are read back with plain SQL as lines of text, so
 * that a test compares what was stored and not what the tables hold in memory.
 */
#pragma once

#include "ledger/dtmksiega.h"
#include "support/open_database.h"
#include "support/payinstalment.h"
#include "support/scripted_messages.h"
#include "support/uncounted.h"
#include <gtest/gtest.h>

/// Its general data, and a contractor of number 7.
inline void makeBookkeepersFirm()
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","EnableVat","Vat7","VS","VZ","CZ","Waluty",
                                              "Transakcje zagraniczne")
                       VALUES(1,'FIRMA','DANE.1',1,1,10,10,1,1,1))");
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(1,0))");
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","KURS") VALUES(1,1,1))");
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta") VALUES(7,'JEŻ',14,1))");
}

inline void workInMarch()
{
    WorkDates dates;
    dates.date = QDate(2014, 3, 15);
    dates.periodBegin = QDate(2014, 1, 1);
    dates.periodEnd = QDate(2014, 12, 31);
    session().setDates(dates);
}

/// A firm whose ledger is open, as its bookkeeper finds it in the middle of March 2014.
struct BooksTest : testing::Test {
    BooksTest()
    {
        makeBookkeepersFirm();
        workInMarch();
    }

    static void setFirm(const QString &column, const QVariant &value)
    {
        // A column name cannot be bound, so it becomes part of the text; only the value is a
        // parameter. Without a WHERE this changes every firm, here the single one.
        database().exec(QString(R"(UPDATE bin."FIRM" SET "%1"=?1)").arg(column), {value});
    }
    void open()
    {
        entries.EnsureOpen();
        // Set after opening and before the first change, so that these steps run through without a
        // question.
        entries.BeforePostConfirmation = entries.BeforeCancelConfirmation = false;
        positions.BeforeDeleteConfirmation = false;
    }

    /// Begins an entry as its user does: kind, date, contractor.
    void begin(EntryKind kind, QDate date)
    {
        open();
        entries.append();
        entries["Rodzaj"] = int(kind);
        entries["Data wpisu"] = date;
        // Counted anew for each test: "FV 1", then "FV 2". An entry that is begun but never posted
        // uses up its number, too.
        entries["Nr dowodu"] = "FV " + QString::number(++m_count);
        entries["@IKontrah"] = 7;
    }
    void addPosition(const char *typed, Currency amount)
    {
        positions.append();
        // `typed` names the column that the user fills in. The entry from `begin` has to be still
        // unposted here.
        positions[typed] = amount;
        positions.post();
    }
    int add(EntryKind kind, QDate date, Currency net)
    {
        begin(kind, date);
        addPosition("Netto", net);
        entries.post();
        return entries["@I"].asInteger();
    }
    void removeEntry(int entry)
    {
        open();
        // A failed assertion leaves only this function: nothing is removed, but the calling test
        // goes on.
        ASSERT_TRUE(entries.Locate("@I", {entry}));
        entries.remove();
    }

    /// What speaks against it, in words.
    template <class Work> static std::string refusal(Work work)
    {
        try {
            // Only an Error becomes text; other exceptions pass through to the test. An empty
            // result means that nothing was thrown.
            work();
        } catch (const Error &error) {
            return error.message.toStdString();
        }
        return "";
    }
    /// Rows of the firm's tables as the disk has them, a line each: "100 23 2014-03-05".
    static std::string stored(const QString &sql)
    {
        QStringList rows;
        for (const QVariantList &row : database().select(sql)) {
            QStringList values;
            // NULL becomes "-", while an empty text leaves nothing between its blanks. No rows at
            // all give "".
            for (const QVariant &value : row)
                values << (value.isNull() ? "-" : value.toString());
            rows << values.join(' ');
        }
        return rows.join('\n').toStdString();
    }
    static std::string vatRows()
    {
        return stored(R"(SELECT "Rodzaj","Netto","Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I")");
    }
    static std::string instalments()
    {
        return stored(R"(SELECT "Rodzaj","ToPay","Termin" FROM firm."PLATNOSC" ORDER BY "@I")");
    }
    /// "1 FV 1, 2 FV 3": the ledger in its order.
    static std::string numbers()
    {
        return stored(R"(SELECT "Lp","Nr dowodu" FROM firm."KSIEGA" ORDER BY "Data wpisu","@I")");
    }

    // The order matters: the database is there before the ledger is fetched and goes after
    // everything else, and the two references need `ledger` first.
    OpenDatabase db;
    ScriptedMessages user;
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
    QzTable &entries = ledger.tblKsiega;
    QzTable &positions = ledger.tblKsgPoz;

private:
    int m_count = 0;
};
