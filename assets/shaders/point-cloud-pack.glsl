// Packs a camera's picture and its distances side by side: colours in the left half, distances in the right half.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture, _Depth;
// The camera's near and far plane.
uniform vec4 _Planes;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 spot;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    spot = place;
}

#else

in vec2 spot;
out vec4 colour;

void main() {
    vec2 place = vec2(fract(spot.x * 2.0), spot.y);
    float near = _Planes.x, far = _Planes.y;
    float away = near * far / (far - texture(_Depth, place).r * (far - near));
    // There are 256 steps. Each one is farther than the last by the same factor.
    float step = log(away / near) / log(far / near);
    colour = spot.x < 0.5 ? vec4(texture(_Texture, place).rgb, 1.0) : vec4(vec3(step), 1.0);
}

#endif
