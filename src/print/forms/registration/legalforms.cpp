#include "print/forms/registration/legalforms.h"

#include "engine/catalogue.h"
#include "print/page.h"

namespace {

/// By the code that ends each name; "*" marks those whose partners are told on an attachment.
constexpr const char *columns[] = {
    "01 02 03 06 09 15* 18* 20* 21* 16 17 14* 19* 22 23 24 26 28 29 30 31 32 34 35 40 42 44 46",
    "48 49 50 51 53 55 60 65 70 72 73 76 79 80 85 90 81 82 83 88 84 89 86 91 87 92 93 94 95 96 97 98 99",
};

const QStringList &names()
{
    return Catalogue::instance().find("FIRM")->column("SzFormaPrawna")->values;
}

QString codeOf(const QString &name)
{
    return name.section("(kod ", 1).left(2);
}

/// The paper spells some of them otherwise.
QString onPaper(QString name)
{
    for (const auto &[here, there] : {std::pair("ochrona prawa", "ochrony prawa"),
                                      {"inne kościoły", "inne Kościoły"},
                                      {"oddzielnie nie wymienione", "oddzielnie niewymienione"}})
        name.replace(here, there);
    return name;
}

} // namespace

QString legalFormCode(const QVariant &form)
{
    return form.isNull() ? QString() : codeOf(names().value(form.toInt()));
}

Html legalFormList(int column)
{
    Html list;
    for (const QString &entry : QString(columns[column]).split(u' ')) {
        const QString code = entry.left(2);
        for (const QString &name : names()) {
            if (codeOf(name) != code)
                continue;
            // The mark stands behind the name of the form, before what explains it.
            const QString shown = onPaper(name);
            const qsizetype end = shown.indexOf(code == "19" ? " prowadzące" : " (kod");
            list += div("NaglowekOList",
                        Html("- ") + shown.left(end) + (entry.endsWith(u'*') ? "<SPAN>***</SPAN>" : Html())
                            + shown.mid(end));
        }
    }
    return list;
}
