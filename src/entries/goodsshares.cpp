#include "entries/goodsshares.h"

#include "core/typedrows.h"

QString euGroupOf(const QString &row, const QString &entry)
{
    return QString(R"(CASE WHEN %2."Rodzaj"=%3 THEN coalesce(%1."UE",1) ELSE 1 END)")
        .arg(row, entry, QString::number(int(EntryKind::EuAcquisition)));
}

GoodsShares::GoodsShares(QDate from, QDate to)
{
    for (const auto &[entry, rate, purpose, branch, eu, column, net] : rowsOf<int, int, int, int, int, int, Currency>(
             R"(SELECT p."@IKsiega",p."Vat%",p."Cel",p."@IRejestr",)" + euGroupOf("p", "k")
                 + R"(,p."Kolumna",p."Netto" FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                      WHERE p."@IKsiega" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT"
                                             WHERE "Data Vat" BETWEEN ?1 AND ?2))",
             {from, to})) {
        Net &sum = m_net[{entry, rate, purpose, branch, eu}];
        sum.all += net;
        if (goodsColumns.has(column))
            sum.goods += net;
        else if (column == fixedAssetColumn)
            sum.fixedAssets += net;
    }
}
