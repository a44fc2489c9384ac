#include "base/errors.h"
#include "html/htmlpage.h"
#include <QCommandLineParser>
#include <QGuiApplication>
#include <QTextStream>

int main(int argc, char **argv)
{
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication app(argc, argv);
    QCommandLineParser arguments;
    arguments.setApplicationDescription("Paints the sheets of A4 paper that a page file takes.");
    arguments.addHelpOption();
    arguments.addPositionalArgument("page", "the page file");
    arguments.addPositionalArgument("picture", "the PNG to write");
    arguments.addOptions({{"landscape", "sheets lie on their long side"},
                          {"zoom", "dots for each 1/96 inch", "factor", "1.5"},
                          {"font-size", "points", "points", "10"}});
    arguments.process(app);
    const QStringList files = arguments.positionalArguments();
    if (files.size() != 2)
        arguments.showHelp(1);
    try {
        QSizeF paper(210 / 25.4 * 96, 297 / 25.4 * 96);
        if (arguments.isSet("landscape"))
            paper.transpose();
        const double margin = 10 / 25.4 * 96;
        HtmlStyle style;
        style.fontSize = arguments.value("font-size").toDouble();
        HtmlPage page = HtmlPage::load(files[0], style);
        page.layOut(paper.shrunkBy({margin, margin, margin, margin}));
        if (!pageImage(page, paper, margin, arguments.value("zoom").toDouble()).save(files[1]))
            throw Error(ErrorKind::FileError, "Can't write " + files[1]);
        QTextStream(stdout) << page.sheetCount() << " sheet(s), " << qRound(page.height()) << " pixels high, scale "
                            << page.scale() << "\n";
    } catch (const Error &error) {
        QTextStream(stderr) << error.message << "\n";
        return 1;
    }
}
