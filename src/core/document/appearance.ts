import type { AppearanceItem, CompoundNode, Node, NodePatch, PathNode } from './node';
import { STYLE_KEYS } from './node-defaults';
import type { Paint } from './paint-types';

/** Stroke attributes that each stroke of an appearance stack can set for itself. */
export const APPEARANCE_STROKE_KEYS = Object.freeze([
  'strokeWidth',
  'strokeCap',
  'strokeJoin',
  'miterLimit',
  'strokeAlign',
  'dash',
  'dashOffset',
  'dashAlign',
  'arrowStart',
  'arrowEnd',
  'widthProfile',
  'brush',
  'brushPressure',
] as const);

type StrokeProps = Partial<Record<(typeof APPEARANCE_STROKE_KEYS)[number], unknown>>;

/** Default values of attributes that a stroke of an appearance stack doesn't set. */
export const STROKE_ITEM_DEFAULTS: Readonly<StrokeProps> = Object.freeze({
  strokeWidth: 1,
  strokeCap: 'butt',
  strokeJoin: 'miter',
  miterLimit: 10,
  strokeAlign: 'center',
  dash: Object.freeze([]),
  dashOffset: 0,
  arrowStart: null,
  arrowEnd: null,
});

export function isPathOrCompound(node: Node | null | undefined): node is PathNode | CompoundNode {
  return node?.type === 'path' || node?.type === 'compound';
}

export function canCarryAppearance(node: Node | null | undefined): boolean {
  return isPathOrCompound(node) || node?.type === 'text' || node?.type === 'group' || node?.type === 'layer';
}

const PAINTING_KEYS = [
  ...STYLE_KEYS,
  ...APPEARANCE_STROKE_KEYS,
  'overprintFill',
  'overprintStroke',
  'appearance',
  'opacityMask',
] as const;

/**
 * Returns everything that a path is painted with. Missing attributes are `undefined`, so that the patch
 * clears them on another path.
 */
export function paintingOf(node: PathNode | CompoundNode): NodePatch {
  return Object.fromEntries(PAINTING_KEYS.map(key => [key, node[key]]));
}

/** Whether the node is drawn from an appearance stack instead of its own fill and stroke. */
export function hasAppearance(node: Node | null | undefined): boolean {
  return !!node?.appearance?.length && canCarryAppearance(node);
}

const PLAIN_PATH: readonly AppearanceItem[] = Object.freeze([
  Object.freeze({ type: 'fill', base: true } as const),
  Object.freeze({ type: 'stroke', base: true } as const),
]);
const PLAIN_CONTENTS: readonly AppearanceItem[] = Object.freeze([
  Object.freeze({ type: 'contents' } as const),
]);

/**
 * Returns the appearance stack that a node is drawn with, from bottom to top. It always includes a path's own
 * fill and stroke, and the contents of all other nodes.
 */
export function effectiveAppearance(node: Node | null | undefined): readonly AppearanceItem[] {
  if (!node || !canCarryAppearance(node)) return [];
  if (!node.appearance) return isPathOrCompound(node) ? PLAIN_PATH : PLAIN_CONTENTS;
  if (!isPathOrCompound(node)) {
    const items = node.appearance.filter(item => !item.base);
    return items.some(item => item.type === 'contents') ? items : [{ type: 'contents' }, ...items];
  }
  const items = node.appearance.filter(item => item.type !== 'contents');
  const lacks = (type: AppearanceItem['type']) => !items.some(item => item.base && item.type === type);
  if (lacks('fill')) items.unshift({ type: 'fill', base: true });
  if (lacks('stroke')) {
    const lastFill = items.findLastIndex(item => item.type === 'fill');
    items.splice(lastFill + 1, 0, { type: 'stroke', base: true });
  }
  return items;
}

/** Returns the paint of an item. A base item takes it from the node. */
export function appearanceItemPaint(node: Node, item: AppearanceItem): Paint | null {
  if (item.type === 'contents') return null;
  return (item.base ? node : item)[item.type] ?? null;
}

/** Returns all stroke attributes of an item, including defaults. */
export function appearanceStrokeProps(node: Node, item: AppearanceItem): StrokeProps {
  const props: StrokeProps = {};
  for (const key of APPEARANCE_STROKE_KEYS) {
    const value = appearanceStrokeProp(node, item, key);
    if (value !== undefined) props[key] = value;
  }
  return props;
}

export function appearanceStrokeProp(node: Node, item: AppearanceItem, key: keyof StrokeProps): unknown {
  const own = ((item.base ? node : item) as StrokeProps)[key] ?? undefined;
  return own === undefined && !item.base ? STROKE_ITEM_DEFAULTS[key] : own;
}

/** Returns the patch that stores a stack, or removes it if it adds nothing to the node's own paints. */
export function normalizeAppearance(node: Node, items: readonly AppearanceItem[]): NodePatch {
  const appearance: AppearanceItem[] = items.length ? [...items] : [{ type: 'contents' }];
  const stored = effectiveAppearance({ ...node, appearance }).map(cleanItem);
  return { appearance: isTrivial(node, stored) ? undefined : stored };
}

export function hasAppearanceStroke(node: Node): boolean {
  return hasAppearance(node) && effectiveAppearance(node).some(item => isVisibleStroke(node, item));
}

/** Returns the paints of the stack, without the node's own fill and stroke. */
export function appearancePaints(node: Node): Paint[] {
  return ownItems(node).flatMap(item => appearanceItemPaint(node, item) ?? []);
}

/**
 * Returns the stack with its paints replaced by `change`, or null if none changed. Skips the node's own fill
 * and stroke.
 */
export function mapAppearancePaints(
  node: Node,
  change: (paint: Paint, type: 'fill' | 'stroke') => Paint | null,
): AppearanceItem[] | null {
  const own = new Set(ownItems(node));
  let changed = false;
  const items = (node.appearance ?? []).map(item => {
    const paint = own.has(item) ? appearanceItemPaint(node, item) : null;
    if (!paint || item.type === 'contents') return item;
    const next = change(paint, item.type);
    if (next === paint) return item;
    changed = true;
    return { ...item, [item.type]: next };
  });
  return changed ? items : null;
}

export function isVisibleStroke(node: Node, item: AppearanceItem): boolean {
  if (item.type !== 'stroke' || item.hidden || !appearanceItemPaint(node, item)) return false;
  return Number(appearanceStrokeProps(node, item).strokeWidth) > 0;
}

function ownItems(node: Node): AppearanceItem[] {
  return hasAppearance(node) ? node.appearance!.filter(item => !item.base && item.type !== 'contents') : [];
}

function cleanItem(item: AppearanceItem): AppearanceItem {
  const clean = { ...item };
  if (clean.opacity === 1) delete clean.opacity;
  if (clean.blendMode === 'normal') delete clean.blendMode;
  if (!clean.hidden) delete clean.hidden;
  if (!clean.effects?.length) delete clean.effects;
  if (clean.base)
    for (const key of ['fill', 'stroke', ...APPEARANCE_STROKE_KEYS])
      delete clean[key as keyof AppearanceItem];
  return clean;
}

function isTrivial(node: Node, items: readonly AppearanceItem[]): boolean {
  const isPlain = (item: AppearanceItem) =>
    item.opacity === undefined && !item.blendMode && !item.hidden && !item.effects;
  if (!isPathOrCompound(node)) return items.length === 1 && !items[0].hidden;
  const [fill, stroke] = items;
  return items.length === 2 && fill.type === 'fill' && stroke.type === 'stroke' && items.every(isPlain);
}
