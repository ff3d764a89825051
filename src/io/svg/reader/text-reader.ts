import { deepEqual } from '../../../base/equal';
import { roundTo } from '../../../base/numbers';
import type { CharAttrs } from '../../../core/document/text-types';
import { svgLength } from '../../../engines/svg/lengths';
import { isDrawnFamily } from '../../../engines/type/fonts/drawn-families';
import { announceNow, loadFontFace } from '../../../engines/type/fonts/load-fonts';
import { charOf, isVertical } from './character-attributes';
import type { ComputedStyle } from './computed-style';
import { isMeant } from './element-names';
import { asWritten, hasLettersFromRight, withoutMarks } from './seen-order';
import { Lengths, type Steps, type SvgSource, type WalkContext } from './svg-source';
import { shownLetters } from './symbol-font';
import { baselineOffset, baselineShift, turnOffset, widthOf } from './text-baselines';
import { type TextPath, textPathOf } from './text-paths';
import { type Place, Places } from './text-places';

/** Consecutive characters with the same style. */
export interface ChunkRun {
  text: string;
  style: ComputedStyle;
  char: CharAttrs;
  width: number;
}

/** A piece of text with its own position, in the user space of its element. */
export interface TextChunk {
  x: number;
  y: number;
  runs: ChunkRun[];
  /** The path that the text follows. */
  path?: TextPath;
}

/** Values that nested elements of a text inherit. */
interface Inherited {
  style: ComputedStyle;
  /** The height of the characters above the line. */
  raised: number;
  places?: Places;
}

const INSIDE_TEXT = ['tspan', 'a', 'textPath', 'tref'];
const SVG = 'http://www.w3.org/2000/svg';

/**
 * Matches characters that belong to the previous one: accents, joiners, and second halves of surrogate pairs.
 */
const JOINS = /^(?:\p{M}|\u200d|[\udc00-\udfff])/u;

/** Properties that separate runs with equal character attributes. */
const SEPARATING = [
  'fill',
  'fill-opacity',
  'stroke',
  'stroke-width',
  'stroke-opacity',
  'color',
  'white-space',
  'xml:space',
] as const;

const AT_START = { along: 0, x: 0, y: 0 };

/** Splits a `text` element into pieces with their own positions. */
export class TextReader {
  private readonly source: SvgSource;
  private readonly context: WalkContext;
  /** The text is vertical. */
  private readonly isVertical: boolean;
  private readonly chunks: TextChunk[] = [];
  private chunk: TextChunk | null = null;
  /** The position of the next character. */
  private x = 0;
  private y = 0;
  /** The offset of the last character from its regular position. */
  private lean = 0;
  /** The offset of characters on a path, along it and away from it. */
  private moved = { x: 0, y: 0 };
  /**
   * The position and offset of the next piece of text. If it lies on a path, both are measured along the
   * path.
   */
  private ahead = AT_START;
  /** The last character was a space, so that further ones are collapsed. */
  private isAfterSpace = true;
  /** The path of the current text. */
  private path: TextPath | null = null;

  constructor(source: SvgSource, context: WalkContext) {
    this.source = source;
    this.context = context;
    this.isVertical = isVertical(context.style);
  }

  *read(element: Element): Steps<TextChunk[]> {
    yield* this.readElement(element, { style: this.context.style, raised: 0 });
    for (const { runs } of this.chunks) trimEnd(runs);
    return this.chunks.filter(({ runs }) => runs.length);
  }

