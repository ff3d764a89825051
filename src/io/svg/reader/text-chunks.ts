/*
 * Splits a `text` element into chunks that each start at a position, and splits those into runs of
 * one look with measured widths. The reader walks the nodes recursively with one pen position:
 * moving the pen may begin a chunk, and appending text advances it by the measured width. Each
 * element supplies its own position lists, while the current chunk and the pen are shared across
 * nesting levels. The walk is a generator that yields pending fonts before measuring with them.
 * Spaces at chunk ends and empty runs and chunks are removed only after the whole walk.
 */
import type { CharAttrs } from '../../../core/document/text-types';
import { measureTextWidth } from '../../../type/engine/measure-text';
import { loadFontFace } from '../../../type/fonts/load-fonts';
import { svgLength } from '../primitives/lengths';
import { characterOf } from './character-attributes';
import type { ComputedStyle } from './computed-style';
import { Lengths, type Steps, type SvgSource, type WalkContext } from './svg-source';

/** Characters of one look that follow each other in a line. */
export interface ChunkRun {
  text: string;
  style: ComputedStyle;
  char: CharAttrs;
  width: number;
}

/** A piece of text with a place of its own, in the user space of its element. */
export interface TextChunk {
  x: number;
  y: number;
  anchor: string;
  runs: ChunkRun[];
}

const LOOK = [
  ...['fill', 'fill-opacity', 'stroke', 'stroke-width', 'stroke-opacity', 'color', 'font-family'],
  ...['font-size', 'font-weight', 'font-style', 'letter-spacing', 'text-decoration', 'xml:lang'],
] as (keyof ComputedStyle)[];

const INSIDE_TEXT = ['tspan', 'a', 'textPath', 'tref'];

/** Reads a `text` element as the pieces that stand at places of their own. */
export class TextReader {
  private readonly source: SvgSource;
  private readonly context: WalkContext;
  private readonly keepsSpaces: boolean;
  /**
   * Never cleared, so a reader serves a single `read`; a second one would return the earlier
   * chunks too.
   */
  private readonly chunks: TextChunk[] = [];
  private chunk: TextChunk | null = null;
  /** Where the next character goes. */
  private x = 0;
  private y = 0;

  constructor(source: SvgSource, element: Element, context: WalkContext) {
    this.source = source;
    this.context = context;
    // Decided once for the whole text; settings on nested elements aren't consulted.
    this.keepsSpaces =
      element.getAttribute('xml:space') === 'preserve' || context.style['white-space'].includes('pre');
  }

  *read(element: Element): Steps<TextChunk[]> {
    yield* this.readElement(element, this.context.style, 0);
    if (!this.keepsSpaces) for (const { runs } of this.chunks) trimRuns(runs);
    for (const chunk of this.chunks) chunk.runs = chunk.runs.filter(({ text }) => text);
    // Chunks are stored as soon as they begin, so one stays empty if the pen moves again before
    // any text arrives.
    return this.chunks.filter(({ runs }) => runs.length);
  }

  private *readElement(element: Element, style: ComputedStyle, shift: number): Steps<void> {
    const places = new Places(element, new Lengths(this.context, style));
    this.move(places, 0, style);
    if (!this.chunk) this.begin(style, this.y);
    let index = 0;
    for (const node of element.childNodes) {
      if (node instanceof Text) {
        let text = this.keepsSpaces ? node.data : collapsed(node.data);
        // Makes the first visible character take index 0 of the position lists instead of the
        // indentation before it.
        if (!index && !this.keepsSpaces && places.count > 1) text = text.trimStart();
        let from = 0;
        for (let i = 0; i < text.length && index + i < places.count; i++) {
          // Index 0 was already applied before the loop; applying it again would add `dx` and `dy`
          // twice.
          if (index + i === 0 || !places.has(index + i)) continue;
          yield* this.append(text.slice(from, i), style, shift);
          this.move(places, index + i, style);
          from = i;
        }
        yield* this.append(text.slice(from), style, shift);
        index += text.length;
      } else if (node instanceof Element) yield* this.readInner(node, style, shift);
    }
  }

  private *readInner(element: Element, parent: ComputedStyle, shift: number): Steps<void> {
    if (!INSIDE_TEXT.includes(element.localName)) return;
    const style = this.source.styleOf(element, parent);
    if (style.display === 'none') return;
    if (element.localName === 'textPath')
      this.source.art.warn('Text on a path was imported as straight text.');
    // Shifts add up through nesting: a `super` of size 10 inside one of size 20 is raised by 11 +
    // 5.5 = 16.5.
    yield* this.readElement(element, style, shift + baselineShift(style));
  }

