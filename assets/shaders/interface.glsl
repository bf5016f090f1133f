// Draws the whole interface: boxes with borders, shadows, arcs, pictures and letters, in any order and in one call. With
// LETTERS it draws no pictures, and with SHAPES no letters either.
uniform mat4 ModelViewProjection;
uniform sampler2D _Glyphs;
uniform sampler2D _Picture;
// Three vectors for each clip. Two are the rows that convert from the canvas to the clip's own coordinates, each with
// half the clip's size. The third holds its corner radius, the number of the clip around it, and whether it hides its
// inside instead of its outside.
uniform vec4 _Clips[48];

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 colour;
layout(location = 3) in vec4 shape;
layout(location = 4) in vec4 style;
layout(location = 5) in vec4 second;

out vec2 texturePlace;
out vec2 canvasPlace;
out vec2 point;
flat out vec2 halfSize;
flat out vec4 tint;
flat out vec4 looks;
flat out vec4 other;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    texturePlace = place;
    canvasPlace = position.xy;
    point = shape.xy;
    halfSize = shape.zw;
    tint = colour;
    looks = style;
    other = second;
}

#else

in vec2 texturePlace;
in vec2 canvasPlace;
in vec2 point;
flat in vec2 halfSize;
flat in vec4 tint;
flat in vec4 looks;
flat in vec4 other;
out vec4 colour;

const float Box = 0.0, Letter = 1.0, Picture = 2.0, Shadow = 3.0, Arc = 4.0;
const float FieldRange = 12.0; // texels between 0 and 1 in a letter's distance field

float BoxDistance(vec2 from, vec2 size, float radius) {
    vec2 beyond = abs(from) - size + radius;
    return length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - radius;
}

// The length of a pixel, in the units of a value with these changes to the right and up.
float PixelLength(vec2 alongX, vec2 alongY) { return 0.70711 * length(vec4(alongX, alongY)); }

float Covered(float distance, float pixel) { return clamp(0.5 - distance / pixel, 0.0, 1.0); }

#ifdef CLIPPED
float Clipped(float pixel) {
    float left = 1.0;
    for (int clip = int(looks.w); clip >= 0;) {
        vec4 right = _Clips[3 * clip], up = _Clips[3 * clip + 1], rest = _Clips[3 * clip + 2];
        vec3 from = vec3(canvasPlace, 1.0);
        vec2 there = vec2(dot(right.xyz, from), dot(up.xyz, from));
        float inside = Covered(BoxDistance(there, vec2(right.w, up.w), rest.x), pixel * length(right.xy));
        left *= rest.z > 0.0 ? 1.0 - inside : inside;
        clip = int(rest.y);
    }
    return left;
}
#endif

// The integral of a bell curve.
float Bell(float x) {
    float wide = abs(x), curve = 1.0 + wide * (0.278393 + wide * (0.230389 + wide * (0.000972 + wide * 0.078108)));
    curve *= curve;
    return 0.5 + 0.5 * sign(x) * (1.0 - 1.0 / (curve * curve));
}

// A blurred box: exact along its edges, nearly exact at its corners.
float SoftBox(vec2 from, vec2 size, float radius, float softness) {
    float width = 0.70711 / softness;
    float rounder = min(length(vec2(radius, 1.15 * softness)), min(size.x, size.y));
    float distance = BoxDistance(from, size, rounder);
    return Bell(-distance * width) * (2.0 * Bell(min(size.x, size.y) * width) - 1.0);
}

float ArcDistance(vec2 from, float radius, float thickness, vec2 halfAngle) {
    from.x = abs(from.x);
    if (thickness >= radius) { // a sector
        float side = length(from - halfAngle * clamp(dot(from, halfAngle), 0.0, radius));
        return max(length(from) - radius, side * sign(halfAngle.y * from.x - halfAngle.x * from.y));
    }
    radius -= 0.5 * thickness;
    bool beyond = halfAngle.y * from.x > halfAngle.x * from.y;
    return (beyond ? length(from - halfAngle * radius) : abs(length(from) - radius)) - 0.5 * thickness;
}

float ShadowAt(float pixel) {
    vec2 caster = halfSize - other.z;
    float own = Covered(BoxDistance(point - other.xy, caster, max(looks.y - other.z, 0.0)), pixel);
    return SoftBox(point, halfSize, looks.y, looks.z) * (1.0 - own);
}

#ifdef SHADOW

void main() { colour = tint * ShadowAt(PixelLength(dFdx(point), dFdy(point))); }

#else

void main() {
    vec2 alongX = dFdx(texturePlace), alongY = dFdy(texturePlace);
    float pixel = PixelLength(dFdx(point), dFdy(point));
    float kind = looks.x, radius = looks.y, width = looks.z;

#ifndef SHAPES
    if (kind == Letter) {
        float size = float(textureSize(_Glyphs, 0).x);
        float edge = textureLod(_Glyphs, texturePlace, 0.0).r - 128.0 / 255.0;
        colour = tint * Covered(-edge * FieldRange, max(PixelLength(alongX, alongY) * size, width));
    } else
#endif
    if (kind == Shadow) {
        colour = tint * ShadowAt(pixel);
    } else if (kind == Arc) {
        colour = tint * Covered(ArcDistance(point, radius, width, other.xy), pixel);
    } else {
        float distance = BoxDistance(point, halfSize, radius);
        colour = mix(tint, other, width > 0.0 ? 1.0 - Covered(distance + width, pixel) : 0.0);
#if !defined LETTERS && !defined SHAPES
        if (kind == Picture) colour = tint * Sampled(_Picture, texturePlace, alongX, alongY);
#endif
        colour *= Covered(distance, pixel);
    }
#ifdef CLIPPED
    colour *= Clipped(PixelLength(dFdx(canvasPlace), dFdy(canvasPlace)));
#endif
}

#endif
#endif
