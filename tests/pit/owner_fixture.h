#pragma once

#include "engine/catalogue.h"
#include "firms/firmfiles.h"
#include "pit/taxyear.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"

/// An owner, 1, whose firms and books a test names. The day of work is in March 2021.
class OwnerYear : public testing::Test {
protected:
    OwnerYear()
    {
        addOwner();
        setToday("15.3.2021");
    }

    static void addOwner()
    {
        exec(R"(DELETE FROM bin."PARAM")");
        insert(R"("OWNERS"("@I","Nazwisko","Imię","Ograniczenie_podatku","Ubezp. E.","Ubezp. Z.","ZusDataZapl",
                           "Ilosc_skladek","Ilosc_skladek_zdrow") VALUES(1,'Żak','Jan',2,1,1,1,1,1))");
        addParameters("2019-01-01", "", 0);
    }

    static void exec(const QString &sql) { storeUncounted(sql); }
    static void insert(const QString &rows) { exec("INSERT INTO bin." + rows); }
    static void setToday(const char *date)
    {
        WorkDates dates = session().dates();
        dates.date = day(date);
        dates.year = 2021;
        dates.periodBegin = QDate(2021, 1, 1);
        dates.periodEnd = QDate(2021, 12, 31);
        session().setDates(dates);
    }
    /// A scale of 10 % and contributions of 10 %, of which 7.75 % of the base lower the tax.
    static void addParameters(const QString &from, const QString &to, int base)
    {
        exec(QString(R"(DELETE FROM bin."PARAM" WHERE "Do" IS NULL AND '%1'<>'')").arg(to));
        insert(QString(R"("PARAM"("@I","Od","Do","procent1","prog1","prog2","Proc_skladki_E_zakl","Proc_skladki_Z",
                                  "Proc_skladki_Z_odl","Podst_wlasciciel_ER","Podst_wlasciciel_Z")
                          VALUES((SELECT count(*)+1 FROM bin."PARAM"),'%1',nullif('%2',''),10,1000000,2000000,10,9,7.75,%3,%3))")
                   .arg(from, to)
                   .arg(base));
    }
    static void addFirm(int firm, Books::Kind books, bool partnership = false)
    {
        insert(
            QString(
                R"("FIRM"("@I","Nazwa","Katalog","Ksiegowosc","RodzajPodatnika") VALUES(%1,'FIRMA %1','DANE.%1',%2,%3))")
                .arg(firm)
                .arg(books)
                .arg(partnership ? 1 : 0));
        if (firm != 1)
            makeFirmFiles(firm);
    }
    static void addShare(int firm, int percent, const char *from, const char *to = "")
    {
        if (database().value(R"(SELECT 1 FROM bin."PRZYCH" WHERE "@I"=?1)", {firm}).isNull())
            insert(QString(R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(%1,1,%1))").arg(firm));
        const UsesCountedByHand here(database());
        database().exec(R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od","Do","Udzial")
                           VALUES((SELECT count(*)+1 FROM bin."UDZIAL"),?1,?2,?3,?4))",
                        {firm, day(from), day(to), percent});
    }
    /// How he pays from a day on, whether by the scale, linear or the lump sum. What was said of later days is gone.
    static void payFrom(QDate day, bool quarterly, bool linear = false)
    {
        const QString from = day.toString(Qt::ISODate), before = day.addDays(-1).toString(Qt::ISODate);
        for (const auto &[table, columns] :
             {std::pair{"PITTYPE", R"("Pit5K","Pit5L")"}, {"PIT28TYPE", R"("Pit28K","Ryczalt")"}}) {
            exec(QString(R"(DELETE FROM bin."%1" WHERE "Od">='%2')").arg(table, from));
            exec(QString(R"(UPDATE bin."%1" SET "Do"='%2' WHERE "Do" IS NULL OR "Do">'%2')").arg(table, before));
            insert(QString(R"("%1"("@I","@IOwner","Od",%2)
                              SELECT coalesce(max("@I"),0)+1,1,'%3',%4,%5 FROM bin."%1")")
                       .arg(table, columns, from)
                       .arg(quarterly)
                       .arg(linear));
        }
    }
    /// An entry with amounts in ledger columns.
    static void book(int firm, const char *date, std::initializer_list<std::pair<int, const char *>> positions,
                     EntryKind kind = EntryKind::Sale)
    {
        const UsesCountedByHand here(database());
        const QString folder = folderOfFirm(firm), schema = database().schema(folder);
        const int entry = database().nextKey(folder, "KSIEGA");
        database().exec("INSERT INTO " + schema + R"(."KSIEGA"("@I","Data wpisu","Rodzaj") VALUES(?1,?2,?3))",
                        {entry, day(date), int(kind)});
        for (const auto &[column, amount] : positions)
            database().exec("INSERT INTO " + schema
                                + R"(."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto") VALUES(?1,?2,?3,?4))",
                            {database().nextKey(folder, "KSIEGPOZ"), entry, column, QString(amount).toDouble()});
    }

    static QString amounts(const TaxYear &year, const QString &column)
    {
        QStringList texts;
        for (const Row &row : year.rows())
            texts << row[column].asCurrency().toString();
        return texts.join(' ');
    }
    static QString column(const QString &table, const QString &column)
    {
        QStringList texts;
        for (const QVariantList &row :
             database().select("SELECT " + quotedName(column) + " FROM bin." + quotedName(table) + R"( ORDER BY "@I")"))
            texts << row[0].toString();
        return texts.join(' ');
    }

    const int owner = 1;
    OpenDatabase db;
    ScriptedMessages user;
};
