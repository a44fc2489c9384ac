// The places where a firm carries on its business. One of them is the default; the firm's row names it in one line.

#include "core/addressfields.h"
#include "core/requiredvalues.h"
#include "firms/dtmfirms.h"

/// Whether the firm has a default place beside this one.
static bool hasOtherDefault(const QzTable &place)
{
    return !database()
                .value(R"(SELECT 1 FROM bin."ADRMPD" WHERE "@IFirma"=?1 AND "Domyslny"=1 AND "@I"<>?2)",
                       {place["@IFirma"].value(), place["@I"].value()})
                .isNull();
}

void TdtmFirms::bindPlaces()
{
    QzTable &places = DM().tblADRMPD;
    places.on.afterOpen += [&places] { places["Kraj"].lookupDataset = &DM().tblKraj; };
    places.on.newRecord += [this] { newPlace(); };
    places.on.beforePost += [this] { checkPlace(); };
    places.inside.afterWrite += [this] { storeDefaultPlace(); };
    places.on.afterPost += [&places] {
        QzTable &firm = DM().FirmT;
        if (!places["Domyslny"].asBoolean())
            return;
        if (firm.isEditing()) // the card, from which the places were opened
            firm["MiejsceDzialalnosci"] = FormatAddress(places);
        else
            firm.RefreshKeepPosition();
        places.RefreshKeepPosition(); // the mark of another one went
    };
    places.on.afterDelete += [this] { chooseDefaultPlace(); };
}

void TdtmFirms::newPlace()
{
    QzTable &place = DM().tblADRMPD;
    place["Aktywny"] = true;
    place["Domyslny"] = !hasOtherDefault(place);
    if (place["@IKraj"].isNull())
        place["@IKraj"].setValue(database().value(R"(SELECT "@I" FROM bin."KRAJ" WHERE "Nazwa"='Polska')"));
}

void TdtmFirms::checkPlace()
{
    QzTable &place = DM().tblADRMPD;
    const QString missing = QString(place["@IKraj"].isNull() ? " - Kraj\r" : "")
        + (place["Miejscowość"].isNull() ? " - Miejscowość\r" : "");
    if (!missing.isEmpty())
        throw wrongField(place["@IKraj"].isNull() ? "@IKraj" : "Miejscowość",
                         "Nieokreślone pola w oknie ADRESY MIEJSC PROWADZENIA DZIAŁALNOŚCI:\r" + missing);
    if (place["Domyslny"].asBoolean())
        place["Aktywny"] = true;
    else if (!hasOtherDefault(place))
        throw Error("Brak domyślnego adresu.");
}

void TdtmFirms::storeDefaultPlace()
{
    const QzTable &place = DM().tblADRMPD;
    if (!place["Domyslny"].asBoolean())
        return;
    const QVariant firm = place["@IFirma"].value();
    database().exec(R"(UPDATE bin."ADRMPD" SET "Domyslny"=0 WHERE "@IFirma"=?1 AND "@I"<>?2 AND "Domyslny"=1)",
                    {firm, place["@I"].value()});
    database().exec(R"(UPDATE bin."FIRM" SET "MiejsceDzialalnosci"=?2 WHERE "@I"=?1)", {firm, FormatAddress(place)});
}

/// After the default one was deleted the first of the others takes its place.
void TdtmFirms::chooseDefaultPlace()
{
    QzTable &places = DM().tblADRMPD;
    const FilteredMeanwhile all(places, {});
    if (places.isEmpty() || places.Locate("Domyslny", {true}))
        return;
    places.first();
    EditWithRetry(places);
    places["Domyslny"] = true;
    PostWithFieldCheck(places);
}
