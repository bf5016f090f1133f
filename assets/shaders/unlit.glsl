// A picture without any light, tinted. GREY: without its colours.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture;
uniform vec4 _TexturePlace;
uniform vec4 _Colour;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 texturePlace;
flat out vec4 tint;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    texturePlace = place * _TexturePlace.xy + _TexturePlace.zw;
    tint = vec4(_Colour.rgb * _Colour.a, _Colour.a);
}

#else

in vec2 texturePlace;
flat in vec4 tint;
out vec4 colour;

void main() {
    colour = tint * Sampled(_Texture, texturePlace, dFdx(texturePlace), dFdy(texturePlace));
#ifdef GREY
    colour.rgb = vec3(dot(colour.rgb, vec3(0.299, 0.587, 0.114)));
#endif
}

#endif
