// Acceptance, liquidation or sale, and transfer of an asset: OT, LT and PT.

#include "assets/forms/assetforms_p.h"

#include "core/fieldhelpers.h"
#include "templates/documents.h"

using enum OperationKind;

// --- What they share

bool AssetDocumentForm::tracksDiffer()
{
    const QzTable &asset = module().tblST, &operation = module().tblOperacST;
    return asset["Oddzielna amortyzacja"].asBoolean()
        && !(FieldEqualsPVariant(asset, "Wartosc poczatkowa") && FieldEqualsPVariant(operation, "Kwota nieamortyzowana")
             && FieldEqualsPVariant(operation, "Amortyzacja") && FieldEqualsPVariant(operation, "Stawka %")
             && FieldEqualsPVariant(asset, "Metoda") && FieldEqualsPVariant(operation, "Wspolczynnik"));
}

QList<Row> AssetDocumentForm::history()
{
    return storedRows("OPERACST", R"("@I_ST"=?1 ORDER BY "Data","@I")", {module().tblST["@I"].value()});
}

Html AssetDocumentForm::operationReasons(OperationKind kind)
{
    return operationKind() == kind ? Html::lines(module().tblOperacST["Przyczyny likwidacji"].asString()) : Html();
}

Html AssetDocumentForm::operationDocuments(int date, int number, int contractor, int amount) const
{
    const bool sale = operationKind() == Sale;
    const QString bold = sale ? "<B>#Kwota#</B>" : "#Kwota#";
    AssetFormTable form(QList<int>(date + number + contractor + amount - 1));
    form.section(sale ? "Dokumenty sprzedaży" : "Dokumenty zakupu");
    form.headings({{"Data", {}, date},
                   {"Nr dowodu", {}, number},
                   {sale ? "Nabywca" : "Dostawca/Wykonawca", {}, contractor},
                   {"Wartość", {}, amount}});
    form.command("#LOOP Dokumenty#");
    form.entries({{{}, "#Data#", date, "center"},
                  {{}, "#Numer#", number, "right"},
                  {{}, "#Kontrahent#", contractor, "left"},
                  {{}, bold, amount, "right"}});
    form.command("#ENDLOOP#");

    LayoutValues values;
    QzTable &documents = module().tblOperDok;
    documents.EnsureOpen();
    QList<TagValues> &rows = values.loops["Dokumenty"];
    for (int row = 0; row < documents.recordCount(); ++row) {
        const RowPeek peek(documents, row);
        rows.append({{"#Data#", FieldToHtml(documents["Data"].value())},
                     {"#Numer#", NbspIfEmpty(documents["Nr dowodu"].asString())},
                     {"#Kontrahent#", NbspIfEmpty(documents["Kontrahent"].asString())},
                     {"#Kwota#", amountHtml(documents["Kwota"].asCurrency())}});
    }
    return piece(form.rows().join('\n'), values);
}

QList<AssetFormTable::Cell> assetNames(int name, int number, int symbol)
{
    return {{"Nazwa", "#ST_Nazwa#", name},
            {"Nr ewidencyjny", "#ST_Nr_ewid.#", number},
            {"Symbol KŚT", "#ST_Numer_KŚT#", symbol}};
}

QList<AssetFormTable::Cell> assetTexts(int description, int makersData)
{
    return {{"Charakterystyka", "#ST_Charakterystyka#", description},
            {"Dane fabryczne", "#ST_Dane_fabryczne#", makersData}};
}

QList<AssetFormTable::Cell> remarks(const QString &tag, int columns)
{
    return {{"Uwagi", tag, columns}, {"Ilość załączników", "&nbsp;"}};
}

namespace {

const QString operationNumber = "#STO_Numer_dokumentu#", operationDate = "#STO_Data#";

class MKLSTOT : public AssetDocumentForm {
public:
    MKLSTOT() : AssetDocumentForm(AssetForm::OT, "OT - Przyjęcie środka trwałego", "_ot")
    {
        AddTag("#RozneAmortyzacjeOT#", "Różne amortyzacje OT");
    }

private:
    void FillTags() override { setFlag("#RozneAmortyzacjeOT#", tracksDiffer()); }

