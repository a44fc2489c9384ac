#include "ledger/windows/document.h"

#include "ledger/dtmksiega.h"
#include "ui/controls/icons.h"

TfrmDocument::TfrmDocument(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmDocument");
    setWindowTitle("DEFINICJE DOKUMENTÓW");
    setWindowIcon(themeIcon("document-edit"));
    HelpTopic = "definicje";
    Table = &dataModule<TdtmKsiega>().tblFWewType;
    IniSection = "Document";
    DefaultSearchField = "Nazwa";
    LGrid->setColumns({{"Nazwa", 220}, {"Uklad", 160, "Układ numeru"}, {"Makieta", 200}});
    AddFields({{"&Nazwa:", "Nazwa", "Jak nazywa się dokument na wydruku"},
               {"&Układ numeru:", "Uklad", "# - numer kolejny, MM - miesiąc, RRRR - rok"},
               {"&Pierwszy numer:", "Pierwszy", "Od niego zaczyna się numeracja w podanym roku i miesiącu"},
               {"w &roku:", "Wroku"},
               {"w &miesiącu:", "Wmiesiacu"},
               {"Pozwól na &luki w numeracji", "PozwolNaLuki"},
               {"Ma&kieta:", "Makieta", "Plik makiety w nawiasie, np. [0261_2.mkl]; bez niego standardowa"}});
}
