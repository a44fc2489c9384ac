/*
 * Sets up what a test of sending declarations needs: opened books with one VAT7 row, program
 * settings in their folder and a local gateway in place of the real one. store() and filing() both
 * address the current row of table by folder, table name and "@I", so table has to stay open on
 * that row. history() shows what sending left in EDEKHIST.
 */
#pragma once

#include "base/files.h"
#include "core/settings.h"
#include "edecl/filing.h"
#include "support/gateway.h"
#include "support/open_database.h"

inline const QByteArray unsignedDocument = "<Deklaracja><KodFormularza>VAT-7</KodFormularza></Deklaracja>";
inline const QByteArray withIncome = "<Deklaracja><podp:DaneAutoryzujace xmlns:podp=\"urn:podp\">"
                                     "<podp:Kwota>1.00</podp:Kwota></podp:DaneAutoryzujace></Deklaracja>";

/// A firm with one VAT-7, a card and the gateway.
struct VatOffice {
    // Writing the gateway's address to the computer's settings is what leads the sending code to
    // it.
    VatOffice() : gateway(card)
    {
        programIni().open(books.folder() + "/BIN/program.ini");
        computerIni().write(u"eDeklaracja", u"Bramka", gateway.address());
        table.open();
        table.append();
        table["Rok"] = 2014;
        table["Miesiac"] = 0;
        table.post();
    }
    ~VatOffice() { programIni().close(); }

    void store(const QByteArray &document, EdekTyp type = EdekTyp::Vat7)
    {
        Filing(database().firmFolder(), "VAT7", table["@I"].asInteger(), type).replace(document);
        // Filing writes without going through table, so the open row has to be read again.
        table.refresh();
    }
    /// As after a new start of the program, with a document that was written just now or with what is stored.
    std::unique_ptr<Filing> filing(const QByteArray &document = {})
    {
        auto filing = std::make_unique<Filing>(database().firmFolder(), "VAT7", table["@I"].asInteger(), EdekTyp::Vat7);
        if (!document.isEmpty())
            filing->replace(document);
        return filing;
    }
    QStringList history() const
    {
        QStringList rows;
        // Ordered by "@I" so that the lines can be compared as a whole list.
        for (const QVariantList &row : database().select(
                 R"(SELECT "TYP","STATUS","Rok","Miesiac","Data_wplyniecia" FROM firm."EDEKHIST" ORDER BY "@I")"))
            rows << QString("%1 %2 %3/%4 %5")
                        .arg(row[0].toString(), row[1].toString(), row[2].toString(), row[3].toString(),
                             row[4].toString());
        return rows;
    }

    // Members are built in this order and destroyed in reverse: table needs the opened books, and
    // gateway takes card.
    OpenDatabase books;
    const TestCard card;
    TestGateway gateway;
    QzTable table{"VAT7"};
};
