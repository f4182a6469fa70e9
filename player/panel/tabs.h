#pragma once

#include "player/panel/pp_group.h"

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

// How it is laid over the layers below.
class pp_tab_blending final : public pp_group
{
  public:
    explicit pp_tab_blending(jiv::state& document);
};

// Another layer's channel as its alpha.
class pp_tab_alpha_replacement final : public pp_group
{
  public:
    explicit pp_tab_alpha_replacement(jiv::state& document);
};
