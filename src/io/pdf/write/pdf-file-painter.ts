import { getOrMake } from '../../../base/get-or-make';
import type { RasterImage } from '../../../base/raster-image';
import { timeSlices } from '../../../base/time-slices';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { BlendMode, Node } from '../../../core/document/node';
import { IDENTITY_MATRIX } from '../../../core/geometry/matrix';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { isLaidApart } from '../../../core/render/laid-apart';
import { partsByOverprint } from '../../../core/render/overprint';
import type { PdfFile } from '../../../engines/pdf/objects/pdf-file';
import type { PdfContext, PdfPainter } from '../../../engines/pdf/objects/pdf-painter';
import { PdfResources } from '../../../engines/pdf/objects/pdf-resources';
import { formatPdfNumber } from '../../../engines/pdf/objects/pdf-syntax';
import { bakeDocument } from '../../baked-document';
import { nodeTypeWriters, pdfPaintWriters } from '../../export-hooks';
import type { TextShapes } from '../../text-outlines';
import { writeAsPicture } from './effect-pictures';
import { Flattening } from './flattening';
import { GraphicsStates, type Overprints } from './graphics-states';
import type { Look, PaintContext } from './paint-context';
import { pathOps, streamText } from './path-operators';
import { PdfColors, shadeName } from './pdf-colors';
import type { PdfWriterOptions } from './pdf-writer-options';
import { showPicture } from './pictures-of-nodes';
import { withPlatesOfTheirOwn } from './plate-names';
import { ShapeFonts } from './shape-fonts';
import { TextFonts } from './text-fonts';
import { wayOf } from './way-of';
import { writeApart } from './write-apart';
import { writeGroup } from './write-groups';
import { PdfPictures, writeImage } from './write-images';
import { writePath } from './write-paths';
import { writeText, writeTextStack } from './write-text';

type PdfNodeWriter = (painter: PdfPainter, context: PdfContext, node: Node) => void | Promise<void>;

/** Expands generated artwork for the PDF writer, except for paints that it can write directly. */
export function bakeForPdf(doc: DocumentView, areas?: readonly Rect[]): DocumentView {
  return bakeDocument(doc, { native: Object.keys(pdfPaintWriters), areas });
}

/**
 * Writes nodes of a document as operators, and adds the objects that they need. Nodes are written strictly
 * one after the other. Most are written synchronously; pictures are awaited.
 */
export class PdfFilePainter implements PdfPainter {
  /**
   * The document with expanded artwork. While an opacity mask is written, this is the document of the mask.
   */
  doc: DocumentView;
  /** The glyph shapes of its texts. */
  texts: TextShapes | null | undefined;
  readonly w: PdfFile;
  readonly options: PdfWriterOptions;
  readonly warnings = new Set<string>();
  /** Letters that became pictures, since no readable font has outlines for them. */
  readonly picturedLetters = new Set<string>();
  /** Whether the text that is being written already has a note. */
  isTextNoted = false;
  readonly colors: PdfColors;
  readonly states: GraphicsStates;
  readonly pictures: PdfPictures;
  readonly shapes: ShapeFonts;
  readonly fonts: TextFonts;
  /** Whether the file must not have transparency. */
  readonly isFlat: boolean;
  /** Replaces objects with pictures of everything visible in their place. */
  readonly scenes: Flattening | null;
  private readonly objects = new Map<string, number>();
  private readonly pause = timeSlices();

  constructor(doc: DocumentView, file: PdfFile, asked: PdfWriterOptions) {
    const spots = asked.spots && withPlatesOfTheirOwn(asked.spots, sentence => this.warnings.add(sentence));
    const options = { ...asked, spots };
    this.doc = doc;
    this.texts = options.texts;
    this.w = file;
    this.options = options;
    this.colors = new PdfColors(file, options);
    this.states = new GraphicsStates(file, options, this.warnings);
    this.pictures = new PdfPictures(this);
    this.shapes = new ShapeFonts(file);
    this.fonts = new TextFonts(file, this.shapes, options.embeddedFonts ?? 'all', this.warnings);
    const { flatten, pdfx, images } = options;
    this.isFlat = !!flatten || pdfx === 'x1a';
    const composes = this.colors.isCmyk && !this.isFlat;
    const look = flatten ?? (composes ? { balance: 1, ppi: images?.ppi ?? 300 } : null);
    this.scenes = look && new Flattening(this, look);
  }

  f(value: number): string {
    return formatPdfNumber(value);
  }

  get spaceRef(): string {
    return this.colors.spaceRef;
  }

  colorValues(color: string): number[] {
    return this.colors.colorValues(color);
  }

  pathOps(subpaths: readonly Subpath[]): string {
    return pathOps(subpaths);
  }

  extGState(
    fillOpacity: number,
    strokeOpacity: number,
    blendMode: BlendMode,
    node?: Overprints | null,
  ): number | null {
    return this.states.state(fillOpacity, strokeOpacity, blendMode, node);
  }

  pixelsXObject(image: RasterImage): Promise<number> {
    return this.pictures.object(image);
  }

  get colorKey(): string {
    const { shade, spaceRef } = this.colors;
    return shade ? shadeName(shade) : spaceRef;
  }

