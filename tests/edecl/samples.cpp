/*
 * Builds the taxpayers and the VAT7 row that the tests share, and runs a writer on a file in a
 * temporary folder. written(), complaintOf() and bytesOf() start from a file that already holds
 * other text, call the writer with its path and give back what is left: parsed lines, the message
 * of an Error or the raw bytes. The folder goes when the function returns, so the path must not be
 * used afterwards.
 */
#include "samples.h"

#include "base/errors.h"
#include "base/files.h"
#include "readxml.h"
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

Taxpayer sampleCompany()
{
    Taxpayer company;
    company.shortName = "Jaźń & Co";
    company.fullName = "Zażółć & \"Gęś\" <Jaźń> Sp. z o.o.";
    company.officialName = "Zażółć & \"Gęś\"";
    company.nip = "725-10-00-136";
    company.regon = "470123456";
    company.taxOfficeCode = "1009";
    company.countryCode = "PL";
    company.voivodeship = "łódzkie";
    company.county = "łowicki";
    company.municipality = "Łyszkowice";
    company.street = "Główna";
    company.houseNo = "5a";
    company.town = "Żabia Wola";
    company.postCode = "99-420";
    company.postOffice = "Łyszkowice";
    return company;
}

Taxpayer sampleOwner()
{
    Taxpayer owner = sampleCompany();
    owner.naturalPerson = true;
    // The digits are the company's, only the dashes stand elsewhere; both must come out as
    // 7251000136.
    owner.nip = "725-100-01-36";
    owner.pesel = "70053112342";
    owner.firstName = "Łucja";
    owner.surname = "O'Żak-Łoś & Syn";
    owner.born = QDate(1970, 5, 31);
    return owner;
}

Row filledVat7(int year, int month)
{
    Row row{{"Rok", year},
            {"Miesiac", month},
            {"Zwrot", true},
            {"Przyspiesz", true},
            {"VatZZ-Powód", 2},
            {"VatZZ-Uzasadnienie", "Zakup <maszyn>\nza 5 & 6"},
            {"VatZT-Uzasadnienie", "Pilne"},
            {"NADZP-Uzasadnienie", "Na poczet"}};
    for (const char *column : {"Czyn1", "Czyn2", "Czyn3", "Czyn4", "Czyn5", "ZwiekszenieVatDebt"})
        row.set(column, true);
    int thousands = 0;
    // The order gives the amounts: S_zw is 1000, V_do_zwr25 as the 47th is 47000. A column put in
    // between moves all that follow, and with them the numbers written out in the tests.
    for (const QString &column :
         QString(
             "S_zw S_eksp_usl s_WewExpUsl S_0 S_0p S_3 Vs_3 S_7 Vs_7 S_22 Vs_22 S_wdt S_eksp S_wnt Vs_wnt S_ImpTow "
             "Vs_ImpTow S_imp Vs_imp s_impUsl28b vs_ImpUsl28b S_nab Vs_nab Vs_spis Vs_sam Vs_razem Vz_poprz Vz_spis "
             "Z_st "
             "Vz_st Z_pz Vz_pz Vz_kor_st Vz_kor_pz Vz_razem V_kf_do_odlicz V_zaniech V_do_zaplaty V7d_Zaliczka "
             "V7d_nadplata_poprzednia V7d_do_zaplaty V7d_nadplata NADZP-Kwota V_kf_do_zwrotu V_nadwyzka V_do_zwrotu "
             "V_do_zwr25 V_do_zwr60 V_do_zwr180 V_do_przen")
             .split(' '))
        row.set(column, Currency(++thousands * 1000));
    return row;
}

static QString fileIn(const QTemporaryDir &folder)
{
    const QString path = folder.filePath("e_vat7");
    replaceFile(path, "an earlier declaration");
    return path;
}

QStringList written(const char *schema, const std::function<void(const QString &path)> &write)
{
    const QTemporaryDir folder;
    const QString path = fileIn(folder);
    write(path);
    const QStringList lines = readXml(path);
    QStringList form = lines; // the authorization data have a schema of their own
    form.removeIf([](const QString &line) { return line.startsWith("DaneAutoryzujace"); });
    // A fault fails the test, but the lines are returned all the same, with the authorization
    // data.
    EXPECT_EQ(faultsAgainst(schemaRoot(schema), form), "") << schema;
    return lines;
}

QString complaintOf(const std::function<void(const QString &path)> &write)
{
    const QTemporaryDir folder;
    const QString path = fileIn(folder);
    try {
        write(path);
    } catch (const Error &error) {
        // The file was there before the call, so its absence shows that the writer has taken the
        // old one away too.
        EXPECT_FALSE(QFile::exists(path)) << error.what();
        return error.message;
    }
    return {};
}

QByteArray bytesOf(const std::function<void(const QString &path)> &write)
{
    const QTemporaryDir folder;
    const QString path = fileIn(folder);
    write(path);
    return readFile(path);
}