  private *readElement(element: Element, parent: Inherited): Steps<void> {
    const { style } = parent;
    const places = new Places(element, new Lengths(this.context, style), parent.places);
    const here = { ...parent, places };
    this.move(places.take(), style);
    if (!this.chunk) this.begin(this.y);
    const from = this.chunk!;
    const count = from.runs.length;
    const content = this.contentOf(element);
    for (const [i, part] of content.entries()) {
      if (typeof part !== 'string') {
        yield* this.readInner(part, here);
        continue;
      }
      const shown = shownLetters(withoutMarks(part), style);
      const text = keepsSpaces(style) ? shown.replace(/[\r\n\t]/g, ' ') : collapsed(shown, this.isAfterSpace);
      // A line break in the markup before a positioned piece is no space.
      const next = content[i + 1];
      const isLayout = !part.trim() && /[\r\n]/.test(part);
      if (isLayout && next instanceof Element && next.hasAttribute('x')) places.pass(text.length);
      else if (text) yield* this.appendPlaced(text, here, places);
    }
    const length = element.getAttribute('textLength');
    if (length && this.chunk === from)
      fitRuns(from.runs.slice(count), new Lengths(this.context, style).x(length), element);
  }

  /** Returns the texts and elements inside an element. */
  private contentOf(element: Element): (string | Element)[] {
    if (element.localName === 'tref') return [this.source.target(element)?.textContent ?? ''];
    return Array.from(element.childNodes).flatMap(node =>
      node instanceof Text ? node.data : node instanceof Element ? node : [],
    );
  }

  private *readInner(element: Element, parent: Inherited): Steps<void> {
    const { localName, namespaceURI } = element;
    if (!INSIDE_TEXT.includes(localName) || (namespaceURI && namespaceURI !== SVG) || !isMeant(element))
      return;
    const style = this.source.styleOf(element, parent.style);
    if (style.display === 'none') return;
    const here = { ...parent, style, raised: parent.raised + baselineShift(style) };
    if (localName === 'textPath') yield* this.readAlongPath(element, here);
    else yield* this.readElement(element, here);
  }

  private *readAlongPath(element: Element, here: Inherited): Steps<void> {
    const path = textPathOf(this.source, element, new Lengths(this.context, here.style));
    // Paths can't be nested.
    if (!path || this.path) return;
    const { along, x: dx, y: dy } = this.chunk?.runs.length ? AT_START : this.ahead;
    this.path = path;
    this.begin(this.y, along);
    this.moved = { x: dx, y: dy };
    this.ahead = AT_START;
    yield* this.readElement(element, here);
    this.path = null;
    const { x, y } = path.end;
    [this.x, this.y] = [x, y];
    this.begin(this.y);
  }

  private *appendPlaced(text: string, here: Inherited, places: Places): Steps<void> {
    const { style } = here;
    let from = 0;
    const isAsSeen = text.length > 1 && hasLettersFromRight(text) && places.areInRow(text.length);
    if (isAsSeen) {
      const begun = text.trimStart();
      places.pass(text.length - begun.length);
      this.move(places.take(), style);
      yield* this.append(asWritten(begun.trimEnd()), here, 0);
      places.pass(begun.length);
      this.isAfterSpace = text.endsWith(' ');
      return;
    }
    if (places.isDetailed) {
      this.move(places.take(), style);
      for (let i = 1; i < text.length; i++) {
        if (JOINS.test(text[i])) continue;
        const isApart = places.has(i);
        const turn = places.turn(from);
        if (!isApart && !turn && !places.turn(i)) continue;
        yield* this.append(text.slice(from, i), here, turn);
        this.kern(text.slice(i - 1, i + 1), style);
        if (isApart) this.move(places.take(i), style);
        from = i;
      }
    }
    yield* this.append(text.slice(from), here, places.turn(from));
    places.pass(text.length);
    this.isAfterSpace = text.endsWith(' ');
  }

  /**
   * Applies the kerning between two characters, which also holds for those that are positioned one by one.
   */
  private kern(pair: string, style: ComputedStyle): void {
    const char = charOf(style);
    if (char.kernMode !== 'none')
      this.x += widthOf(pair, char) - widthOf(pair[0], char) - widthOf(pair[1], char);
  }

