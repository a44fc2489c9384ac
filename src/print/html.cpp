/*
 * Turns data into page text and back. Data is escaped character by character when an Html is made
 * from a QString, while literals and markup() pass unchanged. The formatters for amounts, dates
 * and columns build on these two ways, and plainText takes the tags and entities out again.
 */
#include "print/html.h"
#include "base/formats.h"
#include <QRegularExpression>
#include <utility>

namespace {

// The separators may be plain or no-break blanks; both become entities. The result has to go in as
// markup, or their ampersands would be escaped and shown.
Html unbroken(const QString &number)
{
    return Html::markup(
        QString(number).replace(u' ', QStringLiteral("&nbsp;")).replace(QChar::Nbsp, QStringLiteral("&nbsp;")));
}

} // namespace

Html::Html(const QString &data)
{
    m_text.reserve(data.size());
    for (const QChar c : data) {
        switch (c.unicode()) {
        case u'&':
            m_text += QStringLiteral("&amp;");
            break;
        case u'<':
            m_text += QStringLiteral("&lt;");
            break;
        case u'>':
            m_text += QStringLiteral("&gt;");
            break;
        case u'"':
            m_text += QStringLiteral("&quot;");
            break;
        default:
            m_text += c;
        }
    }
}

Html Html::markup(QString trusted)
{
    Html html;
    html.m_text = std::move(trusted);
    return html;
}

Html Html::lines(const QString &data)
{
    QString text = data.trimmed();
    // The pair goes first, since a lone carriage return becomes a break too and a Windows line end
    // would count twice.
    text.replace(QStringLiteral("\r\n"), QStringLiteral("\n")).replace(u'\r', u'\n');
    // Escaping precedes the tags; the other way round the breaks would be shown as text.
    return markup(QString(Html(text).text()).replace(u'\n', QStringLiteral("<BR>")));
}

Html &Html::operator+=(const Html &other)
{
    m_text += other.m_text;
    return *this;
}

Html NbspIfEmpty(const Html &text)
{
    return text.isEmpty() ? Html("&nbsp;") : text;
}

Html CurrencyOrText(const Html &text, bool force, Currency value)
{
    return force || !value.isZero() ? unbroken(formatAmount(value)) : text;
}

Html CurrencyOrText0(const Html &text, bool force, Currency value)
{
    return force || !value.isZero() ? unbroken(formatAmount(value, 0)) : text;
}

Html NumberOrText(const Html &text, bool force, double value)
{
    // Zero is tested before rounding, so 0.001 prints as a rounded amount and only an exact 0
    // gives way to the text.
    return force || value != 0 ? unbroken(formatAmount(Currency::fromDouble(RoundDecimal(-2, value)))) : text;
}

Html amountHtml(Currency value)
{
    return CurrencyOrText("&nbsp;", false, value);
}

Html FieldToHtml(const QVariant &value)
{
    // Null goes first, as a null amount or number would otherwise print as zero.
    if (value.isNull())
        return "&nbsp;";
    if (value.metaType() == QMetaType::fromType<Currency>())
        return CurrencyOrText("&nbsp;", true, value.value<Currency>());
    if (value.metaType() == QMetaType::fromType<double>())
        return NumberOrText("&nbsp;", true, value.toDouble());
    if (value.metaType() == QMetaType::fromType<QDate>())
        return formatDate(value.toDate());
    return NbspIfEmpty(Html::lines(value.toString()));
}

Html IntFieldToHtml(const QVariant &value)
{
    if (value.isNull())
        return "&nbsp;";
    if (value.metaType() != QMetaType::fromType<Currency>())
        return value.toInt();
    const qint64 raw = value.value<Currency>().raw(), half = Currency::scale / 2;
    return QString::number((raw + (raw < 0 ? -half : half)) / Currency::scale); // as in its e-declaration
}

QString plainText(const QString &html)
{
    static const QRegularExpression breaks("<br[^>]*>", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression tags("<[^>]*>");
    static const QRegularExpression entity("&(#\\d+|[a-z]+);");
    static const std::pair<QString, QString> named[] = {
        {"amp", "&"}, {"lt", "<"}, {"gt", ">"}, {"quot", "\""}, {"nbsp", " "}};

    QString text = html;
    // Tags go before entities are decoded, so an escaped angle bracket isn't taken for the start
    // of a tag.
    text.replace(breaks, "\n").remove(tags);
    QString plain;
    qsizetype done = 0;
    for (auto it = entity.globalMatch(text); it.hasNext();) {
        const auto match = it.next();
        const QString name = match.captured(1);
        // An entity that isn't known stays as it is written.
        QString meaning = match.captured();
        if (name.startsWith(u'#'))
            meaning = QString::fromUcs4(std::array{char32_t(name.mid(1).toUInt())}.data(), 1);
        for (const auto &[entityName, character] : named)
            if (name == entityName)
                meaning = character;
        // The decoded text isn't searched again, so an ampersand that was escaped can't form a new
        // entity with the letters after it.
        plain += text.mid(done, match.capturedStart() - done) + meaning;
        done = match.capturedEnd();
    }
    return plain + text.mid(done);
}
