// A picture without any light, tinted, and in grey if wanted.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture;
uniform vec4 _TexturePlace;
uniform vec4 _Colour;
uniform float _Grayscale;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 texturePlace;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    texturePlace = place * _TexturePlace.xy + _TexturePlace.zw;
}

#else

in vec2 texturePlace;
out vec4 colour;

void main() {
    colour = Sampled(_Texture, texturePlace, dFdx(texturePlace), dFdy(texturePlace));
    colour *= vec4(_Colour.rgb * _Colour.a, _Colour.a);
    colour.rgb = mix(colour.rgb, vec3(dot(colour.rgb, vec3(0.299, 0.587, 0.114))), _Grayscale);
}

#endif
