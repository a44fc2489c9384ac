/*
 * Lays out two windows for the asset on which tblST stands: its documents and its parts. The work
 * is done in the constructors: AssetRecordWindow ties the table to the asset, then the list
 * columns and the entry fields are set up, and last the lookups are attached to fields that
 * already exist. What depends on the current row or asset is passed as a function, because a
 * constructor runs once while rows and assets change.
 */
#include "assets/windows/recordwindow.h"

#include "assets/windows/dictionaries.h"
#include "contractors/windows/kontrah.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/lookupcombo.h"

// --- Documents

TfrmDokST::TfrmDokST(QWidget *parent) : AssetRecordWindow(dataModule<TSrDM>().tblDokST, "DokST", "802", "STZ", parent)
{
    DefaultSearchField = "Nr dowodu";
    ListWidth = 820;
    LGrid->setColumns({{"Rodzaj", 70},
                       {"Data", 90},
                       {"Nr dowodu", 130},
                       {"Kontrahent", 190},
                       {"Kwota", 100},
                       {"Operacja", 90},
                       {"Lp ksiega", 80}});
    addFields({{"&Rodzaj", "Rodzaj"},
               {"&Data", "Data"},
               {"&Nr dowodu", "Nr dowodu"},
               {"&Kontrahent", "Kontrahent"},
               {"K&wota", "Kwota"},
               {"Wybierz z księ&gi", "Księga",
                "Wpis, z którego pochodzi dokument. Jego datę, numer i kwotę przejmuje program."}});
    offerContractors(*entryFields().control("Kontrahent"));
    // The kind is asked for through a function, so the ledger entries offered can follow the row
    // being edited instead of the one current at construction.
    offerLedgerEntries(
        *entryFields().control("Księga"), [this] { return AssetDocument((*Table)["Rodzaj"].asInteger()); }, true);
}

// --- Parts

TfrmCzesciST::TfrmCzesciST(QWidget *parent)
    : AssetRecordWindow(dataModule<TSrDM>().tblCzesciST, "CzesciST", "804", "STC", parent)
{
    DefaultSearchField = "Nazwa";
    ListWidth = 760;
    LGrid->setColumns({{"Nazwa", 260}, {"Data od", 90}, {"Data do", 90}, {"Status", 110}, {"Wartosc", 100}});
    FieldControls &fields = entryFields();
    addControl("&Nazwa", fields.make({"", "Nazwa", "", 2}));
    addControl({},
               beside(fields.block({{"&Data od", "Data od"},
                                    {"Dok&ument zakupu", "Dokument zakupu"},
                                    {"&Wartość", "Wartosc"},
                                    {"&Producent", "Producent"}}),
                      fields.block({{"Da&ta do", "Data do"},
                                    {"Dokument &sprzedaży", "Dokument sprzedazy"},
                                    {"Wartość sprzedaż&y", "Wartosc_sprz"},
                                    {"S&erwis", "Serwis"}})));
    addControl({},
               fields.block({{"&Charakterystyka", "Charakterystyka", "", 3},
                             {"Uwa&gi", "Uwagi", "", 3},
                             {"Dane &fabryczne", "Dane_fabryczne", "", 3},
                             {"Notat&ki", "Notatki", "", 3}},
                            2));
    for (const char *field : {"Producent", "Serwis"})
        offerContractors(*fields.control(field));
    for (const char *field : {"Dokument zakupu", "Dokument sprzedazy"}) {
        auto &documents = static_cast<QzDBLookupComboBox &>(*fields.control(field));
        documents.ListFields = QStringList{"Nr dowodu", "Data", "Kontrahent", "Kwota"};
        documents.Kartoteka = false;
        // The captured reference is to the control itself, so it stays valid after the loop; the
        // flag is copied.
        documents.OnDropDown = [this, &documents, sale = QString(field) == "Dokument sprzedazy"] {
            // The list is narrowed at each opening, as the asset may have changed since the last
            // one. For asset 7 the sale field gets "[@I_ST]=7 AND [Rodzaj]=1", the purchase field
            // the same with 0.
            documents.ListFilter =
                QString("[@I_ST]=%1 AND [Rodzaj]=%2").arg(m_module.tblST["@I"].asInteger()).arg(sale ? 1 : 0);
        };
    }
}
