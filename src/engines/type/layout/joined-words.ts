import { isGlueSpace, isSpaceChar, LINE_BREAK } from './characters';
import { meterOf } from './font-meter';
import { type CharMetrics, UNSHAPED } from './layout-types';
import { isJoinedScript, JOINER, joinsAt } from './letter-joining';
import { widthInPoints } from './measure-text';

/**
 * Measures words of connected scripts again, as the strings in which they are drawn. Letter spacing and glyph
 * substitution must not separate their letters.
 */
export function measureJoinedWords(chars: CharMetrics): void {
  const { text, levels, kern } = chars;
  for (let from = 0, to = 0; from < text.length; from = to) {
    to = from + 1;
    if (isBetweenWords(text[from])) continue;
    while (to < text.length && !isBetweenWords(text[to]) && levels?.[to] === levels?.[from]) to++;
    if (!isJoinedScript(text.slice(from, to))) continue;
    measureStretches(chars, from, to);
    // Tracking applies between words, not between their letters.
    kern.fill(0, from + 1, to);
  }
}

/** Measures a word, whose letters may have several styles. */
function measureStretches(chars: CharMetrics, start: number, end: number): void {
  const { text, sty, size } = chars;
  for (let from = start, to = start; from < end; from = to) {
    while (to < end && sty[to] === sty[from] && size[to] === size[from]) to++;
    measureJoinedWord(chars, from, to);
    if (!sty[from].tracking || isJoinedScript(text.slice(from, to))) continue;
    // Brackets with their own color would get letter spacing if drawn as a string.
    chars.perGlyph ??= new Uint8Array(text.length);
    chars.perGlyph.fill(1, from, to);
  }
}

const isBetweenWords = (c: string) => isSpaceChar(c) || isGlueSpace(c) || c === '\n' || c === LINE_BREAK;

/** Measures a part with one style. Letters still join with those of the next part. */
function measureJoinedWord(chars: CharMetrics, start: number, end: number): void {
  const { text, sty, size, disp, perGlyph, ligature, glyph, gs } = chars;
  const style = sty[start];
  const before = joinsAt(text, start) ? JOINER : '';
  const after = joinsAt(text, end) ? JOINER : '';
  const widths = meterOf(style).joinedWidths(disp.slice(start, end), before, after);
  widths.forEach((width, k) => {
    const i = start + k;
    chars.gw[i] = chars.adv[i] = widthInPoints(width, style, size[i]);
  });
  perGlyph?.fill(style.rotation ? 1 : 0, start, end);
  ligature?.fill(0, start, end);
  glyph?.fill(UNSHAPED, start, end);
  gs?.fill(1, start, end);
}
