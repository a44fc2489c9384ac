#pragma once

#include "ui/files/filetransfer.h"

class GridWindow;

/// Writes the rows of a window to the file that the user names.
class ExportFileDialog : public FileTransferDialog {
    Q_OBJECT

public:
    using Step = std::function<void(int row)>; ///< to be called after every row, from 0
    using Contents = std::function<QByteArray(const Step &step)>;

    ExportFileDialog(GridWindow &window, const QString &caption, const QString &suffix, Contents contents);

protected:
    void transfer() override;

private:
    int m_rows;
    Contents m_contents;
};

/// "Eksport danych w formacie .DBF"
void exportDbf(GridWindow &window);
