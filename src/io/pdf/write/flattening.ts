import { isCanceled } from '../../../base/long-work';
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, intersectRect, rectsIntersect, unionRect } from '../../../core/bounds/rects';
import { MappedDocument } from '../../../core/document/derived-document';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { printedLayers } from '../../../core/editor/export-region';
import type { Rect } from '../../../core/geometry/types';
import { showsChildrenAsTheyAre } from '../../../core/render/child-table';
import { liesBeneath } from '../../../core/render/effect-table';
import { isLaidApart } from '../../../core/render/laid-apart';
import { strengthen } from '../../../core/render/layer-filters';
import { activeRasterEffects, onlyShadows } from '../../../core/render/raster-effects';
import { affordableScale, picturePieces } from '../../../raster/picture-pieces';
import { type ArtworkOnGround, drawRegion, type RenderOptions } from '../../../raster/render-region';
import { shownBoxes, shownParts } from '../../../raster/shown-boxes';
import { changedCopy } from '../../baked-document';
import { letsThrough } from './lets-through';
import type { PaintContext } from './paint-context';
import { rectOps } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PlateViews } from './pdf-writer-options';
import { wholePixels } from './pictures-of-nodes';
import { inksOf, pixelsOf, showInks } from './plate-pictures';
import { wayOf } from './way-of';

/** The maximum side of a picture that several objects share, in pixels. */
const LONGEST_SIDE = 6000;

/** A picture that replaces a transparent object, or several that overlap. */
interface FlatArea {
  rect: Rect;
  /** The last index in the paint order that the picture includes. */
  last: number;
  /** The topmost object. The picture is written in its place. */
  top: Node;
  /** The replaced objects, from bottom to top. */
  nodes: Node[];
  /**
   * An opaque object that only has shadows or glows beneath it. It is written unchanged above the picture.
   */
  object: Node | null;
  /**
   * The group that clips the objects or is composited separately. Objects in different groups don't share a
   * picture.
   */
  within: Node | null;
  /** The later area that this one was merged into. */
  joined?: FlatArea;
}

/** What a picture shows of a page. */
interface SceneContent {
  /** The last index in the paint order; absent means everything. */
  last?: number;
  /** The objects that the picture replaces; absent means the whole page. */
  nodes?: readonly Node[];
  /** An object of which only the shadows and glows are drawn. */
  bare?: Node | null;
}

/** How the pieces of a picture are drawn. */
interface Scene {
  /** The plates of the file; null if colors are converted as a whole. */
  plates: PlateViews | null;
  /** Returns the document, or a plate of it, with the content of the picture. */
  shown(view: DocumentView): DocumentView;
  lookOf(view: DocumentView): RenderOptions & { ids: readonly string[] };
  /** Reuses the results of an earlier file. */
  keep: typeof makeAnew;
  artwork: ArtworkOnGround;
}

interface PlacedObject {
  id: string;
  bounds: Rect | null;
}

/**
 * Replaces transparent objects with opaque pictures that include everything beneath them. Objects above stay
 * unchanged.
 */
export class Flattening {
  private readonly painter: PdfFilePainter;
  private readonly ppi: number;
  /** Whether whole pages become pictures. */
  readonly flattensPages: boolean;
  private order: Map<string, number> | null = null;
  private readonly areas = new Map<Node, FlatArea>();
  private readonly places = new WeakMap<DocumentView, ReadonlyMap<string, number>>();
  private readonly objects = new WeakMap<DocumentView, readonly PlacedObject[]>();

  constructor(painter: PdfFilePainter, { balance, ppi }: { balance: number; ppi: number }) {
    this.painter = painter;
    this.ppi = ppi || 300;
    this.flattensPages = balance <= 0;
  }

  /**
   * Writes the picture that replaces a node, if the node is the topmost one in it. Returns undefined for a
   * node that isn't replaced.
   */
  write(context: PaintContext, node: Node): Promise<void> | undefined {
    let area = this.areas.get(node);
    if (!area) return undefined;
    while (area.joined) area = area.joined;
    return area.top === node ? this.writeArea(context, area) : Promise.resolve();
  }

