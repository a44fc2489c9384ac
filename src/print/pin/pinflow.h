#pragma once

#include <QString>
#include <functional>
#include <vector>

struct GumboInternalNode;

/// Turns what stands in a page, or in a cell of its tables, into lines.
class PinFlow {
public:
    struct Line {
        QString text;
        Qt::Alignment alignment = Qt::AlignLeft;
    };
    static const QString rule; ///< the text of a line that is drawn across the page

    /// Takes the tables that stand in it. Without it they can't be printed, and an error says so.
    std::function<void(const GumboInternalNode &table)> onTable;

    void add(const GumboInternalNode &node); ///< with all that is in it
    std::vector<Line> take(); ///< the lines so far; begins anew

private:
    void addText(QString text);
    void addElement(const GumboInternalNode &node);
    void endLine();
    void endBlock(); ///< ends a line only when something stands in it

    std::vector<Line> m_lines;
    QString m_pending;
    Qt::Alignment m_alignment = Qt::AlignLeft;
};

/// An attribute of an element, "" when it has none.
QString attribute(const GumboInternalNode &element, const char *name);
/// By "align" or the style; `otherwise` when neither says it.
Qt::Alignment alignmentOf(const GumboInternalNode &element, Qt::Alignment otherwise);
