/*
 * Moves a WindowLayout between memory and one section of an INI file, and names the shared file
 * that holds default layouts. Reading starts from the layout that the caller hands in and replaces
 * what the section holds within range; writing stores either everything or the differences from an
 * earlier state. Columns are numbered from 1, each with its own group of keys that end in this
 * number, and CCount tells how many of them are valid. isLayoutKey splits a section into layout
 * and parameters for the two functions that clear one half.
 */
#include "ui/windows/layout.h"

#include "core/sharedfiles.h"
#include <QRegularExpression>
#include <QScreen>

namespace {

// A CCount above this is taken as 0 by readLayout, so the columns it was given stay.
constexpr int mostColumns = 127;
// The index is the number stored under CA (0 left, 1 right, 2 centred), so the order must not
// change.
constexpr Qt::AlignmentFlag alignments[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};

/// Colours are stored with red in the lowest byte.
int storedColor(const QColor &color)
{
    // Red 255, green 128, blue 0 gives 255 + 128 * 256 = 33023.
    return color.red() | color.green() << 8 | color.blue() << 16;
}

// Undoes storedColor: 33023 is 0x0080ff, so red is 255, green 128 and blue 0.
QColor colorOf(int stored)
{
    return {stored & 255, stored >> 8 & 255, stored >> 16 & 255};
}

// A value out of range is replaced, not moved to the nearest limit: with 0 to 1365 allowed, 1400
// gives `byDefault`. That one is returned unchecked, even when it lies outside the limits itself.
int ranged(const IniFile &ini, const QString &section, const char *key, int byDefault, int from, int to)
{
    const int value = ini.readInteger(section, QString(key), byDefault);
    return value >= from && value <= to ? value : byDefault;
}

GridColumn readColumn(const IniFile &ini, const QString &section, const QString &n)
{
    const auto number = [&](const char *key, int byDefault) { return ini.readInteger(section, key + n, byDefault); };
    GridColumn column(ini.readString(section, "FN" + n), number("CW", 50), ini.readString(section, "TC" + n));
    // Without a key, or with a number that has no entry in `alignments`, the column keeps no
    // alignment of its own.
    if (const int place = number("CA", -1); place >= 0 && place < 3)
        column.alignment = alignments[place];
    // White stands for "no background of its own" and black, below, for "no text colour of its
    // own"; writeColumn stores the same two numbers for invalid colours.
    if (const int color = number("CC", 0xffffff); color != 0xffffff)
        column.color = colorOf(color);
    if (const int color = number("CFC", 0); color != 0)
        column.textColor = colorOf(color);
    // The family decides whether the column has a font of its own; without it size and style are
    // not even read. Sizes are pulled into 4 to 72.
    if (const QString family = ini.readString(section, "CFN" + n); !family.isEmpty()) {
        QFont font(family, std::clamp(number("CFS", 8), 4, 72));
        // One bit for each style, so 5 is bold and underlined.
        const int style = number("CFT", 0);
        font.setBold(style & 1);
        font.setItalic(style & 2);
        font.setUnderline(style & 4);
        font.setStrikeOut(style & 8);
        column.font = font;
    }
    // Pulled to the nearer end before the cast: a stored 7 becomes 2.
    column.button = GridColumn::Button(std::clamp(number("CBS", 0), 0, 2));
    column.readOnly = ini.readBool(section, "CR" + n);
    return column;
}

void writeColumn(IniFile &ini, const QString &section, const QString &n, const GridColumn &column)
{
    ini.write(section, "FN" + n, column.field);
    ini.write(section, "TC" + n, column.title);
    ini.write(section, "CW" + n, column.width);
    // The search covers left and right only. Whatever is neither ends at index 2, which is the
    // number for centred. Without an alignment the key is deleted, or the number of an earlier
    // layout would come back with the next reading.
    if (column.alignment)
        ini.write(
            section, "CA" + n,
            int(std::find(alignments, alignments + 2, *column.alignment & Qt::AlignHorizontal_Mask) - alignments));
    else
        ini.deleteKey(section, "CA" + n);
    ini.write(section, "CC" + n, column.color.isValid() ? storedColor(column.color) : 0xffffff);
    ini.write(section, "CFC" + n, column.textColor.isValid() ? storedColor(column.textColor) : 0);
    const QFont font = column.font.value_or(QFont());
    // An empty family tells readColumn that there is no font; size and style are then those of the
    // default font and have no effect.
    ini.write(section, "CFN" + n, column.font ? font.family() : QString());
    ini.write(section, "CFS" + n, font.pointSize());
    ini.write(section, "CFT" + n, font.bold() | font.italic() << 1 | font.underline() << 2 | font.strikeOut() << 3);
    ini.write(section, "CBS" + n, int(column.button));
    ini.write(section, "CR" + n, column.readOnly);
}

// Keys of higher numbers stay behind when the list got shorter: after five columns became three,
// CW4 and CW5 are still there. Callers must write CCount too, since it keeps readLayout from them.
void writeColumns(IniFile &ini, const QString &section, const QList<GridColumn> &columns)
{
    for (int i = 0; i < columns.size(); ++i)
        writeColumn(ini, section, QString::number(i + 1), columns[i]);
}

} // namespace

QString sizeOf(const QScreen &screen)
{
    return QString::number(screen.size().width()) + 'x' + QString::number(screen.size().height());
}