  private async writeArea(context: PaintContext, area: FlatArea): Promise<void> {
    const { last, nodes, object } = area;
    const shown = intersectRect(area.rect, context.cull);
    if (!shown) return;
    try {
      await this.rasterArea(context, shown, { last, nodes, bare: object });
    } catch (error) {
      if (isCanceled(error)) throw error;
      // Write the objects themselves instead. Their writers warn about transparency that the file can't have.
      console.warn(error);
      for (const node of nodes) await this.painter.artworkOf(context, node);
      return;
    }
    if (object) await this.painter.artworkOf(context, object);
  }

  /**
   * Writes a picture of a part of the page as it looks, up to index `last` in the paint order. It covers
   * little more than `nodes`, and nothing else if the file may have transparency, so that everything around
   * them keeps its inks and sharp text. Only the shadows and glows of the object `bare` are drawn.
   */
  async rasterArea(context: PaintContext, area: Rect, content: SceneContent = {}): Promise<void> {
    const { doc, options } = this.painter;
    const scale = affordableScale(area, this.ppi / 72);
    const scene = this.sceneOf(area, scale, content);
    const own = content.nodes?.map(({ id }) => id);
    for (const rect of picturePieces(wholePixels(area, scale), scale)) {
      options.signal?.throwIfAborted();
      const drawOwn = () => drawRegion(scene.shown(doc), rect, { scale, ids: own!, isPreview: true });
      if (!own) await this.writePiece(context, scene, rect);
      else if (!options.flatten) await this.writePiece(context, scene, rect, await drawOwn());
      else {
        const { clip, parts } = await scene.keep(`clip ${rect.x} ${rect.y}`, async () =>
          shownOf(await drawOwn(), rect, scale),
        );
        if (!clip) continue;
        context.ops.push('q\n', clip);
        try {
          for (const part of parts) await this.writePiece(context, scene, part);
        } finally {
          context.ops.push('Q\n');
        }
      }
    }
  }

  private sceneOf(area: Rect, scale: number, { last, nodes, bare }: SceneContent): Scene {
    const { doc, options } = this.painter;
    const ids = options.ids ?? printedLayers(doc);
    const shown = (view: DocumentView) => (bare ? withShadowsAlone(view, bare) : view);
    const lookOf = (view: DocumentView) => ({
      scale,
      upTo: nodes?.at(-1)?.id,
      ids: this.seenIn(view, ids, inflateRect(area, 4 / scale)),
      isPreview: true,
      leafFilter: last === undefined ? null : (id: string) => this.placeIn(view, ids, id) <= last,
    });
    const plates = this.plates();
    const parts = [...(bare ? [bare] : []), ...(nodes ?? [])];
    const keep = plates ? this.keeperOf(area, last ?? Number.POSITIVE_INFINITY, parts) : makeAnew;
    return { plates, shown, lookOf, keep, artwork: { ...lookOf(doc), doc: shown(doc) } };
  }

  /** Writes a piece of a picture, only where `cover` is visible if given. Clears `cover`. */
  private async writePiece(
    context: PaintContext,
    { plates, shown, lookOf, keep, artwork }: Scene,
    rect: Rect,
    cover?: HTMLCanvasElement,
  ): Promise<void> {
    const { doc, options, pictures } = this.painter;
    const { overprint } = options;
    if (plates) {
      const draw = async (plate: DocumentView, background: string) => {
        const look = { overprint: overprint !== 'discard', addsWhite: true, background, artwork };
        return pixelsOf(await drawRegion(shown(plate), rect, { ...lookOf(plate), ...look }));
      };
      const inks = await keep(`inks ${rect.x} ${rect.y}`, () => inksOf(this.painter, plates, draw));
      await showInks(this.painter, context, rect, inks, cover && pixelsOf(strengthen(strengthen(cover))));
      return;
    }
    const canvas = await drawRegion(shown(doc), rect, {
      ...lookOf(doc),
      // Without flattening, the picture has to show how inks overprint those beneath, which it covers.
      overprint: options.flatten ? overprint === 'simulate' : overprint !== 'discard',
      background: options.background ?? '#ffffff',
      artwork,
    });
    if (cover) keepWhere(canvas, cover);
    await pictures.show(context, canvas, rect);
  }

