// Converts the planes of a received picture, whose top row comes first, into colours, and smooths the codec's
// artefacts.
uniform mat4 ModelViewProjection;
uniform sampler2D _Light, _Blue, _Red;
uniform vec4 _ToColour[3];
// The size of a pixel, relative to the picture.
uniform vec4 _Pixel;
// Effects that are off at 0: grey instead of colours, smoothing, sharpening, and noise that hides steps in even areas;
// and the time for that noise. Smoothing and sharpening need SMOOTHED: without a graphics card they take long.
uniform float _Mono, _DeNoise, _Sharpen, _Dither, _Moment;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 stored;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    stored = vec2(place.x, 1.0 - place.y);
}

#else

in vec2 stored;
out vec4 colour;

float Light(vec2 step) { return texture(_Light, stored + step * _Pixel.xy).r; }

float Filtered() {
    float light = texelFetch(_Light, ivec2(stored / _Pixel.xy), 0).r;
#ifdef SMOOTHED
    vec4 around = vec4(Light(vec2(1.0, 0.0)), Light(vec2(-1.0, 0.0)), Light(vec2(0.0, 1.0)), Light(vec2(0.0, -1.0)));
    // Neighbours count less the more they differ, so that edges stay sharp.
    vec4 alike = exp(-abs(around - light) * 30.0);
    float smoothed = (light + dot(around, alike)) / (1.0 + dot(alike, vec4(1.0)));
    light = mix(light, smoothed, clamp(_DeNoise, 0.0, 1.0));
    light += _Sharpen * (light - dot(around, vec4(0.25)));
#endif
    return light;
}

void main() {
    vec4 planes = vec4(Filtered(), texture(_Blue, stored).r, texture(_Red, stored).r, 1.0);
    if (_Mono > 0.0) planes.yz = vec2(128.0 / 255.0);
    float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)) + _Moment)) - 0.5;
    colour = vec4(clamp(planes * mat3x4(_ToColour[0], _ToColour[1], _ToColour[2]) + noise * _Dither, 0.0, 1.0), 1.0);
}

#endif
