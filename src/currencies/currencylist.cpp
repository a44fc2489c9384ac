/*
 * Translates between a currency's place in the fixed list, its code, its country and the number of
 * units its rates are quoted for. The place is what ties these together: codes come from the
 * catalogue's values for "NAZWA_NUM" and countries from the literal below, so both must keep the
 * same order and grow together. The unit alone is chosen by code, after the place has been turned
 * into one.
 */
#include "currencies/currencylist.h"

#include "engine/catalogue.h"

// In the order of the codes, which the catalogue lists.
static const char countries[] =
    "Polska; Afganistan; Albania; Algieria; Angola; Antyle Holenderskie; Arabia Saudyjska; Argentyna; "
    "Armenia; Aruba; Australia; Azerbejdżan; Bahamy; Bahrajn; Bangladesz; Barbados; Belize; Bhutan; "
    "Białoruś; Boliwia; Bośnia i Hercegowina; Botswana; Brazylia; Brunei; Bułgaria; Burundi; Chile; "
    "Chiny; Chorwacja; Cypr; Czechy; Dania; Dominikana; Dżibuti; Egipt; Erytrea; Estonia; Etiopia; Fidżi; "
    "Filipiny; Gambia; Ghana; Gibraltar; Grenada; Gruzja; Gujana; Gwatemala; Gwinea; Haiti; Honduras; "
    "Hongkong; Indie; Indonezja; Irak; Iran; Islandia; Izrael; Jamajka; Japonia; Jemen; Jordania; "
    "Kambodża; Kamerun; Kanada; Katar; Kazachstan; Kenia; Kirgistan; Kolumbia; Komory; Kongo RD; "
    "Korea Południowa; Korea Północna; Kostaryka; Kuba; Kuwejt; Laos; Lesotho; Liban; Liberia; Libia; "
    "Litwa; Łotwa; Macedonia; Madagaskar; Makau; Malawi; Malediwy; Malezja; Malta; Maroko; Mauretania; "
    "Mauritius; Meksyk; Mołdawia; Mongolia; Mozambik; Myanmar; Namibia; Nepal; Nigeria; Nikaragua; "
    "Norwegia; Nowa Zelandia; Oman; Pakistan; Panama; Papua Nowa Gwinea; Paragwaj; Peru; Polinezja; "
    "Republika Zielonego Przylądka; Rosja; RPA; Rumunia; Rwanda; Salwador; Samoa Zach.; SanTome; Senegal; "
    "Serbia Czarnogóra; Seszele; Sierra Leone; Singapur; Słowacja; Slowenia; Somalia; SriLanka; Suazi; "
    "Sudan; Surinam; Syria; Szwajcaria; Szwecja; Tadżykistan; Tajlandia; Tajwan; Tanzania; Tonga; "
    "Trynidad Tobago; Tunezja; Turcja; Turkmenistan; Tuvalu; UE; Uganda; Ukraina; Urugwaj; USA; "
    "Uzbekistan; Vanuatu; Wenezuela; Węgry; Wielka Brytania; Wietnam; Wyspy Salomona; Wyspy Św.Tom.Ks; "
    "Zambia; Zimbabwe; Zjednoczone Emiraty Arabskie; ?; "
    // Those that came later
    "Turcja; Międzynarodowy Fundusz Walutowy; Afganistan; Angola; Azerbejdżan; Białoruś; Ghana; Madagaskar; "
    "Mauretania; Mozambik; Serbia; Sudan; Sierra Leone; Surinam; Sudan Południowy; Wyspy Św.Tom.Ks; Turkmenistan; "
    "Wenezuela; Zambia; Zimbabwe";

// Rates of these are for more than one unit. Those of NGN, LKR, UZS and some others aren't, though the bank quotes them
// so: all rates of earlier versions, and the documents with them, count these by one.
static const QStringList perHundred =
    QString("ALL DZD AMD BDT BYR BIF CLP DJF GYD GNF INR IQD IRR ISK JPY YER KHR XAF KZT KES COP KMF CDF "
            "KRW CRC LAK LBP MKD MWK MRO XOF HUF AFN MGA SSP")
        .split(u' ');
static const QStringList perTenThousand{"IDR", "VND", "STD"};

// Read from the catalogue on the first call and kept for the rest of the run, so the catalogue
// must already know WALUTY by then.
static const QStringList &codes()
{
    static const QStringList all = Catalogue::instance().find("WALUTY")->column("NAZWA_NUM")->values;
    return all;
}

// value() gives an empty string for a negative or too large place, so callers need no range check.
QString currencyCode(int place)
{
    return codes().value(place);
}

int currencyPlace(const QString &code)
{
    return int(codes().indexOf(code.trimmed().toUpper()));
}

// The separator must be exactly "; ", also where two pieces of the literal meet: a missing one
// would join two names and shift each later country by one place. Place 160 gives "?", and the
// later additions start at 161.
QString currencyCountry(int place)
{
    static const QStringList names = QString(countries).split("; ");
    return names.value(place);
}

// JPY gives 100, IDR 10000 and EUR 1. A place outside the list has an empty code, which is in
// neither group, and so gives 1 too.
int CurrencyUnit(int place)
{
    const QString code = currencyCode(place);
    return perTenThousand.contains(code) ? 10000 : perHundred.contains(code) ? 100 : 1;
}
