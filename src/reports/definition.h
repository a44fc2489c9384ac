#pragma once

#include "engine/dataset.h"
#include <optional>

// A statement as a row of ZESTAW defines it. It names the fields of its window by their labels.

inline const QString rowNumberLabel = QStringLiteral("Lp."); ///< the column that counts the rows

struct StatementColumn {
    QString label;
    QString title = {}; ///< "" takes the label
    int width = 0; ///< pixels, as a share of the sheet; 0 by the field
    Qt::Alignment alignment = {}; ///< none: as the field
    std::optional<bool> summed = {}; ///< while nobody said so, amounts are
    bool bold = false;
    bool italic = false;
    std::optional<uint> background = {}; ///< 0xRRGGBB

    // For its field, which is null for the row number.
    int widthFor(const Field *field) const;
    bool isSummed(const Field *field) const;
};

struct StatementDefinition {
    struct Term {
        QString label;
        bool descending = false;
        bool sum = true; ///< of a group
    };

    QString name;
    QList<StatementColumn> columns;
    QList<Term> groups; ///< "Z podziałem na", without the empty ones
    QList<Term> order;
    QStringList merged; ///< "Wiersz": rows that agree in these are printed as one
    bool total = true;
    QString header; ///< "" takes the name
    QString footer;
    bool firmData = false;
    bool frame = true;
    bool landscape = false;
    bool pageForGroup = false; ///< of the outermost ones
    QString fontName = QStringLiteral("Arial");
    int fontSize = 8;
};

StatementDefinition readStatement(const Dataset &zestaw);
QList<StatementColumn> readStatementColumns(const Dataset &zestaw);
void writeStatementColumns(Dataset &zestaw, const QList<StatementColumn> &columns); ///< into the row being edited

/// A field that statements can use, under a label that no other one of its dataset has.
struct StatementField {
    QString label;
    const Field *field;
};
/// Those of a window's rows; never what is hidden from the user.
QList<StatementField> statementFields(const Dataset &rows, bool systemColumns = true);
const Field *findStatementField(const Dataset &rows, const QString &label); ///< null when there is none
/// Throws when it is not among them: a statement that left it out would be another one.
const Field &statementField(const Dataset &rows, const QString &label);

bool canBeSummed(const Field &field);
