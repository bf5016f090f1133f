// A light's glow, a ghost of it in the lens, or its glare over the whole view. It only ever brightens the picture.
// _Place: the middle on the screen from -1 to 1, and half the width and height.
// _Shape: core, ring, rays, haze.
uniform vec4 _Place;
uniform vec4 _Colour;
uniform vec4 _Shape;
#ifdef VERTEX
layout(location = 0) in vec3 position;
out vec2 within;
void main() {
    within = position.xy * 2.0;
    gl_Position = vec4(_Place.xy + within * _Place.zw, 0.0, 1.0);
}
#else
in vec2 within;
out vec4 colour;
// Adds the angles of two directions.
vec2 turned(vec2 a, vec2 b) { return vec2(a.x * b.x - a.y * b.y, a.x * b.y + a.y * b.x); }
// Rays of light, two, three or six to a half turn. An arc tangent and a power for each pixel would be too slow without
// a graphics card.
float rays(vec2 direction) {
    vec2 twice = turned(direction, direction), thrice = turned(twice, direction);
    vec2 often = _Shape.z < 2.5 ? twice : _Shape.z < 4.5 ? thrice : turned(thrice, thrice);
    float near = turned(often, vec2(0.921, 0.389)).x;
    near *= near;
    near *= near;
    near *= near;
    return near * near * near;
}
void main() {
    float away = length(within), rest = max(1.0 - away, 0.0), square = rest * rest;
    float light = _Shape.x * square * square + _Shape.w * square;
    light += _Shape.y * smoothstep(0.0, 0.12, rest) * (0.4 + 0.6 * away * away);
    if (_Shape.z > 0.0) light += 0.5 * square * rays(within / max(away, 0.001));
    // Bright pixels are brightened less, so that the clouds in a sky stay visible.
    vec3 added = _Colour.rgb * min(_Colour.a * light, 1.0);
    colour = vec4(added, min(added.r, min(added.g, added.b)));
}
#endif
