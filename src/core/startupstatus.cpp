#include "core/startupstatus.h"

#include "core/progress.h"

namespace {

std::function<void(const QString &)> statusLine;

} // namespace

void setStartupStatusLine(std::function<void(const QString &)> line)
{
    statusLine = std::move(line);
}

void ShowStartupStatus(const QString &text)
{
    if (statusLine)
        statusLine(text);
    else if (progressCaption() == "Otwieranie bazy danych")
        ProgressStep(text);
}
