import { letterSetOf } from '../../engines/type/fonts/letter-sets';
import type { Cluster, OutlineFont } from '../../engines/type/fonts/outline-font';
import { HALF_EMPTY } from '../../engines/type/layout/east-asian';
import { isJoinedScript } from '../../engines/type/layout/letter-joining';
import type { TextFont } from './fonts-of-text';
import { type ScriptRun, scriptRuns } from './script-runs';

/** A string as drawing surfaces take it, with all that changes its letters or their places. */
export interface DrawnString {
  text: string;
  rtl: boolean;
  /** Added after each letter, in em. */
  letterSpacing: number;
  /** Added to each space, in em. */
  wordSpacing: number;
  /** How much further apart the page draws what stands beside each other, in hundredths of an em. */
  kern?(before: string, after: string): number;
}

/** A cluster with its place on the baseline, in em from where the string begins at the left. */
export interface StringCluster extends Cluster {
  /** Null for characters that none of the fonts has. */
  font: OutlineFont | null;
  x: number;
}

/**
 * The clusters of a string from left to right. Like a browser it asks one font after the other for what those before
 * lack; `widthOf` tells how wide the page has drawn characters that none of them has.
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
    // Letters that are written in one stroke can't be spaced, and browsers leave the signs that stand with them alone, too.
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
 * Where such signs give up the empty half of it, since browsers pull them together where they stand side by side: which
 * ones depends on the font, so the page is asked.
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

/** How much further apart two signs stand of which one has given up half an em. */
const NEARLY_HALF = -45;

/** Signs that nobody sees. At most of them, browsers begin anew with fonts that know no kerning beside spaces. */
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

/** Letters that a font of their own adds to the face are shaped apart from the others. */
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
/** Also half of a pair that stands for one character. */
const INKED = /[^\p{Cc}\p{Cf}\p{Z}\p{M}]/u;

function fontOf(character: string, fonts: readonly TextFont[]): TextFont {
  const set = letterSetOf(character);
  const own = set && fonts.find(({ font, letters }) => letters === set && font.has(character));
  return own || fonts[0];
}

/** Has the first font shape a text, and the others what it lacks. */
function shapeRange(text: string, range: Range, fonts: readonly TextFont[]): FoundCluster[] {
  const { start, end, rtl } = range;
  if (!fonts.length) return [{ start, end, glyphs: [], advance: 0, font: null }];
  const [{ font, letters }, ...others] = fonts;
  const lacks = ({ glyphs, start: at }: Cluster) =>
    glyphs.some(({ id }) => id === 0) ||
    (letters === 'symbols' && letterSetOf(text.slice(at, at + 2)) !== letters);
  /** Emoji are pictures in some fonts. */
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
