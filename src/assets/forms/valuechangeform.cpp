// WT: an improvement, revaluation or correction, with the values before and after it.

#include "assets/forms/assetforms_p.h"

#include "base/formats.h"
#include "core/fieldhelpers.h"

using enum OperationKind;

namespace {

/// One track before and after the operation.
struct Change {
    Currency value, depreciation, notDepreciated; ///< of the operation
    // The sum of the earlier operations that change the value, without the current one.
    AssetWorth before;
    double rate = 0, factor = 0; ///< of the operation before it, whatever its kind

    bool operator==(const Change &other) const
    {
        // Two tracks count as equal if these seven numbers are; before.depreciation isn't among
        // them, so a difference in earlier write-offs alone doesn't make the tracks differ.
        const auto all = [](const Change &c) {
            return std::tuple(c.value, c.depreciation, c.notDepreciated, c.before.value, c.before.notDepreciated,
                              c.rate, c.factor);
        };
        return all(*this) == all(other);
    }
};

// One table serves both the constructor, which registers the tags, and FillTags(), which sets
// them, so a new line here is enough for both. The tags lack their closing mark, which endOf()
// adds. With 1000 before and an operation of 200, the three tags of the value give 1000, 1200 and
// 200.
const struct {
    const char *tag, *description, *ending;
    Currency (*amount)(const Change &);
} amountTags[]{
    {"#WartPrzedZmiana", "Wartość zaktualizowana", " przed zmianą", [](const Change &c) { return c.before.value; }},
    {"#AmortyzacjaPrzed", "Amortyzacja", " przed zmianą", [](const Change &c) { return c.before.depreciation; }},
    {"#PopKwotaNieamort", "Kwota nieamortyzowana", " przed zmianą",
     [](const Change &c) { return c.before.notDepreciated; }},
    {"#WartPoZmianie", "Wartość zaktualizowana", " po zmianie",
     [](const Change &c) { return c.before.value + c.value; }},
    {"#AmortPoZmianie", "Amortyzacja", " po zmianie",
     [](const Change &c) { return c.before.depreciation + c.depreciation; }},
    {"#KwotaNieamortPoZmianie", "Kwota nieamortyzowana", " po zmianie",
     [](const Change &c) { return c.before.notDepreciated + c.notDepreciated; }},
    {"#ZmianaWartZaktual", "Wartość zmiany wartości zaktualizowanej", "", [](const Change &c) { return c.value; }},
    {"#ZmianaAmort", "Zmiana amortyzacji", "", [](const Change &c) { return c.depreciation; }},
    {"#ZmianaKwotyNieamort", "Zmiana kwoty nieamortyzowanej", "", [](const Change &c) { return c.notDepreciated; }},
};

class MKLSTWT : public AssetDocumentForm {
public:
    MKLSTWT() : AssetDocumentForm(AssetForm::WT, "WT - Modernizacja środka trwałego", "_wt")
    {
        // Each tag exists once per track: "#StawkaPrzed#" for the balance and "#StawkaPrzed_P#"
        // for tax.
        for (const Track track : tracks) {
            const QString end = endOf(track), suffix = PVariantSuffix(track);
            AddTag("#StawkaPrzed" + end, "Poprzednia Stawka %" + suffix + " z Operacji");
            AddTag("#WspPrzed" + end, "Poprzedni współczynnik" + suffix + " z Operacji");
            for (const auto &[tag, description, ending, amount] : amountTags)
                AddTag(tag + end, description + suffix + ending);
        }
        AddTag("#DokZakWT#", "Dokumenty zakupu");
        AddTag("#RozneAmortyzacjeWT#", "Różne amortyzacje WT");
    }

private:
    // Includes the closing mark, unlike the end that perTrack() hands to Body(), where the mark is
    // added separately. Both ways must lead to the same names, or a tag in the layout stays
    // without its value.
    static QString endOf(Track track) { return track == TaxTrack ? "_P#" : "#"; }

    static Change changeIn(Track track)
    {
        // Walks through the history up to the current operation, adding up what came before it.
        // This relies on history() giving the operations in their order: what stands behind the
        // current one is not read.
        const QString suffix = PVariantSuffix(track);
        const int current = module().tblOperacST["@I"].asInteger();
        Change change;
        bool isFirst = true;
        for (const Row &operation : history()) {
            const bool isCurrent = operation["@I"].asInteger() == current;
            // Each earlier operation overwrites the rate and factor, so those of the last one
            // before the current remain. If the current operation is the first, there is nothing
            // earlier and its own are taken.
            if (!isCurrent || isFirst) {
                change.rate = operation["Stawka %" + suffix].value().toDouble();
                change.factor = operation["Wspolczynnik" + suffix].value().toDouble();
            }
            isFirst = false;
            const auto amount = [&](const char *column) { return operation[column + suffix].asCurrency(); };
            // The current amounts are kept apart from the sum, as the tags show them alone and
            // added to it. Leaving the loop here keeps later operations out of the form.
            if (isCurrent) {
                change.value = amount("Wartosc");
                change.depreciation = amount("Amortyzacja");
                change.notDepreciated = amount("Kwota nieamortyzowana");
                break;
            }
            // Operations of other kinds don't count in the values before, though their rate and
            // factor were taken above.
            if (changesValue(OperationKind(operation["Rodzaj"].asInteger())))
                change.before.add({.value = amount("Wartosc"),
                                   .depreciation = amount("Amortyzacja"),
                                   .notDepreciated = amount("Kwota nieamortyzowana")});
        }
        return change;
    }

