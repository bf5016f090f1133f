// What the fragment shaders share. This file stands before each of them.

#ifdef FINE
// The colour of a picture that is drawn smaller. One sample would miss what lies between two pixels: cables would break,
// and fine detail would flicker in a turn. Its smaller copies alone would be too soft. Where it is not drawn smaller, all
// samples are the same one: without a graphics card, a branch would cost as much as both of its sides.
vec4 Sampled(sampler2D picture, vec2 place, vec2 right, vec2 up) {
    vec2 size = vec2(textureSize(picture, 0)), texelsRight = right * size, texelsUp = up * size;
    float smaller = step(1.2, max(dot(texelsRight, texelsRight), dot(texelsUp, texelsUp)));
    vec2 a = smaller * (0.125 * right + 0.375 * up), b = smaller * (0.375 * right - 0.125 * up);
    right *= 1.0 - 0.5 * smaller, up *= 1.0 - 0.5 * smaller;
    return 0.25 * (textureGrad(picture, place + a, right, up) + textureGrad(picture, place - a, right, up) +
                   textureGrad(picture, place + b, right, up) + textureGrad(picture, place - b, right, up));
}
#else
vec4 Sampled(sampler2D picture, vec2 place, vec2 right, vec2 up) { return textureGrad(picture, place, right, up); }
#endif
