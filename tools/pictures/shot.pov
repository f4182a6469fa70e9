// A toy train that drives through the picture, for POV-Ray. Declare Evening=1 for the shot's second version.
#version 3.7;
#ifndef (Evening) #declare Evening = 0; #end
global_settings { assumed_gamma 1 }

camera { right x * 16 / 9 location <0.3, 2.6, -8.4> look_at <0.2, 1.25, 0> angle 50 }

#if (Evening)
    #declare Sun = <1.30, 0.72, 0.36>;
    #declare Sky = <0.10, 0.13, 0.26>;
#else
    #declare Sun = <0.95, 0.92, 0.84>;
    #declare Sky = <0.24, 0.28, 0.32>;
#end
light_source { <-7, 8, -7> Sun area_light 1.6 * x, 1.6 * y, 5, 5 adaptive 0 }
light_source { <8, 5, -4> Sky shadowless }

#macro Paint(Colour)
    texture { pigment { rgb Colour } finish { ambient 0.06 diffuse 0.8 specular 0.5 roughness 0.015 reflection 0.04 } }
#end
#declare Red = Paint(<0.62, 0.05, 0.04>)
#declare Yellow = Paint(<0.85, 0.48, 0.04>)
#declare Green = Paint(<0.03, 0.27, 0.22>)
#declare Dark = Paint(0.03)
#declare Cream = Paint(<0.75, 0.66, 0.48>)

plane { y, 0 pigment { rgb <0.36, 0.35, 0.33> } finish { ambient 0.06 diffuse 0.8 } }
plane { z, 6 pigment { rgb <0.10, 0.24, 0.30> } finish { ambient 0.08 diffuse 0.9 } }

#declare Turn = -360 * 6 * clock / (2 * pi * 0.36);
#macro Wheel(At)
    union {
        torus { 0.30, 0.06 rotate 90 * x texture { Dark } }
        cylinder { -0.05 * z, 0.05 * z, 0.28 texture { Red } }
        box { <-0.27, -0.035, -0.08>, <0.27, 0.035, 0> texture { Cream } }
        rotate Turn * z
        translate At
    }
#end

#declare Engine = union {
    box { <-1.3, 0.45, -0.5>, <1.3, 0.65, 0.5> texture { Dark } }
    cylinder { <-0.3, 1.1, 0>, <1.25, 1.1, 0>, 0.45 texture { Green } }
    cylinder { <1.25, 1.1, 0>, <1.32, 1.1, 0>, 0.36 texture { Yellow } }
    cylinder { <0.35, 1.1, 0>, <0.42, 1.1, 0>, 0.47 texture { Yellow } }
    cone { <0.85, 1.4, 0>, 0.12, <0.85, 2.05, 0>, 0.24 texture { Dark } }
    sphere { <0.1, 1.55, 0>, 0.17 texture { Yellow } }
    difference {
        box { <-1.25, 0.65, -0.52>, <-0.3, 2.0, 0.52> }
        box { <-1.05, 1.3, -1>, <-0.5, 1.8, 1> }
        texture { Green }
    }
    box { <-1.4, 2.0, -0.65>, <-0.15, 2.1, 0.65> texture { Red } }
    Wheel(<-0.85, 0.36, -0.58>) Wheel(<0.05, 0.36, -0.58>) Wheel(<0.9, 0.36, -0.58>)
}

#declare Wagon = union {
    box { <-0.95, 0.45, -0.5>, <0.95, 0.6, 0.5> texture { Dark } }
    box { <-0.95, 0.6, -0.52>, <0.95, 1.15, 0.52> texture { Red } }
    box { <0.9, 0.5, -0.05>, <1.5, 0.56, 0.05> texture { Dark } }
    sphere { <-0.45, 1.3, 0>, 0.42 texture { Yellow } }
    sphere { <0.40, 1.3, 0.05>, 0.40 texture { Cream } }
    Wheel(<-0.55, 0.36, -0.58>) Wheel(<0.55, 0.36, -0.58>)
}

union {
    object { Engine }
    object { Wagon translate -2.75 * x }
    translate <-2.2 + 6 * clock, 0.08, 0>
}
box { <-20, 0, -0.7>, <20, 0.08, -0.45> texture { Cream } }
box { <-20, 0, 0.45>, <20, 0.08, 0.7> texture { Cream } }

// What stands behind the rails.
box { <-4.4, 0, 2.2>, <-3.1, 1.3, 3.5> texture { Yellow } }
box { -0.5, 0.5 rotate 25 * y translate <-3.7, 1.8, 2.8> texture { Red } }
cone { <-0.9, 0, 3.6>, 0.9, <-0.9, 2.7, 3.6>, 0 texture { Green } }
cone { <0.7, 0, 4.2>, 0.7, <0.7, 2.1, 4.2>, 0 texture { Green } }
cylinder { <3.9, 0, 3>, <3.9, 1.6, 3>, 0.6 texture { Cream } }
cone { <3.9, 1.6, 3>, 0.8, <3.9, 2.6, 3>, 0 texture { Red } }
