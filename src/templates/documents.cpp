/*
 * Joins two sources of printable documents and prints them by their layouts. Documents of the
 * program sit in a map in memory that RegisterDocument fills; the users' own are read from
 * Dokument.ini again at each call of allDocuments, which puts both into one list. PrintDocument is
 * where the parts meet: it finds a document by its number, has it write its standard layout, loads
 * the chosen file and renders it. The functions that store and delete don't take the layouts' lock
 * themselves, so a caller that changes something has to hold a LayoutsLock around them.
 */
#include "templates/documents.h"

#include "base/codepages.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/session.h"
#include "core/settings.h"
#include "templates/datagroups.h"

namespace {

constexpr auto activeSection = u"AktywneMakiety";
constexpr auto nameSection = u"NazwyDokumentów";
constexpr auto windowSection = u"WJakichOknach";
constexpr int lastOwnNumber = 1199; // 1200 is the printout of kind 200

IniStore documentIni()
{
    return sharedIni("Dokument.ini");
}

class PlainDocument : public TMKL {
public:
    PlainDocument(int documentNumber, const QString &documentName, const QString &outputPrefix,
                  const PageSettings &page, const QStringList &body)
        : TMKL(documentNumber, documentName, outputPrefix, page), m_body(body)
    {
    }

private:
    QStringList Body() const override { return m_body; }

    QStringList m_body;
};

/// Starts as a letter with the first fields of the window that offers it: something to change, not an empty page.
class UserDocument : public TMKL {
public:
    explicit UserDocument(const OwnDocument &own) // in Arial, as #AON# and #SON# write
        : TMKL(own.number, own.name, "_wl", {.leftMargin = 15, .rightMargin = 15}), m_windows(own.windows)
    {
    }

private:
    // Below the heading comes one table, for the first group in the order of MKLTagGroups that the
    // document's windows name, with at most three of its tags. The order in which the user chose
    // the windows plays no part.
    QStringList Body() const override
    {
        QStringList lines{R"(<TABLE width="100%"><TR valign="top">)",
                          "  <TD>#AON##F_Pełna_nazwa##AOF#<BR>NIP: #F_NIP#</TD>",
                          R"(  <TD align="right">)" + townAndDate("#AktualnaData#") + "</TD>",
                          "</TR></TABLE>",
                          "",
                          R"(<H2 align="center">#TytułDokumentu#</H2>)",
                          ""};
        for (const DataGroup &group : MKLTagGroups()) {
            // The firm's group is passed over because its name and NIP already stand in the table
            // at the top.
            if (!m_windows.contains(group.prefix) || group.prefix == QString("F") || group.tags().isEmpty())
                continue;
            lines << R"(<TABLE cellpadding="4">)";
            for (const Tag &tag : group.tags().mid(0, 3))
                lines << R"(  <TR valign="top"><TD #bgJasny#>)" + Html(tag.description).text() + "</TD><TD>" + tag.name
                        + "</TD></TR>";
            lines << "</TABLE>" << QString();
            break;
        }
        return lines << "<P>Treść dokumentu</P>";
    }

    QStringList m_windows;
};

// A number counts when either section has it, and once when both do. Numbers below firstOwnNumber
// are passed over, since setActiveLayout writes the choices for other documents into the same
// section.
QList<int> ownNumbers(const IniFile &ini)
{
    QList<int> numbers;
    for (const QString &key : ini.keys(activeSection) + ini.keys(nameSection))
        if (const int number = key.toInt(); number >= TMKL::firstOwnNumber && !numbers.contains(number))
            numbers << number;
    std::ranges::sort(numbers);
    return numbers;
}

OwnDocument readOwn(const IniFile &ini, int number)
{
    const QString key = QString::number(number);
    // The list is stored with a semicolon at both ends, so the empty parts are dropped: ";KON;F;"
    // gives KON and F.
    return {number, ini.readString(nameSection, key),
            ini.readString(windowSection, key).split(u';', Qt::SkipEmptyParts)};
}

/// Not one of which layouts are left: a new document would take them over.
int freeNumber(const QList<int> &taken)
{
    for (int number = TMKL::firstOwnNumber; number <= lastOwnNumber; ++number)
        if (!taken.contains(number) && layoutFiles(number).isEmpty())
            return number;
    throw Error("Nie można utworzyć więcej dokumentów własnych.");
}

/// A name as it will be read back from its file.
QString asStored(const QString &name)
{
    return decodeWin1250(encodeWin1250(name.simplified()));
}

SharedLock takeLayouts()
{
    auto lock = tryLockShared("Makiety");
    if (!lock)
        throw Error("Aktualnie okno MAKIETY DOKUMENTÓW jest używane przez użytkownika "
                    + PolishUpperCase(ProgIniReadString(u"Makiety", u"CurrentUser")));
    return lock;
}

} // namespace

