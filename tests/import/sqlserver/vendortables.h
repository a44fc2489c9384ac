/*
 * Keeps a SQLite file in a temporary folder that plays the other program's database in tests. The
 * constructor creates bare tables, exec() fills them, and database() hands out a callable that
 * runs a query and returns its rows, keyed by column name. The callable works on this object's
 * connection, so the object must outlive it.
 */
#pragma once

#include "base/errors.h"
#include "engine/files/fileconnection.h"
#include "import/sqlserver/vendorserver.h"
#include <QTemporaryDir>
#include <sqlite3.h>

/// The tables of the other program in SQLite, which understands its SQL.
class VendorTables {
public:
    // With Empty no table is created, so a query that names one fails to prepare and throws Error.
    enum Content { Empty, Tables };
    explicit VendorTables(Content content = Tables)
    {
        if (content == Empty)
            return;
        // The columns have neither types nor constraints, so SQLite takes partial rows, repeated
        // ids and a value of whatever type a test inserts.
        for (const char *table :
             {"kh__Kontrahent(kh_Id,kh_symbol,kh_rodzaj,kh_Jednorazowy,kh_pracownik,kh_www,kh_email,kh_NrAnalitykaD,"
              "kh_NrAnalitykaO,kh_PodVATZArejestrowanywUE,kh_ProcGotowka,kh_ProcKarta,kh_ProcPrzelew,kh_IdGrupa,"
              "kh_MaxWartKred,kh_IdOpiekun,kh_IdRabat)",
              "adr__Ewid(adr_Id,adr_IdObiektu,adr_TypAdresu,adr_NazwaPelna,adr_Nazwa,adr_Adres,adr_Ulica,adr_NrDomu,"
              "adr_NrLokalu,adr_Kod,adr_Miejscowosc,adr_Gmina,adr_Powiat,adr_IdWojewodztwo,adr_IdPanstwo,adr_Nip,"
              "adr_Telefon,adr_Faks)",
              "rb__RachBankowy(rb_IdObiektu,rb_Podstawowy,rb_Numer,rb_Bank)", "sl_GrupaKh(grk_Id,grk_Nazwa)",
              "pd_Uzytkownik(uz_Id,uz_Nazwisko,uz_Imie)", "sl_Rabat(rt_Id,rt_Procent)",
              "sl_Wojewodztwo(woj_Id,woj_Nazwa)", "sl_Panstwo(pa_Id,pa_Nazwa)",
              "pd__Podmiot(pd_TypKsiegowosci,pd_TypDzialalnosci,pd_Regon,pd_FormaPrawna)",
              "pd_Wspolnik(pw_Id,pw_Nazwisko,pw_Imie,pw_Imie2,pw_DataUrodzenia,pw_MiejsceUrodzenia,pw_NIP,pw_Pesel,"
              "pw_Obywatelstwo,pw_Udzial)",
              "pd_WspolnikPodatek(pwr_RokOd,pwr_IdWspolnika,pwr_Wartosc,pwr_Platnosc)",
              "vat_MetodaRozl(mv_Rok,mv_Kwartal,mv_Metoda)",
              "st_SrodekTrwaly(st_Id,st_NrInw,st_Nazwa,st_Typ,st_Charakterystyka,st_DaneTechniczne,st_NrAnalityka)",
              "st_Operacja(sto_IdSrodka,sto_TypOper,sto_Data,sto_Wartosc)",
              "st_Wyposazenie(wps_Id,wps_NrInw,wps_Nazwa,wps_DataNabycia,wps_DataLikwidacji,wps_Przyczyna,wps_Wartosc)",
              "poj_Pojazd(poj_Id,poj_NrRej,poj_Marka,poj_Wlasciciel,poj_Typ)", "sl_Opis(sop_Opis)"})
            exec(QString("CREATE TABLE ") + table);
    }
    void exec(const QString &sql) { m_tables.exec(sql); }

    VendorDatabase database()
    {
        return [this](const QString &sql) {
            sqlite3_stmt *statement = nullptr;
            // On failure the statement stays null, so there is nothing to finalize before the
            // throw.
            if (sqlite3_prepare_v2(m_tables.handle(), sql.toUtf8().constData(), -1, &statement, nullptr) != SQLITE_OK)
                throw Error(sqlite3_errmsg(m_tables.handle()));
            QList<VendorRow> rows;
            while (sqlite3_step(statement) == SQLITE_ROW) {
                VendorRow row;
                for (int i = 0; i < sqlite3_column_count(statement); ++i) {
                    // SQLite converts numbers to text here, so a stored 3 is returned as "3". The
                    // pointer holds only until the next step, hence the copy into a QString. SQL
                    // NULL gives a null pointer and becomes an invalid QVariant, which keeps it
                    // apart from empty text.
                    const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(statement, i));
                    row.insert(sqlite3_column_name(statement, i), text ? QVariant(QString(text)) : QVariant());
                }
                rows << row;
            }
            sqlite3_finalize(statement);
            return rows;
        };
    }

private:
    // Declared before the connection, which needs its path; destruction runs the other way, so the
    // file is closed before its folder is removed.
    QTemporaryDir m_folder;
    FileConnection m_tables{m_folder.filePath("podmiot.db"), FileConnection::Create};
};
