#include "settlements/windows/itemssql.h"

#include "core/session.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "settlements/items.h"
#include "settlements/letters.h"
#include "settlements/windows/itemswindow.h"

static const char unpaid[] = R"(coalesce(A."Paid",0)=0 AND A."@IDoc">0)";

QString rangeCondition(int range)
{
    switch (range) {
    case ItemsWindow::Paid:
        return R"(coalesce(A."Paid",0)<>0)";
    case ItemsWindow::Unpaid:
        return unpaid;
    case ItemsWindow::Overdue:
        return QString(unpaid) + R"( AND A."Termin"<:Today)";
    default: // Unsettled
        return R"((coalesce(A."@IDoc",0)=0 OR (coalesce(A."@IKP",0)=0 AND coalesce(A."@IKomp",0)=0)))";
    }
}

bool hasManyPayments(int contractor)
{
    return database()
        .value(R"(SELECT count(*)*20>(SELECT max("@I") FROM firm."PLATNOSC") FROM firm."PLATNOSC"
                  WHERE "@IKontrah"=?1)",
               {contractor})
        .toBool();
}

QString balanceSql(bool onlyPaid)
{
    const PaymentSql payment = paymentSql("A");
    if (onlyPaid)
        return R"(A."Rodzaj" AS "StronaSalda",)" + payment.paid + R"( AS "Saldo")";
    return QString(R"(CAST(CASE WHEN A."@IDoc">0 THEN A."Rodzaj" ELSE 1-A."Rodzaj" END AS INTEGER) AS "StronaSalda",
CASE WHEN A."@IDoc">0 THEN CASE WHEN A."Paid"<>0 THEN 0 ELSE %1 END ELSE %2 END AS "Saldo")")
        .arg(payment.toPay, payment.paid);
}

QString marksSql(const Choices &sides)
{
    QString marks = R"(CASE WHEN coalesce(A."Rodzaj",0)=0 THEN '%1' ELSE '%2' END AS "Strona",
CASE WHEN A."@IKP">0 OR A."@IKomp">0 THEN 'X' END AS "K",
CASE WHEN A."Data wyst.noty ods." IS NOT NULL THEN %3 END AS "O")";
    // No letter is about what was paid in time, and most was: then the document needn't be read.
    const char mayBeLate[] = R"((coalesce(A."Paid",0)=0 OR A."Data" IS NULL OR A."Data">A."Termin"))";
    marks = marks.arg(sides[0].name, sides[1].name, interestNoteMarkSql(R"(D."Odsetki")", R"(D."Zaplacono")"));
    for (const auto &[mark, column] :
         {std::pair{"P", "Data wyst.przypomn."}, {"W", "Data wyst.wezwania"}, {"N", "Data prot.nieściąg.koszty"}}) {
        const QString sent = QString(R"((SELECT E."%1" FROM firm."KSIEGA" E WHERE E."@I"=A."@IDoc"))").arg(column);
        marks += QString(R"(,
CASE WHEN coalesce(A."Rodzaj",0)=0 AND %1 AND %2 THEN '%3' END AS "%3")")
                     .arg(mayBeLate, isAboutSql(sent, "A"), mark);
    }
    return marks;
}

/// Entries in the order of their numbers; among them payments without an entry, whose keys have a minus.
static QString numberOrder(bool alsoWithoutEntry)
{
    QString numbers = R"(SELECT "@I" AS "key","Nr dowodu" AS "number" FROM firm."KSIEGA"
WHERE "Nr dowodu">?1 AND "Nr dowodu"<=?2)";
    if (alsoWithoutEntry)
        numbers += R"( UNION ALL SELECT -"@I","Nr_faktury" FROM firm."PLATNOSC"
WHERE ("@IDoc" IS NULL OR "@IDoc"=0) AND "Nr_faktury">?1 AND "Nr_faktury"<=?2)";
    return R"(SELECT "key" FROM ()" + numbers + R"( ORDER BY "number","key") AS "numbered")";
}

/// Its parts, from one number to another one.
static QList<QVariantList> numberStretches(qint64 lastEntry)
{
    constexpr int count = 16;
    QStringList entries;
    for (int i = 1; i < count; ++i)
        entries << QString::number(lastEntry * i / count);
    QList<QVariantList> parts;
    QString from = "";
    for (const auto &[number] : rowsOf<QString>(R"(SELECT DISTINCT "Nr dowodu" FROM firm."KSIEGA" WHERE "@I" IN ()"
                                                + entries.join(',') + R"() AND "Nr dowodu">'' ORDER BY "Nr dowodu")"))
        parts << QVariantList{std::exchange(from, number), number};
    return parts << QVariantList{from, QString("\U0010FFFF")}; // behind all others
}

Query::Order orderByNumber(qint64 rows, bool alsoWithoutEntry, bool descending)
{
    const qint64 lastEntry = database().value(R"(SELECT max("@I") FROM firm."KSIEGA")").toLongLong();
    if (isDatabaseOnServer() || rows * 50 < lastEntry)
        return {"NrDokumentu", descending};
    const bool areThere = alsoWithoutEntry
        && database().value(R"(SELECT 1 FROM firm."PLATNOSC" WHERE "@IDoc" IS NULL OR "@IDoc"=0 LIMIT 1)").isValid();
    return {"INumer", descending, numberOrder(areThere), numberStretches(lastEntry)};
}
