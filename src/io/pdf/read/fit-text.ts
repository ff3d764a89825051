import type { TextNode } from '../../../core/document/node';
import type { CharAttrs, ResolvedStyle, TextRun } from '../../../core/document/text-types';
import { measureJoinedWidth, measureTextWidth } from '../../../engines/type/layout/measure-text';
import { type Letter, shownLetters } from './text-nodes';

/** Words may end this share of the type size beside their place. */
const NEAR = 0.015;
/** Where this share of a word's width is missing in a stand-in font, its letters become narrower or wider. */
const TRACKED = 0.08;

/** A word, or the space between two. */
interface Word {
  text: string;
  isSpace: boolean;
  /** Where it ends on its line, in the text's own space. */
  end: number;
  /** Its width without any tracking. */
  natural: number;
  /** The same with its ligatures, which only letters without tracking form. */
  joined(): number;
}

/**
 * A text whose words are as wide as in the file, each in its place: stand-in fonts have other widths, and justified lines
 * wider spaces. `scale` leads from the places of the letters to the text's own space. In its own font, letters keep their
 * shape.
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
  // The whole line may just be spaced.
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
      ...{ text, isSpace, end: (place - start) * scale },
      natural: measureTextWidth(text, style),
      joined: () => measureJoinedWidth(text, style),
    });
  }
  return words;
}

/** The runs that bring words to their places; nothing where they come out right by themselves. */
function fittingRuns(words: readonly Word[], char: CharAttrs, isOwnFont: boolean): TextRun[] | undefined {
  const size = char.fontSize;
  const runs: TextRun[] = [];
  // Where the program puts the next letter.
  let pen = 0;
  for (const { text, isSpace, end, natural: apart, joined } of words) {
    // The space behind the last letter of a word belongs to the one that follows.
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
