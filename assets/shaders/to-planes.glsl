// Splits a picture into brightness and two colour differences, for a codec. Each pixel of the target holds four bytes
// of a plane, and the picture's top row comes first. The colours are below the brightness: side by side if they have
// half its size, otherwise one below the other.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture;
// The picture's width and height; how many times smaller its colours are (0: no colours); the bytes of each value. With
// two bytes, the lower one comes first.
uniform vec4 _Shape;
// The part of the texture to use: scale and offset. A negative scale mirrors the picture.
uniform vec4 _Crop;
// The rows that compute each of the three planes from red, green, blue and 1.
uniform vec4 _ToPlanes[3];

#ifdef VERTEX

layout(location = 0) in vec3 position;

void main() { gl_Position = ModelViewProjection * vec4(position, 1.0); }

#else

out vec4 bytes;

float Value(vec2 pixel, vec2 size, vec4 weights) {
    vec2 place = (pixel + 0.5) / size;
    vec2 seen = vec2(place.x, 1.0 - place.y) - 0.5;
    vec2 taken = seen * _Crop.xy + _Crop.zw + 0.5;
    // Beyond the texture there is black, and not its stretched edge.
    float inside = float(taken == clamp(taken, 0.0, 1.0));
    return dot(vec4(texture(_Texture, taken).rgb * inside, 1.0), weights);
}

vec2 TwoBytes(float value) {
    float whole = floor(clamp(value, 0.0, 1.0) * 65535.0 + 0.5), higher = floor(whole / 256.0);
    return vec2(whole - higher * 256.0, higher) / 255.0;
}

void main() {
    vec2 size = _Shape.xy, pixel = floor(gl_FragCoord.xy) * vec2(4.0 / _Shape.w, 1.0);
    vec4 weights = _ToPlanes[0];
    if (pixel.y >= size.y) {
        pixel.y -= size.y;
        size /= _Shape.z;
        bool isLast = _Shape.z > 1.0 ? pixel.x >= size.x : pixel.y >= size.y;
        if (isLast) pixel -= _Shape.z > 1.0 ? vec2(size.x, 0.0) : vec2(0.0, size.y);
        weights = isLast ? _ToPlanes[2] : _ToPlanes[1];
    }
    float first = Value(pixel, size, weights), second = Value(pixel + vec2(1.0, 0.0), size, weights);
    if (_Shape.w > 1.0)
        bytes = vec4(TwoBytes(first), TwoBytes(second));
    else
        bytes = vec4(first, second, Value(pixel + vec2(2.0, 0.0), size, weights),
                     Value(pixel + vec2(3.0, 0.0), size, weights));
}

#endif
