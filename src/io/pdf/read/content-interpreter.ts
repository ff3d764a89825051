import { transformRectBounds } from '../../../core/bounds/rects';
import type { Node } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import type { Matrix, Rect } from '../../../core/geometry/types';
import type { PatternSwatch } from '../../../engines/paint/pattern-definitions';
import { cmapsNeeded } from '../../../engines/pdf/fonts/composite-font';
import { type FontCache, pdfFontFor } from '../../../engines/pdf/fonts/font-cache';
import { loadCMaps } from '../../../engines/pdf/fonts/named-cmaps';
import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import type { ColorDocument } from '../../../engines/pdf/objects/color-spaces';
import { PdfLexer } from '../../../engines/pdf/objects/lexer';
import { PdfParser } from '../../../engines/pdf/objects/parser';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';
import {
  EOF,
  PdfCommand,
  PdfDict,
  PdfName,
  type PdfStream,
  type PdfValue,
} from '../../../engines/pdf/objects/values';
import { ImportTreeBuilder } from '../../import-tree/import-tree-builder';
import { renderAnnotations } from './annotations';
import { CurrentPath } from './current-path';
import type { CollectedImage, PlacedImage } from './draw-images';
import { SHADING_OPERATORS } from './draw-shadings';
import { FileColors } from './file-colors';
import { PdfGraphicsState } from './graphics-state';
import type { PdfReadOptions } from './import-pages';
import { IMAGE_OPERATORS } from './object-operators';
import type { ContentRun, Operator, RunContext, Work } from './operators';
import { endMarked, MARKED_CONTENT_OPERATORS, OptionalContent } from './optional-content';
import { PATH_OPERATORS } from './path-operators';
import type { Tile } from './patterns';
import { STATE_OPERATORS } from './state-operators';
import { TextDrawing } from './text-drawing';
import { TEXT_OPERATORS } from './text-operators';

export interface InterpreterOptions extends PdfReadOptions {
  builder?: ImportTreeBuilder;
  /** The maximum number of operators for each page. */
  maxOps?: number;
}

const OPERATORS = new Map<PdfCommand, Operator>(
  Object.entries({
    ...STATE_OPERATORS,
    ...PATH_OPERATORS,
    ...SHADING_OPERATORS,
    ...IMAGE_OPERATORS,
    ...MARKED_CONTENT_OPERATORS,
    ...TEXT_OPERATORS,
  }).map(([name, operate]) => [PdfCommand.get(name), operate]),
);

