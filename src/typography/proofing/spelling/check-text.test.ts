/*
 * Tests the spelling check from the splitting of words up to the stepwise check of a text node.
 * Two tiny dictionaries stand for the languages, so any word outside their lists counts as
 * unknown. The later tests share one set of rules, in which British English has no dictionary.
 */
import { expect, test } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { Preferences } from '../../../core/document/preferences';
import { makeSpellDictionary } from '../../../engines/type/spelling/spell-dictionary';
import { checkSpelling, SPELLING_OPTION_DEFAULTS, type SpellingOptions, wordsOf } from './check-text';
import { ignoreAllWords, setUserWords, userWordPredicate } from './spelling-preferences';
import { collectInSteps, collectSpellingIssues, languageSegments, type SpellingRules } from './text-issues';
import { wordContext } from './word-context';

/**
 * The ICONV rule turns a curly apostrophe into a straight one before the lookup, so “don’t”
 * matches the listed “don't”.
 */
const english = makeSpellDictionary(
  "ICONV ’ '",
  "the\na\ncat\nsat\ndon't\nParis\ncafé\ntypography\nwell\nknown\ntam-tam",
);
const french = makeSpellDictionary('', 'le\nchat');
const wrongIn = (text: string, options: Partial<SpellingOptions> = {}) =>
  checkSpelling(text, english, { ...SPELLING_OPTION_DEFAULTS, ...options }).map(({ word }) => word);

test('words hold their apostrophes, accents and soft hyphens, and end at hyphens', () => {
  const words = [...wordsOf("don’t l'homme cats' well-known cafe\u0301 typo\u00adgraphy")];
  expect(words.map(({ word }) => word)).toEqual([
    'don’t',
    "l'homme",
    'cats',
    'well',
    'known',
    'café',
    'typography',
  ]);
  expect(wrongIn('The cafe\u0301, typo\u00adgraphy: don’t!')).toEqual([]);
});

test('unknown words are found, but for those that the options pass over', () => {
  // The pattern for Roman numerals takes capitals only, so “xiv” is reported and “XIV” is not.
  // “paris” fails because only “Paris” is listed and case matters by default.
  expect(wrongIn('teh cat xiv the XIV 21st 2024 TEH paris')).toEqual(['teh', 'xiv', 'TEH', 'paris']);
  // Parts of compounds aren't checked as separate words.
  expect(wrongIn('the Tam-tam, tam-cat')).toEqual(['tam']);
  // “TEH” is passed over as uppercase, “XIV” already as a Roman numeral.
  expect(wrongIn('TEH XIV', { ignoreUpper: true })).toEqual([]);
  // “2024” is still passed over, since a word of digits alone is skipped whatever the option says.
  expect(wrongIn('21st 2024', { ignoreNumbers: false })).toEqual(['21st']);
  expect(wrongIn('XIV MMXXVI', { ignoreRoman: false })).toEqual(['XIV', 'MMXXVI']);
  expect(wrongIn('paris', { matchCase: false })).toEqual([]);
});

test('a repeated word is found across spaces alone', () => {
  // Deleting from 5 to 10 removes the spaces along with the second word and leaves “a the cat”.
  expect(checkSpelling('a the  The cat', english)).toEqual([
    { start: 7, end: 10, word: 'The', kind: 'repeated', from: 5 },
  ]);
  // Each word is compared with the one just before it, so three in a row give two issues. The
  // comma, the line break and the number each prevent another.
  expect(wrongIn('the THE the, the cat\ncat 1 1')).toEqual(['THE', 'the']);
  expect(wrongIn('the the', { repeated: false })).toEqual([]);
});

test('the user words count in any case, the ignored ones as they are written', () => {
  const prefs = new Preferences(null);
  setUserWords(prefs, [' kerning ', "qwert'n", '', 'kerning', 'Abc']);
  expect(prefs.get('spellingWords')).toEqual(['Abc', 'kerning', "qwert'n"]);
  ignoreAllWords.add('Teh');
  const isUserWord = userWordPredicate(prefs);
  // The curly apostrophe in “QWERT’N” matches the straight one that was stored.
  expect(['Kerning', 'QWERT’N', 'Teh', 'teh'].map(isUserWord)).toEqual([true, true, true, false]);
  // The set is shared by the whole module, so a word left in it would count in later tests too.
  ignoreAllWords.clear();
});

const rules: SpellingRules = {
  dictionary: key => ({ 'en-US': english, 'fr-FR': french, 'en-GB': undefined })[key],
  options: SPELLING_OPTION_DEFAULTS,
  isUserWord: () => false,
};

test('each stretch of a text is checked in its language', () => {
  const text = 'the chat le chat der cat';
  // The runs cover “the chat ”, “le chat”, “ der” and “ cat”. Canadian French falls back to the
  // French dictionary, and German has none, so “der” goes unchecked.
  const runs = [{ len: 9 }, { len: 7, language: 'fr-CA' }, { len: 4, language: 'de-DE' }, { len: 4 }];
  const node = createText(text, 0, 0, { runs });
  expect(languageSegments(node).map(({ key }) => key)).toEqual(['en-US', 'fr-FR', null, 'en-US']);
  expect(collectSpellingIssues(node, rules)).toEqual([
    { start: 4, end: 8, word: 'chat', kind: 'spelling', dict: 'en-US' },
  ]);
});

test('an edit has its own paragraph checked again, and no other', () => {
  const checked: string[] = [];
  // `push` returns the new length, which is at least 1, so the negation is false: each word is
  // recorded and none counts as a user word.
  const watched = { ...rules, isUserWord: (word: string) => !checked.push(word) };
  const run = (text: string, earlier?: Parameters<typeof collectInSteps>[2]) => {
    const steps = collectInSteps(createText(text, 0, 0), watched, earlier);
    // Steps by hand, because a for-of loop would drop the generator's return value.
    for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value;
  };
  const first = run('teh cat\nsat wlel');
  // Forgets the words of the first run, so that the list shows only what the second one looks up.
  checked.length = 0;
  const { issues } = run('teh cat\nsat wlell', first.paragraphs);
  expect(checked).toEqual(['sat', 'wlell']);
  // “teh” is carried over from the first run without a new lookup. “wlell” starts at 12: 8
  // characters for the first line with its break, and 4 for “sat ”.
  expect(issues.map(({ start, word }) => [start, word])).toEqual([
    [0, 'teh'],
    [12, 'wlell'],
  ]);
});

test('the words around one end at white space where the text goes on', () => {
  // Twenty times five characters put “teh” at 100 to 103. Eleven whole words, 55 characters, are
  // kept on either side.
  const text = `${'long '.repeat(20)}teh${' tail'.repeat(20)}`;
  const { before, after } = wordContext(text, 100, 103);
  expect([before, after]).toEqual([`…${'long '.repeat(11)}`, `${' tail'.repeat(11)}…`]);
  expect(wordContext('a teh b', 2, 5)).toEqual({ before: 'a ', after: ' b' });
});
