#include "assets/srdm.h"

#include "core/fieldhelpers.h"
#include "core/opendatabase.h"

TSrDM::TSrDM() : DataModule("SrDM")
{
    // Operations go first when an asset is deleted: what remains of it then changes no plan.
    tblST.OwnDetails(tblOperacST, "@I_ST");
    tblOperacST.OwnDetails(tblOperDok, "@IOper");
    for (QzTable *detail : {&tblDokST, &tblCzesciST, &tblRodzKoST, &tblAmortST})
        tblST.OwnDetails(*detail, "@I_ST");
    for (QzTable *table : {&tblST, &tblOperacST, &tblDokST, &tblCzesciST, &tblRodzKoST, &tblWYP})
        table->BeforePostConfirmation = true;

    bindDictionaries();
    bindCard();
    bindOperations();
    bindDocuments();
    bindParts();
    bindWriteOffRows();
    bindEquipment();
    bindLedgerLinks();
}

void TSrDM::bindDictionaries()
{
    for (QzTable *table : {&tblGrupy, &tblLokal})
        table->on.calcFields += [table] {
            const QString symbol = (*table)["Symbol"].asString(), name = (*table)["Nazwa"].asString();
            (*table)["SymbolNazwa"] = symbol + (symbol.isEmpty() || name.isEmpty() ? "" : "/") + name;
        };
    // Fields that other tables calculate are found in these.
    tblST["Grupa"].lookupDataset = &tblGrupy;
    tblST["Numer KST"].lookupDataset = &tblRKST;

    tblRKST.setIndexName("Wg grupy i podgrupy");
    tblRKST.on.calcFields += [this] { tblRKST["GPGR"] = KstSymbol(tblRKST); };
    tblRKST.on.beforePost += [this] { tblRKST["KST"] = KstSymbol(tblRKST) + " - " + tblRKST["Rodzaj"].asString(); };
}

QString KstSymbol(const Dataset &kind)
{
    QString symbol;
    for (const char *digit : {"@I_GRUPY", "@I_PODGRUPY", "@RODZAJ"})
        symbol += kind[digit].asString();
    return symbol;
}

bool KstSymbolExists(const QString &symbol)
{
    static constexpr std::array digits{"@I_GRUPY", "@I_PODGRUPY", "@RODZAJ"};
    if (symbol.isEmpty())
        return true;
    QStringList conditions;
    QVariantList values;
    for (qsizetype i = 0; i < std::min<qsizetype>(symbol.size(), 3); ++i) {
        if (!symbol[i].isDigit())
            throw Error("Symbol KŚT składa się z samych cyfr.");
        values << symbol[i].digitValue();
        conditions << QString("\"%1\"=?%2").arg(digits.at(std::size_t(i))).arg(i + 1);
    }
    return !database()
                .value("SELECT 1 FROM bin.\"RKST\" WHERE " + conditions.join(" AND ") + " LIMIT 1", values)
                .isNull();
}
