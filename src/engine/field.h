#pragma once

#include "base/currency.h"
#include "engine/catalogue.h"
#include "engine/listeners.h"
#include <QDateTime>
#include <QVariant>
#include <functional>

class Dataset;

/// One column of a dataset, reading and writing its current row. Null is not 0, but reads as 0, "", false or a null
/// date. Writing needs the dataset in edit or insert, cuts texts that are too long, runs `onValidate`, then `onChange`
/// (also when the value stays the same, but never inside itself), and recomputes the calculated fields.
class Field {
public:
    enum class Kind { Data, Calculated, Lookup };

    Field(Dataset &dataset, const ColumnDef &column, Kind kind = Kind::Data);
    Field(const Field &) = delete;

    Dataset &dataset() const { return m_dataset; }
    const QString &name() const { return m_name; }
    FieldType type() const { return m_type; }
    Kind kind() const { return m_kind; }
    int size() const { return m_size; }
    int index() const { return m_index; } ///< place among the dataset's fields
    int column() const { return m_column; } ///< place of its column in the rows, -1 for calculated and lookup fields
    bool isNumeric() const;
    bool isRate() const { return m_isRate; }
    bool isInternal() const { return m_name.startsWith(u'@'); }

    // What grids, controls and messages read; every owner may change it.
    QString displayLabel; ///< "" shows the name; "@" at its start hides the column
    int displayWidth = 0; ///< characters, 0: by type and size
    Qt::Alignment alignment;
    QString displayFormat; ///< ",0.00", "dd-mm-yyyy"; "?" hides an amount from this user. See engine/patterns.h
    bool required = false;
    bool readOnly = false;
    bool visible = true;
    QStringList codedValues; ///< texts of a coded smallint
    QString label() const; ///< displayLabel, or the name
    bool isConcealed() const { return displayFormat == u'?'; } ///< this user may not learn its values

    bool isNull() const;
    QVariant value() const; ///< of the type's own C++ type: int, double, Currency, QString, QDate, QDateTime, bool …
    QVariant oldValue() const; ///< before the current edit; null in a new row
    int asInteger() const;
    double asFloat() const;
    Currency asCurrency() const;
    QString asString() const; ///< plain text in the session's formats, not the display format
    bool asBoolean() const;
    QDate asDate() const;
    QTime asTime() const;
    QDateTime asDateTime() const;
    QByteArray asBytes() const;

    void setValue(const QVariant &value); ///< a null variant clears
    void clear() { setValue({}); }
    Field &operator=(const Field &other); ///< copies the value, with its null
    Field &operator=(int v) { return assign(v); }
    Field &operator=(double v) { return assign(v); }
    Field &operator=(bool v) { return assign(v); }
    Field &operator=(Currency v) { return assign(QVariant::fromValue(v)); }
    Field &operator=(const QString &v) { return assign(v); }
    Field &operator=(const char *v) { return assign(QString::fromUtf8(v)); }
    Field &operator=(QDate v) { return assign(v); }
    Field &operator=(const QDateTime &v) { return assign(v); }

    /// What a grid or control shows: `onGetText`, the coded text, or the value in the display format.
    QString displayText() const;
    QString editText() const; ///< what an editor starts with
    /// Takes what the user typed: `onSetText`, a coded text, or the text read by type. Bad input throws.
    void setText(const QString &text);

    Listeners<Field &> onChange;
    Listeners<Field &> onValidate; ///< throws to refuse
    std::function<QString(const Field &, bool forDisplay)> onGetText;
    std::function<void(Field &, const QString &text)> onSetText;

    LookupDef lookup; ///< of a lookup field
    /// The dataset looked into; never moved by it. Without one the table that `lookup` names is read where the current
    /// firm has it; a field that its owner calculates is only found in a dataset of that owner.
    Dataset *lookupDataset = nullptr;

private:
    friend class Dataset;
    Field &assign(const QVariant &value);

    Dataset &m_dataset;
    QString m_name;
    FieldType m_type;
    Kind m_kind;
    int m_size;
    int m_index = -1;
    int m_column = -1;
    bool m_isRate;
    bool m_changing = false; ///< `onChange` runs
};
