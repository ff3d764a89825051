import { sharedBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { ImageNode, LayerNode, Node, TextNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { shownLayers } from '../../../core/editor/export-region';
import { filledOutline } from '../../../core/geometry/filled-outline';
import type { Point, Rect, Subpath } from '../../../core/geometry/types';
import { isMasked } from '../../../core/live/mask-art';
import { rawSubpaths } from '../../../core/live/path-effects';
import { blendOperation } from '../../../core/render/blend-modes';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import { outlineStyle } from '../../../core/text/outlines-by-paint';
import { nodeArrowheadPaths } from '../../../engines/paint/arrowheads';
import { nodePaints, type PaintKey } from '../../../engines/paint/node-paints';
import { unbaked, unbakedLine } from '../../baked-document';
import type { LineEnds } from '../line-ends';
import { lineOfMask, strokedSubpaths } from './areas';
import { type ClippedNodes, type ClipRegion, reachesOut } from './clipped-view';
import { dotAt, fittedDashes, isDot, seenDashes } from './dashes';
import { polylineOf } from './flat-lines';
import type { JoinedTexts } from './join-letters';
import { wordLines } from './live-text';
import { uniqueName } from './names';
import { isCutTwice, isEngravedTwice, isSeenFill, liesOverWideLine } from './painted-copies';
import { areaMaskOf } from './see-through/area-masks';
import { type PaintedWhole, wholesAround } from './see-through/shares';
import { isShownWide, isWideLine } from './wide-lines';

export interface DxfExportLayer {
  name: string;
  color: string;
  locked: boolean;
}

/** A color with its opacity. */
export interface DxfInk {
  color: string;
  opacity: number;
}

interface Item {
  layer: DxfExportLayer;
  /** The half-transparent objects, groups and the layer around it, the outermost first. */
  within: readonly PaintedWhole[];
}

export interface ShapeItem extends Item {
  kind: 'shape';
  subpaths: Subpath[];
  /** The stroke, where it isn't the outline itself: cut by masks or into dashes. */
  lines?: Point[][];
  fill: DxfInk | null;
  /** What is filled, where it isn't the outline itself. */
  filled?: Subpath[];
  stroke: DxfInk | null;
  strokeWidth: number;
  /** Lineweights come in steps, and some programs show them as wide at any zoom; this stroke has to fit what lies beside it. */
  isExact?: boolean;
  dash?: readonly number[];
  dashOffset?: number;
  /** Absent where the stroke is drawn as any. */
  ends?: Partial<LineEnds>;
}

interface ImageItem extends Item {
  kind: 'image';
  node: ImageNode;
  /** Together with that of all around it; so of texts. */
  opacity: number;
  /** Whether it can have no transparent pixels. */
  isSolid: boolean;
  /** The outlines that it shows in; null for all of it. */
  clip: Point[][] | null;
}

export interface TextItem extends Item {
  kind: 'text';
  node: TextNode;
  opacity: number;
}

/** What becomes objects of a drawing. */
export type DxfExportItem = ShapeItem | ImageItem | TextItem;

export interface ItemsToCollect {
  /** Absent means everything. */
  ids?: readonly string[];
  /** Where nothing else is written, unless nodes are named. */
  rect: Rect;
  clipped?: ClippedNodes;
  outlines?: JoinedTexts;
  r12: boolean;
  /** Whether areas are written as such. */
  fills: boolean;
  warn(sentence: string): void;
}

type Within = readonly PaintedWhole[];

const DEEPEST = 64;

const WHOLE_ART = 'Clipping masks are not supported in DXF; clipped artwork was exported whole.';
const NO_IMAGES = 'Images need the AutoCAD 2000 format; they were left out of the Release 12 file.';
const LINKED_IMAGES = 'Linked images are not stored in the document and were left out of the DXF file.';
const BENT_IMAGES = 'Images inside envelopes were left out of the DXF file.';
const WHOLE_TEXT = 'Type inside clipping masks was exported unclipped.';
const BARE_LETTERS =
  'Lines around letters were left out of the DXF file. Convert text to outlines to keep them.';
const OPAQUE = 'Release 12 files hold no transparency; half-transparent artwork was exported opaque.';
export const LEFT_OUT =
  'Shadows, glows, blurs, blending modes and opacity masks were left out of the DXF file.';
export const WIDE_LINES =
  'Without solid hatches, wide lines can cover fills, reach out of masks and look darker where they cross.';
const SOLID_FILLS = 'Gradient and pattern fills were exported as solid colors.';

/** Lists what a baked document shows, from bottom to top, and the layers that it lies on. */
export function collectItems(
  view: DocumentView,
  options: ItemsToCollect,
): { layers: DxfExportLayer[]; items: DxfExportItem[] } {
  const names = new Set<string>();
  const layers: DxfExportLayer[] = [];
  const items: DxfExportItem[] = [];
  const ids = options.ids && new Set(options.ids);
  const isAsked = (id: string): boolean => !ids || ids.has(id) || !!view.get(id)?.children?.some(isAsked);
  const isShown = (id: string): boolean => {
    const bounds = sharedBounds(view, view.get(id), 'painted');
    return !!ids || !bounds || rectsIntersect(bounds, options.rect);
  };
  for (const id of shownLayers(view)) {
    const node = view.get(id) as LayerNode;
    const layer = {
      name: uniqueName(node.name, names),
      color: node.color || '#000000',
      locked: !!node.locked,
    };
    layers.push(layer);
    const collector = new LayerCollector(view, layer, items, options);
    const within = wholesAround(node, []);
    for (const child of node.children)
      if ((ids?.has(id) || isAsked(child)) && isShown(child)) collector.collect(view.get(child), 0, within);
  }
  return { layers, items };
}

class LayerCollector {
  private readonly view: DocumentView;
  private readonly layer: DxfExportLayer;
  private readonly items: DxfExportItem[];
  private readonly options: ItemsToCollect;

  constructor(view: DocumentView, layer: DxfExportLayer, items: DxfExportItem[], options: ItemsToCollect) {
    this.view = view;
    this.layer = layer;
    this.items = items;
    this.options = options;
  }

  collect(node: Node | undefined, depth: number, around: readonly PaintedWhole[]): void {
    if (!node || node.hidden || node.isSeams || depth > DEEPEST) return;
    const mask = this.options.fills ? areaMaskOf(this.view, node, (...art) => this.maskItems(...art)) : null;
    const within = wholesAround(node, around, mask);
    const opacity = within.reduce((product, whole) => product * whole.opacity, 1);
    if (!opacity) return;
    const isBlended = blendOperation(node.blendMode) !== 'source-over';
    if (activeRasterEffects(node) || isBlended || (isMasked(node) && !mask)) this.options.warn(LEFT_OUT);
    const isLive = node.type === 'text' && !this.options.outlines?.has(node.id);
    if (!this.options.fills && !isLive) {
      if (liesOverWideLine(this.view, node, this.options.r12)) this.options.warn(WIDE_LINES);
      if (isCutTwice(this.view, node, this.options.r12)) {
        if (isSeenFill(this.view, node)) this.maskEdges(node, opacity, within);
        return;
      }
    }
    if (node.type === 'image') this.image(node, opacity, within);
    else if (node.type === 'text') this.text(node, opacity, within);
    else if (node.type === 'path' || node.type === 'compound') this.shape(node, opacity, within);
    else if (node.type === 'warpedImage') this.options.warn(BENT_IMAGES);
    else {
      const isClip = node.type === 'group' && node.clip && node.children.length > 0;
      if (isClip && !this.options.clipped?.has(node.id)) this.options.warn(WHOLE_ART);
      const children = node.children?.slice(0, isClip ? -1 : undefined) ?? [];
      for (const id of children) this.collect(this.view.get(id), depth + 1, within);
      const line = isClip && lineOfMask(this.view.get(node.children.at(-1)!));
      if (line) this.collect(line, depth + 1, within);
    }
  }

  /** What an opacity mask shows; null where a notice would say that some of it can't be written. */
  private maskItems(art: DocumentView, root: string): DxfExportItem[] | null {
    const items: DxfExportItem[] = [];
    let isWhole = true;
    const warn = () => void (isWhole = false);
    const options = { rect: this.options.rect, r12: false, fills: true, warn };
    new LayerCollector(art, this.layer, items, options).collect(art.get(root), 0, []);
    return isWhole ? items : null;
  }

  private image(node: ImageNode, opacity: number, within: Within): void {
    const { r12, warn, clipped } = this.options;
    const { data = '' } = this.view.assets.get(node.asset) ?? {};
    const isStored = /^data:/i.test(data);
    const isSolid = /^data:image\/jpe?g/i.test(data);
    if (r12) warn(NO_IMAGES);
    else if (!isStored) warn(LINKED_IMAGES);
    else {
      const clip = clipped?.get(node.id)?.image ?? null;
      if (!clip || clip.length)
        this.items.push({ kind: 'image', layer: this.layer, within, node, opacity, isSolid, clip });
    }
  }

  private text(node: TextNode, opacity: number, within: Within): void {
    const { clipped, outlines, warn } = this.options;
    const groups = outlines?.get(node.id);
    if (losesColors(node)) warn(SOLID_FILLS);
    const mask = clipped?.get(node.id)?.mask;
    if (mask && !groups?.every(({ lines }) => lines)) warn(WHOLE_TEXT);
    if (!groups) {
      this.liveText(node, opacity, within);
      return;
    }
    for (const group of groups) {
      const { subpaths, lines, filled, strokeWidth } = group;
      const pen = outlineStyle(node, group);
      const area = this.options.fills ? group.lineArea : undefined;
      const inks = { fill: inkOf(group.fill, opacity), stroke: inkOf(group.stroke, opacity) };
      const dashes = { dash: seenDashes(pen), dashOffset: pen.dashOffset };
      const look = { ...inks, strokeWidth, ...dashes, ends: node, within };
      if (subpaths.length || lines?.length)
        this.add(subpaths, { filled, lines: area ? [] : lines, ...look }, mask);
      if (area?.length) this.add(area, { fill: look.stroke, stroke: null, strokeWidth: 0, within });
    }
  }

  private liveText(node: TextNode, opacity: number, within: Within): void {
    if (node.stroke && node.strokeWidth) this.options.warn(BARE_LETTERS);
    if (within.some(({ mask }) => mask)) this.options.warn(LEFT_OUT);
    if (isEngravedTwice(this.view, node, this.options.fills)) return;
    this.items.push({ kind: 'text', layer: this.layer, within, node, opacity });
    for (const { from, to, width, paint } of wordLines(node)) {
      const stroke = inkOf(paint, opacity);
      const ends = { strokeCap: 'butt' } as const;
      if (stroke) this.add([], { fill: null, stroke, strokeWidth: width, lines: [[from, to]], ends, within });
    }
  }

  private shape(node: Node, opacity: number, within: Within): void {
    const { clipped, warn } = this.options;
    const subpaths = rawSubpaths(this.view, node).filter(({ anchors }) => anchors.length > 1);
    if (!subpaths.length) return;
    if (losesColors(node)) warn(SOLID_FILLS);
    const strokeWidth = node.strokeWidth ?? 0;
    const look = {
      fill: inkOf(node.fill, opacity),
      stroke: strokeWidth > 0 ? inkOf(node.stroke, opacity) : null,
      strokeWidth,
      dash: seenDashes(node),
      dashOffset: node.dashOffset,
      ends: node,
      within,
    };
    const solid = { fill: look.stroke, stroke: null, strokeWidth: 0, within };
    const cut = clipped?.get(node.id);
    const area = this.options.fills ? cut?.lineArea : undefined;
    const filled = cut?.united;
    const pieces = area ? [] : (cut?.lines ?? fittedDashes(node));
    const lines = pieces?.filter(piece => !isDot(piece));
    // Many programs round the ends of lineweights, which old files lack: gaps between the dashes of wide lines would close.
    const isExact = !!lines && !this.options.r12 && isWideLine(node);
    if (cut?.lines) {
      const { fill } = cut;
      const dash = cut.isDashed ? undefined : look.dash;
      // Where a mask hides all of the line, the edge of what it leaves is the outline.
      const inks = { fill: fill?.length ? look.fill : null, stroke: pieces?.length ? look.stroke : null };
      if (fill?.length || lines?.length)
        this.add(fill ?? [], { ...look, ...inks, lines, isExact, dash }, cut.mask);
      if (!this.options.fills && inks.stroke && inks.fill) this.maskEdges(node, opacity, within);
    } else if (lines) this.add(subpaths, { ...look, filled, lines, isExact, dash: undefined }, cut?.mask);
    else if (!look.stroke) this.add(subpaths, { ...look, filled });
    else
      this.add(
        strokedSubpaths(this.view, node),
        { ...look, filled: filled ?? subpaths.map(filledOutline) },
        cut?.mask,
      );
    const dots = look.stroke && node.strokeCap === 'round' ? pieces?.filter(isDot) : null;
    for (const [at] of dots ?? []) this.add([dotAt(at, strokeWidth)], solid);
    const arrowheads = look.stroke ? (cut?.arrowheads ?? nodeArrowheadPaths(unbakedLine(node))) : [];
    for (const covered of [area, arrowheads]) if (look.stroke && covered?.length) this.add(covered, solid);
  }

  /** Closes the outline of an area along the masks that cut it. */
  private maskEdges(node: Node, opacity: number, within: Within): void {
    const edges = this.options.clipped?.get(node.id)?.edges?.();
    const fill = inkOf(node.fill, opacity);
    if (edges?.length && fill) this.add(edges, { fill, stroke: null, strokeWidth: 0, filled: edges, within });
  }

  private add(
    subpaths: Subpath[],
    look: Omit<ShapeItem, 'kind' | 'layer' | 'subpaths'>,
    mask?: ClipRegion,
  ): void {
    const { fills, r12, warn } = this.options;
    if (mask && !fills && isShownWide(look, r12)) {
      const lines = look.lines ?? subpaths.map(({ anchors, closed }) => polylineOf(anchors, closed));
      if (lines.some(line => reachesOut(line, look.strokeWidth, mask))) warn(WIDE_LINES);
    }
    const isClear = [look.fill, look.stroke].some(ink => ink && ink.opacity < 1);
    if (isClear && r12) warn(OPAQUE);
    this.items.push({ kind: 'shape', layer: this.layer, subpaths, ...look });
  }
}

/** Whether one color stands for the several of a paint, in the file or in the plain artwork that it is made of. */
function losesColors(node: Node): boolean {
  const isMixed = (paint: Paint | null | undefined) => !!paint && paint.type !== 'solid';
  const source = unbaked(node);
  if (node.type === 'text') return [node, source].some(each => nodePaints(each).some(isMixed));
  const isLost = (key: PaintKey) => !!node[key] && (isMixed(node[key]) || isMixed(source[key]));
  return isLost('fill') || (!!node.strokeWidth && isLost('stroke'));
}

/** The color that stands for a paint; null where there is none, or it can't be seen. */
export function inkOf(paint: Paint | null | undefined, around: number): DxfInk | null {
  const color =
    paint?.type === 'solid' ? paint.color : paint && 'stops' in paint ? paint.stops[0]?.color : undefined;
  const opacity = around * (paint?.type === 'solid' ? (paint.opacity ?? 1) : 1);
  return color && opacity > 0 ? { color, opacity } : null;
}
