// A light's glow, a ghost of it in the lens, or its glare over the whole view. Like light, it only brightens.
// _Place: its middle on the screen from -1 to 1, and half its width and height. _Shape: core, ring, rays, haze.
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
void main() {
    float away = length(within), rest = max(1.0 - away, 0.0), square = rest * rest;
    float light = _Shape.x * square * square + _Shape.w * square;
    light += _Shape.y * smoothstep(0.0, 0.12, rest) * (0.4 + 0.6 * away * away);
    if (_Shape.z > 0.0) light += 0.5 * square * pow(abs(cos(atan(within.y, within.x) * _Shape.z + 0.4)), 24.0);
    // What is bright already gains less, so that a sky keeps its clouds.
    vec3 added = _Colour.rgb * min(_Colour.a * light, 1.0);
    colour = vec4(added, min(added.r, min(added.g, added.b)));
}
#endif
