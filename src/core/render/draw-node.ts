import { now } from '../../base/artwork-modules';
import { isDamaged, warnOfDamage } from '../bounds/damaged-nodes';
import { sharedBounds } from '../bounds/node-bounds';
import { inflateRect, rectsIntersect } from '../bounds/rects';
import { hasAppearance } from '../document/appearance';
import type { DocumentView } from '../document/document-view';
import type { BlendMode, Effect, GroupNode, LayerNode, Node } from '../document/node';
import type { Rect } from '../geometry/types';
import { appearanceExpansion } from '../live/appearance-kind';
import { artworkKindOf, liveGeneratorOf, type RegisteredLiveKind } from '../live/live-kinds';
import '../bounds/moved-artwork';
import '../live/core-live-kinds';
import { generateLive, generateLiveStrictly, type LiveResult } from '../live/generate-live';
import { isMasked } from '../live/mask-art';
import { textEngine } from '../text/text-engine';
import { blendOperation } from './blend-modes';
import { drawClipped } from './clip-group';
import { contextMatrix, devicePixelRect } from './device-rect';
import { drawChildTable } from './draw-children';
import { drawHooks } from './draw-hooks';
import { drawImageNode } from './draw-image';
import { drawItems } from './draw-items';
import type { DrawOptions } from './draw-options';
import { drawPath } from './draw-path';
import { drawKnockoutGroup } from './knockout-group';
import { drawNodePicture, pictureWithEffects } from './node-pictures';
import { offscreenLayerPool } from './offscreen-layers';
import { isOverprinted, partsByOverprint } from './overprint';
import { activeRasterEffects, applyRasterEffects, rasterEffectMargin } from './raster-effects';
import { blendsSeveralPaints, isLinesOfLetters } from './several-paints';

declare module '../document/node' {
  interface NodeBase {
    /** Prints the ink of the fill, or of the stroke, over what is below instead of replacing it. */
    overprintFill?: boolean;
    overprintStroke?: boolean;
  }
  interface LayerNode {
    template?: boolean;
    /** Draws the layer as outlines. */
    outline?: boolean;
    /** Percent by which images are dimmed; absent means 50 on template layers and 0 on others. */
    dimImages?: number;
  }
}

/** Draws the visible layers of a document from bottom to top. */
export function drawLayers(context: CanvasRenderingContext2D, doc: DocumentView, options: DrawOptions): void {
  context.save();
  try {
    for (const id of doc.root.children) paintNode(context, doc, doc.get(id), options);
  } finally {
    context.restore();
  }
}

/** Draws a node and its descendants. Skips missing and hidden nodes and those outside the view. */
export function drawNode(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node | null | undefined,
  options: DrawOptions = {},
): void {
  context.save();
  try {
    paintNode(context, doc, node, options);
  } finally {
    context.restore();
  }
}

/** Returns the options for a layer. Settings that it lacks come from the layer around it. */
function layerOptions(layer: LayerNode, options: DrawOptions): DrawOptions {
  if (!options.layerModes) return options;
  const dimImages = layer.dimImages ?? (layer.template ? 50 : (options.dimImages ?? 0));
  const outline = layer.outline || options.outline;
  if (outline === options.outline && dimImages === options.dimImages) return options;
  return { ...options, dimImages, outline };
}

/** Like `drawNode`, but leaves fill, stroke and line settings of the context changed. */
export function paintNode(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node | null | undefined,
  options: DrawOptions,
): void {
  if (!node || node.hidden || options.skip?.has(node.id)) return;
  if (node.type === 'layer' && options.layerFilter?.(node) === false) return;
  if (options.leafFilter && isLeaf(node) && !options.leafFilter(node.id)) return;
  // Skip layers: their bounds change with every object in them, and their children are checked anyway.
  const { viewRect } = options;
  if ((viewRect || options.strict) && node.type !== 'layer') {
    const bounds = paintedBounds(doc, node, options);
    if (viewRect && !(bounds && rectsIntersect(bounds, viewRect))) return;
  }
  try {
    composite(context, doc, node, node.type === 'layer' ? layerOptions(node, options) : options);
  } catch (error) {
    if (options.strict) throw error;
    warnOfDamage(node, error);
  }
}

/**
 * Draws a node with its opacity, blend mode, mask and raster effects. Uses an offscreen layer if necessary.
 */
