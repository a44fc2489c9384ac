/*
 * Gives firms whose number was changed, or belongs to no folder, the number of the folder that
 * their row names. Folders and rows are read first; then such firms leave the numbers that folders
 * use, and last each folder without a firm goes to the first row that claims it.
 */
#include "import/oldfirms.h"

#include "base/files.h"
#include "core/opendatabase.h"
#include <QSet>

void placeOldFirms(Database &draft, const QStringList &folders, const QList<int> &renumbered, FaultList &faults)
{
    const auto hasColumn = [&](const char *name) {
        return !draft.value("SELECT 1 FROM pragma_table_info('FIRM','bin') WHERE name=?1", {name}).isNull();
    };
    if (!hasColumn("@I"))
        return;
    QSet<int> withoutFirm;
    for (const QString &folder : folders)
        withoutFirm.insert(firmOfFolder(folder));
    const QSet<int> numbers = withoutFirm;
    struct Firm {
        int number, folder;
        QString name;
    };
    QList<Firm> homeless;
    QSet<int> taken;
    // NULL stands in for a column that the table lacks, so that the name stays at index 2.
    for (const QVariantList &row : draft.select(
             QString(R"(SELECT "@I",%1,%2 FROM bin."FIRM")")
                 .arg(hasColumn("Katalog") ? "\"Katalog\"" : "NULL", hasColumn("Nazwa") ? "\"Nazwa\"" : "NULL"))) {
        const int number = row[0].toInt();
        taken.insert(number);
        if (renumbered.contains(number) || !numbers.contains(number))
            homeless.append({number, firmOfFolder(withSlashes(row[1].toString())), row[2].toString()});
        else
            withoutFirm.remove(number);
    }
    int last = 0;
    const auto freeNumber = [&] {
        do
            ++last;
        while (taken.contains(last) || numbers.contains(last));
        taken.insert(last);
        return last;
    };
    const auto renumber = [&](int from, int to) {
        draft.exec(R"(UPDATE bin."FIRM" SET "@I"=?2 WHERE "@I"=?1)", {from, to});
        return to;
    };
    Transaction together(draft, draft.installationFolder());
    const UsesCountedByHand later(draft);
    for (Firm &firm : homeless) // first all leave numbers that others may need
        if (numbers.contains(firm.number))
            firm.number = renumber(firm.number, freeNumber());
    // Two firms that hold 1 and 2 but name folders 2 and 1 have moved to, say, 3 and 4 by now, so
    // neither update meets a number in use. remove() succeeds once for a folder, so a second firm
    // that names it keeps the number it has.
    for (const Firm &firm : homeless)
        if (withoutFirm.remove(firm.folder)) {
            renumber(firm.number, firm.folder);
            faults.add("BIN/FIRM",
                       QString("firma %1 ma teraz numer %2, jak katalog z jej danymi").arg(firm.name).arg(firm.folder));
        }
    together.commit();
}