  /** Moves to the position of the next character. */
  private move({ x, y, dx, dy, isFurther }: Place, style: ComputedStyle): void {
    if (x === undefined && y === undefined && !dx && !dy) return;
    const { chunk, x: endX, y: endY } = this;
    this.x = (x ?? this.x) + dx;
    this.y = (y ?? this.y) + dy;
    if (chunk?.path) {
      const moved = { x: this.moved.x + dx, y: this.moved.y + dy };
      if (x !== undefined) this.begin(this.y, x);
      this.moved = moved;
      return;
    }
    const isPlaced = x !== undefined || y !== undefined;
    const gap = this.isVertical ? this.y - endY : this.x - endX;
    if (chunk && this.goesOn(chunk, gap, { isFurther, style, isPlaced })) return;
    const isShifted = y !== undefined && !!dy && Math.abs(dy) <= 0.75 * style['font-size'];
    this.begin(isShifted ? y : this.y);
    this.ahead = { along: x ?? 0, x: dx, y: dy };
  }

  /**
   * Returns whether the next characters continue a piece of text after a `gap`. Letters and words with their
   * own positions, as in justified lines, are then placed by kerning.
   */
  private goesOn(
    { runs, x, y }: TextChunk,
    gap: number,
    { isFurther, style, isPlaced }: { isFurther: boolean; style: ComputedStyle; isPlaced: boolean },
  ): boolean {
    const last = runs.at(-1);
    if (!last || (isFurther && this.isVertical)) return false;
    const first = runs[0].style;
    const isAtStart = [first, style].every(
      each => each['text-anchor'] === 'start' && each.direction !== 'rtl',
    );
    if (isPlaced && (!isAtStart || hasLettersFromRight(last.text))) return false;
    const size = Math.max(style['font-size'], first['font-size']);
    // The program spaces vertical characters itself.
    if (this.isVertical) return Math.abs(this.x - x) < 0.02 * size && Math.abs(gap) < 0.6 * size;
    const isNextWord = last.text.endsWith(' ');
    if (gap < -0.3 * size || gap > (isNextWord ? 1.5 : 0.3) * size) return false;
    if (isPlaced && Math.abs(this.y - y) > 0.75 * size) return false;
    // If the font is missing, gaps within words only show that its letters have other widths.
    const isWanted = isNextWord || isDrawnFamily(charOf(style).fontFamily);
    if (isFurther || (isWanted && Math.abs(gap) > 0.02 * size)) this.lean -= gap;
    return true;
  }

  /** Starts a new piece of text. `along` is its position on a path. */
  private begin(y: number, along = 0): void {
    const { path } = this;
    this.chunk = { x: this.x, y, runs: [], ...(path && { path: { ...path, start: path.start + along } }) };
    this.lean = 0;
    this.moved = { x: 0, y: 0 };
    this.chunks.push(this.chunk);
  }

  private *append(given: string, { style, raised }: Inherited, turn: number): Steps<void> {
    const { runs, x, y, path } = this.chunk!;
    const last = runs.at(-1);
    const needsNoSpace = !keepsSpaces(style) && (!last || last.text.endsWith(' '));
    const text = needsNoSpace ? given.replace(/^ +/, '') : given;
    if (!text) return;
    const plain = charOf(style);
    const font = loadFontFace(plain.fontFamily, plain.fontWeight, plain.fontStyle);
    if (font) yield font.then(announceNow);
    const offset = turnOffset(text[0], plain, turn);
    const beside = path ? -this.moved.y : this.isVertical ? this.x - x : y - this.y;
    const shift = raised - baselineOffset(plain, style) - offset.y + beside;
    const char = { ...plain, baselineShift: roundTo(shift, 3), rotation: roundTo(-turn, 3) };
    const pieces = spacedPieces(this.leaned(text, char, offset.x + this.moved.x), style);
    for (const [i, piece] of pieces.entries()) {
      if (i && !this.isVertical) this.kern(pieces[i - 1].text.slice(-1) + piece.text[0], style);
      const width = widthOf(piece.text, piece.char);
      if (this.isVertical) this.y += width;
      else this.x += width;
      const before = runs.at(-1);
      const continues =
        before &&
        deepEqual(before.char, piece.char) &&
        SEPARATING.every(name => before.style[name] === style[name]);
      if (!continues) runs.push({ ...piece, style, width });
      else {
        before.text += piece.text;
        before.width += width;
      }
    }
  }

