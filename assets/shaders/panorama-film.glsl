// A film all around the viewer, drawn directly from the planes of its frame. So only the visible part is converted to
// colours.
uniform mat4 ModelViewProjection;
uniform sampler2D _Light, _Blue, _Red;
uniform vec4 _ToColour[3];
// The scale and offset of this eye's part, from the upper left.
uniform vec4 _Part;
uniform float _Grayscale;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 filmPlace;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    filmPlace = place * _Part.xy + _Part.zw;
}

#else

in vec2 filmPlace;
out vec4 colour;

void main() {
    vec2 differences = mix(vec2(texture(_Blue, filmPlace).r, texture(_Red, filmPlace).r), vec2(128.0 / 255.0), _Grayscale);
    vec4 stored = vec4(texture(_Light, filmPlace).r, differences, 1.0);
    colour = vec4(stored * mat3x4(_ToColour[0], _ToColour[1], _ToColour[2]), 1.0);
}

#endif