    QStringList Body() const override
    {
        AssetFormTable form({17, 16, 17, 8, 8, 17});
        form.header("#AON#PRZYJĘCIE ŚRODKA TRWAŁEGO#AOF#", "OT", 2,
                    {{"Numer przyjęcia", operationNumber, 3}, {"Data przyjęcia", operationDate}});
        form.fields(assetNames(3, 3, 1));
        form.fields({{"Lokalizacja", "#STO_Lokalizacja#", 3}, {"Osoba odpowiedzialna", "#STO_Osoba_odp.#", 4}});
        form.texts(assetTexts(3, 4));
        form.section("Dokumenty zakupu");
        form.headings({{"Data"}, {"Nr dowodu"}, {"Dostawca/Wykonawca", {}, 3}, {"Wartość", {}, 2}});
        form.command("#LOOP ŚT - dokumenty#");
        form.entries({{{}, "#STZ_Data#", 1, "center"},
                      {{}, "#STZ_Nr_dowodu#", 1, "right"},
                      {{}, "#STZ_Kontrahent#", 3, "left"},
                      {{}, "#STZ_Kwota#", 2, "right"}});
        form.command("#ENDLOOP#");
        form.perTrack("RozneAmortyzacjeOT", [&](const QString &end) {
            form.fields({{"Wartość początkowa", "#ST_Wartość_początkowa" + end + '#', 3},
                         {"Amortyzacja", "#STO_Amortyzacja" + end + '#', 4}});
            form.fields({{"Stawka %", "#STO_Stawka_%" + end + '#', 2},
                         {"Metoda", "#ST_Metoda" + end + '#', 3},
                         {"Współczynnik", "#STO_Współczynnik" + end + '#', 2}});
        });
        form.signatures({{"Przyjął (podpis, pieczęć)", {}, 3}, {"Podpis osoby odpowiedzialnej", {}, 4}});
        form.texts(remarks("#STO_Uwagi#", 6), 70);
        return form.lines();
    }
};

/// What an asset that leaves the register was worth, in each track.
void addWorth(AssetFormTable &form, const QString &condition, const QString &last, const std::array<int, 3> &columns)
{
    form.perTrack(condition, [&](const QString &end) {
        form.fields({{"Wartość zaktualizowana", "#ST_Wartość_zaktualizowana" + end + '#', columns[0]},
                     {"Zamortyzowano", "#ST_Dotychczasowy_odpis" + end + '#', columns[1]},
                     {last, "#STO_Wart.sprzed." + end + '#', columns[2]}});
        form.fields({{"Stawka %", "#STO_Stawka_%" + end + '#', columns[0]},
                     {"Metoda", "#ST_Metoda" + end + '#', columns[1]},
                     {"Współczynnik", "#STO_Współczynnik" + end + '#', columns[2]}});
    });
}

class MKLSTLT : public AssetDocumentForm {
public:
    MKLSTLT() : AssetDocumentForm(AssetForm::LT, "LT - Likwidacja środka trwałego", "_lt")
    {
        AddTag("#PrzyczynyLikwidacji#", "Przyczyny likwidacji");
        AddTag("#NagLT#", "Nagłówek LT");
        AddTag("#DokZakLT#", "Dokumenty zakupu");
        AddTag("#WartośćKsięgowa#", "Wartość księgowa/sprzedaży");
        AddTag("#RozneAmortyzacjeLT#", "Różne amortyzacje LT");
    }

private:
    void FillTags() override
    {
        const OperationKind kind = operationKind();
        SetTagValue("#WartośćKsięgowa#", kind == Sale ? Html("Wartość sprzedaży") : Html("Wartość księgowa"));
        SetTagValue("#PrzyczynyLikwidacji#", operationReasons(kind));
        SetTagValue("#NagLT#",
                    kind == Liquidation ? Html("LIKWIDACJA ŚRODKA TRWAŁEGO")
                        : kind == Sale  ? Html("SPRZEDAŻ ŚRODKA TRWAŁEGO")
                                        : Html(),
                    blankValue);
        SetTagValue("#DokZakLT#", kind == Sale ? operationDocuments(1, 2, 3, 2) : Html());
        setFlag("#RozneAmortyzacjeLT#", tracksDiffer());
    }

    QStringList Body() const override
    {
        AssetFormTable form({17, 8, 8, 17, 16, 9, 8});
        form.header("#AON##NagLT##AOF#", "LT", 3, {{"Numer", operationNumber, 2}, {"Data", operationDate, 2}});
        form.fields(assetNames(4, 3, 1));
        form.texts(assetTexts(4, 4));
        form.command("#DokZakLT#");
        addWorth(form, "RozneAmortyzacjeLT", "#WartośćKsięgowa#", {3, 2, 3});
        form.texts({{"Przyczyny likwidacji", "#PrzyczynyLikwidacji#", 8}}, 70);
        form.signatures({{"Komisja Likwidacyjna (podpisy)", {}, 4}, {"Zatwierdził (podpis, pieczęć)", {}, 4}});
        form.texts(remarks("#STO_Uwagi#", 7), 70);
        return form.lines();
    }
};

class MKLSTPT : public AssetDocumentForm {
public:
    MKLSTPT() : AssetDocumentForm(AssetForm::PT, "PT - Przekazanie przyjęcie środka trwałego", "_pt")
    {
        AddTag("#PrzyczynyPrzekazania#", "Przyczyny przekazania");
        AddTag("#RozneAmortyzacjePT#", "Różne amortyzacje PT");
    }

private:
    void FillTags() override
    {
        SetTagValue("#PrzyczynyPrzekazania#", operationReasons(Transfer));
        setFlag("#RozneAmortyzacjePT#", tracksDiffer());
    }

    QStringList Body() const override
    {
        AssetFormTable form({16, 1, 16, 4, 13, 8, 8, 13, 4});
        form.header("#AON#PROTOKÓŁ PRZEKAZANIA-PRZYJĘCIA#AOF#", "PT", 3,
                    {{"Numer", operationNumber, 4}, {"Data", operationDate, 2}});
        form.fields(assetNames(5, 4, 1));
        form.texts(assetTexts(5, 5));
        addWorth(form, "RozneAmortyzacjePT", "Wartość księgowa", {3, 4, 3});
        form.texts(
            {{"Przekazuje się do:", "#STO_Przekazano_do#", 3}, {"Przyczyny przekazania:", "#PrzyczynyPrzekazania#", 7}},
            70);
        form.signatures({{"Przekazał (podpis, pieczęć)", {}, 5}, {"Przyjął (podpis, pieczęć)", {}, 5}});
        form.texts(remarks("#STO_Uwagi#", 9), 70);
        return form.lines();
    }
};

} // namespace

void RegisterFixedAssetTemplates()
{
    for (const std::shared_ptr<TMKL> &form : {makeAssetCard(), std::shared_ptr<TMKL>(std::make_shared<MKLSTOT>()),
                                              std::shared_ptr<TMKL>(std::make_shared<MKLSTLT>()), makeValueChange(),
                                              std::shared_ptr<TMKL>(std::make_shared<MKLSTPT>())})
        RegisterDocument(form);
}
