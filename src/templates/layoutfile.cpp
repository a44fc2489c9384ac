/*
 * Turns a layout into the bytes of its file and back, and finds, names, loads and deletes those
 * files. The settings are listed once, in forEachSetting, which parseLayout walks with a
 * SettingReader and layoutBytes with a SettingWriter, so both directions share labels and ranges.
 * Loading, saving and deleting pass the file's name through checkedName before they touch the
 * shared folder.
 */
#include "templates/layoutfile.h"

#include "base/codepages.h"
#include "base/errors.h"
#include "base/text.h"
#include "core/sharedfiles.h"
#include "print/page.h"
#include <QHash>
#include <QRegularExpression>
#include <algorithm>

namespace {

constexpr int headerLines = 20;
// Counted from 0: the third line, behind the opening of the comment and its title. The description
// is found by this place, the other settings by their labels.
constexpr int descriptionLine = 2;

/// Calls `visit(label, value)` for each setting, in the order of their lines; numbers come with their range.
template <class SomeLayout, class Visit> void forEachSetting(SomeLayout &layout, Visit visit)
{
    // The layout is const when it is written and not when it is read, hence the template. The type
    // of each field picks the visitor's overload.
    auto &page = layout.page;
    visit("lewy_margines", page.leftMargin, 0, 100);
    visit("prawy_margines", page.rightMargin, 0, 100);
    visit("górny_margines", page.topMargin, 0, 100);
    visit("dolny_margines", page.bottomMargin, 0, 100);
    visit("orientacja", page.landscape, "Pozioma", "Pionowa");
    visit("styl czcionki", page.fontName);
    visit("rozmiar czcionki", page.fontSize, 1, 100);
    visit("jasny", page.colours.lightCell, 0, 4);
    visit("normalny", page.colours.normalCell, 0, 4);
    visit("ciemny", page.colours.darkCell, 0, 4);
    visit("linia", page.colours.table, 0, 4);
    visit("bez szarości", page.colours.noGreys, "Tak", "Nie");
    visit("menu wydruku", layout.inPrintMenu, "Tak", "Nie");
}
const QString frameLabel = "nagłówek/stopka";

struct SettingReader {
    const QHash<QString, QString> &values;

    // A missing value or one that is no number leaves the default, while a number out of range
    // goes to the nearest bound: a font size of 250 becomes 100.
    void operator()(const char *label, int &number, int least, int most) const
    {
        bool isNumber = false;
        if (const int read = values.value(label).toInt(&isNumber); isNumber)
            number = std::clamp(read, least, most);
    }
    void operator()(const char *label, bool &on, const char *yes, const char *no) const
    {
        const QString read = values.value(label);
        // Only the exact words switch; with anything else the setting stays as it was.
        on = read == yes || (on && read != no);
    }
    void operator()(const char *label, QString &text) const
    {
        if (const QString read = values.value(label); !read.isEmpty())
            text = read;
    }
};

struct SettingWriter {
    QStringList &lines;

    void operator()(const QString &label, int number, int, int) const { (*this)(label, QString::number(number)); }
    void operator()(const QString &label, bool on, const char *yes, const char *no) const
    {
        (*this)(label, QString(on ? yes : no));
    }
    void operator()(const QString &label, const QString &text) const
    {
        lines << PadRight(label, 20) + '#' + text.simplified(); // on one line, or the text would begin elsewhere
    }
};

QString stem(int document)
{
    return QString("%1").arg(document, 4, 10, QChar(u'0'));
}

// A name that doesn't match captures an empty text, which no stem equals. The pattern lets neither
// slash nor backslash through, so a name can't lead into another folder.
bool isLayoutFile(int document, const QString &file)
{
    static const QRegularExpression name(R"(\A(\d{4})[^/\\\x00]*\.mkl\z)", QRegularExpression::CaseInsensitiveOption);
    return name.match(file).captured(1) == stem(document);
}

const QString &checkedName(int document, const QString &file)
{
    if (!isLayoutFile(document, file))
        throw Error("Nieprawidłowa nazwa pliku makiety: " + file);
    return file;
}

} // namespace

std::optional<Layout> parseLayout(QByteArrayView contents)
{
    const QStringList lines = decodeWin1250(contents).replace("\r\n", "\n").split(u'\n');
    // The text needs a piece of its own behind the 20 lines. A file that ends right after the line
    // break of the 20th still has one, and its text is empty.
    if (lines.size() <= headerLines)
        return {};
    // Everything behind the first "#" is the value, so a description may contain "#" itself.
    const auto valueOf = [](const QString &line) { return line.section(u'#', 1).trimmed(); };
    QHash<QString, QString> values;
    for (const QString &line : lines.first(headerLines))
        values.insert(line.section(u'#', 0, 0).trimmed(), valueOf(line));

    Layout layout;
    layout.description = valueOf(lines[descriptionLine]);
    forEachSetting(layout, SettingReader{values});
    // "HF" stands in only when the label is missing. A label with an empty value means that both
    // are off, which is how layoutBytes writes it.
    layout.header = values.value(frameLabel, "HF").contains(u'H');
    layout.footer = values.value(frameLabel, "HF").contains(u'F');
    layout.text = lines.mid(headerLines).join(u'\n');
    return layout;
}

QByteArray layoutBytes(const Layout &layout)
{
    QStringList lines{"<!--", "USTAWIENIA MAKIETY: ZAWSZE 20 WIERSZY"};
    const SettingWriter write{lines};
    // Must stay the first setting, as descriptionLine counts on its place.
    write("opis", layout.description);
    forEachSetting(layout, write);
    write(frameLabel, QString(layout.header ? "H" : "") + (layout.footer ? "F" : ""));
    // 17 lines are written by now, so two empty ones are added before the closing line. There is
    // room for two more settings; a third would be cut off here.
    lines.resize(headerLines - 1);
    lines << "-->";
    return encodeWin1250(lines.join("\r\n")) + "\r\n" + pageBytes(QString(layout.text).replace("\n", "\r\n"));
}

QString standardLayoutFile(int document)
{
    return stem(document) + ".mkl";
}

QStringList layoutFiles(int document)
{
    QStringList files;
    for (const QString &file : sharedFiles(stem(document) + "*.mkl"))
        if (isLayoutFile(document, file))
            files << file;
    // No name is shorter than NNNN.mkl, so the standard layout comes first. Names of equal length
    // keep the order in which sharedFiles gave them.
    std::ranges::stable_sort(files, {}, &QString::size); // and "_10" behind "_9"
    return files;
}

// The name isn't reserved: until a file is saved under it, the next call answers the same.
QString freeLayoutFile(int document)
{
    for (int variant = 2;; ++variant)
        if (const QString file = QString("%1_%2.mkl").arg(stem(document)).arg(variant); !hasSharedFile(file))
            return file;
}

Layout loadLayout(int document, const QString &file)
{
    const auto layout = parseLayout(readSharedFile(checkedName(document, file)));
    if (!layout)
        throw Error("Makieta " + file + " jest uszkodzona: nie zaczyna się od 20 wierszy ustawień.");
    return *layout;
}

void saveLayout(int document, const QString &file, const Layout &layout)
{
    replaceSharedFile(checkedName(document, file), layoutBytes(layout));
}

void deleteLayout(int document, const QString &file)
{
    deleteSharedFile(checkedName(document, file));
}
