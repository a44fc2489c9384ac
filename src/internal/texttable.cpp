#include "internal/texttable.h"

static QString placed(QChar side, int width, const QString &value)
{
    if (side == u'>')
        return value.rightJustified(width);
    const QString text = value.left(width);
    return side == u'<' ? text.leftJustified(width)
                        : (QString((width - text.size()) / 2, u' ') + text).leftJustified(width);
}

QString textLine(const QString &layout, const QStringList &values)
{
    QString line;
    auto value = values.begin();
    for (qsizetype at = 0; at < layout.size(); ++at) {
        if (!QStringLiteral("<^>").contains(layout[at])) {
            line += layout[at];
            continue;
        }
        const QChar side = layout[at];
        int width = 0;
        while (at + 1 < layout.size() && layout[at + 1].isDigit())
            width = width * 10 + layout[++at].digitValue();
        line += placed(side, width, *value++);
    }
    return line;
}
