/*
 * Checks that addNamespaces gives a PIT/B attachment the namespace of its own variant, inside a
 * form whose namespace is passed in separately.
 */
#include "edecl/namespaces.h"

#include "base/errors.h"
#include "samples.h"
#include <gmock/gmock.h>

TEST(Namespaces, BelongToTheVariantOfEachAttachment)
{
    const auto named = [](int variant) {
        const XmlNode root = NewDeklaracja("xsdPIT36L10_v10");
        root["Naglowek"]["Rok"] = "2014";
        root["Podmiot1"]["OsobaFizyczna"]["NIP"] = "7251000136";
        const XmlNode attachment = root["Zalaczniki"].list("Zalacznik_PIT_B").Add();
        addAttachment(attachment, {"PIT/B", variant, "1-0E"})["P_3"] = "1";
        XmlElement document = root.element();
        addNamespaces(document, "/wzor/2014/12/12/1925/", true);
        return document.toString().toStdString();
    };
    // The prefix goes on what is inside OsobaFizyczna, not on the element itself.
    EXPECT_THAT(named(13), testing::HasSubstr("<OsobaFizyczna>  <etd:NIP>7251000136</etd:NIP></OsobaFizyczna>"));
    EXPECT_THAT(named(13),
                testing::HasSubstr("<zb36l:Zalacznik_PIT_B xmlns:zb36l=\"http://crd.gov.pl/xml/schematy/"
                                   "dziedzinowe/mf/2014/12/05/eD/PITB36L/\"><zb36l:Naglowek>"));
    // Form and year are the same as above, so only the variant can lead to this other address.
    EXPECT_THAT(named(12), testing::HasSubstr("/mf/2013/11/20/eD/PITB36L/"));
    EXPECT_THROW(named(14), Error) << "it would be taken for a part of the form";
}
