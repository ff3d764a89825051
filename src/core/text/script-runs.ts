/** Scripts in which whole texts are written today. Letters of rarer scripts belong to the run before them. */
const SCRIPTS = (
  'Latin Greek Cyrillic Armenian Hebrew Arabic Syriac Thaana Nko Devanagari Bengali Gurmukhi Gujarati Oriya Tamil ' +
  'Telugu Kannada Malayalam Sinhala Thai Lao Tibetan Myanmar Georgian Hangul Ethiopic Cherokee Khmer Mongolian ' +
  'Hiragana Katakana Bopomofo Han Tifinagh Javanese Balinese Adlam'
)
  .split(' ')
  .map(name => new RegExp(`\\p{Script=${name}}`, 'u'));

const LATIN = /^[\0-\u024f]*$/;

/** A part of a text in one script, including adjacent marks and spaces. */
export interface ScriptRun {
  start: number;
  end: number;
}

/** Splits a text where its script changes, as browsers do, since each script has its own shaping rules. */
export function scriptRuns(text: string): ScriptRun[] {
  if (LATIN.test(text)) return [{ start: 0, end: text.length }];
  const runs: ScriptRun[] = [];
  let script: RegExp | undefined;
  let start = 0;
  let at = 0;
  for (const character of text) {
    const own = script?.test(character) ? script : SCRIPTS.find(each => each.test(character));
    if (own && script && own !== script) {
      runs.push({ start, end: at });
      start = at;
    }
    script = own ?? script;
    at += character.length;
  }
  return [...runs, { start, end: text.length }];
}
