import type { TextNode } from '../../../core/document/node';
import { makeAnchor } from '../../../core/geometry/curves';
import { applyMatrix, identityMatrix, invertMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import type { GlyphCommand } from '../../../engines/pdf/fonts/glyph-pen';
import type { PdfFont, PdfGlyph } from '../../../engines/pdf/fonts/pdf-font';
import { loadTextFonts } from '../../../engines/type/fonts/load-text-fonts';
import { HALF_EMPTY } from '../../../engines/type/layout/east-asian';
import type { BuilderLayer, ImportTreeBuilder } from '../../import-tree/import-tree-builder';
import type { ClipEntry, WrapEntry } from '../../import-tree/wrap-entries';
import { lettersOf } from '../letter-pattern';
import type { PdfContentInterpreter } from './content-interpreter';
import { closeSubpath } from './current-path';
import { fittedText } from './fit-text';
import { type FamilyMatcher, fontFamilyMatcher } from './font-families';
import type { PdfGraphicsState } from './graphics-state';
import type { PdfTextMode } from './import-pages';
import { type ShownLetters, withRoomForAll } from './noted-texts';
import type { ContentRun, Work } from './operators';
import { outlineNodes, type Paints, paintStyle, paintsOf } from './paint-styles';
import { hasLettersFromRight, inReadingOrder } from './reading-order';
import { type Letter, shownLetters, type TextChunk, textNodeOf } from './text-nodes';

/** How text in a font is imported. */
interface TextStrategy {
  mode: 'outlines' | 'text';
  family: string;
  /** Whether `family` is the font's own family. */
  exact: boolean;
}

/** A chunk that more text of the same line may join. */
interface PendingText extends TextChunk {
  letters: Letter[];
  /** Identifies the look. Text with another look starts a new chunk. */
  key: string;
  wraps: readonly WrapEntry[];
  layer: BuilderLayer | null;
}

/** A text whose widths still have to be adjusted to the file. */
interface FreshText {
  node: TextNode;
  letters: readonly Letter[];
  scale: number;
  isOwnFont: boolean;
}

/** A glyph and its extent along the line, relative to the start of its string. */
interface PlacedGlyph {
  glyph: PdfGlyph;
  from: number;
  to: number;
}

const NAME_LENGTH = 60;
/** The paint of text that only clips. */
const BLACK: Paints = { fill: { type: 'solid', color: '#000000' }, stroke: null, opacity: 1 };
/**
 * Gaps between letters, as shares of the type size. Gaps up to `SPACE_GAP` are kerning, those up to
 * `MOST_GAP` are spaces; larger ones start a new text.
 */
const SPACE_GAP = 0.22;
const MOST_GAP = 3;
const OVERLAP = -0.3;
/** The same after punctuation that may lose its empty half. */
const OVERLAP_OF_HALVES = OVERLAP - 0.5;

/** Converts shown strings to editable text, or to outlines if their font is missing. */
export class TextDrawing {
  /** The text matrix and the text line matrix. */
  tm: Matrix = identityMatrix();
  tlm: Matrix = identityMatrix();
  /** The clip that the letters of this text object form. */
  textClip: ClipEntry | null = null;
  /** The names of fonts that were substituted, converted to outlines, or unreadable. */
  readonly substituted = new Set<string>();
  readonly outlinedFonts = new Set<string>();
  readonly missing = new Set<string>();
  /** Collects letters in available fonts, including invisible ones, while a `NotedText` is being read. */
  shown: ShownLetters[] | null = null;
  /** Texts that this text object clips with, since their fonts have no outlines. */
  private readonly clipTexts: FreshText[] = [];
  private pending: PendingText | null = null;
  private fresh: FreshText[] = [];
  /** Texts that were restored from their notes. */
  whole: TextNode[] = [];
  private readonly strategies = new Map<PdfFont, TextStrategy>();
  private readonly families: FamilyMatcher;
  private readonly mode: PdfTextMode;
  private readonly it: PdfContentInterpreter;

  constructor(it: PdfContentInterpreter, mode: PdfTextMode, families: readonly string[]) {
    this.it = it;
    this.mode = mode;
    this.families = fontFamilyMatcher(families);
  }

  begin(): void {
    this.tm = identityMatrix();
    this.tlm = identityMatrix();
    this.textClip = null;
    this.clipTexts.length = 0;
  }

  /** Ends a text object and applies its clip. */
  *end(gs: PdfGraphicsState): Work {
    const { textClip } = this;
    if (!textClip) return;
    this.flush();
    const texts = this.clipTexts.splice(0);
    if (texts.length) yield* this.clipByTexts(textClip, texts);
    gs.wraps = [...gs.wraps, textClip];
    this.textClip = null;
  }

  /** Clips with a single text as it is, so that it stays editable. Several texts become one outline. */
  private *clipByTexts(clip: ClipEntry, texts: readonly FreshText[]): Work {
    const nodes = texts.map(({ node }) => node);
    clip.text = nodes[nodes.length - 1];
    if (typeof document === 'undefined') return;
    yield loadTextFonts(nodes).catch(() => {});
    const fitted = texts.map(widthsOf);
    if (fitted.length === 1 && !clip.subpaths.length) {
      clip.text = fitted[0];
      return;
    }
    clip.text = undefined;
    const outline = async (): Promise<void> => {
      const { textOutlineItems } = await import('../../../core/text/text-outlines');
      for (const node of fitted)
        for (const { contours } of await textOutlineItems(node)) clip.subpaths.push(...contours);
    };
    yield outline().catch(() => {
      clip.text = fitted[fitted.length - 1];
    });
  }

  moveLine(x: number, y: number): void {
    this.tlm = multiplyMatrix(this.tlm, [1, 0, 0, 1, x, y]);
    this.tm = this.tlm;
  }

  /** Shows strings, as `placedGlyphs` places them. */
  *showText(run: ContentRun, items: readonly unknown[]): Work {
    const { gs } = run;
    const { font, tr } = gs;
    if (!font) return;
    const start = this.tm;
    const { placed, end } = placedGlyphs(gs, font, items);
    this.tm = multiplyMatrix(start, alongLine(font, end));
    if (this.shown) this.tell(this.shown, gs, start, placed);
    if (!placed.length || tr === 3) return;
    // The modes from 4 are the same as those from 0, but also clip.
    const clips = tr >= 4;
    const fills = tr % 4 === 0 || tr % 4 === 2;
    const strokes = tr % 4 === 1 || tr % 4 === 2;
    const strategy = this.textStrategy(font);
    const hasText = placed.every(({ glyph }) => glyph.unicode !== '');
    const reversed = placed.some(({ glyph }) => hasLettersFromRight(glyph.unicode));
    if (font.type3 && !(strategy.mode === 'text' && hasText && !clips)) {
      if (tr !== 7) yield* this.type3Glyphs(run, font, start, placed);
      return;
    }
    const wantsOutlines = strategy.mode === 'outlines' || clips || !hasText || (reversed && !strategy.exact);
    if (wantsOutlines && font.hasOutlines && !font.type3) {
      this.showOutlines(run, font, start, placed, { fills, strokes, clips });
      return;
    }
    if (!placed.some(({ glyph }) => glyph.unicode)) this.missing.add(nameOf(font));
    if (!strategy.exact) this.substituted.add(`${nameOf(font)} (using ${strategy.family})`);
    if (clips) this.clipByText(gs, font, strategy, start, placed);
    if (fills || strokes) this.addTextChunk(gs, strategy, start, placed, { fills, strokes });
  }

  private tell(shown: ShownLetters[], gs: PdfGraphicsState, start: Matrix, placed: PlacedGlyph[]): void {
    const { mode, exact } = this.textStrategy(gs.font!);
    if (mode !== 'text' || !exact) return;
    for (const each of placed) {
      const [, , , , x, y] = this.glyphMatrix(gs, gs.font!, start, each);
      if (lettersOf(each.glyph.unicode).length) shown.push({ text: each.glyph.unicode, x, y });
    }
  }

  /** Places the pending text. */
  flush(): void {
    const { pending, it } = this;
    if (!pending) return;
    this.pending = null;
    const shown = shownLetters(pending.letters);
    if (!shown.length) return;
    const letters = pending.font.vertical ? shown : inReadingOrder(shown);
    const { node, scale } = textNodeOf({ ...pending, letters });
    const isOwnFont = this.textStrategy(pending.font).exact;
    if (!pending.font.vertical) this.fresh.push({ node, letters, scale, isOwnFont });
    const { out } = it;
    const { layer } = out;
    out.add(node);
    if (pending.layer !== layer) out.setLayer(pending.layer);
    out.push(node.id, pending.wraps);
    if (pending.layer !== layer) out.setLayer(layer);
  }

  /** Adjusts the new texts of a builder to their widths in the file, after loading their fonts. */
  *settle({ nodes }: ImportTreeBuilder): Work {
    // Texts outside a mask or tile wait until their page ends.
    const fresh = this.fresh.filter(({ node }) => nodes.has(node.id));
    this.fresh = this.fresh.filter(({ node }) => !nodes.has(node.id));
    const whole = this.whole.filter(({ id }) => nodes.has(id)).map(({ id }) => nodes.get(id) as TextNode);
    this.whole = this.whole.filter(({ id }) => !nodes.has(id));
    if (!(fresh.length || whole.length) || typeof document === 'undefined') return;
    yield loadTextFonts([...whole, ...fresh.map(({ node }) => node)]).catch(() => {});
    for (const node of whole) nodes.set(node.id, withRoomForAll(node));
    for (const [i, text] of fresh.entries()) {
      const { id, char, runs } = widthsOf(text);
      // A mask may have replaced the node.
      const placed = nodes.get(id);
      if (placed?.type === 'text') nodes.set(id, { ...placed, char, ...(runs && { runs }) });
      if (i % 100 === 99) yield undefined;
    }
  }

  private textStrategy(font: PdfFont): TextStrategy {
    let strategy = this.strategies.get(font);
    if (strategy) return strategy;
    const found = this.families.exact(font.info, font.baseFont);
    const family = found ?? this.families.substitute(font.info);
    const exact = found !== null;
    const { type3, hasOutlines, matrix } = font;
    // Drawn glyphs have no reliable type size unless they use the usual 1000 units.
    const canBeText = type3 ? exact && Math.abs(matrix[0] - 0.001) < 1e-6 : true;
    const wantsText = this.mode === 'text' || (this.mode === 'auto' && exact) || !(type3 || hasOutlines);
    strategy = { mode: canBeText && wantsText ? 'text' : 'outlines', family, exact };
    this.strategies.set(font, strategy);
    return strategy;
  }

  /** Returns the matrix from glyph space, where the type size is 1, to the document. */
  private glyphMatrix(
    gs: PdfGraphicsState,
    font: PdfFont,
    start: Matrix,
    { glyph, from }: PlacedGlyph,
  ): Matrix {
    const { size, th, rise, ctm } = gs;
    const [x, y] = font.vertical
      ? [(glyph.vx ?? -glyph.width / 2) * size * th, -from + (glyph.vy ?? -0.88) * size]
      : [from, 0];
    return multiplyMatrix(ctm, multiplyMatrix(start, [size * th, 0, 0, size, x, y + rise]));
  }

  private showOutlines(
    run: ContentRun,
    font: PdfFont,
    start: Matrix,
    placed: readonly PlacedGlyph[],
    { fills, strokes, clips }: { fills: boolean; strokes: boolean; clips: boolean },
  ): void {
    const { it } = this;
    const { gs, context } = run;
    const subpaths: Subpath[] = [];
    for (const each of placed) {
      const outline = font.glyphOutline(each.glyph);
      it.spend(outline?.length ?? 0);
      if (it.isSpent) break;
      glyphSubpaths(subpaths, outline, this.glyphMatrix(gs, font, start, each));
    }
    if (clips) {
      this.textClip ??= { type: 'clip', subpaths: [], evenOdd: false };
      this.textClip.subpaths = this.textClip.subpaths.concat(subpaths);
    }
    if (!subpaths.length || !(fills || strokes)) return;
    const { exact, mode } = this.textStrategy(font);
    if (!exact && mode === 'outlines') this.outlinedFonts.add(nameOf(font));
    this.flush();
    const style = paintStyle(it, gs, context, { fills, strokes });
    if (!style) return;
    const [node, ...parts] = outlineNodes(subpaths, false, style, textOf(placed));
    for (const part of parts) it.out.add(part);
    it.emit(node, gs);
  }

  private addTextChunk(
    gs: PdfGraphicsState,
    { family }: TextStrategy,
    start: Matrix,
    placed: readonly PlacedGlyph[],
    { fills, strokes }: { fills: boolean; strokes: boolean },
  ): void {
    const { it } = this;
    const font = gs.font!;
    const paints = paintsOf(it, gs, { fills, strokes });
    if (!paints) return;
    const { size, th, rise, tc, bm } = gs;
    // Negative if the type size is negative.
    const em = size * (font.vertical ? 1 : th) || 1;
    const onward = (font.vertical ? -1 : th) || 1;
    const steps = stepsBetween(placed, em, (tc * onward) / em);
    const spacing = steps ?? (tc * onward) / em;
    const look = [
      paints,
      strokes ? gs.lw : 0,
      fills && gs.overprintFill,
      strokes && gs.overprintStroke,
      size,
      th,
      rise,
      steps === null ? tc : 'steps',
      bm,
      family,
      font.info.weight,
      font.info.style,
    ];
    const key = JSON.stringify(look);
    const first = placed[0].from;
    const matrix = multiplyMatrix(gs.ctm, multiplyMatrix(start, alongLine(font, first)));
    const state = Object.assign(gs.clone(), { tc: steps === null ? tc : (steps * em) / onward });
    const chunk = { font, family, matrix, letters: [], gs: state, ...paints };
    let base = this.placeInPending(matrix, key, gs, font);
    for (const { glyph, from, to } of placed) {
      const text = plainLetters(glyph.unicode);
      const last = this.pending?.letters.at(-1);
      const gap = base === null || !last ? null : (base + from - first - last.to) / em - spacing;
      if (gap === null || gap >= MOST_GAP || gap < leastGap(last!.text)) {
        this.flush();
        const moved = multiplyMatrix(matrix, alongLine(font, from - first));
        this.pending = { ...chunk, matrix: moved, letters: [], key, wraps: gs.wraps, layer: it.out.layer };
        base = first - from;
      } else if (gap > SPACE_GAP && last!.text.trim() && text.trim())
        this.pending!.letters.push({ text: ' ', from: last!.to, to: base! + from - first });
      if (text) this.pending!.letters.push({ text, from: base! + from - first, to: base! + to - first });
    }
  }

  /** Returns where a string starts on the line of the pending text; null if it doesn't continue that text. */
  private placeInPending(matrix: Matrix, key: string, gs: PdfGraphicsState, font: PdfFont): number | null {
    const { pending, it } = this;
    if (!pending || pending.key !== key || !isSameFont(pending.font, font)) return null;
    if (pending.wraps !== gs.wraps || pending.layer !== it.out.layer) return null;
    const [a, b, c, d, x, y] = multiplyMatrix(invertMatrix(pending.matrix), matrix);
    if (Math.max(Math.abs(a - 1), Math.abs(b), Math.abs(c), Math.abs(d - 1)) > 0.001) return null;
    const [along, off] = font.vertical ? [-y, x] : [x, y];
    return Math.abs(off) < 0.05 * (Math.abs(gs.size) || 1) ? along : null;
  }

  /** Clips with letters whose font has no outlines, as a text. */
  private clipByText(
    gs: PdfGraphicsState,
    font: PdfFont,
    { family, exact }: TextStrategy,
    start: Matrix,
    placed: readonly PlacedGlyph[],
  ): void {
    const letters = placed.map(({ glyph, from, to }) => ({ text: plainLetters(glyph.unicode), from, to }));
    if (!shownLetters(letters).length) return;
    const matrix = multiplyMatrix(gs.ctm, start);
    const { node, scale } = textNodeOf({ font, family, matrix, letters, gs, ...BLACK });
    this.clipTexts.push({ node, letters, scale, isOwnFont: exact });
    this.textClip ??= { type: 'clip', subpaths: [], evenOdd: false };
  }

  /** Draws the glyphs of a Type 3 font, which are content streams, as a group named after the text. */
  private *type3Glyphs(run: ContentRun, font: PdfFont, start: Matrix, placed: readonly PlacedGlyph[]): Work {
    const { it } = this;
    const { gs, resources } = run;
    // Don't report glyphs without letters, such as map symbols.
    if (textOf(placed) && !this.textStrategy(font).exact && nameOf(font))
      this.outlinedFonts.add(nameOf(font));
    this.flush();
    it.out.beginGroup(gs.wraps, { name: textOf(placed) });
    for (const each of placed) {
      const procedure = font.charProc(each.glyph.code);
      if (!procedure || it.isTooDeep(procedure)) continue;
      const state = gs.clone();
      state.smaskEntry = null;
      state.ctm = multiplyMatrix(this.glyphMatrix(gs, font, start, each), font.matrix);
      const context = { base: state.ctm, inForm: true };
      yield* it.within(procedure, () => it.run(procedure, font.resources ?? resources, state, context));
    }
    it.out.endGroup();
  }
}

/** Returns the matrix that moves text along its line. */
const alongLine = ({ vertical }: PdfFont, distance: number): Matrix =>
  vertical ? [1, 0, 0, 1, 0, -distance] : [1, 0, 0, 1, distance, 0];

/**
 * Returns the glyphs of strings at their places on the line, and where the next string starts. Numbers between
 * strings move the next glyph back.
 */
function placedGlyphs(
  { size, tc, tw, th }: PdfGraphicsState,
  font: PdfFont,
  items: readonly unknown[],
): { placed: PlacedGlyph[]; end: number } {
  const placed: PlacedGlyph[] = [];
  // In vertical text, spacing counts upward.
  const [scale, spacing] = font.vertical ? [1, -1] : [th, th];
  let end = 0;
  for (const item of items) {
    if (typeof item === 'number') end -= (item / 1000) * size * spacing;
    if (typeof item !== 'string') continue;
    for (const glyph of font.decode(item)) {
      const width = (font.vertical ? -(glyph.advance ?? -1) : glyph.width) * size * scale;
      placed.push({ glyph, from: end, to: end + width });
      end += width + (tc + (glyph.space ? tw : 0)) * spacing;
    }
  }
  return { placed, end };
}

const widthsOf = ({ node, letters, scale, isOwnFont }: FreshText) =>
  fittedText(node, letters, scale, isOwnFont);

/**
 * Returns the smallest gap between the letters of a string, as a share of the type size, if all gaps are
 * wide; otherwise null. Some programs space headlines this way, and their letters must not become words.
 */
function stepsBetween(placed: readonly PlacedGlyph[], em: number, tracking: number): number | null {
  if (placed.length < 4 || placed.some(({ glyph }) => /\d/.test(glyph.unicode))) return null;
  let least = 1;
  for (let i = 1; i < placed.length; i++) least = Math.min(least, (placed[i].from - placed[i - 1].to) / em);
  return least < 1 && least > tracking + SPACE_GAP ? least : null;
}

const leastGap = (before: string) => (HALF_EMPTY.test(before) ? OVERLAP_OF_HALVES : OVERLAP);

/** Whether two fonts are the same. A file may embed a font as several subsets. */
const isSameFont = (a: PdfFont, b: PdfFont) =>
  a === b || (a.info.family !== '' && a.info.family === b.info.family && a.vertical === b.vertical);

const nameOf = ({ info, baseFont }: PdfFont) => info.family || baseFont;

const textOf = (placed: readonly PlacedGlyph[]) =>
  placed
    .map(({ glyph }) => glyph.unicode)
    .join('')
    .trim()
    .slice(0, NAME_LENGTH);

/** Replaces ligatures with plain letters, since spelling, search and many fonts don't support them. */
const plainLetters = (text: string) =>
  text.replace(/[\ufb00-\ufb06\ufb1d-\ufdff\ufe70-\ufefc]/g, each => each.normalize('NFKC'));

/** Adds the outline of a glyph, in document points. */
export function glyphSubpaths(
  into: Subpath[],
  commands: readonly GlyphCommand[] | null,
  matrix: Matrix,
): void {
  let current: Subpath | null = null;
  const place = (x: number, y: number) => applyMatrix(matrix, x, y);
  for (const command of commands ?? []) {
    if (command[0] === 'M') {
      const { x, y } = place(command[1], command[2]);
      current = { anchors: [makeAnchor(x, y)], closed: false };
      into.push(current);
    } else if (!current) continue;
    else if (command[0] === 'L') {
      const { x, y } = place(command[1], command[2]);
      current.anchors.push(makeAnchor(x, y));
    } else if (command[0] === 'C') {
      const [, x1, y1, x2, y2, x3, y3] = command;
      const out = place(x1, y1);
      const last = current.anchors[current.anchors.length - 1];
      last.ox = out.x;
      last.oy = out.y;
      const [inner, at] = [place(x2, y2), place(x3, y3)];
      current.anchors.push(makeAnchor(at.x, at.y, inner.x, inner.y));
    } else {
      closeSubpath(current);
      if (current.anchors.length < 2) into.pop();
      current = null;
    }
  }
}
