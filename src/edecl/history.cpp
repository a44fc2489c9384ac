#include "edecl/history.h"

#include "base/clock.h"
#include "core/progress.h"
#include "core/repair.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "edecl/receipt.h"

namespace {

const QString historyColumns = R"("DOK_IMAGE","SIGNED_BY","REF_ID","DOK_STATUS","UPO_IMAGE","STATUS")";

QVariant orNull(const QByteArray &bytes)
{
    return bytes.isEmpty() ? QVariant() : bytes;
}

QVariant orNull(const std::optional<int> &number)
{
    return number ? *number : QVariant();
}

QString historyOf(const QString &folder)
{
    return database().schema(folder) + R"(."EDEKHIST")";
}

void addToHistory(const QString &folder, EdekTyp type, const StoredDeclaration &declaration, const QDateTime &sent,
                  const QDateTime &arrived)
{
    const int key = database().nextKey(folder, "EDEKHIST");
    database().exec("INSERT INTO " + historyOf(folder) + '(' + historyColumns
                        + R"(,"@I","TYP","Rok","Miesiac","@IOwner","Data_wyslania","Data_wplyniecia","@F7",)"
                          R"("@F7DataCzas") VALUES(?1,?2,?3,?4,?5,?6,?7,?8,?9,?10,?11,?12,?13,?14,?15))",
                    storedValues(declaration)
                        + QVariantList{key, int(type), declaration.year, orNull(declaration.month),
                                       orNull(declaration.owner), sent, arrived, CurrentUserNumber(), Clock::now()});
}

/// The confirmed declarations of one kind, from the columns with that suffix.
void takeConfirmed(const QString &folder, const QString &table, const QString &suffix, EdekTyp type)
{
    const QString columns = QString(historyColumns).replace("\",", suffix + "\",").chopped(1) + suffix + '"';
    const auto rows = rowsOf<QByteArray, QString, QString, QString, QByteArray, int, int, int>(
        "SELECT " + columns + R"(,"Rok","Miesiac" FROM )" + database().schema(folder) + ".\"" + table
        + R"(" WHERE "STATUS)" + suffix + R"("=3 ORDER BY "Rok","Miesiac")");
    Progress progress(10, int(rows.size()), "Aktualizowanie danych", "Historia e-Deklaracji", Progress::NoBreak);
    for (const auto &[document, signedBy, refId, gateStatus, receipt, status, year, month] : rows) {
        const QDateTime arrived = ParseSigningTime(receipt);
        addToHistory(folder, type,
                     {document, signedBy, refId, gateStatus.toInt(), receipt, EdekStatus::Confirmed, year, month},
                     arrived, arrived);
        progress.step();
    }
}

} // namespace

void beginEdekHistory(const QString &folder)
{
    onceInBooks(folder, "HistoriaEDeklaracji", [&] { // else a history that its user emptied would fill again
        Transaction together(database(), folder);
        if (!hasRows(historyOf(folder))) {
            takeConfirmed(folder, "VAT7", "", EdekTyp::Vat7);
            takeConfirmed(folder, "VAT7", "_UE", EdekTyp::VatUE);
            takeConfirmed(folder, "VAT7", "_UEK", EdekTyp::VatUEK);
            takeConfirmed(folder, "VAT12", "", EdekTyp::Vat12);
        }
        together.commit();
    });
}

void SaveEdekHistory(const QString &folder, EdekTyp type, const StoredDeclaration &declaration)
{
    beginEdekHistory(folder);
    const QDateTime arrived = ParseSigningTime(declaration.receipt);
    const QVariantList values = storedValues(declaration) + QVariantList{arrived, CurrentUserNumber(), Clock::now()};
    const int known = database().exec("UPDATE " + historyOf(folder) + " SET (" + historyColumns
                                          + R"(,"Data_wplyniecia","@F6","@F6DataCzas")=(?1,?2,?3,?4,?5,?6,?7,?8,?9))"
                                            R"( WHERE "REF_ID"=?3)",
                                      values);
    if (known == 0)
        addToHistory(folder, type, declaration, Clock::now(), arrived);
}

void forgetInEdekHistory(const QString &folder, const QString &refId)
{
    database().exec("DELETE FROM " + historyOf(folder) + R"( WHERE "REF_ID"=?1)", {refId});
}

QVariantList storedValues(const StoredDeclaration &declaration)
{
    return {orNull(declaration.document),
            declaration.signedBy,
            declaration.refId,
            declaration.gateStatus > 0 ? QString::number(declaration.gateStatus) : QString(),
            orNull(declaration.receipt),
            declaration.status == EdekStatus::None ? QVariant() : int(declaration.status)};
}

// --- The tables

TdtmEdek::TdtmEdek() : DataModule("dtmEdek")
{
    tblEdekHistBin.SetBin(true);
    for (QzTable *history : {&tblEdekHist, &tblEdekHistBin}) {
        QStringList kinds{"VAT-7/7K"};
        for (int kind = int(EdekTyp::VatUE); kind <= int(EdekTyp::VatZ); ++kind)
            kinds << EdekTypName(kind);
        (*history)["TYP"].codedValues = kinds;
        (*history)["STATUS"].codedValues = {"Niepodpisana", "Podpisana", "Wysłana", "Potwierdzona"};
        for (const char *text : {"TYP", "STATUS", "Miesiac"})
            (*history)[text].alignment = Qt::AlignLeft;
        Field &month = (*history)["Miesiac"];
        month.onGetText = [=, this](const Field &field, bool) {
            return field.isNull() ? QString() : periodNames(*history).value(field.asInteger());
        };
        month.onSetText = [=, this](Field &field, const QString &text) {
            const auto place = periodNames(*history).indexOf(text);
            field.setValue(place < 0 ? QVariant() : int(place));
        };
    }
    tblEdekHist.on.beforeOpen += repair(tblEdekHist, [this] { beginEdekHistory(tblEdekHist.databaseName()); });
    tblEdekHist.on.beforeOpen += [this] { readQuarterly(); };
}

void TdtmEdek::readQuarterly()
{
    m_quarterly.clear();
    for (const auto &[year, month] :
         rowsOf<int, int>(R"(SELECT "Rok","Miesiac" FROM firm."VAT7" WHERE "@VAT7K"=1 OR "@VAT7D"=1)"))
        m_quarterly << year * 12 + month;
}

QStringList TdtmEdek::periodNames(const QzTable &history) const
{
    const EdekTyp type = EdekTyp(history["TYP"].asInteger());
    const bool quarterly = type == EdekTyp::VatUE || type == EdekTyp::VatUEK
        ? !monthInDocument(history["DOK_IMAGE"].asBytes())
        : type != EdekTyp::Vat12
            && m_quarterly.contains(history["Rok"].asInteger() * 12 + history["Miesiac"].asInteger());
    QStringList names;
    for (int month = 1; month <= 12; ++month)
        names << (quarterly ? MonthRoman((month + 2) / 3) + " kwartał" : MonthName(month));
    return names;
}
