import { sharedBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { ImageNode, LayerNode, Node, TextNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { shownLayers } from '../../../core/editor/export-region';
import { filledOutline } from '../../../core/geometry/filled-outline';
import type { Point, Rect, Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { hasBlendMode } from '../../../core/render/blend-modes';
import { isPaintedAsOne } from '../../../core/render/painted-as-one';
import { outlineStyle } from '../../../core/text/outlines-by-paint';
import { nodeArrowheadPaths } from '../../../engines/paint/arrowheads';
import { nodePaints, type PaintKey } from '../../../engines/paint/node-paints';
import { unbaked, unbakedLine } from '../../baked-document';
import { lineOfMask, strokedSubpaths } from './areas';
import type { ClippedArtwork } from './clip-artwork';
import type { JoinedTexts } from './join-letters';
import { uniqueName } from './names';

export interface DxfExportLayer {
  name: string;
  color: string;
  locked: boolean;
}

/** A color with its opacity, including that of all groups around the object. */
export interface DxfInk {
  color: string;
  opacity: number;
}

interface Item {
  layer: DxfExportLayer;
}

export interface ShapeItem extends Item {
  kind: 'shape';
  subpaths: Subpath[];
  /** The stroke, if a mask has cut it. */
  lines?: Point[][];
  fill: DxfInk | null;
  /** The filled outlines, if they differ from the stroked ones. */
  filled?: Subpath[];
  stroke: DxfInk | null;
  strokeWidth: number;
  dash?: readonly number[];
}

interface ImageItem extends Item {
  kind: 'image';
  node: ImageNode;
  opacity: number;
  /** The outlines in which the image is visible; null for the whole image. */
  clip: Point[][] | null;
}

interface TextItem extends Item {
  kind: 'text';
  node: TextNode;
  opacity: number;
}

/** An object to write into the drawing. */
export type DxfExportItem = ShapeItem | ImageItem | TextItem;

export interface ItemsToCollect {
  /** Absent means all nodes. */
  ids?: readonly string[];
  /** Only objects in this area are written, unless `ids` is given. */
  rect: Rect;
  clipped?: ClippedArtwork;
  outlines?: JoinedTexts;
  r12: boolean;
  /** Writes filled areas as hatches, not only as outlines. */
  fills: boolean;
  warn(sentence: string): void;
}

const DEEPEST = 64;

const WHOLE_ART = 'Clipping masks are not supported in DXF; clipped artwork was exported whole.';
const NO_IMAGES = 'Images need the AutoCAD 2000 format; they were left out of the Release 12 file.';
const LINKED_IMAGES = 'Linked images are not stored in the document and were left out of the DXF file.';
const BENT_IMAGES = 'Images inside envelopes were left out of the DXF file.';
const WHOLE_TEXT = 'Type inside clipping masks was exported unclipped.';
const BARE_LETTERS =
  'Lines around letters were left out of the DXF file. Convert text to outlines to keep them.';
const OPAQUE = 'Release 12 files hold no transparency; half-transparent artwork was exported opaque.';
const LEFT_OUT = 'Shadows, glows, blurs, blending modes and opacity masks were left out of the DXF file.';
const SOLID_FILLS = 'Gradient and pattern fills were exported as solid colors.';

/** Returns the visible objects of a baked document from bottom to top, and their layers. */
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
    for (const child of node.children)
      if ((ids?.has(id) || isAsked(child)) && isShown(child))
        collector.collect(view.get(child), 0, node.opacity ?? 1);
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

  /**
   * `around` is the opacity of all groups around a node, since only single objects have an opacity in the
   * format.
   */
  collect(node: Node | undefined, depth: number, around: number): void {
    if (!node || node.hidden || node.isSeams || depth > DEEPEST) return;
    const opacity = around * (node.opacity ?? 1);
    if (!opacity) return;
    if (hasBlendMode(node) || isPaintedAsOne(node)) this.options.warn(LEFT_OUT);
    if (node.type === 'image') this.image(node, opacity);
    else if (node.type === 'text') this.text(node, opacity);
    else if (node.type === 'path' || node.type === 'compound') this.shape(node, opacity);
    else if (node.type === 'warpedImage') this.options.warn(BENT_IMAGES);
    else {
      const isClip = node.type === 'group' && node.clip && node.children.length > 0;
      if (isClip && !this.options.clipped?.groups.has(node.id)) this.options.warn(WHOLE_ART);
      const children = (node.children?.slice(0, isClip ? -1 : undefined) ?? []).map(id => this.view.get(id));
      const before = this.items.length;
      for (const child of children) this.collect(child, depth + 1, opacity);
      if (children.some(child => child?.appearanceItem))
        for (const item of withoutRepeats(this.items.splice(before), this.options.fills))
          this.items.push(item);
      const line = isClip && lineOfMask(this.view.get(node.children.at(-1)!));
      if (line) this.collect(line, depth + 1, opacity);
    }
  }

  private image(node: ImageNode, opacity: number): void {
    const { r12, warn, clipped } = this.options;
    const isStored = /^data:/i.test(this.view.assets.get(node.asset)?.data ?? '');
    if (r12) warn(NO_IMAGES);
    else if (!isStored) warn(LINKED_IMAGES);
    else {
      const clip = clipped?.images.get(node.id) ?? null;
      if (!clip || clip.length) this.items.push({ kind: 'image', layer: this.layer, node, opacity, clip });
    }
  }

  private text(node: TextNode, opacity: number): void {
    const { clipped, outlines, warn } = this.options;
    const groups = outlines?.get(node.id);
    if (losesColors(node)) warn(SOLID_FILLS);
    if (clipped?.texts.has(node.id) && !groups?.every(({ lines }) => lines)) warn(WHOLE_TEXT);
    if (!groups) {
      if (node.stroke && node.strokeWidth) warn(BARE_LETTERS);
      this.items.push({ kind: 'text', layer: this.layer, node, opacity });
      return;
    }
    for (const group of groups) {
      const { subpaths, lines, filled, strokeWidth, lineArea } = group;
      const inks = { fill: inkOf(group.fill, opacity), stroke: inkOf(group.stroke, opacity) };
      const { dash } = outlineStyle(node, group);
      this.add({ subpaths, lines, filled, ...inks, strokeWidth, dash }, lineArea);
    }
  }

  private shape(node: Node, opacity: number): void {
    const { clipped, fills, warn } = this.options;
    if (losesColors(node)) warn(SOLID_FILLS);
    const { strokeWidth = 0, dash } = node;
    const fill = inkOf(node.fill, opacity);
    const stroke = strokeWidth > 0 ? inkOf(node.stroke, opacity) : null;
    const look = { fill, stroke, strokeWidth, dash };
    const { cut, united, lineArea } = clipped?.paths.get(node.id) ?? {};
    if (cut) {
      const hasArea = !!fill && cut.fill.length > 0;
      // Without fills, a clipped area gets a closed outline, along which machines can cut.
      const lines = hasArea && !fills ? undefined : cut.lines;
      this.add({ ...look, fill: hasArea ? fill : null, lines, subpaths: cut.fill }, lineArea);
    } else {
      const filled = united ?? rawSubpaths(this.view, node).map(filledOutline);
      this.add({ ...look, subpaths: strokedSubpaths(this.view, node), filled }, lineArea);
    }
    const arrowheads = stroke ? (cut?.arrowheads ?? nodeArrowheadPaths(unbakedLine(node))) : [];
    if (arrowheads.length) this.add({ subpaths: arrowheads, fill: stroke, stroke: null, strokeWidth: 0 });
  }

  /** Adds outlines. `lineArea` is the area of their stroke, if that is wider than any lineweight. */
  private add(shape: Omit<ShapeItem, 'kind' | 'layer'>, lineArea?: Subpath[]): void {
    const { fills, r12, warn } = this.options;
    const { fill, lines, strokeWidth } = shape;
    const area = fills && shape.stroke ? lineArea : undefined;
    const stroke = area || lines?.length === 0 ? null : shape.stroke;
    if (r12 && [fill, stroke].some(ink => ink && ink.opacity < 1)) warn(OPAQUE);
    const item = { kind: 'shape', layer: this.layer, strokeWidth } as const;
    if (fill || stroke) this.items.push({ ...shape, ...item, stroke });
    if (area?.length) this.items.push({ ...item, subpaths: area, fill: shape.stroke, stroke: null });
  }
}

/**
 * Removes repeated lines of an object with several paints, which consists of a copy for each. The topmost
 * copy with a color of its own for its lines is kept.
 */
function withoutRepeats(copies: readonly DxfExportItem[], fills: boolean): DxfExportItem[] {
  const lines = copies.map(copy => linesOf(copy, fills));
  const shown = new Map<string, DxfExportItem>();
  for (const [i, line] of lines.entries())
    if (line && (line.hasColor || !shown.has(line.outline))) shown.set(line.outline, copies[i]);
  return copies.filter((copy, i) => !lines[i] || shown.get(lines[i].outline) === copy);
}

/**
 * Returns what an item looks like apart from its color, if it is written as lines only: as a text, or as an
 * outline in a file without fills, along which machines cut.
 */
function linesOf(item: DxfExportItem, fills: boolean): { outline: string; hasColor: boolean } | null {
  if (item.kind === 'text') {
    const { text, x, y, transform, pathAnchors, fill } = item.node;
    return { outline: JSON.stringify([text, x, y, transform, pathAnchors]), hasColor: !!fill };
  }
  if (item.kind === 'image' || fills) return null;
  return { outline: JSON.stringify(item.lines ?? item.subpaths), hasColor: !!item.stroke };
}

/** Returns whether a paint with several colors is reduced to one, here or in the baked artwork. */
function losesColors(node: Node): boolean {
  const isMixed = (paint: Paint | null | undefined) => !!paint && paint.type !== 'solid';
  const source = unbaked(node);
  if (node.type === 'text') return [node, source].some(each => nodePaints(each).some(isMixed));
  const isLost = (key: PaintKey) => !!node[key] && (isMixed(node[key]) || isMixed(source[key]));
  return isLost('fill') || (!!node.strokeWidth && isLost('stroke'));
}

/** Returns the color for a paint; null if there is none or it is invisible. */
export function inkOf(paint: Paint | null | undefined, around: number): DxfInk | null {
  const color =
    paint?.type === 'solid' ? paint.color : paint && 'stops' in paint ? paint.stops[0]?.color : undefined;
  const opacity = around * (paint?.type === 'solid' ? (paint.opacity ?? 1) : 1);
  return color && opacity > 0 ? { color, opacity } : null;
}
