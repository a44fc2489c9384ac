#pragma once

#include "print/settings.h"
#include <QStringList>

/// One way in which a document looks. Its file is BIN/NNNN*.mkl, NNNN the document's number: Windows-1250, twenty lines
/// of settings, then the text.
struct Layout {
    QString description = "Standard";
    PageSettings page{.leftMargin = 15, .rightMargin = 15, .fontName = "Times New Roman", .fontSize = 12};
    bool inPrintMenu = true;
    bool header = true;
    bool footer = true;
    QString text; ///< see `LayoutText`

    bool operator==(const Layout &) const = default;
};

/// Settings that are missing or make no sense keep their defaults. Nothing for a file that ends within them.
std::optional<Layout> parseLayout(QByteArrayView contents);
QByteArray layoutBytes(const Layout &layout);

// The layouts of a document by their file's name. A name that is not NNNN*.mkl of this document, or that has a folder
// in it, throws.

QString standardLayoutFile(int document); ///< "0905.mkl"
QStringList layoutFiles(int document); ///< those that are there, the standard one first
QString freeLayoutFile(int document); ///< for another one: "0905_2.mkl"
Layout loadLayout(int document, const QString &file);
void saveLayout(int document, const QString &file, const Layout &layout);
void deleteLayout(int document, const QString &file);
