#include "assets/srdm.h"

#include "assets/assetparts.h"
#include "assets/plansofold.h"
#include "core/repair.h"
#include "core/typedrows.h"

TSrDM::TSrDM() : DataModule("SrDM")
{
    // Operations go first when an asset is deleted: what remains of it then changes no plan.
    tblST.ownDetails(tblOperacST, "@I_ST");
    tblOperacST.ownDetails(tblOperDok, "@IOper");
    for (QzTable *detail : {&tblDokST, &tblCzesciST, &tblRodzKoST, &tblAmortST})
        tblST.ownDetails(*detail, "@I_ST");
    for (QzTable *table : {&tblST, &tblOperacST, &tblDokST, &tblCzesciST, &tblRodzKoST, &tblWYP})
        table->BeforePostConfirmation = true;

    tblDokLKP.setOutTableName("DOKUMENTY ZAKUPU / SPRZEDAŻY");
    tblDokLKP.setMaster(&tblST, "@I", "@I_ST");
    for (const char *field : {"Nr dowodu", "Rodzaj", "Kontrahent", "Kwota", "Data"})
        tblOperDok[field].lookupDataset = &tblDokLKP;

    tblST.on.afterOpen += repair(tblST, renewOldAssets);
    bindDictionaries();
    cards.bind();
    operations.bind();
    documents.bind();
    bindAssetParts(tblCzesciST);
    bindAssetCosts(tblRodzKoST);
    writeOffRows.bind();
    equipment.bind();
    ledgerLinks.bind();
}

void TSrDM::bindDictionaries()
{
    for (QzTable *table : {&tblGrupy, &tblLokal})
        table->on.calcFields += [table] {
            const QString symbol = (*table)["Symbol"].asString(), name = (*table)["Nazwa"].asString();
            (*table)["SymbolNazwa"] = symbol + (symbol.isEmpty() || name.isEmpty() ? "" : "/") + name;
        };
    // Fields that other tables calculate are found in these.
    tblDokST["Operacja"].lookupDataset = &tblOperacST;
    tblST["Grupa"].lookupDataset = &tblGrupy;
    tblST["Numer KST"].lookupDataset = &tblRKST;

    tblRKST.setIndexName("Wg grupy i podgrupy");
    tblRKST.on.calcFields += [this] { tblRKST["GPGR"] = KstSymbol(tblRKST); };
    tblRKST.on.beforePost += [this] { tblRKST["KST"] = KstSymbol(tblRKST) + " - " + tblRKST["Rodzaj"].asString(); };
}

QString BuildInventoryNumber(const QString &classification, const QString &group, int number)
{
    if (number == 0)
        return {};
    QString text;
    for (const QString &part : {classification, group})
        if (!part.isEmpty())
            text += part + '/';
    return text + QString::number(number);
}

QString KstSymbol(const Dataset &kind)
{
    QString symbol;
    for (const char *digit : {"@I_GRUPY", "@I_PODGRUPY", "@RODZAJ"})
        symbol += kind[digit].asString();
    return symbol;
}

/// SQL over the rows of RKST for the digits that are given, and their values.
static std::pair<QString, QVariantList> kindsOf(const QString &symbol)
{
    static constexpr std::array digits{"@I_GRUPY", "@I_PODGRUPY", "@RODZAJ"};
    QStringList conditions{"1=1"};
    QVariantList values;
    for (qsizetype i = 0; i < std::min<qsizetype>(symbol.size(), 3); ++i) {
        if (!symbol[i].isDigit())
            throw Error("Symbol KŚT składa się z samych cyfr.");
        values << symbol[i].digitValue();
        conditions << quotedName(digits.at(std::size_t(i))) + "=?";
    }
    return {conditions.join(" AND "), values};
}

bool KstSymbolExists(const QString &symbol)
{
    const auto [condition, values] = kindsOf(symbol);
    return symbol.isEmpty() || hasRows(R"(bin."RKST" WHERE )" + condition, values);
}

void showKinds(QzTable &assets, const QString &symbol)
{
    const auto [condition, values] = kindsOf(symbol);
    assets.setSqlLayer("kinds",
                       symbol.isEmpty() ? QString()
                                        : "\"@I_KST\" IN (SELECT \"@I\" FROM bin.\"RKST\" WHERE " + condition + ')',
                       values);
}
