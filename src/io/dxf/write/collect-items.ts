import { sharedBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import { isPathOrCompound } from '../../../core/document/appearance';
import { clippingPathId } from '../../../core/document/clipping-path';
import type { DocumentView } from '../../../core/document/document-view';
import type {
  CompoundNode,
  ImageNode,
  LayerNode,
  Node,
  PathNode,
  StyleFields,
  TextNode,
} from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { shownLayers } from '../../../core/editor/export-region';
import type { Matrix, Point, Rect, Subpath } from '../../../core/geometry/types';
import { hasBlendMode } from '../../../core/render/blend-modes';
import { isPaintedAsOne } from '../../../core/render/painted-as-one';
import { outlineStyle } from '../../../core/text/outlines-by-paint';
import { strokeEngineParams } from '../../../engines/geometry/stroke-params';
import { nodeArrowheadPaths } from '../../../engines/paint/arrowheads';
import { dashPatternOf } from '../../../engines/paint/dash-alignment';
import { nodePaints, type PaintKey } from '../../../engines/paint/node-paints';
import { unbaked, unbakedLine } from '../../baked-document';
import type { TextOutlines } from '../../text-outlines';
import { areaOf, lineOfMask, strokeArea, strokedSubpaths } from './areas';
import { type ClipRegion, clipRegion, type Outlines, visibleOutlines } from './clip-region';
import { isBeyondWeights } from './lineweights';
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

/** The paints of a shape. */
interface Look {
  fill: DxfInk | null;
  stroke: DxfInk | null;
  strokeWidth: number;
  dash?: readonly number[];
}

export interface ShapeItem extends Item, Look {
  kind: 'shape';
  /** The outlines of the fill. */
  subpaths: Subpath[];
  /** The outlines of the stroke. */
  lines: Subpath[];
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
  /** Texts to write as outlines. */
  outlines?: TextOutlines;
  r12: boolean;
  /** Writes filled areas as hatches, not only as outlines. */
  fills: boolean;
  /** Awaited before each object. */
  pause(): Promise<void> | undefined;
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
const OVERLAPS = 'Overlapping outlines could not be joined; machines would cut them where they meet.';
const SOLID_FILLS = 'Gradient and pattern fills were exported as solid colors.';

/** Returns the visible objects of a baked document from bottom to top, and their layers. */
export async function collectItems(
  view: DocumentView,
  options: ItemsToCollect,
): Promise<{ layers: DxfExportLayer[]; items: DxfExportItem[] }> {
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
        await collector.collect(view.get(child), 0, node.opacity ?? 1, null);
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
   * The format has neither groups with an opacity nor clipping masks. Single objects get the opacity `around`
   * them and are cut to the `region` that the masks around them leave visible.
   */
  async collect(
    node: Node | undefined,
    depth: number,
    around: number,
    region: ClipRegion | null,
  ): Promise<void> {
    if (!node || node.hidden || node.isSeams || depth > DEEPEST) return;
    const opacity = around * (node.opacity ?? 1);
    if (!opacity) return;
    const { view, items, options } = this;
    await options.pause();
    if (hasBlendMode(node) || isPaintedAsOne(node)) options.warn(LEFT_OUT);
    if (node.type === 'image') this.image(node, opacity, region);
    else if (node.type === 'text') await this.text(node, opacity, region);
    else if (isPathOrCompound(node)) await this.path(node, opacity, region);
    else if (node.type === 'warpedImage') options.warn(BENT_IMAGES);
    else {
      const mask = view.get(clippingPathId(node) ?? '');
      const inner = mask ? await clipRegion(view, mask, region).catch(() => null) : region;
      if (mask && !inner) options.warn(WHOLE_ART);
      const children = (node.children ?? []).filter(id => id !== mask?.id).map(id => view.get(id));
      const before = items.length;
      for (const child of children) await this.collect(child, depth + 1, opacity, inner ?? region);
      if (children.some(child => child?.appearanceItem))
        for (const item of withoutRepeats(items.splice(before), options.fills)) items.push(item);
      await this.collect(lineOfMask(mask), depth + 1, opacity, region);
    }
  }

  private image(node: ImageNode, opacity: number, region: ClipRegion | null): void {
    const { r12, warn } = this.options;
    const isStored = /^data:/i.test(this.view.assets.get(node.asset)?.data ?? '');
    if (r12) warn(NO_IMAGES);
    else if (!isStored) warn(LINKED_IMAGES);
    else if (!region || region.polygons.length)
      this.items.push({ kind: 'image', layer: this.layer, node, opacity, clip: region?.polygons ?? null });
  }

  private async text(node: TextNode, opacity: number, region: ClipRegion | null): Promise<void> {
    const { outlines, warn } = this.options;
    const groups = outlines?.get(node.id);
    if (losesColors(node)) warn(SOLID_FILLS);
    if (!groups) {
      if (region) warn(WHOLE_TEXT);
      if (node.stroke && node.strokeWidth) warn(BARE_LETTERS);
      this.items.push({ kind: 'text', layer: this.layer, node, opacity });
      return;
    }
    for (const group of groups) {
      const { subpaths, stretch } = group;
      const style = outlineStyle(node, group);
      const letters = { area: { subpaths, filled: true }, lines: subpaths };
      await this.add(letters, lookOf(group, style.dash, opacity), region, strokeEngineParams(style), stretch);
    }
  }

  private async path(
    node: PathNode | CompoundNode,
    opacity: number,
    region: ClipRegion | null,
  ): Promise<void> {
    if (losesColors(node)) this.options.warn(SOLID_FILLS);
    const look = lookOf(node, node.dash, opacity);
    const outlines = { area: areaOf(this.view, node), lines: strokedSubpaths(this.view, node) };
    await this.add(outlines, look, region, strokeEngineParams(node, dashPatternOf(node)));
    if (look.stroke) await this.addArea(nodeArrowheadPaths(unbakedLine(node)), look.stroke, region);
  }

  /** Adds outlines. A stroke that is wider than any lineweight becomes an area. */
  private async add(
    { area, lines }: Outlines,
    look: Look,
    region: ClipRegion | null,
    pen: readonly number[] = [],
    stretch?: Matrix,
  ): Promise<void> {
    const { fills, r12, warn } = this.options;
    const whole = { area: look.fill ? area : { ...area, subpaths: [] }, lines };
    const shown = await visibleOutlines(whole, region, fills).catch(() => {
      warn(region ? WHOLE_ART : OVERLAPS);
      return whole;
    });
    const isWide = fills && !!look.stroke && isBeyondWeights(look.strokeWidth);
    const wide = isWide && (await strokeArea({ ...area, subpaths: lines }, pen, stretch).catch(() => null));
    const outlines = { subpaths: shown.area.subpaths, lines: shown.lines };
    const fill = outlines.subpaths.length ? look.fill : null;
    const stroke = outlines.lines.length && !wide ? look.stroke : null;
    if (r12 && [fill, stroke].some(ink => ink && ink.opacity < 1)) warn(OPAQUE);
    if (fill || stroke)
      this.items.push({ kind: 'shape', layer: this.layer, ...outlines, ...look, fill, stroke });
    if (wide && look.stroke) await this.addArea(wide, look.stroke, region);
  }

  /** Adds an area without overlaps. */
  private async addArea(subpaths: Subpath[], fill: DxfInk, region: ClipRegion | null): Promise<void> {
    const area = { subpaths, filled: true, evenodd: true };
    if (subpaths.length)
      await this.add({ area, lines: subpaths }, { fill, stroke: null, strokeWidth: 0 }, region);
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
  return { outline: JSON.stringify(item.lines), hasColor: !!item.stroke };
}

/** Returns whether a paint with several colors is reduced to one, here or in the baked artwork. */
function losesColors(node: Node): boolean {
  const isMixed = (paint: Paint | null | undefined) => !!paint && paint.type !== 'solid';
  const source = unbaked(node);
  if (node.type === 'text') return [node, source].some(each => nodePaints(each).some(isMixed));
  const isLost = (key: PaintKey) => !!node[key] && (isMixed(node[key]) || isMixed(source[key]));
  return isLost('fill') || (!!node.strokeWidth && isLost('stroke'));
}

/** Returns the paints of a path or of letters, on which those around them have the given opacity. */
function lookOf(
  { fill, stroke, strokeWidth }: Pick<StyleFields, 'fill' | 'stroke' | 'strokeWidth'>,
  dash: readonly number[] | undefined,
  around: number,
): Look {
  const hasLine = strokeWidth > 0;
  return { fill: inkOf(fill, around), stroke: hasLine ? inkOf(stroke, around) : null, strokeWidth, dash };
}

/** Returns the color for a paint; null if there is none or it is invisible. */
export function inkOf(paint: Paint | null | undefined, around: number): DxfInk | null {
  const color =
    paint?.type === 'solid' ? paint.color : paint && 'stops' in paint ? paint.stops[0]?.color : undefined;
  const opacity = around * (paint?.type === 'solid' ? (paint.opacity ?? 1) : 1);
  return color && opacity > 0 ? { color, opacity } : null;
}