// The map is made at the first call, so it is there however early a document registers. Callers
// get the map itself, not a copy.
std::map<int, std::shared_ptr<TMKL>> &programDocuments()
{
    static std::map<int, std::shared_ptr<TMKL>> documents;
    return documents;
}

// A second document with the same number takes the place of the first.
void RegisterDocument(std::shared_ptr<TMKL> document)
{
    const int number = document->number;
    programDocuments()[number] = std::move(document);
}

void RegisterDocument(int number, const QString &name, const QString &outputPrefix, const PageSettings &page,
                      const QStringList &body)
{
    RegisterDocument(std::make_shared<PlainDocument>(number, name, outputPrefix, page, body));
}

// The ini is read once for the whole list, so names and windows come from the same state of the
// file. The users' documents are new objects at each call: compare them by number, not by pointer.
QList<std::shared_ptr<TMKL>> allDocuments()
{
    QList<std::shared_ptr<TMKL>> documents;
    for (const auto &[number, document] : programDocuments())
        documents << document;
    const IniFile ini = documentIni().read();
    for (const int number : ownNumbers(ini))
        documents << std::make_shared<UserDocument>(readOwn(ini, number));
    return documents;
}

// The program's documents are listed first, so one of them wins over a user's document of the same
// number.
std::shared_ptr<TMKL> findDocument(int number)
{
    for (const auto &document : allDocuments())
        if (document->number == number)
            return document;
    return nullptr;
}

// --- The users' own

OwnDocument ownDocument(int number)
{
    return readOwn(documentIni().read(), number);
}

// The document is taken by value because the name is tidied and a new number filled in here; both
// then go into the standard layout, and the number is the answer.
int storeOwnDocument(OwnDocument document)
{
    document.name = document.name.simplified();
    if (document.name.isEmpty())
        throw Error("Podaj nazwę dokumentu.");
    const bool isNew = document.number == 0;
    // Names are checked and the number is picked on the same ini that is then written. A name that
    // is taken throws before the first write. Only the users' own documents are compared, and an
    // existing one isn't compared with itself, so it can keep its name.
    documentIni().update([&](IniFile &ini) {
        const QList<int> numbers = ownNumbers(ini);
        for (const int other : numbers)
            if ((isNew || other != document.number) && samePolishText(readOwn(ini, other).name, document.name))
                throw Error("Istnieje już dokument o nazwie " + document.name + ".");
        if (isNew) {
            document.number = freeNumber(numbers);
            ini.write(activeSection, QString::number(document.number), standardLayoutFile(document.number));
        }
        const QString key = QString::number(document.number);
        ini.write(nameSection, key, document.name);
        // The added empty string gives the closing semicolon: KON and F become ";KON;F;", and no
        // windows at all become ";".
        ini.write(windowSection, key, ';' + (document.windows + QStringList(QString())).join(u';'));
    });
    // This has to follow the update, which gives a new document the number that its layout file is
    // named after.
    UserDocument(document).WriteStandardLayout();
    return document.number;
}

// The entries go first, so the document is off the lists before its files are touched. If a layout
// file stays behind, freeNumber doesn't give the number to a new document.
void deleteOwnDocument(int number)
{
    documentIni().update([&](IniFile &ini) {
        for (const QStringView section : {activeSection, nameSection, windowSection})
            ini.deleteKey(section, QString::number(number));
    });
    for (const QString &file : layoutFiles(number))
        deleteLayout(number, file);
    ClearPrintSettings(number);
}

// --- Their layouts

QString activeLayoutFile(int document)
{
    const QString chosen = documentIni().read().readString(activeSection, QString::number(document));
    // The answer is the name as the folder has it, not as the ini spells it. The standard name at
    // the end is given without a look whether that file exists.
    for (const QString &file : layoutFiles(document))
        if (samePolishText(file, chosen))
            return file;
    return standardLayoutFile(document);
}

void setActiveLayout(int document, const QString &file)
{
    documentIni().write(activeSection, QString::number(document), file);
}

