/** Returns the positions where a word may break, in ascending order. */
export type Hyphenator = (word: string) => readonly number[];

/** Reads a word with hyphens: `ty-po-graph-ic` breaks after 2, 4, and 9 letters. */
export function parseHyphenatedWord(spelling: string): { word: string; points: number[] } {
  const pieces = spelling
    .trim()
    .toLowerCase()
    .split(/[-\u00ad\u2010]/);
  const points: number[] = [];
  let word = '';
  pieces.forEach((piece, i) => {
    word += piece;
    // A break needs letters on both sides, so a hyphen at either end adds none, and a point is
    // never 0 or the word's length.
    if (piece && pieces[i + 1]) points.push(word.length);
  });
  return { word, points };
}

/** Creates a hyphenator from a TeX pattern file, with Liang's algorithm. */
export function parseHyphenationPatterns(file: string): Hyphenator {
  // TeX comments go first, since a brace or a group name inside one would mislead `texGroup`.
  const text = file.replace(/%.*/g, '');
  const patterns = new Map<string, Uint8Array>();
  let longest = 0;
  for (const token of words(texGroup(text, '\\patterns'))) {
    const { letters, values } = parsePattern(token);
    if (!letters) continue;
    patterns.set(letters, values);
    // The longest pattern limits how many substrings `breaksByPatterns` has to look up.
    longest = Math.max(longest, letters.length);
  }
  const exceptions = new Map<string, readonly number[]>();
  for (const spelling of words(texGroup(text, '\\hyphenation'))) {
    const { word, points } = parseHyphenatedWord(spelling);
    if (word) exceptions.set(word, points);
  }
  // An exception replaces the patterns altogether. One listed without hyphens has an empty array,
  // which `??` keeps, so that word never breaks.
  return remembering(word => exceptions.get(word) ?? breaksByPatterns(word, patterns, longest));
}

/** Adds a cache to a hyphenator for lower-case words. */
export function remembering(hyphenate: Hyphenator): Hyphenator {
  const known = new Map<string, readonly number[]>();
  return word => {
    const lower = word.toLowerCase();
    let points = known.get(lower);
    // An empty array is truthy, so words without breaks are remembered as well.
    if (!points) {
      if (known.size > 5000) known.clear();
      points = hyphenate(lower);
      known.set(lower, points);
    }
    return points;
  };
}

const words = (text: string) => text.split(/\s+/).filter(Boolean);

/**
 * Returns what stands between the first brace after the name and the next closing one, so a group
 * can't hold nested braces. A missing group is empty, and an unclosed one runs to the end.
 */
function texGroup(text: string, name: string): string {
  const at = text.indexOf(name);
  const open = at < 0 ? -1 : text.indexOf('{', at);
  if (open < 0) return '';
  const close = text.indexOf('}', open);
  return text.slice(open + 1, close < 0 ? undefined : close);
}

/** Splits a pattern into its letters and the values before, between, and after them. */
function parsePattern(token: string): { letters: string; values: Uint8Array } {
  let letters = '';
  // There is one value more than there are letters, and a digit sets the latest: `a1b` gives `ab`
  // with 0, 1, 0.
  const values = [0];
  for (const c of token) {
    if (c >= '0' && c <= '9') values[values.length - 1] = Number(c);
    else {
      letters += c;
      values.push(0);
    }
  }
  return { letters: letters.toLowerCase(), values: Uint8Array.from(values) };
}

/**
 * Applies each pattern found in the word and keeps the highest value at each position. The added
 * dots let patterns that contain a dot match only at the word's start or end.
 */
function breaksByPatterns(word: string, patterns: Map<string, Uint8Array>, longest: number): number[] {
  const dotted = `.${word}.`;
  const { length } = dotted;
  const levels = new Uint8Array(length + 1);
  for (let start = 0; start < length; start++) {
    const most = Math.min(length, start + longest);
    for (let end = start + 1; end <= most; end++) {
      const values = patterns.get(dotted.slice(start, end));
      if (!values) continue;
      for (let k = 0; k < values.length; k++) {
        if (values[k] > levels[start + k]) levels[start + k] = values[k];
      }
    }
  }
  const points: number[] = [];
  // Odd values allow a break and even ones forbid it. The leading dot shifts positions by one: in
  // `abc`, the pattern `b1c` sets `levels[3]`, which gives a break after 2 letters.
  for (let k = 1; k < word.length; k++) if (levels[k + 1] % 2) points.push(k);
  return points;
}