function composite(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): void {
  if (options.outline) {
    drawNodeContent(context, doc, node, options);
    return;
  }
  const parts = options.overprint ? partsByOverprint(node) : null;
  if (parts) {
    for (const part of parts) composite(context, doc, part, options);
    return;
  }
  const alpha = node.opacity ?? 1;
  const operation = operationOf(node, options);
  const effects = activeRasterEffects(node);
  const masked = isMasked(node) && !!drawHooks.opacityMask;
  const blends = alpha < 1 || operation !== 'source-over';
  const isApart = (blends || node.isolate || node.knockout) && isComposed(node);
  const isOneObject = blendsSeveralPaints(node) || (blends && isLinesOfLetters(node));
  if (masked || effects || isApart || isOneObject) {
    if (!masked && !effects && drawAsOne(context, doc, node, options, { alpha, operation })) return;
    drawOnLayer(context, doc, node, options, { alpha, operation, effects, masked });
    return;
  }
  if (!blends) {
    drawNodeContent(context, doc, node, options);
    return;
  }
  context.save();
  try {
    if (alpha < 1) context.globalAlpha *= alpha;
    context.globalCompositeOperation = operation;
    drawNodeContent(context, doc, node, options);
  } finally {
    context.restore();
  }
}

/**
 * Blends a node without an offscreen layer, if its kind can draw it in one step. Returns whether it has
 * drawn.
 */
function drawAsOne(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
  { alpha, operation }: Pick<Compositing, 'alpha' | 'operation'>,
): boolean {
  const kind = artworkKindOf(node);
  if (!kind?.drawAsOne) return false;
  const { globalAlpha, globalCompositeOperation } = context;
  context.globalAlpha *= alpha;
  context.globalCompositeOperation = operation;
  try {
    return kind.drawAsOne(context, doc, node, options);
  } finally {
    context.globalAlpha = globalAlpha;
    context.globalCompositeOperation = globalCompositeOperation;
  }
}

interface Compositing {
  alpha: number;
  operation: GlobalCompositeOperation;
  effects: Effect[] | null;
  masked: boolean;
}

function drawOnLayer(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
  { alpha, operation, effects, masked }: Compositing,
): void {
  if (options.leafFilter && effects && !isLeaf(node) && !passesLeaf(doc, node, options.leafFilter)) return;
  const scale = options.scale ?? 1;
  const failed = options.strict ? undefined : (error: unknown) => warnOfDamage(node, error);
  const { picture, rest } = effects
    ? pictureWithEffects(doc, node, effects, options, failed)
    : { picture: null, rest: [] };
  if (picture && !rest.length) {
    context.save();
    context.globalAlpha *= alpha;
    context.globalCompositeOperation = operation;
    drawNodePicture(context, picture);
    context.restore();
    return;
  }
  const margin = rasterEffectMargin(rest, scale);
  const bounds = paintedBounds(doc, node, options);
  const rect = bounds && devicePixelRect(context, bounds, margin);
  if (!rect) return;
  // Effects spread, so include artwork just outside the view.
  const { viewRect } = options;
  const inner =
    effects && viewRect ? { ...options, viewRect: inflateRect(viewRect, margin / scale) } : options;
  const transform = contextMatrix(context);
  const [a, b, c, d, e, f] = transform;
  const layer = offscreenLayerPool.acquire(rect.w, rect.h);
  try {
    layer.context.setTransform(a, b, c, d, e - rect.x, f - rect.y);
    if (picture) drawNodePicture(layer.context, picture);
    else {
      drawNodeContent(layer.context, doc, node, inner);
      if (masked) drawHooks.opacityMask!(layer, rect, transform, doc, node, options);
    }
    context.save();
    try {
      context.resetTransform();
      context.globalAlpha *= alpha;
      context.globalCompositeOperation = operation;
      applyRasterEffects(
        context,
        layer,
        rest,
        scale,
        { transform, doc, node, x: rect.x, y: rect.y, drawn: options, target: context },
        failed,
      );
    } finally {
      context.restore();
    }
  } finally {
    offscreenLayerPool.release(layer);
  }
}

function drawNodeContent(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): void {
  if (node.type === 'image') {
    drawImageNode(context, doc, node, options);
    return;
  }
  const kind = artworkKindOf(node);
  switch (node.type) {
    case 'path':
    case 'compound':
      if (kind && !options.outline) drawLive(context, doc, node, kind, options);
      else drawPath(context, doc, node, options);
      return;
    case 'text':
      if (kind && !options.outline) drawLive(context, doc, node, kind, options);
      else now(textEngine)?.drawTextNode(context, doc, node, options);
      return;
    case 'group':
      if (kind) drawLive(context, doc, node, kind, options);
      else drawGroup(context, doc, node, options);
      return;
    case 'layer':
      if (hasAppearance(node) && !options.outline) {
        const { items, vdoc, error } = appearanceExpansion(doc, node);
        if (error && options.strict) throw error;
        for (const item of items) paintNode(context, vdoc, item, options);
      } else drawMembers(context, doc, node, options, node.children.length);
      return;
    default:
      if (kind) drawLive(context, doc, node, kind, options);
  }
}

