import type { OnProgress } from '../../../base/long-work';
import { nextTask, timeSlices } from '../../../base/time-slices';
import { withBleed } from '../../../core/bounds/bleed';
import { visualBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import { createGroup, createPath } from '../../../core/document/create-node';
import type { Asset, Node, Sides } from '../../../core/document/node';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Rect } from '../../../core/geometry/types';
import { needsPaper } from '../../../core/render/paper-matters';
import { outputIntentSpace } from '../../../engines/pdf/objects/color-spaces';
import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';
import { PdfReadError } from '../../../engines/pdf/objects/values';
import { canListLocalFonts, localFontFamilies } from '../../../engines/type/fonts/catalog';
import type { ImportedDocument } from '../../../files/imported-document';
import { fileInfoOf } from '../../../files/info/file-info';
import { documentFromImport, placeResultFromImport } from '../../import-document';
import { ImportTreeBuilder } from '../../import-tree/import-tree-builder';
import type { ImportLayer, ImportTree, PlaceResult } from '../../import-types';
import { PdfContentInterpreter } from './content-interpreter';
import { showAsBlackInk } from './gray-pictures';
import { pdfImageAssets } from './image-assets';
import type { Work } from './operators';
import { pageBleed, pageMatrix } from './page-matrix';

/** How text is imported. `auto` converts text to outlines if its font isn't available. */
export type PdfTextMode = 'auto' | 'outlines' | 'text';

export interface PdfReadOptions {
  /** The available font families. */
  families?: readonly string[];
  textMode?: PdfTextMode;
  /** Stops the import, even in the middle of a page. */
  signal?: AbortSignal;
}

export interface OpenPagesOptions extends PdfReadOptions {
  /** Zero-based page indexes. All pages if absent or empty. */
  pages?: readonly number[];
  /** The page box that becomes the artboard. */
  box?: 'trim' | 'crop';
  /** The minimum distance between artboards, in points. Pages with more bleed are further apart. */
  gap?: number;
  name?: string;
  onProgress?: OnProgress;
}

export interface PlacePageOptions extends PdfReadOptions {
  /** The zero-based page index. */
  page?: number;
  /** One of `PDF_CROP_BOXES`. */
  crop?: string;
}

/** The page boxes that can be placed, with their labels. */
export const PDF_CROP_BOXES: readonly [value: string, label: string][] = [
  ['bounding', 'Bounding Box (artwork)'],
  ['art', 'Art Box'],
  ['crop', 'Crop Box'],
  ['trim', 'Trim Box'],
  ['bleed', 'Bleed Box'],
  ['media', 'Media Box'],
];

const NO_BLEED: Sides = { top: 0, bottom: 0, left: 0, right: 0 };

/** How long the import may block the page at a time, in milliseconds. */
const SLICE = 12;

function pdfDocumentOf(source: PdfDocument | Uint8Array): PdfDocument {
  return source instanceof PdfDocument ? source : new PdfDocument(source);
}

/** Imports pages as a document with one artboard for each, side by side. */
export async function importPdfPages(
  source: PdfDocument | Uint8Array,
  { pages: chosen = [], box = 'trim', gap: least = 36, name, onProgress, ...options }: OpenPagesOptions = {},
): Promise<ImportedDocument> {
  const doc = pdfDocumentOf(source);
  const pages = chosen.length ? chosen.flatMap(index => doc.pages[index] ?? []) : doc.pages;
  const reading = new PageReading(doc, options);
  const artboards: (Rect & { name: string })[] = [];
  const bleeds = pages.map(page => (box === 'trim' ? pageBleed(page) : NO_BLEED));
  const most = (side: keyof Sides) => Math.max(0, ...bleeds.map(bleed => bleed[side]));
  const bleed = { top: most('top'), bottom: most('bottom'), left: most('left'), right: most('right') };
  const gap = Math.max(least, ...Object.values(bleed).map(side => 2 * side));
  let x = 0;
  for (const [i, page] of pages.entries()) {
    options.signal?.throwIfAborted();
    const area = { x, y: 0, ...page.size(box) };
    artboards.push({ ...area, name: doc.pages.length > 1 ? `Page ${page.index + 1}` : 'Artboard 1' });
    try {
      const limits = { area, beyond: gap / 2, frame: withBleed({ bleed: bleeds[i] }, area) ?? area };
      await reading.read(page, box, x, pages.length > 1 ? limits : undefined);
    } catch (error) {
      if (error instanceof PdfReadError || options.signal?.aborted) throw error;
      reading.it.warn(`Page ${page.index + 1} could not be read completely.`);
    }
    x += area.w + gap;
    onProgress?.((i + 1) / (pages.length + 1));
    await nextTask();
  }
  const tree = await reading.finish();
  await nextTask();
  const artboard = artboards[0] ?? { x: 0, y: 0, w: 612, h: 792 };
  const opened = documentFromImport({
    ...tree,
    artboard,
    bleed,
    name: name || doc.title || 'Untitled',
    about: aboutFile(doc),
    ...(artboards.length && { artboards }),
  });
  onProgress?.(1);
  return opened;
}