/** Replaces fonts that the content refers to but the file lacks. */
const PLAIN_FONT = new PdfDict();
for (const [key, name] of Object.entries({ BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' }))
  PLAIN_FONT.set(key, PdfName.get(name));

/** The maximum nesting depth of forms, glyphs, patterns and masks. */
const DEEPEST = 25;
const MOST_OPERANDS = 10_000;
const TOO_MUCH = 'The page has too much content; part of it was not imported.';
/** How many operators run before the interpreter yields to the page. */
const PAUSE_EVERY = 256;

/**
 * Executes the content of PDF pages and passes the artwork to a builder. One instance serves a whole import.
 */
export class PdfContentInterpreter {
  readonly doc: ColorDocument;
  /** Receives the artwork. Masks and pattern tiles use temporary builders. */
  out: ImportTreeBuilder;
  readonly colors = new FileColors();
  readonly layers: OptionalContent;
  /** In the order in which they occurred. */
  readonly warnings = new Set<string>();
  /** Decoded pictures that still have to be packed as assets. */
  images: CollectedImage[] = [];
  /** The ids of grayscale pictures, which a press prints with black ink. */
  readonly grayPictures = new Set<string>();
  readonly imageCache = new Map<string, PlacedImage>();
  readonly patterns: PatternSwatch[] = [];
  /** Tiles by pattern and color; null for a tile that shows nothing. */
  readonly tiles = new Map<PdfStream, Map<string, Tile | null>>();
  readonly gradients = new Map<PdfDict, Map<string, Paint | null>>();
  path = new CurrentPath();
  /** Whether the file has a white backdrop beneath the artwork, as this program writes it. */
  isOnPaper = false;
  private readonly fonts: FontCache = new Map();
  readonly text: TextDrawing;
  private page: PdfPage | null = null;
  private pageBase: Matrix = [1, 0, 0, 1, 0, 0];
  private readonly formStack: PdfStream[] = [];
  private opCount = 0;
  private nextPause = PAUSE_EVERY;
  private readonly maxOps: number;

  constructor(
    doc: ColorDocument,
    { builder, maxOps = 4_000_000, textMode = 'auto', families = [] }: InterpreterOptions = {},
  ) {
    this.doc = doc;
    this.maxOps = maxOps;
    this.out = builder ?? new ImportTreeBuilder({ keepsOrder: true });
    this.layers = new OptionalContent(doc);
    this.text = new TextDrawing(this, textMode, families);
  }

  warn(text: string): void {
    this.warnings.add(text);
  }

  /** Draws a page. `base` maps its user space to the document. */
  *renderPage(page: PdfPage, base: Matrix): Work {
    this.page = page;
    this.pageBase = base;
    this.opCount = 0;
    this.nextPause = PAUSE_EVERY;
    this.out.setLayer(null);
    const content = page.contents(() => this.warn(TOO_MUCH));
    yield* this.run(content, page.resources, new PdfGraphicsState(base), { base });
    yield* renderAnnotations(this, page, base);
    this.flushText();
    this.out.closeAll();
    yield* this.text.settle(this.out);
  }

  /** Executes a content stream. */
  *run(content: Uint8Array | PdfStream, resources: PdfDict, gs: PdfGraphicsState, context: RunContext): Work {
    const lexer = new PdfLexer(bytesOf(content));
    const parser = new PdfParser(lexer, this.doc, { allowStreams: false, allowRefs: false });
    const run: ContentRun = {
      it: this,
      resources,
      context: { ...context },
      parser,
      gs,
      saved: [],
      pendingClip: null,
      marks: [],
    };
    let args: PdfValue[] = [];
    for (;;) {
      const value = parser.getObj();
      if (value === EOF) break;
      const isOperator = value instanceof PdfCommand;
      if (!isOperator) {
        args.push(value);
        if (args.length <= MOST_OPERANDS) continue;
        args = args.slice(-100);
      }
      // Operands without an operator count as work, too.
      this.spend(isOperator ? 1 : MOST_OPERANDS);
      if (this.isSpent) {
        this.warn(TOO_MUCH);
        break;
      }
      if (this.opCount >= this.nextPause) {
        this.nextPause = this.opCount + PAUSE_EVERY;
        yield undefined;
      }
      if (!isOperator) continue;
      try {
        const work = OPERATORS.get(value)?.(run, args);
        if (work) yield* work;
      } catch {
        this.warn('Some damaged content was skipped.');
      }
      if (args.length) args = [];
    }
    while (run.marks.length) endMarked(this, run.marks.pop());
  }

  /** Counts other work as if it were operators, since outlines of damaged fonts may be endless. */
  spend(steps: number): void {
    this.opCount += steps;
  }

  /** Whether the page has reached its limit of work. */
  get isSpent(): boolean {
    return this.opCount > this.maxOps;
  }

  /** Whether a form, pattern or glyph contains itself or is nested too deeply. */
  isTooDeep(stream: PdfStream): boolean {
    return this.formStack.length >= DEEPEST || this.formStack.includes(stream);
  }

  /** Runs `work` with a new path, then restores the path and text state of the surrounding content. */
  *within(stream: PdfStream, work: () => Work): Work {
    const { path, text } = this;
    const { tm, tlm } = text;
    this.path = new CurrentPath();
    this.formStack.push(stream);
    try {
      yield* work();
      this.flushText();
    } finally {
      this.formStack.pop();
      this.path = path;
      Object.assign(text, { tm, tlm, textClip: null });
    }
  }

  /** Draws artwork outside the page, such as masks and tiles, and returns it. */
  *apart(key: string, work: () => Work): Work<ReturnType<ImportTreeBuilder['finish']>> {
    const { out } = this;
    this.flushText();
    this.out = new ImportTreeBuilder();
    try {
      this.out.setLayer(this.out.layerFor(key, key));
      yield* work();
      this.flushText();
      yield* this.text.settle(this.out);
      return this.out.finish();
    } finally {
      this.out = out;
    }
  }

  emit(node: Node, { wraps }: PdfGraphicsState): void {
    this.out.push(this.out.add(node), wraps);
  }

  flushText(): void {
    this.text.flush();
  }

  /**
   * Returns the font for a value of the file, after loading the character maps that it needs. Falls back to a
   * plain font.
   */
  *fontOf(value: PdfValue | undefined): Work<PdfFont | null> {
    const names = cmapsNeeded(this.doc.fetch(value));
    if (names.length) yield loadCMaps(names).catch(() => {});
    return pdfFontFor(this.doc, value, this.fonts) ?? pdfFontFor(this.doc, PLAIN_FONT, this.fonts);
  }

  /** Returns the bounds of a page box in the document. */
  pageArea(box = 'crop'): Rect {
    return transformRectBounds(this.page?.box(box) ?? { x: 0, y: 0, w: 612, h: 792 }, this.pageBase);
  }
}

function bytesOf(content: Uint8Array | PdfStream): Uint8Array {
  if (content instanceof Uint8Array) return content;
  try {
    return content.decoded;
  } catch {
    return new Uint8Array();
  }
}
