#include "maintenance/windows/vercoherrors.h"

#include "base/polish.h"

TfrmVerCohErrors::TfrmVerCohErrors(const QString &check, const QString &sql, QWidget *parent) : T_frmQueryForm(parent)
{
    setObjectName("frmVerCohErrors");
    setWindowTitle("Weryfikacja spójności danych - " + PolishUpperCase(check));
    setWindowFlag(Qt::Window);
    setWindowModality(Qt::ApplicationModal);
    setAttribute(Qt::WA_DeleteOnClose);
    resize(fontMetrics().averageCharWidth() * 130, fontMetrics().lineSpacing() * 28);
    HelpTopic = "1513";
    DeletingAllowed = false;
    FilterAllowed = false;
    ColumnsLayoutKept = false;
    Query.sql = {sql};
    Query.open();
}
