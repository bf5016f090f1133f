// Converts the planes of a film's frame, whose top row comes first, into an upright colour picture.
uniform mat4 ModelViewProjection;
uniform sampler2D _Light, _Blue, _Red, _Opacity;
uniform vec4 _ToColour[3];
// The offset from a colour to its opacity in the same frame, to the right and down; cosine and sine of the film's
// rotation.
uniform vec4 _Layout;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 colourPlace, opacityPlace;

vec2 Stored(vec2 upright) { return mat2(_Layout.z, -_Layout.w, _Layout.w, _Layout.z) * (upright - 0.5) + 0.5; }

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    vec2 upright = vec2(place.x, 1.0 - place.y) * (1.0 - _Layout.xy);
    colourPlace = Stored(upright);
    opacityPlace = Stored(upright + _Layout.xy);
}

#else

in vec2 colourPlace, opacityPlace;
out vec4 colour;

void main() {
    vec4 stored = vec4(texture(_Light, colourPlace).r, texture(_Blue, colourPlace).r, texture(_Red, colourPlace).r, 1.0);
    vec3 plain = clamp(stored * mat3x4(_ToColour[0], _ToColour[1], _ToColour[2]), 0.0, 1.0);
    float opacity = texture(_Opacity, colourPlace).r;
    if (_Layout.xy != vec2(0.0))
        opacity = clamp(dot(vec4(texture(_Light, opacityPlace).r, vec2(128.0 / 255.0), 1.0), _ToColour[1]), 0.0, 1.0);
    colour = vec4(plain * opacity, opacity);
}

#endif