  /** Returns a function that reuses results of an earlier file if this part of the page looks the same. */
  private keeperOf(area: Rect, last: number, parts: readonly Node[]): typeof makeAnew {
    const { doc, options } = this.painter;
    const { keptPictures } = options;
    if (!keptPictures) return makeAnew;
    const order = this.paintIndex();
    const look = keptPictures.lookOf(doc, area, {
      ids: options.ids ?? printedLayers(doc),
      isDrawn: id => (order.get(id) ?? 0) <= last,
      parts: parts.map(({ id }) => id),
    });
    return look === null ? makeAnew : (what, make) => keptPictures.get(`${what} ${look}`, make);
  }

  /** Returns the plates for drawing pictures; null if their colors are converted as a whole. */
  private plates(): PlateViews | null {
    const { doc, options, colors } = this.painter;
    return options.plates && colors.isCmyk && !colors.shade ? options.plates(doc, colors.press) : null;
  }

  /**
   * Finds the objects of a page that have to be flattened. Overlapping ones share a picture, which saves most
   * of the time.
   */
  begin(page: Rect): void {
    const { doc, options } = this.painter;
    this.areas.clear();
    if (this.flattensPages) return;
    const found: FlatArea[] = [];
    const visit = (node: Node, within: Node | null): void => {
      const rect = node.hidden ? null : sharedBounds(doc, node, 'painted');
      if (!rect || !rectsIntersect(rect, page)) return;
      if (wayOf(this.painter, node, true) === 'scene') {
        const object = objectOnShadow(this.painter, node);
        const area: FlatArea = { rect, last: this.lastIn(node), top: node, nodes: [node], within, object };
        this.areas.set(node, area);
        // An object that is written above its picture can't be part of a later picture.
        if (!object) this.join(found, area);
      } else if (node.type !== 'compound') {
        const clips = node.type === 'group' && node.clip;
        const members = childRecords(doc, node);
        // A group that is composited separately is cut off at its bounds, which would crop other objects in
        // the same picture.
        const around = clips || isLaidApart(node) ? node : within;
        // The clipping path itself isn't drawn.
        for (const child of clips ? members.slice(0, -1) : members) visit(child, around);
      }
    };
    for (const id of options.ids ?? printedLayers(doc)) {
      const node = doc.get(id);
      if (node) visit(node, null);
    }
  }

  /**
   * Returns the objects that may be visible in an area, without the layers and groups that contain them.
   * Otherwise, each of thousands of small pictures would search whole layers.
   */
  private seenIn(view: DocumentView, ids: readonly string[], area: Rect): string[] {
    const { doc } = this.painter;
    let objects = this.objects.get(view);
    if (!objects) {
      const objectsOf = (id: string): PlacedObject[] => {
        const node = view.get(id);
        if (!node || node.hidden) return [];
        const isHolder = showsChildrenAsTheyAre(node) && !(node.type === 'group' && node.clip);
        if (isHolder) return node.children!.flatMap(objectsOf);
        // Objects have the same place on all plates, so measure them only once, in the document.
        const own = doc.get(id);
        return [{ id, bounds: sharedBounds(own ? doc : view, own ?? node, 'painted') }];
      };
      this.objects.set(view, (objects = ids.flatMap(objectsOf)));
    }
    // Keep objects without bounds, so that drawing them reports the problem.
    return objects.flatMap(({ id, bounds }) => (!bounds || rectsIntersect(bounds, area) ? id : []));
  }

  /**
   * Returns the paint-order index of a node in a view. Nodes that were generated from an object share its
   * index.
   */
  private placeIn(view: DocumentView, ids: readonly string[], id: string): number {
    return this.paintIndex().get(id) ?? this.placesIn(view, ids).get(id)!;
  }