WindowLayout readLayout(const IniFile &ini, const QString &section, const WindowLayout &byDefault, QSize screen)
{
    WindowLayout layout = byDefault;
    const auto value = [&](const char *key, int otherwise, int from, int to) {
        return ranged(ini, section, key, otherwise, from, to);
    };
    // Each number is checked by itself. On a screen 1366 wide a Left of 1365 and a Width of 1366
    // both pass, though together they reach beyond its edge.
    layout.bounds = QRect(value("Left", byDefault.bounds.left(), 0, screen.width() - 1),
                          value("Top", byDefault.bounds.top(), 0, screen.height() - 1),
                          value("Width", byDefault.bounds.width(), 0, screen.width()),
                          value("Height", byDefault.bounds.height(), 0, screen.height()));
    layout.screen = ini.readString(section, u"Screen", byDefault.screen);
    layout.searchField = ini.readString(section, u"SField", byDefault.searchField);
    layout.systemColumns = ini.readBool(section, u"ShowSysC", byDefault.systemColumns);
    layout.highlightedOnly = ini.readBool(section, u"ShowH", byDefault.highlightedOnly);
    // Missing, negative and too large counts all become 0, and then the columns of `byDefault`
    // remain.
    const int count = value("CCount", 0, 0, mostColumns);
    if (count > 0)
        layout.columns.clear();
    for (int i = 1; i <= count; ++i)
        layout.columns.append(readColumn(ini, section, QString::number(i)));
    return layout;
}

void writeChangedLayout(IniFile &ini, const QString &section, const WindowLayout &now, const WindowLayout &before)
{
    const auto write = [&](const char *key, const auto &value, const auto &old) {
        if (value != old)
            ini.write(section, QString(key), value);
    };
    write("Left", now.bounds.left(), before.bounds.left());
    write("Top", now.bounds.top(), before.bounds.top());
    write("Width", now.bounds.width(), before.bounds.width());
    write("Height", now.bounds.height(), before.bounds.height());
    write("Screen", now.screen, before.screen);
    write("SField", now.searchField, before.searchField);
    write("ShowSysC", now.systemColumns, before.systemColumns);
    write("ShowH", now.highlightedOnly, before.highlightedOnly);
    // A column that is moved or taken away shifts the numbers of those behind it, so a single
    // change rewrites the whole list and its count.
    if (now.columns == before.columns)
        return;
    ini.write(section, u"CCount", int(now.columns.size()));
    writeColumns(ini, section, now.columns);
}

void writeLayout(IniFile &ini, const QString &section, const WindowLayout &layout)
{
    ini.write(section, u"CCount", int(layout.columns.size()));
    ini.write(section, u"Left", layout.bounds.left());
    ini.write(section, u"Top", layout.bounds.top());
    ini.write(section, u"Width", layout.bounds.width());
    ini.write(section, u"Height", layout.bounds.height());
    ini.write(section, u"Screen", layout.screen);
    ini.write(section, u"TWidth", 0); // of a tree beside the list, which no window has
    ini.write(section, u"SField", layout.searchField);
    ini.write(section, u"ShowSysC", layout.systemColumns);
    ini.write(section, u"ShowH", layout.highlightedOnly);
    writeColumns(ini, section, layout.columns);
}

// Only the width of the screen counts, with 800 as the last of the small ones. A width of 1366
// with normal fonts gives "1024x768.ini" for kind 1, "1024x762.ini" for kind 2 and "1024xQ.ini"
// for kind 3; large fonts put "B" in place of "x".
IniStore defaultLayouts(int kind, QSize screen, bool largeFonts)
{
    const QString size = screen.width() > 800 ? "1024" : "800";
    const QString fonts = largeFonts ? "B" : "x";
    const QString lines = kind == 1 ? (screen.width() > 800 ? "768" : "600") : (screen.width() > 800 ? "762" : "602");
    return sharedIni(size + fonts + (kind == 3 ? "Q" : lines) + ".ini");
}

static bool hasLargeFonts(const QScreen &screen)
{
    // 96 dots per inch is the normal size. The pixel ratio is multiplied in because scaling may
    // show up there instead: 96 * 1.25 = 120 is large. Any other result than 96 counts, a smaller
    // one as well.
    return qRound(screen.logicalDotsPerInch() * screen.devicePixelRatio()) != 96;
}

IniStore defaultLayouts(int kind, const QWidget &window)
{
    return defaultLayouts(kind, window.screen()->size(), hasLargeFonts(*window.screen()));
}

QString defaultLayoutStored(const QString &section, const QWidget &window)
{
    return "Udało się zapisać domyślną konfigurację okna " + (section.isEmpty() ? "" : "(" + section + ") ")
        + "dla rozdzielczości " + sizeOf(*window.screen())
        + (hasLargeFonts(*window.screen()) ? " (duże czcionki)" : "");
}

bool isLayoutKey(const QString &key)
{
    // The anchors make the whole key match, and column keys need their number: "CW12" is one, "CW"
    // is not. CBuilt, the note of the built columns, belongs here so that it goes together with
    // the columns it describes.
    static const QRegularExpression layoutKey("^(CCount|CBuilt|Left|Top|Width|Height|Screen|TWidth|ShowSysC|ShowH|(FN|"
                                              "TC|CW|CA|CC|CFN|CFS|CFT|CFC|CBS|CR)\\d+)$",
                                              QRegularExpression::CaseInsensitiveOption);
    return layoutKey.match(key).hasMatch();
}

// `ofLayout` chooses which half of the section goes. All deletions happen within one update of the
// store.
static void clearKeys(IniStore &ini, const QString &section, bool ofLayout)
{
    ini.update([&](IniFile &file) {
        for (const QString &key : file.keys(section))
            if (isLayoutKey(key) == ofLayout)
                file.deleteKey(section, key);
    });
}

void clearWindowLayout(IniStore &ini, const QString &section)
{
    clearKeys(ini, section, true);
}

void clearWindowParameters(IniStore &ini, const QString &section)
{
    clearKeys(ini, section, false);
}
