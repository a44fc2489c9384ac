/*
 * Compiles the text of a layout into a flat list of steps and prints it from there. The
 * constructor cuts the text at the marks that layoutMarks finds; addTag and addCommand append the
 * steps and note which tags, loops and sums are used, so that a caller can fetch just those
 * values. Commands that belong together are linked by step numbers, and render walks the list,
 * jumping along these links. What changes during a print is kept in a Place, so a LayoutText can
 * be rendered again and again.
 */
#include "templates/layouttext.h"

#include <QRegularExpression>
#include <algorithm>

static const QString rowCounter = "#Lp#";
static const QString useCounter = "#Licznik#";

const QRegularExpression &layoutMarks()
{
    // Commands come first, as #ELSE# would also pass for a tag. A quoted text in #IF may contain
    // "#". The closing "#" of #IF, #LOOP and #SUM is optional here so that a command without it is
    // found and reported instead of being printed as text.
    static const QRegularExpression marks(
        R"((?<command>#IF [^#"\n]*"[^"\n]*"[^#\n]*#|#(?:IF|LOOP|SUM) [^#\n]*#?|#(?:ELSE|ENDIF|ENDLOOP)#))"
        R"(|#[A-Z]+_[^#<>"\n]+#)" // of a group: the label of a field, with whatever signs it has
        R"(|#[\p{L}_][\p{L}\d_.]*#)");
    return marks;
}

/// The start of the line and of the next one, when the command has only blanks and a comment beside it; else its own
/// bounds.
static std::pair<qsizetype, qsizetype> takenBy(const QString &text, qsizetype begin, qsizetype end)
{
    static const QRegularExpression rest(R"(\G[ \t]*(?:<!--(?:(?!-->)[^#\n])*-->[ \t]*)?(?:\n|\z))");
    qsizetype line = begin;
    while (line > 0 && (text[line - 1] == u' ' || text[line - 1] == u'\t'))
        --line;
    // Something else stands before the command, perhaps another mark. Stopping there also keeps
    // the line's start from reaching back into what an earlier mark has taken.
    if (line > 0 && text[line - 1] != u'\n')
        return {begin, end};
    const auto after = rest.match(text, end);
    return after.hasMatch() ? std::pair(line, after.capturedEnd()) : std::pair(begin, end);
}

LayoutText::LayoutText(const QString &text)
{
    std::vector<size_t> open; // the steps that wait for their end
    // Up to here the text has been turned into steps or dropped.
    qsizetype done = 0;
    const auto addText = [&](qsizetype end) {
        if (end > done)
            m_steps.push_back({Kind::Text, {text.mid(done, end - done), done, end - done}});
    };
    for (const QRegularExpressionMatch &mark : layoutMarks().globalMatch(text)) {
        // #SUM is matched as a command but prints a value, so it is handled as a tag and its line
        // stays.
        if (mark.hasCaptured("command") && !mark.captured().startsWith(u"#SUM ")) {
            const auto [begin, end] = takenBy(text, mark.capturedStart(), mark.capturedEnd());
            addText(begin);
            // The command's own position is passed on, not the widened one, so that an error
            // points at the command itself.
            addCommand(mark.captured(), mark.capturedStart(), open);
            done = end;
        } else {
            addText(mark.capturedStart());
            addTag({mark.captured(), mark.capturedStart(), mark.capturedLength()});
            done = mark.capturedEnd();
        }
    }
    addText(text.size());
    if (!open.empty())
        throw unclosed(open.back());
}

void LayoutText::addTag(Use use)
{
    static const QRegularExpression sum("^#SUM +([^#]*[^# ]) *#$");
    if (use.name.startsWith(u"#SUM ")) {
        const auto summed = sum.match(use.name);
        if (!summed.hasMatch())
            throw LayoutError("Błąd składni polecenia (" + use.name + ")", use.position, use.length);
        // "#SUM  KBP_Kwota #" is noted in m_sums as "#KBP_Kwota#", while its step looks for "#SUM
        // KBP_Kwota#". Surplus blanks are gone from both, so the name matches the one that sumTag
        // gives.
        use.name = '#' + summed.captured(1) + '#';
        m_sums.append(use);
        use.name = sumTag(use.name);
    } else {
        m_tags.append(use);
    }
    m_steps.push_back({Kind::Tag, use});
}

LayoutError LayoutText::unclosed(size_t step) const
{
    const Step &begun = m_steps[step];
    return {begun.kind == Kind::Loop ? "Niezamknięta pętla (brak #ENDLOOP)"
                                     : "Niezamknięte polecenie warunkowe (brak #ENDIF)",
            begun.use.position, begun.use.length};
}

