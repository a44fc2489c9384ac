#pragma once

#include "html/htmlpage.h"
#include "html/markup.h"
#include "html/stylerules.h"
#include <QHash>
#include <litehtml/litehtml.h>
#include <map>
#include <memory>

/// What the layout library asks for and draws with: fonts, pictures and the drawing that it fills.
class HtmlCanvas : public litehtml::document_container {
public:
    HtmlCanvas(HtmlStyle style, QString folder);
    ~HtmlCanvas();

    QSize viewport; ///< what the page is laid out for
    StyleRules &rules(const litehtml::css &sheet) { return m_rules.try_emplace(&sheet, sheet).first->second; }
    /// So many more elements are set, or tried against a rule. Tables within tables are set again and again: throws for
    /// a page that would practically never end.
    void spend(qint64 elements = 1)
    {
        if ((m_spent += elements) > mostEffort)
            refusePage();
    }

private:
    struct Font;

    litehtml::uint_ptr create_font(const char *faces, int size, int weight, litehtml::font_style italic,
                                   unsigned decoration, litehtml::font_metrics *metrics) override;
    void delete_font(litehtml::uint_ptr font) override;
    int text_width(const char *text, litehtml::uint_ptr font) override;
    void draw_text(litehtml::uint_ptr drawing, const char *text, litehtml::uint_ptr font, litehtml::web_color color,
                   const litehtml::position &at) override;
    int pt_to_px(int pt) const override;
    int get_default_font_size() const override;
    const char *get_default_font_name() const override;

    void load_image(const char *, const char *, bool) override { }
    void get_image_size(const char *source, const char *, litehtml::size &size) override;
    void draw_background(litehtml::uint_ptr drawing, const litehtml::background_paint &fill) override;
    void draw_borders(litehtml::uint_ptr drawing, const litehtml::borders &borders, const litehtml::position &box,
                      bool root) override;
    void draw_list_marker(litehtml::uint_ptr drawing, const litehtml::list_marker &marker) override;

    void set_clip(const litehtml::position &, const litehtml::border_radiuses &, bool, bool) override { }
    void del_clip() override { }
    void get_client_rect(litehtml::position &client) const override;
    void get_media_features(litehtml::media_features &media) const override;
    void get_language(std::string &language, std::string &) const override { language = "pl"; }
    void split_text(const char *text, const std::function<void(const char *)> &onWord,
                    const std::function<void(const char *)> &onSpace) override;
    void transform_text(std::string &text, litehtml::text_transform transform) override;
    std::shared_ptr<litehtml::element> create_element(const char *tag, const litehtml::string_map &attributes,
                                                      const std::shared_ptr<litehtml::document> &document) override;

    // Pages neither load anything nor lead anywhere.
    void import_css(std::string &, const std::string &, std::string &) override { }
    void set_caption(const char *) override { }
    void set_base_url(const char *) override { }
    void link(const std::shared_ptr<litehtml::document> &, const litehtml::element::ptr &) override { }
    void on_anchor_click(const char *, const litehtml::element::ptr &) override { }
    void set_cursor(const char *) override { }

    const QImage &picture(const QString &source);
    QString allowedFile(const QString &source) const;

    static constexpr qint64 mostEffort = 10'000'000; // a million cells take less

    HtmlStyle m_style;
    QString m_folder;
    qint64 m_spent = 0;
    std::map<litehtml::uint_ptr, std::unique_ptr<Font>> m_fonts;
    QHash<QString, QImage> m_pictures;
    std::map<const litehtml::css *, StyleRules> m_rules;
};
