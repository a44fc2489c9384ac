#include "pit/windows/pozpit5a.h"

#include "pit/dtmpit.h"

TfrmPozPit5A::TfrmPozPit5A(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmPozPit5A");
    Table = &dataModule<TdtmPIT>().tblPozPit5A;
    IniSection = "PozPIT5A";
    HelpTopic = "1101";
    LGrid->setColumns({{"Firma", 220},
                       {"Rodzaj", 90, "Przychody z"},
                       {"Udzial", 70},
                       {"Przychod", 110},
                       {"Koszty", 110},
                       {"Dochod", 110},
                       {"Strata", 110}});
    addFields({{"&Firma", "Firma"},
               {"Przychody &z", "Rodzaj"},
               {"&Udział %", "Udzial"},
               {"&Przychód", "Przychod"},
               {"&Koszty", "Koszty"},
               {"&Dochód", "Dochod"},
               {"&Strata", "Strata"}});
}

void TfrmPozPit5A::FormShow()
{
    BaseCaption = "Pozycje PIT-5/A - " + dataModule<TdtmPIT>().tblPit5["Okres"].asString();
    setWindowTitle(BaseCaption);
    TLPRForm::FormShow();
}

QString TfrmPozPit5A::shownSum(const Field &field, Currency sum) const
{
    return field.name() == "Udzial" || field.name() == "Rodzaj" ? QString() : TLPRForm::shownSum(field, sum);
}
