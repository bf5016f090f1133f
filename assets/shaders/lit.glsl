// A model's surface, from metal to matt, lit by its surroundings and by one lamp. Back faces are lit like front faces.
uniform mat4 Model;
uniform mat4 ViewProjection;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec3 normal;
layout(location = 3) in vec4 cornerTint;
out vec3 fromEye;
out vec2 texturePlace;
out vec3 smoothNormal;
out vec4 tint;

void main() {
    fromEye = (Model * vec4(position, 1.0)).xyz;
    gl_Position = ViewProjection * vec4(fromEye, 1.0);
    texturePlace = place;
    smoothNormal = mat3(Model) * normal;
    tint = cornerTint;
}

#else

uniform sampler2D _BaseMap, _NormalMap, _SurfaceMap, _OcclusionMap, _EmissionMap, _Mirrored;
uniform vec4 _Colour;
uniform vec4 _Emission; // w: not affected by light
uniform vec4 _Surface;  // metal, roughness, the opacity below which it is cut away, whether it is transparent
uniform float _Bumpy;
uniform vec4 _Matt[9];
uniform vec4 _Light; // ambient, reflection, lamp, the levels of _Mirrored

in vec3 fromEye;
in vec2 texturePlace;
in vec3 smoothNormal;
in vec4 tint;
out vec4 colour;

const float pi = 3.14159265;

vec3 Linear(vec3 stored) { return pow(stored, vec3(2.2)); }

// Computes the axes of the texture from how its coordinates change across the screen, so models need no tangents.
vec3 Normal() {
    vec3 right = dFdx(fromEye), up = dFdy(fromEye), face = normalize(cross(right, up));
    vec2 placeRight = dFdx(texturePlace), placeUp = dFdy(texturePlace);
    float turn = dot(face, fromEye) > 0.0 ? -1.0 : 1.0;
    vec3 normal = dot(smoothNormal, smoothNormal) > 0.0 ? normalize(smoothNormal) : face;
    normal *= dot(normal, face) * turn < 0.0 ? -1.0 : 1.0;
    if (_Bumpy == 0.0) return normal;

    vec3 a = cross(up, normal) * turn, b = cross(normal, right) * turn;
    vec3 u = a * placeRight.x + b * placeUp.x, v = a * placeRight.y + b * placeUp.y;
    float scale = inversesqrt(max(max(dot(u, u), dot(v, v)), 1e-30));
    return normalize(mat3(u * scale, v * scale, normal) * (texture(_NormalMap, texturePlace).xyz * 2.0 - 1.0));
}

vec3 MattLight(vec3 n) {
    vec4 sum = _Matt[0] + _Matt[1] * n.x + _Matt[2] * n.y + _Matt[3] * n.z + _Matt[4] * n.x * n.y + _Matt[5] * n.y * n.z +
               _Matt[6] * n.x * n.z + _Matt[7] * (3.0 * n.z * n.z - 1.0) + _Matt[8] * (n.x * n.x - n.y * n.y);
    return max(sum.rgb, 0.0);
}

vec3 MirroredLight(vec3 to, float roughness) {
    float level = max(_Light.w - 3.0, 0.0) * roughness, rim = exp2(ceil(level) - _Light.w);
    vec2 place = vec2(atan(to.x, to.z) / (2.0 * pi), asin(clamp(to.y, -1.0, 1.0)) / pi) + 0.5;
    place.y = clamp(place.y, rim, 1.0 - rim);
    return mix(Linear(textureLod(_Mirrored, place, level).rgb), MattLight(to), roughness * roughness);
}

vec3 Shade(vec3 base, vec3 normal) {
    vec2 surface = clamp(_Surface.xy * texture(_SurfaceMap, texturePlace).bg, vec2(0.0, 0.08), vec2(1.0));
    float roughness = surface.y;
    vec3 matt = base * (1.0 - surface.x), shine = mix(vec3(0.04), base, surface.x), toEye = -normalize(fromEye);

    float grazing = pow(1.0 - clamp(dot(normal, toEye), 0.0, 1.0), 5.0);
    vec3 mirrors = mix(shine, max(shine, vec3(1.0 - roughness)), grazing);
    vec3 around = matt * MattLight(normal) * _Light.x + mirrors * MirroredLight(reflect(-toEye, normal), roughness) * _Light.y;

    // The lamp's direction depends on the viewer's, so that every model around the viewer is lit on its visible side.
    vec3 toLamp = normalize(toEye + vec3(toEye.z * 0.7, 0.9, -toEye.x * 0.7)), halfway = normalize(toLamp + toEye);
    float spread = pow(roughness, 4.0), along = max(dot(normal, halfway), 0.0);
    float off = along * along * (spread - 1.0) + 1.0, slant = dot(toLamp, halfway);
    float gloss = spread / (off * off * max(slant * slant, 0.1) * (4.0 * roughness + 2.0));
    vec3 lamp = (matt + shine * gloss) * max(dot(normal, toLamp), 0.0) * _Light.z / pi;

    vec3 light = around * texture(_OcclusionMap, texturePlace).r + lamp;
    light += _Emission.rgb * Linear(texture(_EmissionMap, texturePlace).rgb);
    // Values that are too bright fade softly to white.
    return min(light, 0.7) + 0.3 * (1.0 - exp(-max(light - 0.7, 0.0) / 0.3));
}

void main() {
    vec4 stored = texture(_BaseMap, texturePlace);
    vec4 base = vec4(Linear(stored.rgb / max(stored.a, 0.004)), stored.a) * _Colour * tint;
    vec3 light = _Emission.w > 0.0 ? base.rgb : Shade(base.rgb, Normal());
    if (base.a < _Surface.z) discard;
    float opacity = _Surface.w > 0.0 ? base.a : 1.0;
    colour = vec4(pow(light, vec3(1.0 / 2.2)), 1.0) * opacity;
}

#endif
