import type { TextNode } from '../../../core/document/node';
import type { CharAttrs, ResolvedStyle, TextRun } from '../../../core/document/text-types';
import { measureJoinedWidth, measureTextWidth } from '../../../engines/type/layout/measure-text';
import { type Letter, shownLetters } from './text-nodes';

/** How far from its place a word may end, as a share of the type size. */
const NEAR = 0.015;
/**
 * If a word in a substitute font is off by more than this share of its width, its letters are scaled instead
 * of spaced.
 */
const TRACKED = 0.08;

/** A word, or the white space between two words. */
interface Word {
  text: string;
  isSpace: boolean;
  /** Where it ends on the line, in the text's own units. */
  end: number;
  /** Its width without tracking. */
  natural: number;
  /** Returns its width with ligatures, which only appear without tracking. */
  joined(): number;
}

/**
 * Gives each word of a text the width and place that it has in the file, to make up for substitute fonts and
 * justified lines. `scale` converts letter positions to the text's own units. Letters in their own font are
 * spaced but not scaled.
 */
export function fittedText(
  node: TextNode,
  letters: readonly Letter[],
  scale: number,
  isOwnFont: boolean,
): TextNode {
  const { char } = node;
  const words = wordsOf(char, shownLetters(letters), scale);
  const runs = fittingRuns(words, char, isOwnFont);
  if (!runs) return node;
  // Prefer a single tracking value for the whole line if that is enough.
  const gaps = words.reduce((sum, { text }) => sum + text.length, -1);
  const width = words.reduce((sum, { natural }) => sum + natural, 0);
  const missing = words[words.length - 1].end - width;
  if (gaps < 1 || !(isOwnFont || Math.abs(missing) <= TRACKED * width)) return { ...node, runs };
  const spaced = { ...char, tracking: Math.round(((missing / gaps) * 1000) / char.fontSize) };
  return fittingRuns(words, spaced, isOwnFont) ? { ...node, runs } : { ...node, char: spaced };
}

function wordsOf(char: CharAttrs, letters: readonly Letter[], scale: number): Word[] {
  const style: ResolvedStyle = { ...char, fill: null, stroke: null, strokeWidth: 0, tracking: 0 };
  const start = letters[0].from;
  const words: Word[] = [];
  for (let i = 0, end = 0; i < letters.length; i = end) {
    const isSpace = letters[i].text.trim() === '';
    while (end < letters.length && (letters[end].text.trim() === '') === isSpace) end++;
    const members = letters.slice(i, end);
    const text = members.map(each => each.text).join('');
    const place = (isSpace && letters[end]?.from) || members[members.length - 1].to;
    words.push({
      text,
      isSpace,
      end: (place - start) * scale,
      natural: measureTextWidth(text, style),
      joined: () => measureJoinedWidth(text, style),
    });
  }
  return words;
}

/** Returns the runs that move words to their places; undefined if they need no adjustment. */
function fittingRuns(words: readonly Word[], char: CharAttrs, isOwnFont: boolean): TextRun[] | undefined {
  const size = char.fontSize;
  const runs: TextRun[] = [];
  // Where the next letter goes.
  let pen = 0;
  for (const { text, isSpace, end, natural: apart, joined } of words) {
    // Tracking after the last letter of a word counts toward the following space.
    const gaps = isSpace ? text.length : text.length - 1;
    const wanted = end - pen - (gaps * char.tracking * size) / 1000;
    const fits = (width: number) => Math.abs(wanted - width) <= NEAR * size;
    let { tracking, horizontalScale } = char;
    const natural = fits(apart) || tracking || !fits(joined()) ? apart : joined();
    if (!fits(natural)) {
      const missing = wanted - natural;
      const isOtherWidth = !isSpace && !isOwnFont && (!gaps || Math.abs(missing) > TRACKED * natural);
      if (isOtherWidth && natural > 0 && wanted > 0)
        horizontalScale = Math.round((10 * horizontalScale * wanted) / natural) / 10;
      else if (gaps) tracking = Math.round(tracking + ((missing / gaps) * 1000) / size);
    }
    addRun(runs, char, text.length, tracking, horizontalScale);
    pen += (natural * horizontalScale) / char.horizontalScale + (text.length * tracking * size) / 1000;
  }
  return runs.length > 1 || Object.keys(runs[0]).length > 1 ? runs : undefined;
}

function addRun(
  runs: TextRun[],
  char: CharAttrs,
  len: number,
  tracking: number,
  horizontalScale: number,
): void {
  const run: TextRun = {
    len,
    ...(tracking !== char.tracking && { tracking }),
    ...(horizontalScale !== char.horizontalScale && { horizontalScale }),
  };
  const last = runs.at(-1);
  if (last && last.tracking === run.tracking && last.horizontalScale === run.horizontalScale) last.len += len;
  else runs.push(run);
}
