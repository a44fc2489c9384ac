#pragma once

#include "base/errors.h"
#include "print/html.h"
#include <QHash>
#include <QList>
#include <vector>

/// A tag as the list of tags shows it.
struct Tag {
    QString name; ///< with its marks: "#KON_NIP#"
    QString description;
};

using TagValues = QHash<QString, Html>; ///< by the tag with its marks

/// What the tags of a layout stand for in one print.
struct LayoutValues {
    TagValues tags;
    QHash<QString, QList<TagValues>> loops; ///< rows, by the name of their group; inside its loop they hide `tags`
};

/// A fault in the text of a layout, which begins at `position` and has `length` characters.
class LayoutError : public Error {
public:
    LayoutError(QString text, qsizetype at, qsizetype characters)
        : Error(std::move(text)), position(at), length(characters)
    {
    }
    qsizetype position;
    qsizetype length;
};

/// The text of a layout, read once: HTML with tags and commands between "#".
///
///     #KON_NIP#                                    the value of a tag; one without a value stays as it is written
///     #KON_NIP@Adresat#                            the same of the row that the document names as its "Adresat"
///     #IF KON_Dostawca# … #ELSE# … #ENDIF#         whether the value is "Tak"
///     #IF KON_Kraj="PL"# … #ENDIF#                 whether it is this text
///     #LOOP Kontrahenci# … #ENDLOOP#               once for each row of the group; holds no other loop
///     #SUM KBP_Kwota#                              of all rows of the tag's group
///     #Lp#                                         numbers the rows of a loop that print it
///     #Licznik#                                    one more at each use
///
/// A command may stand anywhere; one that has a line to itself takes the line away. Values are put in as they are and
/// never read again. Every other "#" is text, as in bgcolor=#ececec.
class LayoutText {
public:
    /// Lines end with "\n". Throws `LayoutError` for commands that are misspelt or don't pair.
    explicit LayoutText(const QString &text);

    /// A tag with its marks, or the group of a loop, and where the text names it.
    struct Use {
        QString name;
        qsizetype position;
        qsizetype length;
    };
    const QList<Use> &tags() const { return m_tags; } ///< printed or asked about, in their order
    const QList<Use> &loops() const { return m_loops; }
    const QList<Use> &sums() const { return m_sums; } ///< the tags that are summed
    static QString sumTag(const QString &tag) { return "#SUM " + tag.mid(1); } ///< what the sum of a tag is called
    static QList<Tag> counters();

    QString render(const LayoutValues &values) const;

private:
    enum class Kind { Text, Tag, If, Else, EndIf, Loop, EndLoop };
    struct Step {
        Kind kind;
        Use use; ///< of `Text`: the text
        QString wanted; ///< of `If`
        size_t partner = 0; ///< the step that ends what this one begins; of `EndLoop` its `Loop`
    };
    void addTag(Use use);
    void addCommand(const QString &written, qsizetype position, std::vector<size_t> &open);
    LayoutError unclosed(size_t step) const;

    std::vector<Step> m_steps;
    QList<Use> m_tags;
    QList<Use> m_loops;
    QList<Use> m_sums;
};

/// Matches the tags and commands of a layout; its group "command" has the commands.
const QRegularExpression &layoutMarks();