/**
 * Isolates artwork that blends. In PDF, a page blends by itself before it lies on paper; here, paper is
 * always beneath the artwork.
 */
function apartFromPaper({ layers, nodes }: Pick<ImportTree, 'layers' | 'nodes'>): ImportLayer[] {
  const [layer, ...others] = layers;
  if (!layer || others.length || ![...nodes.values()].some(needsPaper)) return layers;
  return [{ ...layer, own: { ...layer.own, isolate: true } }];
}

/** Returns the file's metadata for File Info; undefined if it has none. */
function aboutFile(doc: PdfDocument): ImportTree['about'] {
  const info = fileInfoOf({
    title: doc.about('Title'),
    author: doc.about('Author'),
    description: doc.about('Subject'),
    keywords: doc.about('Keywords'),
  });
  return Object.keys(info).length ? { info } : undefined;
}

/** Imports a page for placing, cropped to one of its boxes. */
export async function importPdfPage(
  source: PdfDocument | Uint8Array,
  { page: index = 0, crop = 'bounding', ...options }: PlacePageOptions = {},
): Promise<PlaceResult> {
  const doc = pdfDocumentOf(source);
  const page = doc.pages[Math.max(0, Math.min(doc.pages.length - 1, index))];
  const reading = new PageReading(doc, options);
  const box = crop === 'bounding' ? 'crop' : crop;
  await reading.read(page, box);
  const area = { x: 0, y: 0, ...page.size(box) };
  const tree = await reading.finish();
  const placed = placeResultFromImport({ ...tree, artboard: area }, { keepsHidden: true });
  const { subtree, bounds } = placed;
  if (crop === 'bounding' || !subtree || !bounds) return placed;
  if (isWithin(bounds, area, 0.01)) return { ...placed, bounds: area };
  const [root, ...others] = subtree.nodes;
  const clip = frameOf(area);
  const group = createGroup([root.id, clip.id], { clip: true });
  const nodes = [group, { ...root, parent: group.id }, ...others, { ...clip, parent: group.id }] as Node[];
  return { ...placed, subtree: { root: group.id, nodes }, bounds: area };
}

/** Artwork that reaches more than `beyond` points outside `area` is clipped to `frame`. */
interface Limits {
  area: Rect;
  beyond: number;
  frame: Rect;
}

/** Reads pages one after the other into a single tree. */
class PageReading {
  readonly it: PdfContentInterpreter;
  private readonly doc: PdfDocument;
  private readonly builder = new ImportTreeBuilder({ keepsOrder: true });
  private readonly assets = new Map<string, Asset>();
  private readonly pause = timeSlices(SLICE);
  private readonly signal?: AbortSignal;

  constructor(doc: PdfDocument, { signal, ...options }: PdfReadOptions) {
    this.doc = doc;
    this.signal = signal;
    this.it = new PdfContentInterpreter(doc, { ...options, builder: this.builder });
  }

