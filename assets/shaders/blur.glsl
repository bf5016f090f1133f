// One pass of a Gaussian blur.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture;
// The reach of the blur to each side, relative to the picture's size: two standard deviations.
uniform vec4 _Reach;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 texturePlace;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    texturePlace = place;
}

#else

in vec2 texturePlace;
out vec4 colour;

void main() {
    vec3 sum = vec3(0.0);
    float weights = 0.0;
    for (int step = -6; step <= 6; step++) {
        float along = float(step) / 6.0, weight = exp(-2.0 * along * along);
        sum += weight * texture(_Texture, texturePlace + along * _Reach.xy).rgb;
        weights += weight;
    }
    colour = vec4(sum / weights, 1.0);
}

#endif
