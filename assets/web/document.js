// Runs first in every document and frame that the player shows.
(() => {
    const tell = window.lumoraHost;
    if (!tell || window.lumora) return;
    window.lumora = {
        postMessage: message => tell('message:' + (typeof message === 'string' ? message : JSON.stringify(message))),
    };

    // Asked for the screen, a browser that has none goes down with all its pages.
    if (window.MediaDevices)
        MediaDevices.prototype.getDisplayMedia = () => Promise.reject(new DOMException('Denied', 'NotAllowedError'));

    // The player brings up its keyboard while something to type into has the focus, and leaves Escape to an open list.
    const withoutText = /^(button|checkbox|color|file|image|radio|range|reset|submit)$/;
    const takesText = element => element.isContentEditable ||
        (!element.readOnly && (element.localName === 'textarea' ||
                               (element.localName === 'input' && !withoutText.test(element.type))));
    let leaving;
    addEventListener('focusin', event => {
        clearTimeout(leaving);
        const element = event.composedPath()[0];
        tell(takesText(element) ? 'field' : element.localName === 'option' ? 'list' : 'no field');
    }, true);
    addEventListener('focusout', () => leaving = setTimeout(() => tell('no field')), true);

    // The browser's own lists are windows, and in none of its pictures: these open within the page. A page that gives
    // its lists a look of its own is noticed when they are first drawn.
    const lists = new CSSStyleSheet();
    lists.replaceSync(`@keyframes lumora-list {}
        :where(select:not([multiple], [size]:not([size="1"]))) { appearance: base-select; animation: lumora-list 1ms }
        ::picker(select) { appearance: base-select }
        select::picker-icon { display: var(--lumora-arrow); margin-block-start: var(--lumora-lift); text-align: end }`);
    document.adoptedStyleSheets = [lists];
    addEventListener('animationstart', ({animationName, target}) => {
        if (animationName !== 'lumora-list') return;
        const {appearance, display} = getComputedStyle(target), {style} = target;
        if (appearance === 'none') {
            style.setProperty('appearance', 'base-select', 'important');
            style.setProperty('--lumora-arrow', 'none'); // the page draws one
        } else if (display === 'block') {
            style.setProperty('--lumora-arrow', 'block');
            style.setProperty('--lumora-lift', '-1lh'); // it would stand below the words
        }
    }, true);

    // The browser's own scroll bars are wide and grey. In a layer, these styles give way to all of the page's.
    const bars = new CSSStyleSheet();
    bars.replaceSync(`@layer player {
        ::-webkit-scrollbar { width: 10px; height: 10px }
        ::-webkit-scrollbar-thumb { background: #557780 content-box; border: 2px solid transparent; border-radius: 5px }
        ::-webkit-scrollbar-track, ::-webkit-scrollbar-corner { background: transparent }
    }`);
    document.adoptedStyleSheets.push(bars);

    // All that sounds is as loud as the page wants it, times what the player says. Until it has, all is silent.
    let level = 0;
    const known = new Set();
    // Whoever watches a film sits still: the player is told while one plays that will end by itself.
    let plays = false;
    const tellOfMedia = () => {
        const now = [...known].some(thing => {
            const medium = thing.deref();
            return medium instanceof HTMLMediaElement && !medium.paused && !medium.ended && !medium.loop &&
                medium.duration < Infinity;
        });
        if (now !== plays) tell((plays = now) ? 'plays' : 'rests');
    };
    const volume = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'volume');
    const wishes = new WeakMap();
    const follow = thing => {
        if (thing instanceof GainNode) thing.gain.value = level;
        else volume.set.call(thing, wishes.get(thing) * level);
    };
    const adopt = medium => {
        if (!(medium instanceof HTMLMediaElement) || wishes.has(medium)) return;
        wishes.set(medium, volume.get.call(medium));
        known.add(new WeakRef(medium));
        for (const name of ['playing', 'pause', 'ended', 'emptied', 'durationchange'])
            medium.addEventListener(name, tellOfMedia);
        follow(medium);
    };
    Object.defineProperty(HTMLMediaElement.prototype, 'volume', {
        ...volume,
        get() { return wishes.get(this) ?? volume.get.call(this); },
        set(wish) {
            adopt(this);
            if (!(wish >= 0 && wish <= 1)) return volume.set.call(this, wish); // which throws
            wishes.set(this, Number(wish));
            follow(this);
        },
    });
    const play = HTMLMediaElement.prototype.play;
    HTMLMediaElement.prototype.play = function() {
        adopt(this);
        return play.call(this);
    };
    // What starts by itself outside the document, or in a shadow tree, sends no event to the window.
    const autoplay = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'autoplay');
    Object.defineProperty(HTMLMediaElement.prototype, 'autoplay', {
        ...autoplay,
        set(on) {
            adopt(this);
            autoplay.set.call(this, on);
        },
    });
    const watch = root => {
        for (const name of ['loadstart', 'play']) root.addEventListener(name, event => adopt(event.target), true);
        return root;
    };
    watch(window);
    const attachShadow = Element.prototype.attachShadow;
    Element.prototype.attachShadow = function(options) {
        return watch(attachShadow.call(this, options));
    };

    const gates = new WeakMap();
    const {connect, disconnect} = AudioNode.prototype;
    const gateOf = node => {
        if (!(node instanceof AudioDestinationNode && node.context instanceof AudioContext)) return node;
        if (!gates.has(node)) {
            const gate = new GainNode(node.context, {gain: level});
            connect.call(gate, node);
            gates.set(node, gate);
            known.add(new WeakRef(gate));
        }
        return gates.get(node);
    };
    AudioNode.prototype.connect = function(to, ...rest) {
        return connect.call(this, gateOf(to), ...rest) && to;
    };
    AudioNode.prototype.disconnect = function(...what) {
        return disconnect.apply(this, what.map(gateOf));
    };

    Object.defineProperty(window, 'lumoraVolume', {
        value(newLevel) {
            level = newLevel;
            for (const thing of known) thing.deref() ? follow(thing.deref()) : known.delete(thing);
        },
    });
})();
