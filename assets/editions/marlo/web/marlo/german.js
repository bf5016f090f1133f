// The texts of these pages in German, the player's other language.
const german = {
    'Pick a place and look around': 'Wählen Sie einen Ort',
    '8 places': '8 Orte',
    '7 places': '7 Orte',
    '2 places': '2 Orte',
    '1 place': '1 Ort',
    '2 places, for the viewer': '2 Orte, für die Brille',
    '1 place, film': '1 Ort, Film',
    '4 places, with a quiz': '4 Orte, mit Quiz',
    'What’s on at the lighthouse': 'Was am Leuchtturm los ist',

    'What’s on': 'Was los ist',
    'The lamp is lit': 'Das Licht geht an',
    'Every day, a quarter of an hour before sunset': 'Jeden Tag, eine Viertelstunde vor Sonnenuntergang',
    ['Best seen from the bench on the cliff path. Bring something warm, and something to share with the gulls, who ' +
        'will share it anyway.']:
        'Am besten von der Bank am Klippenweg aus. Bringen Sie etwas Warmes mit, und etwas zum Teilen für die Möwen: ' +
        'Die teilen sowieso.',
    'See last light now': 'Das letzte Licht jetzt ansehen',
    'Up the tower with the keeper': 'Mit dem Wärter auf den Turm',
    'Saturdays at eleven': 'Samstags um elf',
    '327 steps. He counts aloud.': '327 Stufen. Er zählt laut mit.',
    'Concert for one fog signal': 'Konzert für ein Nebelhorn',
    'Whenever there is fog': 'Immer, wenn Nebel ist',
    'The programme has one note. Seats anywhere within five miles.':
        'Das Programm hat einen Ton. Plätze überall im Umkreis von acht Kilometern.',
};
if (navigator.language.startsWith('de')) {
    document.documentElement.lang = 'de';
    document.querySelector('[aria-label="Back"]')?.setAttribute('aria-label', 'Zurück');
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
        const text = texts.currentNode;
        text.data = german[text.data.trim().replace(/\s+/g, ' ')] ?? text.data;
    }
}