// The stack holds step numbers, not pointers, because m_steps may move in memory as it grows.
void LayoutText::addCommand(const QString &written, qsizetype position, std::vector<size_t> &open)
{
    static const QRegularExpression condition(R"re(^#IF +([^="]*[^=" ]) *(?:= *"([^"]*)" *)?#$)re");
    static const QRegularExpression loop("^#LOOP +(.*[^ ]) *#$");
    const auto fault = [&](const QString &what) { return LayoutError(what, position, written.size()); };
    const auto isOpen = [&](Kind kind) {
        return std::ranges::any_of(open, [&](size_t step) { return m_steps[step].kind == kind; });
    };
    const auto use = [&](const QString &name) { return Use{name, position, written.size()}; };
    const auto begin = [&](const Step &step) {
        open.push_back(m_steps.size());
        m_steps.push_back(step);
    };
    /// Ends the innermost open command, which must be one of these kinds, and answers its step.
    const auto end = [&](const QList<Kind> &kinds, const QString &without) {
        if (std::ranges::none_of(kinds, isOpen))
            throw fault("Polecenie " + written.chopped(1) + " bez " + without);
        const size_t begun = open.back();
        // The command to be ended is open, but another one was begun inside it. With #IF, #LOOP,
        // #ENDIF# the error is the loop's.
        if (!kinds.contains(m_steps[begun].kind))
            throw unclosed(begun);
        open.pop_back();
        // This is the number of the step that the caller is about to append, so nothing may be
        // appended in between.
        m_steps[begun].partner = m_steps.size();
        return begun;
    };

    if (const auto asked = condition.match(written); asked.hasMatch()) {
        m_tags.append(use('#' + asked.captured(1) + '#'));
        // #IF KON_Kraj="PL"# asks the tag #KON_Kraj# for "PL"; without a comparison the wanted
        // text is "Tak". Blanks are simplified here as render does with the value.
        begin({Kind::If, m_tags.last(), asked.hasCaptured(2) ? asked.captured(2).simplified() : QString("Tak")});
    } else if (const auto group = loop.match(written); group.hasMatch()) {
        // Looks through all open commands, so a loop inside an #IF inside a loop is refused too.
        // Place keeps the rows of one loop only.
        if (isOpen(Kind::Loop))
            throw fault("Pętla nie może zawierać innej pętli");
        m_loops.append(use(group.captured(1)));
        begin({Kind::Loop, m_loops.last()});
    } else if (written == "#ELSE#") {
        // First ends the #IF, whose partner becomes this step, then begins the #ELSE#. It takes
        // over the use of its #IF, so a missing #ENDIF# is reported where the #IF stands.
        begin({Kind::Else, m_steps[end({Kind::If}, "#IF")].use});
    } else if (written == "#ENDIF#") {
        end({Kind::If, Kind::Else}, "#IF");
        m_steps.push_back({Kind::EndIf, use({})});
    } else if (written == "#ENDLOOP#") {
        m_steps.push_back({Kind::EndLoop, use({}), {}, end({Kind::Loop}, "#LOOP")});
    } else {
        throw fault("Błąd składni polecenia (" + written + ")");
    }
}

QList<Tag> LayoutText::counters()
{
    return {{rowCounter, "Numer kolejny pozycji w pętli"}, {useCounter, "Kolejna liczba przy każdym użyciu"}};
}

namespace {

/// Where a print has got to: the row of its loop, and its counters.
class Place {
public:
    explicit Place(const LayoutValues &values) : m_values(values) { }

    /// These two: false when there is no such row.
    bool firstRow(const QString &group)
    {
        m_rows = m_values.loops.value(group);
        // One before the first row, as nextRow moves on before it looks. A group without rows
        // gives false at once.
        m_row = -1;
        m_rowNumber = 0;
        return nextRow();
    }
    bool nextRow()
    {
        m_rowNumbered = false;
        // Behind the last row the index equals the number of rows, so inLoop is false and tags get
        // their general values again.
        return ++m_row < m_rows.size();
    }

    const Html *value(const QString &tag) const
    {
        for (const TagValues *values : {inLoop() ? &m_rows[m_row] : &m_values.tags, &m_values.tags})
            if (const auto found = values->constFind(tag); found != values->constEnd())
                return &*found;
        return nullptr;
    }
    QString print(const QString &tag)
    {
        // A value that was handed in comes before the counters. A tag that is neither is printed
        // as it is written.
        if (const Html *known = value(tag))
            return known->text();
        if (tag == useCounter)
            return QString::number(++m_uses);
        if (tag != rowCounter)
            return tag;
        // Counts a row at its first #Lp# only: a second one in the row repeats the number, and a
        // row that skips it uses none up. If the second of three rows doesn't print it, the others
        // get 1 and 2.
        if (inLoop() && !std::exchange(m_rowNumbered, true))
            ++m_rowNumber;
        return QString::number(m_rowNumber); // behind a loop: how many it numbered
    }

private:
    bool inLoop() const { return m_row < m_rows.size(); }

    const LayoutValues &m_values;
    QList<TagValues> m_rows;
    qsizetype m_row = 0;
    int m_rowNumber = 0;
    bool m_rowNumbered = false;
    int m_uses = 0;
};

} // namespace

QString LayoutText::render(const LayoutValues &values) const
{
    QString page;
    Place place(values);
    for (size_t at = 0; at < m_steps.size(); ++at) {
        const Step &step = m_steps[at];
        bool jump = false;
        switch (step.kind) {
        case Kind::Text:
            page += step.use.name;
            break;
        case Kind::Tag:
            page += place.print(step.use.name);
            break;
        case Kind::If: {
            const Html *value = place.value(step.use.name);
            // A tag without a value fails each comparison, so the print goes on behind #ELSE# or
            // #ENDIF#.
            jump = !value || plainText(value->text()).simplified() != step.wanted;
            break;
        }
        case Kind::Else:
            jump = true;
            break;
        case Kind::EndIf:
            break;
        case Kind::Loop:
            jump = !place.firstRow(step.use.name);
            break;
        case Kind::EndLoop:
            // As long as there is another row, back to the loop's beginning.
            jump = place.nextRow();
            break;
        }
        if (jump)
            at = step.partner;
    }
    return page;
}