  /** Moves the first character of a text by `lean` from its regular position, without moving the others. */
  private leaned(text: string, char: CharAttrs, lean: number): Piece[] {
    const chunk = this.chunk!;
    const change = lean - this.lean;
    this.lean = lean;
    if (!chunk.runs.length) {
      if (chunk.path) chunk.path.start += lean;
      else chunk.x += lean;
    }
    if (!chunk.runs.length || !change) return [{ text, char }];
    const moved = { ...char, kerning: roundTo((change / char.fontSize) * 1000, 2) };
    // Splits after a whole grapheme, since its parts would have another width.
    const [{ segment: first }] = new Intl.Segmenter().segment(text);
    return [
      { text: first, char: moved },
      { text: text.slice(first.length), char },
    ].filter(piece => piece.text);
  }
}

type Piece = Pick<ChunkRun, 'text' | 'char'>;

/** Expresses word spacing as letter spacing of the spaces. */
function spacedPieces(pieces: Piece[], style: ComputedStyle): Piece[] {
  const fontSize = style['font-size'];
  const given = style['word-spacing'];
  const widening = given === 'normal' ? 0 : svgLength(given, { ref: fontSize, fontSize });
  if (!widening || !fontSize) return pieces;
  return pieces.flatMap(({ text, char }) => {
    const spaced = { ...char, tracking: roundTo(char.tracking + (widening / fontSize) * 1000, 2) };
    const words = text.split(/( +)/).filter(Boolean);
    return words.map(word => ({ text: word, char: word.startsWith(' ') ? spaced : char }));
  });
}

/** Stretches runs to their `textLength`. Small differences are due to a substituted font and ignored. */
function fitRuns(runs: readonly ChunkRun[], length: number, element: Element): void {
  const width = runs.reduce((sum, run) => sum + run.width, 0);
  const count = runs.reduce((sum, run) => sum + run.text.length, 0);
  const scales = element.getAttribute('lengthAdjust') === 'spacingAndGlyphs';
  if (!(length > 0 && width > 0) || Math.abs(length - width) <= (scales ? 0.2 : 0.02) * width) return;
  for (const run of runs) {
    const { fontSize, tracking } = run.char;
    const more = ((length - width) / Math.max(1, count - 1) / fontSize) * 1000;
    run.char = scales
      ? { ...run.char, horizontalScale: roundTo((length / width) * 100, 2) }
      : { ...run.char, tracking: roundTo(tracking + more, 2) };
    run.width = widthOf(run.text, run.char);
  }
}

function keepsSpaces(style: ComputedStyle): boolean {
  return style['xml:space'] === 'preserve' || style['white-space'].includes('pre');
}

function collapsed(text: string, isAfterSpace: boolean): string {
  const spaced = text
    .replace(/[\r\n]+/g, '')
    .replace(/\t/g, ' ')
    .replace(/ +/g, ' ');
  return isAfterSpace ? spaced.trimStart() : spaced;
}

/** Removes spaces at the end of a line, unless they must be preserved. */
function trimEnd(runs: ChunkRun[]): void {
  for (let last = runs.at(-1); last?.text.endsWith(' '); last = runs.at(-1)) {
    if (keepsSpaces(last.style)) return;
    last.text = last.text.replace(/ +$/, '');
    last.width = widthOf(last.text, last.char);
    if (last.text) return;
    runs.pop();
  }
}