  async artwork(doc: DocumentView, ids: readonly string[], bounds: Rect): Promise<number | null> {
    const context = this.context({ cull: bounds });
    const { texts } = this;
    await this.within(doc, async () => {
      this.texts = await this.options.textsOf?.(this.doc, ids);
      await this.nodes(context, ids);
    }).finally(() => {
      this.texts = texts;
    });
    return this.form(context, bounds, null);
  }

  /** Adds an object and returns its number. Equal bodies share one object. */
  shared(body: string): number {
    return getOrMake(this.objects, body, () => this.w.add(body));
  }

  /**
   * Creates an empty content stream. The default `patternBase` is for forms, whose space is the document's.
   */
  context(
    { cull, clip }: Pick<PaintContext, 'cull' | 'clip'>,
    patternBase: Readonly<Matrix> = IDENTITY_MATRIX,
  ): PaintContext {
    return { ops: [], res: new PdfResources(this.colors.defaults), patternBase, cull, clip, chosen: {} };
  }

  /** Sets a graphics state, unless it is null. */
  use({ ops, res }: PaintContext, state: number | null): void {
    if (state !== null) ops.push(`/${res.name(res.ext, 'GS', state)} gs\n`);
  }

  isVisible(node: Node | null | undefined, { cull }: PaintContext): node is Node {
    if (!node || node.hidden) return false;
    const bounds = sharedBounds(this.doc, node, 'painted');
    return !!bounds && rectsIntersect(bounds, cull);
  }

  /** Writes a node with everything in it. Returns a promise only if something has to be awaited. */
  node(context: PaintContext, node: Node | null | undefined): void | Promise<void> {
    if (!this.isVisible(node, context)) return undefined;
    return this.scenes?.write(context, node) ?? this.artworkOf(context, node);
  }

  /** Writes a node with its transparency and effects. */
  artworkOf(context: PaintContext, node: Node): void | Promise<void> {
    const parts = this.options.overprint === 'simulate' ? partsByOverprint(node) : null;
    if (parts) {
      const [fill, stroke] = parts;
      const slow = this.artworkOf(context, fill);
      return slow ? slow.then(() => this.artworkOf(context, stroke)) : this.artworkOf(context, stroke);
    }
    if (wayOf(this, node, false) === 'picture')
      return writeAsPicture(this, context, node).then(isDone =>
        isDone ? undefined : writeApart(this, context, node),
      );
    if (isLaidApart(node)) return writeApart(this, context, node);
    const { opacity = 1, blendMode = 'normal' } = node;
    return this.content(context, node, { opacity, blendMode });
  }

  /** Writes nodes one after the other, and lets the page run in between. */
  async nodes(context: PaintContext, ids: readonly string[]): Promise<void> {
    for (const id of ids) {
      this.options.signal?.throwIfAborted();
      const slow = this.node(context, this.doc.get(id)) ?? this.pause();
      if (slow) await slow;
    }
  }

  /** Writes the content of a node, without its own opacity, mask and effects. */
  content(context: PaintContext, node: Node, look: Look): void | Promise<void> {
    switch (node.type) {
      case 'path':
      case 'compound':
        return writePath(this, context, node, look);
      case 'text':
        return writeText(this, context, node, look);
      case 'image':
        return writeImage(this, context, node, look);
      case 'group':
        return writeTextStack(this, context, node) ?? writeGroup(this, context, node);
      case 'layer':
        return writeGroup(this, context, node);
      default: {
        // Masks need other colors, which the writers of other features don't support.
        if (this.colors.shade) return showPicture(this, context, { ...node, ...look });
        const write = nodeTypeWriters.pdf[node.type] as PdfNodeWriter | undefined;
        return write?.(this, context, { ...node, ...look });
      }
    }
  }

  /**
   * Adds a content stream as a form; null if it is empty. As a group, it is composited as a whole, and
   * isolated unless `group` says otherwise. If `group` is null, its objects are drawn on the page one by one.
   */
  form(content: PaintContext, bounds: Rect, group: string | null = '/I true', space?: string): number | null {
    if (!content.ops.length) return null;
    const { x, y, w, h } = inflateRect(bounds, 2);
    const box = [x, y, x + w, y + h].map(value => this.f(value)).join(' ');
    const entries = ['/S /Transparency', `/CS ${space ?? this.colors.spaceRef}`, group].filter(Boolean);
    const resources = this.w.add(content.res.dict());
    return this.w.addStream(
      `/Type /XObject /Subtype /Form /BBox [${box}]${group === null ? '' : ` /Group << ${entries.join(' ')} >>`}` +
        ` /Resources ${resources} 0 R`,
      streamText(content.ops),
    );
  }

  /** Draws a form with a graphics state. */
  show(context: PaintContext, form: number, state: number | null): void {
    const { ops, res } = context;
    ops.push('q\n');
    this.use(context, state);
    ops.push(`/${res.name(res.xobject, 'Fm', form)} Do\nQ\n`);
  }

  /** Writes artwork of another document, such as a mask. Nothing else may be written at the same time. */
  async within(doc: DocumentView, write: () => Promise<void>): Promise<void> {
    const outer = this.doc;
    this.doc = bakeForPdf(doc);
    try {
      await write();
    } finally {
      this.doc = outer;
    }
  }
}