  /** Takes the pen to the place that an element gives to its character with this index. */
  private move(places: Places, index: number, style: ComputedStyle): void {
    const { x, y, dx, dy } = places.at(index);
    if (x === undefined && y === undefined && !dx && !dy) return;
    const lineEnd = this.x;
    this.x = (x ?? this.x) + dx;
    this.y = (y ?? this.y) + dy;
    const size = Math.max(style['font-size'], this.chunk?.runs[0]?.style['font-size'] ?? 0);
    // Only an element's first position can continue a chunk, and only if both are start-anchored,
    // since otherwise the place of the line depends on its whole width. At size 10, the pen may
    // jump up to 3 sideways and 7.5 from the chunk's baseline.
    const goesOn =
      index === 0 &&
      this.chunk?.runs.length &&
      this.chunk.anchor === 'start' &&
      style['text-anchor'] === 'start' &&
      Math.abs(this.x - lineEnd) <= 0.3 * size &&
      Math.abs(this.y - this.chunk.y) <= 0.75 * size;
    if (goesOn) return;
    // Keeps a small `dy` as a raise instead of moving the baseline: with `y` 100, `dy` -4 and size
    // 10, the chunk stays at 100 and its text is raised by 4.
    const isShifted = y !== undefined && !!dy && Math.abs(dy) <= 0.75 * size;
    this.begin(style, isShifted ? y : this.y);
  }

  private begin(style: ComputedStyle, y: number): void {
    this.chunk = { x: this.x, y, anchor: style['text-anchor'], runs: [] };
    this.chunks.push(this.chunk);
  }

  private *append(given: string, style: ComputedStyle, shift: number): Steps<void> {
    const { runs, y } = this.chunk!;
    const last = runs.at(-1);
    const followsSpace = !this.keepsSpaces && last?.text.endsWith(' ');
    // Collapsing works on one text node at a time, so a space on both sides of an element boundary
    // is reduced to one here.
    const text = followsSpace ? given.replace(/^ /, '') : given;
    if (!text) return;
    // Positive is up, whereas y grows downwards. Rounding keeps floating-point noise from
    // splitting runs that have the same height.
    const raised = Math.round((shift + y - this.y) * 1000) / 1000;
    let run = last;
    if (!run || run.char.baselineShift !== raised || !LOOK.every(name => run!.style[name] === style[name])) {
      run = { text: '', style, char: { ...characterOf(style), baselineShift: raised }, width: 0 };
      runs.push(run);
      const { fontFamily, fontWeight, fontStyle } = run.char;
      const font = loadFontFace(fontFamily, fontWeight, fontStyle);
      // Must come before the measuring below, so that whoever drives the generator can wait for
      // the font.
      if (font) yield font;
    }
    const width = widthOf(text, run.char);
    run.text += text;
    run.width += width;
    this.x += width;
  }
}

function widthOf(text: string, char: CharAttrs): number {
  // Paint is neutralized, so that texts differing only in color or stroke are measured with the
  // same input.
  return measureTextWidth(text, { ...char, fill: null, stroke: null, strokeWidth: 0 });
}

/** Where an element wants its characters, one by one. */
class Places {
  /** How many characters have places of their own. */
  readonly count: number;
  private readonly lists: Record<'x' | 'y' | 'dx' | 'dy', number[]>;

  constructor(element: Element, lengths: Lengths) {
    const read = (name: string, axis: 'x' | 'y') =>
      (element.getAttribute(name) ?? '')
        .split(/[\s,]+/)
        .filter(Boolean)
        .map(text => lengths[axis](text));
    this.lists = { x: read('x', 'x'), y: read('y', 'y'), dx: read('dx', 'x'), dy: read('dy', 'y') };
    // The longest list decides: three `x` and two `dy` values give 3, and no attributes give 0.
    this.count = Math.max(...Object.values(this.lists).map(list => list.length));
  }

  at(index: number): { x?: number; y?: number; dx: number; dy: number } {
    const { x, y, dx, dy } = this.lists;
    return { x: x[index], y: y[index], dx: dx[index] ?? 0, dy: dy[index] ?? 0 };
  }

  has(index: number): boolean {
    const { x, y, dx, dy } = this.at(index);
    // An `x` or `y` of 0 counts as a place, but a `dx` or `dy` of 0 moves nothing and doesn't
    // split the text.
    return x !== undefined || y !== undefined || !!dx || !!dy;
  }
}

function baselineShift(style: ComputedStyle): number {
  const fontSize = style['font-size'];
  switch (style['baseline-shift']) {
    case 'super':
      return 0.55 * fontSize;
    case 'sub':
      return -0.55 * fontSize;
    default:
      return svgLength(style['baseline-shift'], { ref: fontSize, fontSize });
  }
}

function collapsed(text: string): string {
  return text
    .replace(/[\r\n]+/g, '')
    .replace(/\t/g, ' ')
    .replace(/ +/g, ' ');
}

/** Spaces at the ends of a line don't count. */
function trimRuns(runs: ChunkRun[]): void {
  if (!runs.length) return;
  trim(runs[0], /^ +/);
  trim(runs[runs.length - 1], / +$/);
}

function trim(run: ChunkRun, spaces: RegExp): void {
  const text = run.text.replace(spaces, '');
  // An unchanged run keeps the width summed up while appending; a trimmed one is measured again to
  // match its text.
  if (text === run.text) return;
  run.text = text;
  run.width = widthOf(text, run.char);
}