  async read(page: PdfPage, box: string, dx = 0, limits?: Limits): Promise<void> {
    const { it, builder, signal } = this;
    const before = new Map(builder.layers.map(layer => [layer, layer.ids.length]));
    const base = pageMatrix(page, page.box(box), dx);
    try {
      await runWork(it.renderPage(page, base), this.pause, signal);
    } finally {
      // Pack pictures after each page, since decoded pictures of a whole book would fill the memory.
      if (!signal?.aborted) await pdfImageAssets(it.images, this.assets);
    }
    if (!limits) return;
    for (const layer of builder.layers) {
      const first = before.get(layer) ?? 0;
      layer.ids = [...layer.ids.slice(0, first), ...this.cutOff(layer.ids.slice(first), limits)];
    }
  }

  async finish(): Promise<ImportTree> {
    const { it, builder, doc, assets } = this;
    const tree = builder.finish();
    const artwork = tree.nodes.values();
    const isForPress =
      outputIntentSpace(doc)?.n === 4 ? !it.colors.isOfLight(artwork) : it.colors.isOfInks(artwork);
    if (isForPress) {
      it.colors.grayIsBlackInk();
      await showAsBlackInk(it.grayPictures, assets);
    }
    return {
      ...tree,
      layers: it.isOnPaper ? tree.layers : apartFromPaper(tree),
      assets,
      patterns: it.patterns,
      spots: [...it.colors.spots.values()],
      artboard: { x: 0, y: 0, w: 612, h: 792 },
      warnings: collectImportWarnings(it, doc),
      ...(isForPress && { colorMode: 'CMYK' }),
    };
  }

  /**
   * Clips artwork that reaches far outside the page, since it would cover the next one. Omits artwork that is
   * entirely outside, such as printer's marks.
   */
  private cutOff(ids: readonly string[], { area, beyond, frame }: Limits): string[] {
    const { builder } = this;
    const kept: string[] = [];
    let cut: string[] = [];
    const close = (): void => {
      if (cut.length)
        kept.push(builder.add(createGroup([...cut, builder.add(frameOf(frame))], { clip: true })));
      cut = [];
    };
    for (const id of ids) {
      const bounds = visualBounds(builder.view, builder.nodes.get(id));
      if (bounds && !isWithin(bounds, area, beyond)) {
        if (rectsIntersect(bounds, frame)) cut.push(id);
      } else {
        close();
        kept.push(id);
      }
    }
    close();
    return kept;
  }
}

/** Returns the warnings of an import as sentences. */
function collectImportWarnings(it: PdfContentInterpreter, doc: PdfDocument): string[] {
  const { substituted, outlinedFonts, missing } = it.text;
  const list = (before: string, fonts: ReadonlySet<string>) => {
    const names = [...fonts];
    const more = names.length > MOST_NAMES ? '...' : '';
    return names.length ? [`${before} ${names.slice(0, MOST_NAMES).join(', ')}${more}.`] : [];
  };
  return [
    ...(doc.repaired ? ['The PDF was damaged and has been repaired; check the artwork.'] : []),
    ...it.warnings,
    ...list('Fonts that are not available were substituted:', substituted),
    ...list('Text in fonts that are not available was converted to outlines:', outlinedFonts),
    ...list('Text could not be read, since its fonts are missing or damaged:', missing),
    ...(substituted.size + outlinedFonts.size && canListLocalFonts() && !localFontFamilies().length
      ? ['To use installed fonts, choose Show Local Fonts in the list of fonts and open the file again.']
      : []),
  ];
}

/** How many fonts a warning lists. */
const MOST_NAMES = 6;

/** Runs a generator to its end. Awaits the promises that it yields, and lets the page run in between. */
export async function runWork(
  work: Work,
  pause: () => Promise<void> | undefined,
  signal?: AbortSignal,
): Promise<void> {
  let step = work.next();
  while (!step.done) {
    signal?.throwIfAborted();
    try {
      const wait = step.value ?? pause();
      if (wait) await wait;
    } catch (error) {
      step = work.throw(error);
      continue;
    }
    step = work.next();
  }
}

function isWithin({ x, y, w, h }: Rect, area: Rect, beyond: number): boolean {
  return (
    x >= area.x - beyond &&
    y >= area.y - beyond &&
    x + w <= area.x + area.w + beyond &&
    y + h <= area.y + area.h + beyond
  );
}

function frameOf({ x, y, w, h }: Rect): Node {
  const anchors = roundedRectAnchors(x, y, w, h);
  return createPath(anchors, true, { fill: null, stroke: null });
}
