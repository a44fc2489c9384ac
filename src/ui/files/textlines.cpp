#include "ui/files/textlines.h"

#include "base/text.h"

QString textLine(const QStringList &fields, const TextLayout &layout)
{
    QString line;
    for (int i = 0; i < fields.size(); ++i) {
        if (layout.fixed) {
            line += PadRight(fields[i], layout.lengths.value(i));
            continue;
        }
        if (i > 0 && !layout.separator.isNull())
            line += layout.separator;
        QString text = fields[i];
        if (!layout.delimiter.isNull())
            text = layout.delimiter + text.replace(layout.delimiter, QString(2, layout.delimiter)) + layout.delimiter;
        line += text;
    }
    return line;
}

static QStringList enclosedFields(const QString &line, QChar delimiter)
{
    QStringList fields;
    for (int at = 0; (at = int(line.indexOf(delimiter, at))) >= 0; ++at) {
        QString text;
        for (++at; at < line.size(); ++at) {
            if (line[at] == delimiter) {
                if (at + 1 == line.size() || line[at + 1] != delimiter)
                    break;
                ++at;
            }
            text += line[at];
        }
        fields.append(text.trimmed());
    }
    return fields;
}

QStringList textFields(const QString &line, const TextLayout &layout)
{
    QStringList fields;
    if (layout.fixed) {
        int at = 0;
        for (const int length : layout.lengths) {
            fields.append(line.mid(at, length).trimmed());
            at += length;
        }
    } else if (!layout.delimiter.isNull()) {
        fields = enclosedFields(line, layout.delimiter);
    } else if (!layout.separator.isNull()) {
        for (const QString &text : line.split(layout.separator))
            fields.append(text.trimmed());
    }
    return fields;
}
