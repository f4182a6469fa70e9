#pragma once

#include "player/panel/pp_group.h"

#include <array>

struct color_correction; // one of those that have a value for each channel

// The tabs of the property panel, in the order of its sections.

// What the layer is called, its group, and the frames around it.
class pp_tab_layer final : public pp_group
{
  public:
    explicit pp_tab_layer(jiv::state& document);
};

// Which of its file's pictures, channels, versions and views it shows.
class pp_tab_source final : public pp_group
{
  public:
    explicit pp_tab_source(jiv::state& document);
};

// What happens to its colours first: the lookup table, and how they are encoded.
class pp_tab_color_mapping final : public pp_group
{
  public:
    explicit pp_tab_color_mapping(jiv::state& document);
};

// The colour correction.
class pp_tab_color final : public pp_group
{
  public:
    explicit pp_tab_color(jiv::state& document);

  private:
    void add_channel_row(double down, const color_correction& what, const number& look, int wheel = -1);
    img::color_fp wheel_color() const;
    void set_wheel_color(const img::color_fp& color);

    int wheel_target_ = 2; // what the wheel edits: lift, gamma or gain
};

// Where it is, how large and how fast.
class pp_tab_placement final : public pp_group
{
  public:
    explicit pp_tab_placement(jiv::state& document);

  private:
    struct axis {
        const char16_t* label;
        bound_value<double> value;
        std::function<double()> reset_to = {};
    };
    static const number pixels, lengths;

    std::vector<field_ptr> add_pair(double down, const number& look, const axis& x, const axis& y);
    void add_position();
    void add_dimensions();
    void add_scale();
    void add_aspect();
    void add_crop();
    void add_retime();
    bound_value<double> source_width() const;
    bound_value<double> source_height() const;
    std::array<bound_value<double>, 2> crop_corner() const;
    std::array<bound_value<double>, 2> crop_size() const;
};

// How it is laid over the layers below.
class pp_tab_blending final : public pp_group
{
  public:
    explicit pp_tab_blending(jiv::state& document);
};

// Colours that become transparent.
class pp_tab_color_key final : public pp_group
{
  public:
    explicit pp_tab_color_key(jiv::state& document);

  private:
    void add_key_controls(double down, const char* text_key, color_key layer_record::*key);
};

// Another layer's channel as its alpha.
class pp_tab_alpha_replacement final : public pp_group
{
  public:
    explicit pp_tab_alpha_replacement(jiv::state& document);
};

// The brush. It belongs to the document, not to a layer.
class pp_tab_brush final : public pp_group
{
  public:
    explicit pp_tab_brush(jiv::state& document);
};

// The text of a text layer, and how it looks.
class pp_tab_text final : public pp_group
{
  public:
    explicit pp_tab_text(jiv::state& document);

  private:
    void add_text();
    void add_font();
    void add_outline();
    void add_shadow();
    void add_background();

    template <class Value>
    bound_value<Value> attribute(Value text_style::*member, void (track_info::*set)(Value),
                                 Value none = {}) const;
    // Outline and shadow are off when their alpha is 0.
    bound_value<bool> has_color(lib::color text_style::*member, void (track_info::*set)(lib::color),
                                int alpha_when_on) const;
};
