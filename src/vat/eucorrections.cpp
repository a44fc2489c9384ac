#include "vat/eucorrections.h"

#include "base/countries.h"
#include "core/closedperiod.h"
#include "core/detailrows.h"
#include "core/qztable.h"
#include "core/typedrows.h"
#include "entries/storedrows.h"

static constexpr std::pair<EuTransaction, const char *> tables[]{{EuTransaction::Delivery, "UEKDOST"},
                                                                 {EuTransaction::Acquisition, "UEKNABY"},
                                                                 {EuTransaction::Service, "UEKWEWEX"}};

QList<KnownEuContractor> euContractors()
{
    QList<KnownEuContractor> known;
    for (const auto &[id, name, country, nip] :
         rowsOf<int, QString, int, QString>(R"(SELECT "@I","Skrot","Kraj","Nip" FROM )" + QzTable("KONTRAH").sqlName()
                                            + R"( WHERE "Kraj" IS NOT NULL AND "Nip" IS NOT NULL ORDER BY "Skrot")"))
        if (const QString code = euCountryCode(country); !code.isEmpty() && code != "PL")
            known.push_back({name, {country, nip, id}});
    return known;
}

QList<EuCorrection> storedEuCorrections(int year, int month)
{
    QList<EuCorrection> corrections;
    const QString contractors = QzTable("KONTRAH").sqlName();
    for (const auto &[kind, table] : tables)
        for (const auto &[id, country, nip, countryBefore, nipBefore, before, after, triangular] :
             rowsOf<std::optional<int>, std::optional<int>, QString, std::optional<int>, QString,
                    std::optional<Currency>, Currency, bool>(
                 QString(R"(SELECT c."@I",c."Kraj",c."Nip",u."KrajBylo",u."NipBylo",u."KwotaBylo",u."KwotaJest",%3
                            FROM firm."%1" AS u LEFT JOIN %2 AS c ON c."@I"=u."@IKontrah"
                            WHERE u."Rok"=?1 AND u."MC"=?2 ORDER BY u."@I")")
                     .arg(table, contractors, kind == EuTransaction::Service ? "FALSE" : R"(u."TransTrojstron")"),
                 {year, month}))
            corrections.push_back({.kind = kind,
                                   .contractor = id ? std::optional(EuContractor{country, nip, *id}) : std::nullopt,
                                   .contractorBefore = {countryBefore, nipBefore},
                                   .before = before,
                                   .after = after,
                                   .triangular = triangular});
    return corrections;
}

void storeEuCorrections(int year, int month, const QList<EuCorrection> &corrections)
{
    if (corrections == storedEuCorrections(year, month)) // who may only read prints them, too
        return;
    refuseReader();
    Transaction together(database(), database().firmFolder());
    for (const auto &[kind, table] : tables) {
        database().exec(QString(R"(DELETE FROM firm."%1" WHERE "Rok"=?1 AND "MC"=?2)").arg(table), {year, month});
        int lp = 0;
        for (const EuCorrection &one : corrections) {
            if (one.kind != kind)
                continue;
            ColumnValues values{
                {"Lp", ++lp},
                {"Rok", year},
                {"MC", month},
                {"@IKontrah", one.contractor ? QVariant(one.contractor->id) : QVariant()},
                {"KrajBylo", one.contractorBefore.country ? QVariant(*one.contractorBefore.country) : QVariant()},
                {"NipBylo", one.contractorBefore.nip},
                {"KwotaBylo", one.before ? QVariant::fromValue(*one.before) : QVariant()},
                {"KwotaJest", valueOrNull(one.after)}};
            if (kind != EuTransaction::Service)
                values.emplaceBack("TransTrojstron", one.triangular);
            insertRow(table, values);
        }
    }
    together.commit();
}
