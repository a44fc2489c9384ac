#pragma once

#include "core/countedrows.h"
#include "currencies/currencylist.h"
#include "internal/generators.h"
#include "internal/ksdm.h"
#include "internal/posting.h"
#include "support/booksfixture.h"
#include <gmock/gmock.h>

/// Books with entries as they lie in the file, of which internal documents are made.
struct InternalTest : BooksTest {
    InternalTest()
    {
        database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {currencyPlace("EUR")});
        storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot") VALUES(8,'Żuk GmbH'))");
    }
    static void insert(const QString &table, const ColumnValues &row)
    {
        Transaction together(database(), database().firmFolder());
        insertCountedRow(table, row);
        together.commit();
    }
    /// Keys grow from 1.
    static void entry(EntryKind kind, const QString &number, QDate date, int contractor, const ColumnValues &more = {})
    {
        insert("KSIEGA",
               ColumnValues{{"Rodzaj", int(kind)},
                            {"Nr dowodu", number},
                            {"Data wpisu", date},
                            {"@IKontrah", contractor == 0 ? QVariant() : contractor}}
                   + more);
    }
    static DocumentPeriod month(int year, int month)
    {
        const QDate from(year, month, 1);
        return {from.addMonths(1).addDays(-1), from, from.addMonths(1).addDays(-1)};
    }
    /// "1/2014 2014-03-31 3 1250.5 7 - sprzedaż tow. / 6 1250.5 -", with a part for each position.
    static std::string document(const StoredInternalDocument &made)
    {
        const QString id = QString::number(made.id);
        std::string text =
            stored(R"(SELECT "Nr dowodu","Data","Rodzaj","Kwota","Kolumna" FROM firm."DOWWEW" WHERE "@I"=)" + id);
        for (const InternalPosition &p : positionsOfDocument(made.id))
            text += QString(" / %1 %2 %3")
                        .arg(p.column)
                        .arg(p.amount.toDouble())
                        .arg(p.description)
                        .trimmed()
                        .prepend(u' ')
                        .toStdString();
        return text;
    }
    static QString content(const StoredInternalDocument &made)
    {
        return storedRows("DOWWEW", R"("@I"=?1)", {made.id})[0]["Tresc"].asString().remove(u'\r');
    }
    /// What a document became in the ledger: "3 2014-03-31 Lp 2: 7 71, 13 43; 71 43".
    static std::string booked(int document)
    {
        const QString entry = QString::number(bookInternalDocument(document));
        return stored(R"(SELECT "Rodzaj","Data wpisu","Nr dowodu","Lp","Przychod","Rozchod","Dochod" FROM firm."KSIEGA"
                         WHERE "@I"=)"
                      + entry)
            + ": "
            + stored(R"(SELECT "Kolumna","Brutto" FROM firm."KSIEGPOZ" WHERE "@IKsiega"=)" + entry
                     + R"( ORDER BY "@I")");
    }

    TKsDM &documents = dataModule<TKsDM>();
};
