#include "edecl/namespaces.h"

#include "base/errors.h"
#include <algorithm>

static const QString registry = "http://crd.gov.pl";
static const QString commonTypes = registry + "/xml/schematy/dziedzinowe/mf/2011/06/21/eD/DefinicjeTypy/";

// clang-format off
/// Blanks do not matter to a reader, but have always been there: 0 means that the attachment has none.
static const struct {
    const char *element;
    int variant;
    const char *prefix, *path; ///< below "dziedzinowe/mf"
    int blanksBeforeParts = 0, blanksBeforeEndOfPositions = 0;
} attachments[] = {
    {"Wniosek_VAT-ZZ",     5,  "vzz",   "2012/08/28/eD/VATZZ", 3, 4},
    {"Wniosek_VAT-ZT",     5,  "vzt",   "2012/08/28/eD/VATZT", 3, 3},
    {"Wniosek_VAT-ZD",     1,  "vzd",   "2013/01/10/eD/VATZD"},
    {"Zalacznik_ORD-ZU",   2,  "zzu",   "2011/10/07/eD/ORDZU"},
    {"Zalacznik_PIT_B",    11, "zb36l", "2011/12/15/eD/PITB36L"},
    {"Zalacznik_PIT_B",    12, "zb36l", "2013/11/20/eD/PITB36L"},
    {"Zalacznik_PIT_B",    13, "zb36l", "2014/12/05/eD/PITB36L"},
    {"Zalacznik_PIT-28_A", 13, "z28a",  "2011/12/15/eD/PIT28A"},
    {"Zalacznik_PIT-28_A", 14, "z28a",  "2013/11/26/eD/PIT28A"},
    {"Zalacznik_PIT-28_A", 15, "z28a",  "2014/11/28/eD/PIT28A"},
    {"Zalacznik_PIT-28_B", 11, "z28b",  "2011/12/15/eD/PIT28B"},
    {"Zalacznik_PIT-28_B", 12, "z28b",  "2013/11/26/eD/PIT28B"},
    {"Zalacznik_PIT-28_B", 13, "z28b",  "2014/11/28/eD/PIT28B"},
};
// clang-format on

static void qualifySubject(XmlElement &subject, bool ownPerson)
{
    for (XmlElement &part : subject.children) {
        const bool isAddress = part.name.startsWith("Adres");
        XmlElement &values = isAddress ? part.children.front() : part;
        values.space(2, isAddress ? 2 : 0);
        part.qualify("etd");
        if (ownPerson && !isAddress)
            part.name = part.name.section(u':', 1);
    }
}

static void qualifyAttachment(XmlElement &attachment)
{
    XmlElement &header = *attachment.child("Naglowek");
    const int variant = header.child("WariantFormularza")->text.toInt();
    const auto known = std::ranges::find_if(
        attachments, [&](auto &a) { return attachment.name == a.element && variant == a.variant; });
    if (known == std::end(attachments))
        throw Error(attachment.name + " (" + QString::number(variant) + "): the namespace isn't known");

    attachment.space(known->blanksBeforeParts, 0);
    header.space(known->blanksBeforeParts * 2, known->blanksBeforeParts);
    attachment.child("PozycjeSzczegolowe")->space(known->blanksBeforeParts * 2, known->blanksBeforeEndOfPositions);
    attachment.qualify(known->prefix);
    attachment.setAttribute(QString("xmlns:") + known->prefix,
                            registry + "/xml/schematy/dziedzinowe/mf/" + known->path + '/');
}

void addNamespaces(XmlElement &root, const QString &form, bool ownPerson)
{
    root.setAttribute("xmlns", registry + form);
    root.setAttribute("xmlns:etd", commonTypes);
    root.child("Naglowek")->blanksBefore = 1;
    qualifySubject(*root.child("Podmiot1"), ownPerson);
    if (XmlElement *container = root.child("Zalaczniki"))
        for (XmlElement &attachment : container->children)
            qualifyAttachment(attachment);
}
