import { letterSetOf } from '../../engines/type/fonts/letter-sets';
import type { Cluster, OutlineFont } from '../../engines/type/fonts/outline-font';
import { HALF_EMPTY } from '../../engines/type/layout/east-asian';
import { isJoinedScript } from '../../engines/type/layout/letter-joining';
import type { TextFont } from './fonts-of-text';
import { type ScriptRun, scriptRuns } from './script-runs';

/** A string as passed to the canvas, with everything that affects its letters or their positions. */
export interface DrawnString {
  text: string;
  rtl: boolean;
  /** Added after each letter, in em. */
  letterSpacing: number;
  /** Added to each space, in em. */
  wordSpacing: number;
  /** Returns how much the browser changes the distance of two adjacent characters, in hundredths of an em. */
  kern?(before: string, after: string): number;
}

/** A cluster with its position on the baseline, in em from the left end of the string. */
export interface StringCluster extends Cluster {
  /** Null for characters that none of the fonts contains. */
  font: OutlineFont | null;
  x: number;
}

/**
 * Returns the clusters of a string from left to right. Tries one font after another for missing characters,
 * like a browser. `widthOf` returns the width that the browser uses for characters that none of them
 * contains.
 */
export function shapeString(
  string: DrawnString,
  fonts: readonly TextFont[],
  widthOf: (start: number, end: number) => number,
): StringCluster[] {
  const { text, rtl, letterSpacing, wordSpacing } = string;
  const runs = scriptRuns(text).flatMap(run => partedRuns(string, run));
  const narrowed = narrowedSigns(string);
  if (rtl) runs.reverse();
  let x = 0;
  return runs.flatMap(({ start, end }) => {
    // Letters of joined scripts can't be spaced, and browsers don't space the signs between them either.
    const isJoined = rtl && isJoinedScript(text.slice(start, end));
    const isSpaced = (character: string) => (isJoined ? character === ' ' : !isJoinedScript(character));
    const range = { start, end, rtl, isSpaced: letterSpacing !== 0, narrowed };
    return shapeRun(text, range, fonts).map(cluster => {
      const placed = { ...cluster, x };
      if (!cluster.font) placed.advance = widthOf(cluster.start, cluster.end);
      x += placed.advance;
      if (cluster.advance && isSpaced(text[cluster.start])) x += letterSpacing;
      if (cluster.start > 0 && ' \u00a0'.includes(text[cluster.start])) x += wordSpacing;
      return placed;
    });
  });
}

const OPENING = /[\p{Ps}\p{Pi}]/u;

/**
 * Returns the indexes of CJK punctuation marks that lose their empty half. Browsers tighten adjacent marks,
 * depending on the font, so this asks the page's measurements.
 */
function narrowedSigns({ text, kern }: DrawnString): number[] {
  const found: number[] = [];
  for (let at = 1; kern && at < text.length; at++) {
    const [before, after] = [text[at - 1], text[at]];
    if (HALF_EMPTY.test(before) && HALF_EMPTY.test(after) && kern(before, after) < NEARLY_HALF)
      found.push(OPENING.test(after) ? at : at - 1);
  }
  return found;
}

/** Change of distance, in hundredths of an em, from which one of two marks has lost its empty half. */
const NEARLY_HALF = -45;

/** Invisible characters. Browsers start a new run at most of them if a font has no kerning with spaces. */
const UNSEEN = /\p{Default_Ignorable_Code_Point}+/gu;

function partedRuns({ text, kern }: DrawnString, { start, end }: ScriptRun): ScriptRun[] {
  const runs: ScriptRun[] = [];
  let from = start;
  for (const { 0: signs, index } of kern ? text.slice(start, end).matchAll(UNSEEN) : []) {
    const at = start + index;
    const [before, after] = [text[at - 1], text[at + signs.length]];
    if (at === from || !after || !kern!(before, after) || kern!(before, signs + after)) continue;
    runs.push({ start: from, end: at });
    from = at;
  }
  return [...runs, { start: from, end }];
}

type FoundCluster = Omit<StringCluster, 'x'>;
type Range = Parameters<OutlineFont['shape']>[1];

/** Shapes a run. Letters that an additional font provides are shaped separately. */
function shapeRun(text: string, range: Range, fonts: readonly TextFont[]): FoundCluster[] {
  if (fonts.length < 2) return shapeRange(text, range, fonts);
  const parts: { start: number; end: number; font: TextFont }[] = [];
  for (let at = range.start, next = at; at < range.end; at = next) {
    const character = String.fromCodePoint(text.codePointAt(at)!);
    next = at + character.length;
    const last = parts.at(-1);
    const font = last && MARK.test(character) ? last.font : fontOf(character, fonts);
    if (last?.font === font) last.end = next;
    else parts.push({ start: at, end: next, font });
  }
  if (range.rtl) parts.reverse();
  return parts.flatMap(({ font, ...part }) => {
    return shapeRange(text, { ...range, ...part }, [font, ...fonts.filter(other => other !== font)]);
  });
}

const MARK = /\p{M}/u;
/** Also matches one half of a surrogate pair. */
const INKED = /[^\p{Cc}\p{Cf}\p{Z}\p{M}]/u;

function fontOf(character: string, fonts: readonly TextFont[]): TextFont {
  const set = letterSetOf(character);
  const own = set && fonts.find(({ font, letters }) => letters === set && font.has(character));
  return own || fonts[0];
}

/** Shapes a text with the first font, and characters that it lacks with the others. */
function shapeRange(text: string, range: Range, fonts: readonly TextFont[]): FoundCluster[] {
  const { start, end, rtl } = range;
  if (!fonts.length) return [{ start, end, glyphs: [], advance: 0, font: null }];
  const [{ font, letters }, ...others] = fonts;
  const lacks = ({ glyphs, start: at }: Cluster) =>
    glyphs.some(({ id }) => id === 0) ||
    (letters === 'symbols' && letterSetOf(text.slice(at, at + 2)) !== letters);
  /** Some fonts contain emoji as images. */
  const isPicture = ({ glyphs, start: at }: Cluster) =>
    font.hasPictures && INKED.test(text[at]) && glyphs.every(({ id }) => !font.outline(id).length);
  const found: FoundCluster[] = [];
  const clusters = font.shape(text, range);
  for (let i = 0, next = i; i < clusters.length; i = next) {
    next = i + 1;
    if (!lacks(clusters[i])) {
      found.push({ ...clusters[i], font: isPicture(clusters[i]) ? null : font });
      continue;
    }
    while (next < clusters.length && lacks(clusters[next])) next++;
    const [first, last] = rtl ? [clusters[next - 1], clusters[i]] : [clusters[i], clusters[next - 1]];
    found.push(...shapeRange(text, { ...range, start: first.start, end: last.end }, others));
  }
  return found;
}
