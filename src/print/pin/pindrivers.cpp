/*
 * Keeps the table of printers with their codes and reads what the user has set for text printing.
 * The constructor only hangs two handlers on the table; they work when a row is added and before
 * the table is opened. Names and codes are therefore asked for after `EnsureOpen`, so that an
 * empty table has been filled by then. `pinPrintCodes` joins both halves: the name from the
 * settings leads to a row, and its texts become bytes.
 */
#include "print/pin/pindrivers.h"

#include "core/repair.h"
#include "core/settings.h"
#include "core/typedrows.h"

namespace {

constexpr auto section = u"Wydruki";

// Codes are decimal byte values with commas between, the form that `bytesOf` reads; "" sends
// nothing.
struct Driver {
    const char *name, *start, *pica, *elite, *condenseOn, *condenseOff, *boldOn, *boldOff, *wideOn, *wideOff;
};
constexpr Driver firstDrivers[]{
    {"EPSON", "27,80,15", "27,80", "27,77", "15", "", "27,71", "27,72", "27,87,1", "27,87,0"},
    {"IBM", "15", "18", "27,58", "15", "18", "27,71", "27,72", "27,87,1", "27,87,0"},
};

} // namespace

TdtmPinDrivers::TdtmPinDrivers() : DataModule("dtmPinDrivers")
{
    tblPinDrivers.on.newRecord += [this] { tblPinDrivers["Wysokosc"] = PinPrintCodes().lineHeight; };
    tblPinDrivers.on.beforeOpen += repair(tblPinDrivers, [] {
        // The smallest key is null only when there are no rows, so a table with even one printer
        // left is not touched.
        if (!database().value(R"(SELECT min("@I") FROM bin."PINDRIV")").isNull())
            return;
        for (const Driver &d : firstDrivers)
            database().exec(R"(INSERT INTO bin."PINDRIV" ("@I","Nazwa","Inicjalizacja","Wysokosc","Pica","Elite",)"
                            R"("CondenseON","CondenseOFF","BoldON","BoldOFF","SzerokiON","SzerokiOFF") )"
                            "VALUES (?1,?2,?3,36,?4,?5,?6,?7,?8,?9,?10,?11)",
                            {database().nextKey(database().installationFolder(), "PINDRIV"), d.name, d.start, d.pica,
                             d.elite, d.condenseOn, d.condenseOff, d.boldOn, d.boldOff, d.wideOn, d.wideOff});
    });
}

QStringList TdtmPinDrivers::names()
{
    tblPinDrivers.EnsureOpen();
    return listOf<QString>(R"(SELECT "Nazwa" FROM bin."PINDRIV" ORDER BY "Nazwa","@I")");
}

PinPrintCodes TdtmPinDrivers::codesOf(const QString &name)
{
    tblPinDrivers.EnsureOpen();
    if (!tblPinDrivers.Locate("Nazwa", {name}))
        throw Error("Brak sterownika drukarki o nazwie " + name);
    const auto code = [this](const char *field) { return bytesOf(tblPinDrivers[field].asString()); };
    // The order matters: `pinprint.cpp` finds a code at the mark's distance from `Pica`.
    PinPrintCodes codes{code("Inicjalizacja"),
                        {code("Pica"), code("Elite"), code("CondenseON"), code("CondenseOFF"), code("BoldON"),
                         code("BoldOFF"), code("SzerokiON"), code("SzerokiOFF")}};
    // A height goes to the printer as one byte. 0 or 300 in the table leaves the default of
    // `PinPrintCodes`.
    if (const int height = tblPinDrivers["Wysokosc"].asInteger(); height > 0 && height < 256)
        codes.lineHeight = height;
    return codes;
}

PinSettings pinSettings()
{
    const PinSettings usual;
    // Values out of range are drawn to the nearer limit: a width of 1000 becomes 500.
    const auto number = [](const QString &key, int byDefault, int least, int most) {
        return std::clamp(IniReadInteger(section, key, 1, byDefault), least, most);
    };
    PinSettings settings;
    settings.width = number("PinPrtWidth", usual.width, 20, 500);
    settings.height = number("PinPrtHeight", usual.height, 5, 500);
    settings.leftMargin = number("LMargin", usual.leftMargin, 0, 100);
    // The setting is an index into this array, so its upper limit below, 3, must follow the
    // array's length.
    static constexpr CodePage pages[]{CodePage::Cp852, CodePage::Mazovia, CodePage::Ascii, CodePage::Win1250};
    settings.codePage = pages[number("CodePage", 0, 0, 3)];
    settings.fillPage = IniReadBool(section, u"DopelniajDoStr", 1, usual.fillPage);
    settings.fewerLines = IniReadBool(section, u"PoziomeLinie", 1, usual.fewerLines);
    settings.linesAtEnd = number("WysuwKoncowy", usual.linesAtEnd, 0, 100);
    return settings;
}

PinPrintCodes pinPrintCodes()
{
    // Throws, by `codesOf`, when the chosen printer is no longer in the table.
    return dataModule<TdtmPinDrivers>().codesOf(IniReadString(section, u"PinPrtStandardDrv", 1, "EPSON"));
}
