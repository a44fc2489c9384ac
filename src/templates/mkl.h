#pragma once

#include "print/printout.h"
#include "templates/layoutfile.h"
#include "templates/layouttext.h"

class Dataset;

/// A document that is printed from a layout. It gives the text of its standard layout, and may have tags of its own
/// beside the common ones and those of the data groups:
///
///     class MKLSTOT : public TMKL {
///     public:
///         MKLSTOT() : TMKL(202, "OT - Przyjęcie środka trwałego", "_ot") { AddTag("#NagOT#", "Nagłówek"); }
///         QStringList Body() const override { return {"<h1>#NagOT#</h1>", "#ST_Nazwa#"}; }
///         void FillTags() override { SetTagValue("#NagOT#", heading()); }
///     };
///     RegisterDocument(std::make_shared<MKLSTOT>());
class TMKL {
public:
    static constexpr int firstOwnNumber = 900;

    /// Has the tags #HTMLTitle#, #TytułDokumentu#, #OryginałKopia# and #AktualnaData#, which it fills itself.
    TMKL(int documentNumber, QString documentName, QString outputPrefix, PageSettings standard = Layout().page);
    virtual ~TMKL() = default;

    const int number; ///< also the kind of its printout
    const QString name;
    bool isOwn() const { return number >= firstOwnNumber; } ///< made by a user
    const QList<Tag> &tags() const { return m_tags; }

    Layout standardLayout() const;
    /// The standard layout of the program's documents is the program's, and written anew. That of a user's document is
    /// written only when it is missing.
    void WriteStandardLayout() const;

    /// The program's standard layout doesn't come from its file: there everybody can write.
    Layout load(const QString &file) const;

    /// Throws `LayoutError` for the first fault: in a command, an unknown tag or group. `file` is for the message.
    void check(const Layout &layout, const QString &file) const;
    /// The page as the layout sets it, once for each copy. `shown`: see `FillDataTags`. `values` stand for own tags in
    /// place of what `FillTags` sets.
    Printout Render(const Layout &layout, const Dataset *shown = nullptr, const QList<Html> &copies = {unmarkedCopy},
                    const TagValues &values = {});
    /// The same as one more document of a printout, which keeps its own settings.
    PrintoutDocument &addTo(Printout &printout, const Layout &layout, const Dataset *shown = nullptr,
                            const QList<Html> &copies = {unmarkedCopy}, const TagValues &values = {});

    /// What a copy says of itself that is neither the original nor the copy: "Oryginał / Kopia".
    static const Html unmarkedCopy;
    static QString
    townAndDate(const QString &dateTag); ///< "Łódź, 20-05-2014"; a firm without a town has the date alone

protected:
    virtual QStringList Body() const = 0; ///< what stands between <BODY> and </BODY> of the standard layout
    virtual void FillTags() { } ///< before each print; own tags that it leaves out are empty
    /// Whether several copies may share a sheet, as many as find room; they are cut apart.
    virtual bool sharesSheet() const { return false; }

    void AddTag(const QString &tag, const QString &description);
    /// `byDefault` stands for a value that is empty or blank.
    void SetTagValue(const QString &tag, const Html &value, const Html &byDefault = {});
    /// For a tag that stands for rows: a piece of layout with values of its own, set as the page of this print.
    Html piece(const QString &text, LayoutValues values) const;

private:
    QString m_prefix;
    PageSettings m_standard;
    QList<Tag> m_tags;
    TagValues m_values;
    TagValues m_common; ///< fonts and colours of this print
};

/// The tags that every layout has: print, colours and counters.
QList<Tag> MKLCommonTags();
