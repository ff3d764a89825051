import { multiplyMatrix, rotateMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { glyphStart } from './bidi-levels';
import { LINE_BREAK, SOFT_HYPHEN } from './characters';
import { COVERED, type PlacedGlyph, type TextLayout, type TextLine, UNSHAPED } from './layout-types';
import { isJoinedScript, isOneLetter, JOINER, joinsAt } from './letter-joining';
import { baselineShiftOf, heightScale, scaledFontMetrics, trackingBehind, widthScale } from './measure-text';
import { pathGlyphMatrix } from './path-text';
import type { TextPiece } from './text-strings';
import { movedInColumn } from './vertical-forms';

/** Distance from the top of a character to its baseline in upright vertical text, in em. */
export const VERTICAL_BASELINE = 0.82;

/** Returns all glyphs of a layout with their positions: first those of the text in order, then the extras. */
export function placedGlyphs(layout: TextLayout): PlacedGlyph[] {
  const known = placed.get(layout);
  if (known) return known;
  const all = layout.lines.flatMap(line => lineGlyphs(layout, line)).concat(extraGlyphs(layout));
  placed.set(layout, all);
  return all;
}

/** Returns every character of a layout separately, even within joined letters. Doesn't include the extras. */
export function placedCharacters(layout: TextLayout): PlacedGlyph[] {
  let all = apart.get(layout);
  if (!all) {
    all = layout.lines.flatMap(line => makeGlyphs(layout, line, false));
    apart.set(layout, all);
  }
  return all;
}

/** Returns the glyphs of a line. Letters that a string would join are one item, with all of them in `ch`. */
function lineGlyphs(layout: TextLayout, line: TextLine): PlacedGlyph[] {
  let glyphs = placedInLine.get(line);
  if (!glyphs) {
    glyphs = makeGlyphs(layout, line, true);
    placedInLine.set(line, glyphs);
  }
  return glyphs;
}

function makeGlyphs(layout: TextLayout, line: TextLine, joinsLetters: boolean): PlacedGlyph[] {
  const glyphs: PlacedGlyph[] = [];
  const { chars } = layout;
  const end = Math.min(line.contentEnd, line.visibleEnd ?? line.contentEnd);
  let pieceEnd = -1;
  for (let i = line.start; i < end; i++) {
    if (!isDrawn(chars.text[i]) || chars.joined?.[i] || chars.glyph?.[i] === COVERED) continue;
    const last = glyphs.at(-1);
    const joins = joinsLetters && (!line.spread || i < line.stretched);
    const isPart = last && (isOneLetter(last.ch, chars.disp[i]) || (joins && chars.ligature?.[i]));
    if (isPart && pieceEnd === i) {
      last.ch += chars.disp[i];
      last.adv += chars.kern[i] + chars.adv[i];
      last.w += (chars.kern[i] + chars.adv[i]) / widthScale(last.style);
      if (chars.levels && chars.levels[i] % 2) last.m = turnedMatrix(layout, line, i);
      pieceEnd++;
      continue;
    }
    pieceEnd = i + 1;
    const style = chars.sty[i];
    const size = chars.size[i];
    const h = widthScale(style);
    const advance = chars.adv[i] - trackingBehind(chars, i);
    const m = turnedMatrix(layout, line, i);
    const glyph = chars.glyph && chars.glyph[i] >= 0 ? chars.glyph[i] : null;
    const ch = shownText(layout, i);
    const rtl = ((chars.levels?.[i] ?? 0) & 1) === 1;
    glyphs.push({ i, ch, style, size, adv: chars.adv[i], w: advance / h, m, glyph, rtl });
  }
  if (joinsLetters && isJoinedScript(line.text))
    for (const glyph of glyphs) glyph.ch = withJoiners(chars.text, glyph);
  return glyphs;
}

/** Adds joiners to a letter of a connected script, so that it keeps its shape when drawn separately. */
function withJoiners(text: string, { i, ch }: PlacedGlyph): string {
  if (!isJoinedScript(ch)) return ch;
  return (joinsAt(text, i) ? JOINER : '') + ch + (joinsAt(text, i + ch.length) ? JOINER : '');
}

/** Returns the glyphs of a piece that isn't drawn as a string. */
export function pieceGlyphs(
  layout: TextLayout,
  line: TextLine,
  { start, end }: Pick<TextPiece, 'start' | 'end'>,
): PlacedGlyph[] {
  return lineGlyphs(layout, line).filter(({ i }) => i >= start && i < end);
}

/** Returns list markers, tab leaders, and hyphens. */
export function extraGlyphs(layout: TextLayout): PlacedGlyph[] {
  const known = extras.get(layout);
  if (known) return known;
  const glyphs = layout.lines.flatMap(line => lineExtras(layout, line));
  extras.set(layout, glyphs);
  return glyphs;
}

/** Returns the extras of a line, each with the offset of the character after it. */
function lineExtras(layout: TextLayout, line: TextLine): PlacedGlyph[] {
  if (layout.kind === 'path') return [];
  return (line.extras ?? []).map(({ str, u, style, size, w, after }) => {
    const h = widthScale(style);
    const s = heightScale(style);
    const m: Matrix = layout.vertical
      ? [
          h,
          0,
          0,
          s,
          layout.toLocal(0, line.y).x - w / 2,
          layout.toLocal(u + VERTICAL_BASELINE * style.fontSize * s, line.y).y,
        ]
      : [h, 0, 0, s, u, line.y - baselineShiftOf(style, layout.chars.tm)];
    return {
      i: line.start + after,
      ch: str,
      style,
      size,
      adv: 0,
      w: w / h,
      m,
      glyph: null,
      extra: true,
      rtl: line.rtl,
    };
  });
}

/** Inserts items for a line's extras among those for its glyphs, in reading order. */
export function withExtras<T extends { i: number }>(
  layout: TextLayout,
  line: TextLine,
  items: readonly T[],
  make: (extra: PlacedGlyph) => T,
): readonly T[] {
  const waiting = lineExtras(layout, line).map(make);
  if (!waiting.length) return items;
  const all = items.flatMap(item => {
    const before = waiting.findIndex(({ i }) => i > item.i);
    return [...waiting.splice(0, before < 0 ? waiting.length : before), item];
  });
  return [...all, ...waiting];
}

const placed = new WeakMap<TextLayout, PlacedGlyph[]>();
const apart = new WeakMap<TextLayout, PlacedGlyph[]>();
const placedInLine = new WeakMap<TextLine, PlacedGlyph[]>();
const extras = new WeakMap<TextLayout, PlacedGlyph[]>();

function isDrawn(c: string): boolean {
  return c !== '\n' && c !== '\t' && c !== ' ' && c !== '\u3000' && c !== LINE_BREAK && c !== SOFT_HYPHEN;
}

/** Returns the character, including those that belong to its ligature. */
function shownText(layout: TextLayout, i: number): string {
  const { disp, glyph } = layout.chars;
  let text = disp[i];
  for (let k = i + 1; glyph && glyph[k] === COVERED; k++) text += disp[k];
  return text;
}

/** Returns the transform of a character, including its own rotation. */
function turnedMatrix(layout: TextLayout, line: TextLine, i: number): Matrix {
  const { chars } = layout;
  const style = chars.sty[i];
  const m = glyphMatrix(layout, line, i);
  if (!style.rotation) return m;
  const width = (chars.adv[i] - trackingBehind(chars, i)) / widthScale(style);
  return multiplyMatrix(m, rotateMatrix(-style.rotation, width / 2, -0.35 * chars.size[i]));
}

/** Returns the transform of a character without its own rotation. */
export function glyphMatrix(layout: TextLayout, line: TextLine, i: number): Matrix {
  if (layout.kind === 'path') return pathGlyphMatrix(layout, line, i);
  const { chars } = layout;
  const style = chars.sty[i];
  const h = widthScale(style);
  const s = heightScale(style);
  const shift = baselineShiftOf(style, chars.tm);
  const p = glyphStart(chars, line, i);
  if (!layout.vertical) {
    const scale = i < line.stretched ? 1 : line.gscale;
    return [h * (chars.gs?.[i] ?? 1) * scale, 0, 0, s, p, line.y - shift];
  }
  const em = style.fontSize * s;
  const axis = layout.toLocal(0, line.y).x;
  const group = chars.tcy?.[i];
  if (group) {
    const fit = group.w > em ? em / group.w : 1;
    const top = group.s >= line.start ? line.xs[group.s - line.start] : p;
    const y = layout.toLocal(top + VERTICAL_BASELINE * em, line.y).y;
    return [h * fit, 0, 0, s, axis - (group.w * fit) / 2 + group.off * fit + shift, y];
  }
  if (chars.rot?.[i]) {
    const { ascent, descent } = scaledFontMetrics(style);
    const middle = (s * (chars.size[i] / style.fontSize) * (ascent - descent)) / 2;
    return [0, h, -s, 0, axis - middle + shift, layout.toLocal(p, line.y).y];
  }
  const moved = (chars.glyph?.[i] ?? UNSHAPED) === UNSHAPED ? movedInColumn(chars.disp[i]) * em : 0;
  const x = axis - chars.gw[i] / 2 + shift + moved * (h / s);
  return [h, 0, 0, s, x, layout.toLocal(p + VERTICAL_BASELINE * em, line.y).y - moved];
}
