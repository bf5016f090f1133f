// Particles in the air. The position of each follows only from its three random numbers and the time.
// _Motion: speed upwards, gravity, sway, turns a second. _Spread: sideways, height, seconds of a life, 1: thrown.
// _Size: width, height, shape (0 square, 1 round, 2 wings, -1 bubble), 1: many colours.
// _Births: the time in which lives may begin, from and to, in seconds.
uniform mat4 Model;
uniform mat4 ViewProjection;
uniform float _Time;
uniform vec4 _Motion;
uniform vec4 _Spread;
uniform vec4 _Size;
uniform vec4 _Births;
uniform vec4 _Colour;
#ifdef VERTEX
layout(location = 0) in vec3 chance;
layout(location = 1) in vec2 corner;
out vec2 within;
out vec4 tint;
void main() {
    vec3 more = fract(chance.yzx * 137.31 + chance * 17.7);
    // All particles of a burst start at once.
    float age = fract(_Time / _Spread.z + (_Spread.w > 1.5 ? 0.0 : more.x)), seconds = age * _Spread.z;
    vec3 place = (chance * 2.0 - 1.0) * _Spread.xyx;
    if (_Spread.w > 0.5)
        place = normalize(chance - 0.5) * _Spread.x * more.y * (1.0 - exp(-2.0 * seconds));
    else if (_Size.z > -0.5) // bubbles rise from their place, weather is all around it
        place.y -= _Motion.x * _Spread.z / 2.0;
    place.y += _Motion.x * seconds - _Motion.y * seconds * seconds / 2.0;
    place += _Motion.z * sin(_Time * (0.5 + more) + chance * 40.0);

    vec3 middle = (Model * vec4(place, 1.0)).xyz, right = normalize(cross(vec3(0.0, 1.0, 0.0), middle));
    float turn = _Time * _Motion.w * (0.5 + more.z) + (_Motion.w > 0.0 ? more.y * 9.0 : 0.0);
    vec2 offset = corner * _Size.xy * vec2(cos(turn * 3.0), 1.0);
    if (_Size.z > 1.5) {
        // The wings beat while the animal stays nearly upright.
        offset = corner * _Size.xy * vec2(0.6 + 0.4 * cos(turn * 5.0), 1.0);
        turn = 0.6 * sin(turn * 0.3);
    }
    offset = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * offset;
    vec3 up = _Motion.w > 0.0 || _Size.y <= _Size.x ? normalize(cross(middle, right)) : vec3(0.0, 1.0, 0.0);
    gl_Position = ViewProjection * vec4(middle + right * offset.x + up * offset.y, 1.0);
    within = corner * 2.0;
    vec3 own = _Size.w > 0.5 ? 0.6 + 0.4 * cos(6.283 * (more.z + vec3(0.0, 0.33, 0.67))) : _Colour.rgb * (0.75 + 0.25 * more.z);
    if (_Size.z > 1.5) own = more.z < 0.4 ? vec3(1.0, 0.55, 0.1) : more.z < 0.7 ? vec3(1.0, 0.9, 0.35) : vec3(0.97);
    // Particles fade in and out, and disappear before they reach the eye.
    tint = vec4(own, 1.0) * _Colour.a * smoothstep(0.0, 0.1, min(age + _Spread.w, 1.0 - age)) * smoothstep(0.4, 1.0, length(middle));
    float birth = _Time - seconds;
    if (birth < _Births.x || birth > _Births.y) tint = vec4(0.0);
}
#else
in vec2 within;
in vec4 tint;
out vec4 colour;

// 0 in the middle of a wing that grows wider from the body to its tip, 1 at its edge.
float Wing(vec2 place, vec2 size, float turn) {
    place = mat2(cos(turn), -sin(turn), sin(turn), cos(turn)) * place / size;
    return length(vec2(2.0 * place.x - 1.0, place.y / (0.3 + 0.9 * max(place.x, 0.0))));
}

void main() {
    float away = abs(_Size.z) > 0.5 ? length(within) : 0.0;
    colour = tint;
    if (_Size.z > 1.5) {
        // Two wings on each side, with dark rims, and a slender body between them.
        vec2 side = vec2(abs(within.x), within.y);
        float body = length(vec2(side.x / 0.09, (side.y + 0.05) / 0.5));
        away = min(Wing(side, vec2(1.0, 0.42), 0.7), Wing(side, vec2(0.8, 0.4), -0.8));
        colour.rgb = mix(colour.rgb * mix(0.15, 1.0, smoothstep(0.92, 0.72, away)), vec3(0.12, 0.08, 0.06) * tint.a, step(body, 1.0));
        away = min(away, body);
        away *= away * away;
    }
    // A bubble is a skin with a glint.
    if (_Size.z < -0.5)
        colour *= max(0.12 + 0.75 * smoothstep(0.45, 0.85, away), 1.0 - smoothstep(0.1, 0.25, length(within - vec2(-0.3, 0.35))));
    colour *= 1.0 - smoothstep(_Size.z < -0.5 ? 0.85 : 0.6, 1.0, away);
}
#endif