/** Draws the generated artwork of a live node. `leafFilter` decides on the node itself, not on its parts. */
function drawLive(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  kind: RegisteredLiveKind,
  options: DrawOptions,
): void {
  if (options.leafFilter && !options.leafFilter(node.id)) return;
  let inner = options.leafFilter ? { ...options, leafFilter: null, paintRange: null } : options;
  // The parts of a brush stroke overprint what is below, but not each other.
  if (inner.overprint && kind.paintsStroke) inner = { ...inner, overprint: false };
  if (kind.draw) {
    const draw = () => kind.draw!(context, doc, node, inner);
    if ((kind.keepsContext ? draw() : restoringStates(context, draw)) !== false) return;
  }
  const result = options.strict ? generateLiveStrictly(doc, node) : generateLive(doc, node);
  const { moved } = result;
  if (!moved) {
    drawArtwork(context, node, result, inner);
    return;
  }
  const { from, x, y } = moved;
  const { viewRect } = inner;
  if (viewRect) inner = { ...inner, viewRect: { ...viewRect, x: viewRect.x - x, y: viewRect.y - y } };
  context.save();
  try {
    context.translate(x, y);
    drawArtwork(context, node, from, inner);
  } finally {
    context.restore();
  }
}

function drawArtwork(
  context: CanvasRenderingContext2D,
  node: Node,
  { items, vdoc }: LiveResult,
  options: DrawOptions,
): void {
  if (node.knockout && !options.outline && !hasAppearance(node))
    drawKnockoutGroup(context, vdoc, items, options, paintNode);
  else drawItems(context, vdoc, items, options, paintNode);
}

function drawGroup(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  group: GroupNode,
  options: DrawOptions,
): void {
  // The contents of a mask are only visible in the masked object.
  if (group.maskEdit) return;
  const count = group.children.length;
  if (!group.clip || !count || options.unclipped?.has(group.id)) {
    drawMembers(context, doc, group, options, count);
    return;
  }
  const drawOthers = (target: CanvasRenderingContext2D) =>
    drawMembers(target, doc, group, options, count - 1);
  drawClipped(context, doc, group, options, drawOthers, paintNode);
}

/** Draws the first `count` children of a container. */
function drawMembers(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  container: GroupNode | LayerNode,
  options: DrawOptions,
  count: number,
): void {
  if (container.knockout && !options.outline) {
    const members = container.children.slice(0, count).flatMap(id => doc.get(id) ?? []);
    drawKnockoutGroup(context, doc, members, options, paintNode);
  } else if (!drawChildTable(context, doc, container, options, count, paintNode))
    for (let i = 0; i < count; i++) paintNode(context, doc, doc.get(container.children[i]), options);
}

/**
 * Returns the bounds of everything that a node paints. Damaged nodes have none, which must fail an export.
 */
function paintedBounds(doc: DocumentView, node: Node, { strict }: DrawOptions): Rect | null {
  const bounds = sharedBounds(doc, node, 'painted');
  if (!bounds && strict && isDamaged(node)) throw new Error(`The ${node.type} ${node.id} is damaged`);
  return bounds;
}

function operationOf(node: Node, options: DrawOptions): GlobalCompositeOperation {
  const operation = blendOperation(node.blendMode as BlendMode);
  return options.overprint && operation === 'source-over' && isOverprinted(node) ? 'multiply' : operation;
}

/** Whether a node consists of several drawn objects that opacity and blend mode treat as one. */
function isComposed(node: Node): boolean {
  return node.type === 'group' || node.type === 'layer' || (node.type !== 'image' && !!liveGeneratorOf(node));
}

function isLeaf(node: Node): boolean {
  return node.type === 'compound' || !node.children;
}

/** Whether a leaf filter accepts any part of a node whose parts can only be drawn together. */
function passesLeaf(doc: DocumentView, node: Node, leafFilter: (id: string) => boolean): boolean {
  if (isLeaf(node)) return leafFilter(node.id);
  return node.children!.some(id => {
    const child = doc.get(id);
    return !!child && passesLeaf(doc, child, leafFilter);
  });
}

/** Calls the drawing function of a feature. If it throws, restores all context states that it has saved. */
function restoringStates(context: CanvasRenderingContext2D, draw: () => unknown): unknown {
  const { save, restore } = context;
  let depth = 0;
  context.save = () => {
    depth++;
    save.call(context);
  };
  context.restore = () => {
    depth--;
    restore.call(context);
  };
  save.call(context);
  try {
    return draw();
  } finally {
    for (; depth > 0; depth--) restore.call(context);
    restore.call(context);
    context.save = save;
    context.restore = restore;
  }
}