QList<ListedLayout> layoutsOf(int document)
{
    const QString active = activeLayoutFile(document);
    QList<ListedLayout> layouts;
    for (const QString &file : layoutFiles(document)) {
        ListedLayout listed{.file = file, .active = samePolishText(file, active)};
        try {
            const Layout layout = loadLayout(document, file);
            listed.caption = layout.description;
            listed.inPrintMenu = layout.inPrintMenu;
        } catch (const Error &) { // told when it is opened or printed; it must not hide the others
        }
        // The layout isn't in the list yet, so it is compared only with those before it. Of two
        // called "Standard" the first keeps the plain caption and the second becomes "Standard
        // [0740_2.mkl]"; one without a description becomes "[0740_2.mkl]".
        if (listed.caption.isEmpty() || std::ranges::count(layouts, listed.caption, &ListedLayout::caption) > 0)
            listed.caption = (listed.caption + " [" + file + "]").trimmed();
        layouts << listed;
    }
    return layouts;
}

// The partition is stable, so the others keep their order behind the active one. An active layout
// that is kept out of the print menu is removed as well, and then the first entry is an ordinary
// one.
QList<ListedLayout> printMenuLayouts(int document)
{
    QList<ListedLayout> layouts = layoutsOf(document);
    layouts.removeIf([](const ListedLayout &layout) { return !layout.inPrintMenu; });
    std::ranges::stable_partition(layouts, &ListedLayout::active);
    return layouts;
}

void storeLayout(int document, const QString &file, const Layout &layout)
{
    // The check uses the text as it will be read back, so descriptions that differ only in surplus
    // blanks count as the same.
    const QString description = asStored(layout.description);
    if (description.isEmpty())
        throw Error("Podaj opis makiety.");
    // The file that is being saved is left out, or a layout could not be stored again under its
    // own description.
    for (const ListedLayout &other : layoutsOf(document))
        if (other.file != file && samePolishText(other.caption, description))
            throw Error("Dokument ma już makietę o opisie " + description + ".");
    saveLayout(document, file, layout);
}

Printout PrintDocument(int number, const QString &file, const Dataset *shown, const QList<Html> &copies,
                       const TagValues &values)
{
    const auto document = findDocument(number);
    if (!document)
        throw Error(QString("Nie ma dokumentu o numerze %1.").arg(number));
    // The standard layout is written before a file is loaded, because activeLayoutFile may fall
    // back on its name.
    document->WriteStandardLayout();
    return document->Render(document->load(file.isEmpty() ? activeLayoutFile(number) : file), shown, copies, values);
}

QStringList layoutChoices(int document)
{
    QStringList choices;
    for (const QString &file : layoutFiles(document))
        try {
            // chosenLayout reads the file's name back out of these brackets, so the two must
            // change together. Only the description is cut to 40 characters, never the name.
            choices << loadLayout(document, file).description.left(40) + " [" + file + ']';
        } catch (const Error &) { // a damaged one
        }
    return choices;
}

QString chosenLayout(int document, const QString &choice)
{
    // The last brackets count, as a description may have some of its own: "Faktura [EUR]
    // [0740_2.mkl]" gives 0740_2.mkl. A text without brackets is taken as a file's name as a
    // whole.
    const qsizetype open = choice.lastIndexOf(u'['), close = choice.lastIndexOf(u']');
    const QString named = open >= 0 && close > open ? choice.mid(open + 1, close - open - 1) : choice;
    for (const QString &file : layoutFiles(document))
        if (samePolishText(file, named))
            return file;
    return standardLayoutFile(document);
}

QList<Html> copyMarks(Copies copies)
{
    const Html original = "<b>Oryginał</b>", copy = "Kopia";
    switch (copies) {
    case Copies::OriginalAndCopy:
        return {original, copy};
    case Copies::Original:
        return {original};
    case Copies::Copy:
        return {copy};
    case Copies::OriginalOrCopy:
        return {TMKL::unmarkedCopy};
    case Copies::Duplicate:
        return {Html("Duplikat z dnia ") + formatDate(WorkingDate())};
    case Copies::OriginalAndTwo:
        return {original, copy, copy};
    case Copies::OriginalAndThree:
        return {original, copy, copy, copy};
    }
    // Reached by a remembered number that is no member of the enum, such as 7: the list is empty.
    return {};
}

// --- One user at a time

LayoutsLock::LayoutsLock() : m_lock(takeLayouts())
{
    // The lock is already held here. When it can't be had, the constructor throws before this
    // line, and the name of the user who holds it stays.
    ProgIniWriteString(u"Makiety", u"CurrentUser", session().user().name);
}

LayoutsLock::~LayoutsLock()
{
    // The body of a destructor runs before the members are destroyed, so the name is cleared while
    // the lock is still held and can't wipe out that of the next holder.
    ProgIniWriteString(u"Makiety", u"CurrentUser", {});
}
