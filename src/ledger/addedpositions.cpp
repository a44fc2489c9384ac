// Positions that an entry gets together: reckoned by a dialog, or copied from another entry.

#include "core/fieldhelpers.h"
#include "ledger/dtmksiega.h"
#include "ledger/storedrows.h"
#include <QScopedValueRollback>

// Each position is appended, filled and posted by itself, so the last one stays current
// afterwards; AddCar relies on that. A branch or contract of 0 or below is stored as null.
void TdtmKsiega::AddPositions(const std::vector<Position> &positions, int contract)
{
    const auto keyOrNull = [](int key) { return key > 0 ? QVariant(key) : QVariant(); };
    for (const Position &wanted : positions) {
        tblKsgPoz.append();
        {
            // The flag ends with this block, even after an exception, so post() below runs with
            // its former value.
            const QScopedValueRollback completing(m_completingPosition, true);
            tblKsgPoz["Kolumna"] = wanted.column;
            tblKsgPoz["Vat%"] = int(wanted.rate);
            tblKsgPoz["Cel"] = int(wanted.purpose);
            tblKsgPoz["@IRejestr"].setValue(keyOrNull(wanted.branch));
            tblKsgPoz["@IKontrakt"].setValue(keyOrNull(contract));
            // Read back only after the column, rate and purpose are set, so that the amounts are
            // reckoned with them.
            Position position = positionOf(tblKsgPoz);
            if (wanted.from == Position::From::Net) {
                position = changeAmount(position, Typed::Net, wanted.net, rateOfEntry());
                // Applied after the net amount, so the VAT handed over has the last word.
                position = changeAmount(position, Typed::Vat, wanted.vat, rateOfEntry());
            } else {
                position = changeAmount(position, Typed::Gross, wanted.gross, rateOfEntry());
            }
            writePosition(tblKsgPoz, position);
        }
        tblKsgPoz.post();
    }
}

void TdtmKsiega::AddCar(const CarDocument &car, int branch, int contract)
{
    std::vector<Position> positions = carPositions(car);
    for (Position &position : positions)
        position.branch = branch;
    AddPositions(positions, contract);
    // This looks at the last of the positions, which is also the row that AddPositions left
    // current. An empty list must be ruled out before back() is called.
    if (!car.purchase || positions.empty() || positions.back().purpose != Purpose::Bl || positions.back().vat.isZero())
        return;
    EditWithRetry(tblKsgPoz); // the VAT that isn't deducted: of a car that was bought it is part of its value
    // Unlike in AddPositions, the flag holds during post() as well.
    const QScopedValueRollback completing(m_completingPosition, true);
    tblKsgPoz["Kolumna"] = fixedAssetColumn;
    tblKsgPoz.post();
}

// The values are held by column name, apart from any table, so the ledger may move to another
// entry before PastePositions. An entry without positions gives an empty list.
QList<ColumnValues> TdtmKsiega::CopyPositions() const
{
    static const QStringList own{"@I",          "@P",          "@PS",      "@F6",       "@F7",
                                 "@F6DataCzas", "@F7DataCzas", "@IKsiega", "Data wpisu"};
    // A table of its own leaves the current row of tblKsgPoz where it is.
    QzTable source("KSIEGPOZ");
    source.setSqlLayer("entry", R"("@IKsiega"=?)", {tblKsiega["@I"].value()});
    source.open();
    QList<ColumnValues> copied;
    for (source.first(); !source.eof(); source.next()) {
        copied.emplaceBack();
        for (const auto &field : source.fields())
            if (field->kind() == Field::Kind::Data && !own.contains(field->name()))
                copied.last().emplaceBack(field->name(), field->value());
    }
    return copied;
}

void TdtmKsiega::PastePositions(const QList<ColumnValues> &copied)
{
    {
        // Silence ends with this block, before the details are refreshed once for all the rows.
        const SilentMeanwhile quiet(tblKsgPoz);
        for (const ColumnValues &position : copied) {
            tblKsgPoz.append();
            for (const auto &[column, value] : position)
                tblKsgPoz[column].setValue(value);
            // CopyPositions leaves the date out, so it comes from the entry that is current now.
            tblKsgPoz["Data wpisu"] = tblKsiega["Data wpisu"];
            tblKsgPoz.post();
        }
    }
    if (isForeign())
        recalcAtRate({}); // that of the new entry's day
    refreshDetails();
    SetPositionsChanged();
}
