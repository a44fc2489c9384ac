#pragma once

#include "base/currency.h"
#include <QString>
#include <QVariant>

/// A piece of page text. The program's own markup is written as literals and stands as it is. Everything else is data
/// (names, remarks, whatever was typed or imported) and is escaped on its way in, here and nowhere else:
///
///     Html("<B>") + firm.name + "</B>"
///
/// Begin such a sum with an `Html`: `"<B>" + name` is still a QString, and its markup would be shown, not obeyed.
class Html {
public:
    Html() = default;
    template <size_t n> Html(const char (&markup)[n]) : m_text(QString::fromUtf8(markup, n - 1)) { } // NOLINT
    Html(const QString &data); // NOLINT: data becomes page text wherever page text is wanted
    Html(int number) : m_text(QString::number(number)) { } // NOLINT

    static Html markup(QString trusted); ///< markup that is put together at run time: colours, sizes
    static Html lines(const QString &data); ///< escaped, with "<BR>" at each line break

    const QString &text() const { return m_text; }
    bool isEmpty() const { return m_text.isEmpty(); }
    Html &operator+=(const Html &other);
    friend Html operator+(Html a, const Html &b) { return a += b; }
    bool operator==(const Html &) const = default;

private:
    QString m_text;
};

/// "&nbsp;" for an empty text: an empty cell loses its height.
Html NbspIfEmpty(const Html &text);

/// The amount with two decimals, "&nbsp;" for 0 unless forced. Its blanks don't break.
Html CurrencyOrText(const Html &text, bool force, Currency value);
Html CurrencyOrText0(const Html &text, bool force, Currency value); ///< in whole zł, halves away from zero
Html NumberOrText(const Html &text, bool force, double value);
Html amountHtml(Currency value); ///< 0 is "&nbsp;"

/// A column's value: "&nbsp;" when null, an amount with two decimals (also when 0), a date in the short format,
/// any other value as its text.
Html FieldToHtml(const QVariant &value);
/// "&nbsp;" when null, else the whole number without separators; half a zloty goes to the even neighbour.
Html IntFieldToHtml(const QVariant &value);

/// The text of page text, without tags and entities: what a title or a remark read from a page says.
QString plainText(const QString &html);
