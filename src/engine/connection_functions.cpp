#include "base/currency.h"
#include "base/polish.h"
#include "engine/connection.h"
#include <QVarLengthArray>
#include <array>
#include <charconv>
#include <cmath>
#include <sqlite3.h>
#include <string_view>

// What SQL knows of texts and money beyond SQLite's own: the Polish alphabet, letters in any case, exact sums.

namespace {

using Values = sqlite3_value **;

std::string_view textOf(sqlite3_value *value)
{
    const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
    return {text ? text : "", size_t(sqlite3_value_bytes(value))};
}

std::string_view textOf(int length, const void *text)
{
    return {static_cast<const char *>(text), size_t(length)};
}

int comparePolishTexts(void *, int lengthA, const void *a, int lengthB, const void *b)
{
    return comparePolish(textOf(lengthA, a), textOf(lengthB, b));
}

/// Texts that differ only in case are one here: for indexes that allow each name once.
int compareNames(void *, int lengthA, const void *a, int lengthB, const void *b)
{
    const auto upper = [](int length, const void *text) {
        return PolishUpperCase(QString::fromUtf8(static_cast<const char *>(text), length));
    };
    return comparePolish(upper(lengthA, a), upper(lengthB, b));
}

/// What `change` makes of each character that UTF-8 writes in one or two bytes: all that have two cases here.
template <QString (*change)(QStringView)> const std::array<char16_t, 0x800> &changedLetters()
{
    static const auto letters = [] {
        std::array<char16_t, 0x800> made{};
        for (char16_t letter = 1; letter < made.size(); ++letter)
            made[letter] = change(QStringView(&letter, 1)).at(0).unicode();
        return made;
    }();
    return letters;
}

template <QString (*change)(QStringView)> void changeCase(sqlite3_context *context, int, Values values)
{
    if (sqlite3_value_type(values[0]) == SQLITE_NULL)
        return;
    const auto &letters = changedLetters<change>();
    const auto text = textOf(values[0]);
    QVarLengthArray<char, 250> changed(qsizetype(text.size()));
    for (size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        if (byte < 0x80) {
            changed[qsizetype(i)] = char(letters[byte]);
        } else if (byte >= 0xC2 && byte < 0xE0 && i + 1 < text.size()) {
            const char16_t letter = letters[size_t((byte & 0x1F) << 6 | (text[i + 1] & 0x3F))];
            changed[qsizetype(i)] = char(0xC0 | letter >> 6);
            changed[qsizetype(++i)] = char(0x80 | (letter & 0x3F));
        } else {
            changed[qsizetype(i)] = text[i];
        }
    }
    sqlite3_result_text(context, changed.constData(), int(changed.size()), SQLITE_TRANSIENT);
}

/// The length of the character that begins at `text`.
size_t stepOf(std::string_view text)
{
    size_t step = 1;
    while (step < text.size() && (static_cast<unsigned char>(text[step]) & 0xC0) == 0x80)
        ++step;
    return step;
}

/// "%" any text, "_" any character; everything else as it stands, case included.
bool matches(std::string_view pattern, std::string_view text, char escape)
{
    size_t retryPattern = std::string_view::npos; // behind the last "%"
    size_t retryText = 0;
    size_t p = 0;
    size_t t = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '%' && escape != '%') {
            retryPattern = ++p;
            retryText = t;
            continue;
        }
        const bool escaped = escape && p + 1 < pattern.size() && pattern[p] == escape;
        if (p < pattern.size() && !escaped && pattern[p] == '_') {
            ++p;
            t += stepOf(text.substr(t));
        } else if (p + escaped < pattern.size() && pattern[p + escaped] == text[t]) {
            p += 1 + escaped;
            ++t;
        } else if (retryPattern != std::string_view::npos) {
            retryText += stepOf(text.substr(retryText));
            p = retryPattern;
            t = retryText;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '%')
        ++p;
    return p == pattern.size();
}

void like(sqlite3_context *context, int count, Values values)
{
    if (sqlite3_value_type(values[0]) == SQLITE_NULL || sqlite3_value_type(values[1]) == SQLITE_NULL)
        return;
    const auto escape = count > 2 ? textOf(values[2]) : std::string_view();
    sqlite3_result_int(context, matches(textOf(values[0]), textOf(values[1]), escape.empty() ? 0 : escape[0]));
}

/// Adds numbers as ten-thousandths, exactly; what is no multiple of them is added beside.
struct Sum {
    qint64 exact;
    double rest;
    qint64 count;
    qint64 reals;

    void add(sqlite3_value *value, int sign)
    {
        const int type = sqlite3_value_numeric_type(value);
        if (type == SQLITE_NULL)
            return;
        count += sign;
        const double number = sqlite3_value_double(value);
        const double scaled = number * double(Currency::scale);
        if (type != SQLITE_INTEGER)
            reals += sign;
        if (std::fabs(scaled) < 4e15 && std::fabs(exact) < 4e18
            && double(std::llround(scaled)) / double(Currency::scale) == number)
            exact += sign * std::llround(scaled);
        else
            rest += sign * number;
    }
    double total() const { return double(exact) / double(Currency::scale) + rest; }
};

Sum &sumOf(sqlite3_context *context)
{
    return *static_cast<Sum *>(sqlite3_aggregate_context(context, sizeof(Sum)));
}

void sumResult(sqlite3_context *context)
{
    const Sum &sum = sumOf(context);
    if (sum.count == 0)
        return;
    if (sum.reals == 0 && std::fabs(sum.total()) < 9e15)
        sqlite3_result_int64(context, std::llround(sum.total()));
    else
        sqlite3_result_double(context, sum.total());
}

/// trim_scale(amount): without zeros at its end, "1234.5". Servers know it by themselves.
void trimScale(sqlite3_context *context, int, Values values)
{
    if (sqlite3_value_type(values[0]) == SQLITE_NULL)
        return;
    const qint64 raw = std::llround(sqlite3_value_double(values[0]) * double(Currency::scale));
    const auto size = quint64(std::abs(raw));
    std::array<char, 30> text{'-'};
    char *end = std::to_chars(text.data() + 1, text.data() + text.size(), size / Currency::scale).ptr;
    if (quint64 fraction = size % Currency::scale) {
        *end++ = '.';
        for (quint64 place = Currency::scale / 10; fraction > 0; fraction %= place, place /= 10)
            *end++ = char('0' + fraction / place);
    }
    const char *begin = text.data() + (raw < 0 ? 0 : 1);
    sqlite3_result_text(context, begin, int(end - begin), SQLITE_TRANSIENT);
}

} // namespace

void registerFunctions(sqlite3 *handle)
{
    sqlite3_create_collation(handle, "polish", SQLITE_UTF8, nullptr, comparePolishTexts);
    sqlite3_create_collation(handle, "polish_names", SQLITE_UTF8, nullptr, compareNames);

    constexpr int pure = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_DIRECTONLY;
    const auto add = [&](const char *name, int arguments, void (*function)(sqlite3_context *, int, Values)) {
        sqlite3_create_function(handle, name, arguments, pure, nullptr, function, nullptr, nullptr);
    };
    add("upper", 1, changeCase<PolishUpperCase>);
    add("lower", 1, changeCase<PolishLowerCase>);
    add("trim_scale", 1, trimScale);
    add("like", 2, like);
    add("like", 3, like);
    sqlite3_create_window_function(
        handle, "sum", 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr,
        [](sqlite3_context *context, int, Values values) { sumOf(context).add(values[0], 1); }, sumResult, sumResult,
        [](sqlite3_context *context, int, Values values) { sumOf(context).add(values[0], -1); }, nullptr);
}