    void FillTags() override
    {
        // The track serves as the index, so the order here must be that of the Track values.
        const std::array changes{changeIn(BalanceTrack), changeIn(TaxTrack)};
        for (const Track track : tracks) {
            const Change &change = changes[track];
            const auto number = [](double value) { return formatAmount(Currency::fromDouble(value)); };
            SetTagValue("#StawkaPrzed" + endOf(track), number(change.rate));
            SetTagValue("#WspPrzed" + endOf(track), number(change.factor));
            for (const auto &[tag, description, ending, amount] : amountTags)
                SetTagValue(tag + endOf(track), amountHtml(amount(change)));
        }
        const OperationKind kind = operationKind();
        // For other kinds the tag gets empty content, which removes the documents from the form.
        SetTagValue("#DokZakWT#", kind == Improvement || kind == Correction ? operationDocuments(1, 1, 2, 2) : Html());
        const QzTable &asset = module().tblST;
        // Without separate depreciation the flag is off at once. With it, the tax part is left out
        // only if both the method and the amounts of the two tracks agree.
        setFlag("#RozneAmortyzacjeWT#",
                asset["Oddzielna amortyzacja"].asBoolean()
                    && !(FieldEqualsPVariant(asset, "Metoda") && changes[BalanceTrack] == changes[TaxTrack]));
    }

    QStringList Body() const override
    {
        // Six columns: five widths that make 83%, and the last with the remaining 17%. The cells
        // of each row must add up to six, as 3 + 3, 2 + 2 + 2 or 1 + 1 + 2 + 1 + 1 do below.
        AssetFormTable form({17, 16, 17, 16, 17});
        form.header("#AON#ZMIANA WARTOŚCI ŚRODKA TRWAŁEGO<BR>"
                    "<SPAN style=\"text-transform:uppercase\">#IF STO_Rodzaj=\"Modernizacja\"#"
                    "ULEPSZENIE ŚRODKA TRWAŁEGO - #STO_Typ##ELSE##STO_Rodzaj##ENDIF#</SPAN>#AOF#",
                    "WT", 2, {{"Numer", "#STO_Numer_dokumentu#", 2}, {"Data", "#STO_Data#"}});
        form.fields(assetNames(3, 2, 1));
        form.fields({{"Lokalizacja", "#STO_Lokalizacja#", 3}, {"Osoba odpowiedzialna", "#STO_Osoba_odp.#", 3}});
        form.texts(assetTexts(3, 3));
        // A command is written without a TR around it, so the content of this tag has to bring
        // whole table rows, or nothing.
        form.command("#DokZakWT#");
        // The name is that of the flag set in FillTags(), here without its marks, since perTrack()
        // puts it into an #IF.
        form.perTrack("RozneAmortyzacjeWT", [&](const QString &end) {
            // Gives "#WartPrzedZmiana#" for the balance and "#WartPrzedZmiana_P#" for tax, the
            // names registered in the constructor.
            const auto tag = [&](const char *stem) { return stem + end + '#'; };
            form.fields({{"Wartość przed zmianą", tag("#WartPrzedZmiana"), 2},
                         {"Wartość po zmianie", tag("#WartPoZmianie"), 2},
                         {"Wartość zmiany", tag("#ZmianaWartZaktual"), 2}});
            form.fields({{"Amortyzacja przed zmianą", tag("#AmortyzacjaPrzed"), 2},
                         {"Amortyzacja po zmianie", tag("#AmortPoZmianie"), 2},
                         {"Wartość zmiany amortyzacji", tag("#ZmianaAmort"), 2}});
            // The values are empty because headings() doesn't read them. The row after it has
            // headings of its own, "przed" and "po", which split the rate and the factor into two
            // columns each; the method keeps both of its columns.
            form.headings({{"Stopa %", {}, 2}, {"Metoda", {}, 2}, {"Współczynnik", {}, 2}});
            form.fields({{"przed", tag("#StawkaPrzed")},
                         {"po", tag("#STO_Stawka_%")},
                         {"&nbsp;", tag("#ST_Metoda"), 2},
                         {"przed", tag("#WspPrzed")},
                         {"po", tag("#STO_Współczynnik")}});
        });
        form.signatures({{"Zatwierdził (podpis, pieczęć)", {}, 3}, {"Osoba odpowiedzialna (podpis)", {}, 3}});
        form.texts(remarks("#STO_Uwagi#", 5), 70);
        return form.lines();
    }
};

} // namespace

// The class stays private to this unit; others get it through its base.
std::shared_ptr<TMKL> makeValueChange()
{
    return std::make_shared<MKLSTWT>();
}
