#pragma once

#include <QStringList>

/// How the fields of a row stand in a line of a text file.
struct TextLayout {
    bool fixed = false; ///< each as long as `lengths` says; else separated and enclosed
    QList<int> lengths;
    QChar separator = u','; ///< null: none
    QChar delimiter = u'"'; ///< null: none. Inside a text it stands twice.
};

QString textLine(const QStringList &fields, const TextLayout &layout);

/// The fields of a line, without blanks around them. With a delimiter only enclosed texts are fields, whatever stands
/// between them.
QStringList textFields(const QString &line, const TextLayout &layout);
