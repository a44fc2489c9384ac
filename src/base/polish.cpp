#include "base/polish.h"

#include <array>

static constexpr std::u16string_view smallLetters = u"ąćęłńóśźż";
static constexpr std::u16string_view capitals = u"ĄĆĘŁŃÓŚŹŻ";

static char16_t mapped(char16_t c, char16_t first, char16_t last, int shift, std::u16string_view from,
                       std::u16string_view to)
{
    if (c < 0x80)
        return c >= first && c <= last ? char16_t(c + shift) : c;
    const auto at = from.find(c);
    return at == from.npos ? c : to[at];
}

static char16_t upper(char16_t c)
{
    return mapped(c, u'a', u'z', 'A' - 'a', smallLetters, capitals);
}

static char16_t lower(char16_t c)
{
    return mapped(c, u'A', u'Z', 'a' - 'A', capitals, smallLetters);
}

QString PolishUpperCase(QStringView text)
{
    QString result = text.toString();
    for (QChar &c : result)
        c = upper(c.unicode());
    return result;
}

QString PolishLowerCase(QStringView text)
{
    QString result = text.toString();
    for (QChar &c : result)
        c = lower(c.unicode());
    return result;
}

bool samePolishText(QStringView a, QStringView b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](QChar x, QChar y) { return x == y || upper(x.unicode()) == upper(y.unicode()); });
}

bool HasPolishLetters(QStringView text)
{
    return std::any_of(text.begin(), text.end(),
                       [](QChar c) { return smallLetters.find(c.unicode()) != smallLetters.npos; });
}

namespace {

struct Weight {
    char32_t letter = 0; ///< the same for all forms of a letter that differ only in case or in a foreign accent
    char32_t form = 0; ///< different for every character
};

constexpr char32_t tableSize = 0x180;

// One letter of the alphabet a word, its forms in their order.
constexpr std::u16string_view alphabet =
    u"AaÁáÀàÂâÄäĂăÃãÅåÆæĀā Ąą Bb CcČčÇç Ćć DdĎďĐđÐð EeÉéÈèÊêËëĚěĒē Ęę Ff GgĞğ Hh IiÍíÌìÎîÏïĪī Jj Kk LlĹĺĽľ Łł Mm "
    u"NnŇňÑñ Ńń OoÒòÔôÖöŐőÕõØøŒœ Óó Pp Qq RrŔŕŘř SsŠšŞşß Śś TtŤťŢţÞþ UuÚúÙùÛûÜüŮůŰűŪū Vv Ww Xx YyÝýŸÿ ZzŽž Źź Żż";

constexpr auto weights = [] {
    std::array<Weight, tableSize> table{};
    char32_t letter = tableSize;
    char32_t form = tableSize;
    for (const char16_t c : alphabet) {
        if (c == u' ')
            ++letter;
        else
            table[c] = {letter, form++};
    }
    for (char32_t c = 0; c < tableSize; ++c) // signs and digits come first, in the order of their codes
        if (table[c].form == 0)
            table[c] = {c, c};
    return table;
}();

Weight weightOf(char32_t c)
{
    return c < tableSize ? weights[c] : Weight{c + 2 * tableSize, c + 2 * tableSize};
}

/// The next character of a text and the step behind it.
char32_t next(QStringView &text)
{
    const char16_t first = text[0].unicode();
    if (QChar::isHighSurrogate(first) && text.size() > 1 && text[1].isLowSurrogate()) {
        const char32_t c = QChar::surrogateToUcs4(first, text[1].unicode());
        text = text.mid(2);
        return c;
    }
    text = text.mid(1);
    return first;
}

char32_t next(std::string_view &text)
{
    const auto byte = [&](size_t at) { return char32_t(static_cast<unsigned char>(text[at])); };
    const char32_t first = byte(0);
    const size_t length = first < 0xC0 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    if (length == 1 || text.size() < length) {
        text.remove_prefix(1);
        return first < 0x80 ? first : 0x110000 + first; // a broken text still has its place
    }
    char32_t c = first & (0x7F >> length);
    for (size_t at = 1; at < length; ++at)
        c = c << 6 | (byte(at) & 0x3F);
    text.remove_prefix(length);
    return c;
}

bool isInsideCharacter(QChar c)
{
    return c.isLowSurrogate();
}
bool isInsideCharacter(char byte)
{
    return (byte & 0xC0) == 0x80;
}

template <class Text> int compare(Text a, Text b, Qt::CaseSensitivity sensitivity)
{
    // What is the same at the start needs no weights; names of one company often begin alike.
    auto same = std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
    while (same > 0
           && ((size_t(same) < size_t(a.size()) && isInsideCharacter(a[same]))
               || (size_t(same) < size_t(b.size()) && isInsideCharacter(b[same]))))
        --same;
    a = Text(a.data() + same, a.size() - same);
    b = Text(b.data() + same, b.size() - same);

    int formDecides = 0;
    while (!a.empty() && !b.empty()) {
        const Weight x = weightOf(next(a));
        const Weight y = weightOf(next(b));
        if (x.form == y.form)
            continue;
        const int byForm = x.form < y.form ? -1 : 1;
        if (sensitivity == Qt::CaseSensitive)
            return byForm;
        if (x.letter != y.letter)
            return x.letter < y.letter ? -1 : 1;
        if (formDecides == 0)
            formDecides = byForm;
    }
    return !a.empty() ? 1 : !b.empty() ? -1 : formDecides;
}

} // namespace

int comparePolish(QStringView a, QStringView b, Qt::CaseSensitivity sensitivity)
{
    return compare(a, b, sensitivity);
}

int comparePolish(std::string_view a, std::string_view b, Qt::CaseSensitivity sensitivity)
{
    return compare(a, b, sensitivity);
}