  private placesIn(view: DocumentView, ids: readonly string[]): ReadonlyMap<string, number> {
    let places = this.places.get(view);
    if (places) return places;
    this.places.set(view, (places = new Map()));
    const visit = (id: string, around: number): void => {
      const place = this.paintIndex().get(id) ?? around;
      (places as Map<string, number>).set(id, place);
      for (const child of view.get(id)?.children ?? []) visit(child, place);
    };
    for (const id of ids) visit(id, 0);
    return places;
  }

  /**
   * Adds an area above the others. Merges it with areas that it overlaps, then with those that the result
   * overlaps.
   */
  private join(found: FlatArea[], area: FlatArea): void {
    for (let i = found.length - 1; i >= 0; i--) {
      const other = found[i];
      if (other.within !== area.within || !rectsIntersect(other.rect, area.rect)) continue;
      const rect = unionRect(other.rect, area.rect)!;
      const size = ({ w, h }: Rect) => w * h;
      // A large picture that is mostly empty would cost more than two small ones.
      if (size(rect) > size(other.rect) + size(area.rect)) continue;
      if ((Math.max(rect.w, rect.h) * this.ppi) / 72 > LONGEST_SIDE) continue;
      area.rect = rect;
      area.nodes = [...other.nodes, ...area.nodes];
      other.joined = area;
      found.splice(i, 1);
      i = found.length;
    }
    found.push(area);
  }

  private lastIn(node: Node): number {
    const { doc } = this.painter;
    let last = this.paintIndex().get(node.id) ?? 0;
    doc.walk(each => {
      last = Math.max(last, this.paintIndex().get(each.id) ?? 0);
    }, node.id);
    return last;
  }

  private paintIndex(): Map<string, number> {
    if (this.order) return this.order;
    const { doc, options } = this.painter;
    this.order = new Map();
    for (const id of options.ids ?? printedLayers(doc))
      doc.walk(node => {
        this.order!.set(node.id, this.order!.size);
      }, id);
    return this.order;
  }
}

/** Returns a view in which an object shows only the shadows and glows beneath it. */
function withShadowsAlone(view: DocumentView, { id }: Node): DocumentView {
  return new MappedDocument(view, node => (node.id === id ? onlyShadows(node) : node));
}

/** Calls `make` without caching the result. */
const makeAnew = <T>(_what: string, make: () => Promise<T>): Promise<T> => make();

/** Returns an object without the shadows and glows beneath it; null if it would still need transparency. */
function objectOnShadow(painter: PdfFilePainter, node: Node): Node | null {
  const effects = activeRasterEffects(node);
  if (!effects?.every(liesBeneath)) return null;
  const object = changedCopy(node, { effects: node.effects!.filter(effect => !liesBeneath(effect)) });
  return letsThrough(painter, object) ? null : object;
}

/**
 * Returns operators that clip to the visible pixels of a picture, and the rectangles that contain them.
 * `clip` is empty if nothing is visible. Clears the picture.
 */
function shownOf(
  picture: HTMLCanvasElement,
  { x, y }: Rect,
  scale: number,
): { clip: string; parts: readonly Rect[] } {
  const { width, height } = picture;
  const boxes = shownBoxes(picture.getContext('2d')!.getImageData(0, 0, width, height));
  // Frees the bitmap's memory at once.
  picture.width = picture.height = 0;
  const onPage = (box: Rect): Rect => ({
    x: x + box.x / scale,
    y: y + box.y / scale,
    w: box.w / scale,
    h: box.h / scale,
  });
  const clip = boxes.length ? `${boxes.map(box => rectOps(onPage(box))).join('')}W n\n` : '';
  return { clip, parts: shownParts(width, height, boxes).map(onPage) };
}

/** Erases a picture where `shown` is transparent. Clears `shown`. */
function keepWhere(picture: HTMLCanvasElement, shown: HTMLCanvasElement): void {
  strengthen(shown);
  const context = picture.getContext('2d')!;
  context.resetTransform();
  context.globalCompositeOperation = 'destination-in';
  context.drawImage(shown, 0, 0);
  // Frees the bitmap's memory at once.
  shown.width = shown.height = 0;
}
