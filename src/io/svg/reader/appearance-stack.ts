import { deepEqual } from '../../../base/equal';
import { isPathOrCompound, normalizeAppearance } from '../../../core/document/appearance';
import { createCompound, createPath } from '../../../core/document/create-node';
import type { AppearanceItem, CompoundNode, Effect, Node, PathNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { areSameAnchors, areSameLoops } from '../../../core/geometry/curves';
import { matrixScaleFactor } from '../../../core/geometry/matrix';
import type { Anchor, LiveShape, Subpath } from '../../../core/geometry/types';
import { hasPathEffectType } from '../../../core/live/path-effect-registry';
import { parsedData, soundEffects } from './filters';
import { soundStrokeValues } from './stroke-values';

/** Maximum distance of equal points, in points, since files round coordinates. */
const ROUNDING = 0.005;

type Nodes = Map<string, Node>;
type Entries = Record<string, unknown>;

export interface StackSource {
  /** The group element with the `data-appearance` attribute. */
  stack: Element;
  /** Converts path data of the file to outlines in document points. */
  outline(data: string): Subpath[];
}

/** A fill or stroke as read from the file. */
interface ReadItem {
  type: 'fill' | 'stroke';
  /** The item is the object's own fill or stroke, unless another item already is. */
  isOwn: boolean;
  paint: Paint;
  /** Attributes of a stroke. */
  strokeValues: Entries;
  /** Opacity, blend mode and effects. */
  extras: Partial<AppearanceItem>;
  /** The fill rule, if a compound path shows the fill. */
  fillRule?: CompoundNode['fillRule'];
}

/**
 * Turns a group into one object with an appearance stack. Each element must be one fill or stroke: either as
 * the writer notes it, or as copies of one outline. `ids` are the nodes made from `elements`. Returns the new
 * object's id; null if the group is no such stack and stays unchanged.
 */
export function rebuildAppearanceStack(
  nodes: Nodes,
  elements: readonly Element[],
  ids: readonly string[],
  { stack, outline }: StackSource,
): string | null {
  // Each element must have become exactly one node.
  if (!ids.length || ids.length !== elements.length) return null;
  const made = ids.flatMap(id => nodes.get(id) ?? []);
  if (made.length !== ids.length) return null;
  const text = appearanceFromTexts(nodes, elements, made);
  if (text) return text;
  const specs = elements.map(specOf);
  const written = outline(stack.getAttribute('data-appearance-d') ?? '').filter(
    ({ anchors }) => anchors.length > 1,
  );
  const isWritten = written.length > 0 || specs.some(Boolean);
  return (
    (isWritten && appearanceFromAttrs(nodes, elements, made, specs, written, stack)) ||
    appearanceFromCopies(nodes, elements, made)
  );
}

/** Merges copies of a text that only show further fills and strokes into one text with a stack. */
function appearanceFromTexts(
  nodes: Nodes,
  elements: readonly Element[],
  made: readonly Node[],
): string | null {
  const own = made.filter((_, i) => !elements[i].hasAttribute('data-appearance-item'));
  const [text] = own;
  if (own.length !== 1 || text.type !== 'text' || made.length < 2) return null;
  const isSame = (each: Node) =>
    each.type === 'text' && each.text === text.text && deepEqual(each.transform, text.transform);
  if (!made.every(isSame)) return null;
  const items = made.map((node, i): AppearanceItem => {
    if (node === text) return { type: 'contents' };
    const type = elements[i].getAttribute('data-appearance-item')!.includes('stroke') ? 'stroke' : 'fill';
    const scale = type === 'stroke' ? matrixScaleFactor(text.transform) : 1;
    const { strokeWidth = 1, dash = [], dashOffset = 0 } = node;
    const lengths = {
      strokeWidth: strokeWidth * scale,
      dash: dash.map(length => length * scale),
      dashOffset: dashOffset * scale,
    };
    const strokeValues = type === 'stroke' ? soundStrokeValues({ ...node, ...lengths }) : {};
    return { type, [type]: node[type], ...strokeValues, ...extrasOf(node, node.effects ?? []) };
  });
  for (const { id } of made) if (id !== text.id) nodes.delete(id);
  nodes.set(text.id, { ...text, ...normalizeAppearance(text, items) } as Node);
  return text.id;
}

/** Rebuilds the object from the outline and settings that the writer noted. */
function appearanceFromAttrs(
  nodes: Nodes,
  elements: readonly Element[],
  made: readonly Node[],
  specs: readonly (Entries | null)[],
  written: Subpath[],
  stack: Element,
): string | null {
  const noted = written.length ? written : subpathsOf(nodes, made[specs.indexOf(null)]);
  const items = made.map((node, i) => notedItem(nodes, node, elements[i], specs[i]));
  if (!noted.length || !items.every(item => item !== null)) return null;
  const isObject = stack.getAttribute('data-appearance') === 'object';
  const filled = made.find((_, i) => items[i].type === 'fill');
  // Another program has edited the fill, so the noted outline is outdated.
  if (isObject && filled && !isSameOutline(noted, subpathsOf(nodes, filled))) return null;

  const fillRule = items.find(item => item.fillRule)?.fillRule ?? 'nonzero';
  // The object's own effects will change its outline again.
  const hasEffects = stack.hasAttribute('data-appearance-fx');
  const plain = made.find((_, i) => items[i].type === 'fill' && !soundEffects(specs[i]?.effects).length);
  const shown = hasEffects ? [] : subpathsOf(nodes, findPainted(nodes, plain, 'fill') ?? undefined);
  // Effects of surrounding groups may have changed the outline.
  const isChanged = shown.length > 0 && !isSameOutline(noted, shown);
  const object = newObject(nodes, isChanged ? shown : noted, fillRule);
  if (object.type === 'path') object.shape = shapeOf(nodes, made, object.anchors);
  const effects = soundEffects(parsedData(stack.getAttribute('data-appearance-fx')));
  const angle = Number(stack.getAttribute('data-appearance-angle'));
  const turn = angle && Number.isFinite(angle) ? { frameAngle: angle } : {};
  // The fill of an object always lies below its stroke, whatever the order of the elements.
  if (isObject) items.sort((a, b) => Number(a.type === 'stroke') - Number(b.type === 'stroke'));
  const result = withStack({ ...object, ...turn, name: made[0].name, effects }, items);
  for (const { id } of made) deleteSubtreeFromMap(nodes, id);
  nodes.set(result.id, result);
  return result.id;
}

/** Returns the fill or stroke that the writer noted on an element; null if the element shows anything else. */
function notedItem(nodes: Nodes, node: Node, element: Element, spec: Entries | null): ReadItem | null {
  const name = element.getAttribute('data-appearance-item');
  // The element contains several items, or another program has added it.
  if (name === null) return null;
  const type = name.includes('stroke') ? 'stroke' : 'fill';
  // A stroke that SVG can't express was written as an area. The result of a brush may have strokes of its own.
  const isArea = type === 'stroke' && !!spec && (!!spec.brush || !findPainted(nodes, node, 'stroke'));
  const shown = isArea ? 'fill' : type;
  const painted = findPainted(nodes, node, shown);
  // A gradient along the stroke was written as many pieces with different colors.
  if (!painted || !isAllPainted(nodes, node, shown, painted[shown]!)) return null;
  const effects = [
    ...soundEffects(spec?.effects),
    ...(node.effects ?? []).filter(effect => !hasPathEffectType(effect.type)),
  ];
  // The area inside the element may have the opacity of its only paint.
  const look = painted === node ? node : { ...node, opacity: opacityOf(node) * opacityOf(painted) };
  return {
    type,
    isOwn: name.includes('base'),
    paint: painted[shown]!,
    strokeValues: type === 'stroke' ? soundStrokeValues(spec ?? { ...painted }) : {},
    extras: extrasOf(look, effects),
    // Strokes have no fill rule, and the area of a stroke has its own.
    ...(type === 'fill' && painted.type === 'compound' && { fillRule: painted.fillRule }),
  };
}

/** Merges objects with identical outlines into one object. */
function appearanceFromCopies(
  nodes: Nodes,
  elements: readonly Element[],
  made: readonly Node[],
): string | null {
  const signature = geometrySignature(nodes, made[0]);
  if (!signature) return null;
  if (made.some(node => node.type !== made[0].type || geometrySignature(nodes, node) !== signature))
    return null;
  const items = made.flatMap((node, i) => {
    const name = elements[i].getAttribute('data-appearance-item') ?? '';
    const common = { isOwn: !name || name.includes('base'), extras: extrasOf(node, node.effects ?? []) };
    const found: ReadItem[] = [];
    if (node.fill && !name.includes('stroke'))
      found.push({ type: 'fill', paint: node.fill, strokeValues: {}, ...common });
    if (isStroked(node) && !name.includes('fill'))
      found.push({
        type: 'stroke',
        paint: node.stroke!,
        strokeValues: soundStrokeValues({ ...node }),
        ...common,
      });
    return found.map(item => ({ item, node }));
  });
  const keeper = (items.find(({ item }) => item.isOwn)?.node ?? made[0]) as PathNode | CompoundNode;
  const result = withStack(
    { ...keeper, effects: [] },
    items.map(({ item }) => item),
  );
  for (const { id } of made) if (id !== keeper.id) deleteSubtreeFromMap(nodes, id);
  nodes.set(keeper.id, result);
  return keeper.id;
}

/**
 * Returns the object with all items. The first own fill and stroke become those of the object, all others go
 * into its stack.
 */
function withStack(object: PathNode | CompoundNode, items: readonly ReadItem[]): Node {
  const own: Entries = { fill: null, stroke: null, opacity: 1, blendMode: 'normal' };
  const taken = new Set<string>();
  const stack = items.map(({ type, isOwn, paint, strokeValues, extras }): AppearanceItem => {
    if (!isOwn || taken.has(type)) return { type, [type]: paint, ...strokeValues, ...extras };
    taken.add(type);
    Object.assign(own, { [type]: paint }, strokeValues);
    return { type, base: true, ...extras };
  });
  const node = { ...object, ...own } as Node;
  return { ...node, ...normalizeAppearance(node, stack) } as Node;
}

const opacityOf = ({ opacity = 1 }: Node) => opacity;

function extrasOf(
  { opacity = 1, blendMode = 'normal' }: Node,
  effects: readonly Effect[],
): Partial<AppearanceItem> {
  return {
    ...(opacity === 1 ? {} : { opacity }),
    ...(blendMode === 'normal' ? {} : { blendMode }),
    ...(effects.length ? { effects: [...effects] } : {}),
  };
}

/** Returns the live shape of an outline, such as a rectangle, if an element has kept one. */
function shapeOf(nodes: Nodes, made: readonly Node[], anchors: readonly Anchor[]): LiveShape | undefined {
  for (const node of made) {
    const path = findPainted(nodes, node, 'fill') ?? findPainted(nodes, node, 'stroke');
    if (path?.type === 'path' && path.shape && areSameLoops(anchors, path.anchors, ROUNDING))
      return path.shape;
  }
  return undefined;
}

function isSameOutline(a: readonly Subpath[], b: readonly Subpath[]): boolean {
  return (
    a.length === b.length &&
    a.every(({ anchors, closed }, i) =>
      (closed ? areSameLoops : areSameAnchors)(anchors, b[i].anchors, ROUNDING),
    )
  );
}

/** Returns the first path in a subtree that has the paint. */
function findPainted(
  nodes: Nodes,
  node: Node | undefined,
  type: 'fill' | 'stroke',
): PathNode | CompoundNode | null {
  if (!node) return null;
  if (isPathOrCompound(node) && (type === 'fill' ? node.fill : isStroked(node))) return node;
  for (const id of node.children ?? []) {
    const found = findPainted(nodes, nodes.get(id), type);
    if (found) return found;
  }
  return null;
}

/** Returns whether no path in a subtree has another fill or stroke than the given one. */
function isAllPainted(nodes: Nodes, node: Node, type: 'fill' | 'stroke', paint: Paint): boolean {
  if (isPathOrCompound(node)) return !node[type] || node[type] === paint || deepEqual(node[type], paint);
  return (node.children ?? []).every(id => isAllPainted(nodes, nodes.get(id)!, type, paint));
}

function isStroked({ stroke, strokeWidth = 0 }: Node): boolean {
  return !!stroke && strokeWidth > 0;
}

function newObject(nodes: Nodes, subpaths: readonly Subpath[], fillRule: CompoundNode['fillRule']) {
  const bare = { fill: null, stroke: null };
  const paths = subpaths.map(({ anchors, closed }) => createPath(anchors, closed, bare));
  if (paths.length === 1) return paths[0];
  const compound = createCompound(
    paths.map(({ id }) => id),
    bare,
    { fillRule },
  );
  for (const path of paths) nodes.set(path.id, { ...path, parent: compound.id });
  return compound;
}

function subpathsOf(nodes: Nodes, node: Node | undefined): Subpath[] {
  if (node?.type === 'path') return [{ anchors: node.anchors, closed: node.closed }];
  return node?.type === 'compound' ? node.children.flatMap(id => subpathsOf(nodes, nodes.get(id))) : [];
}

/** Returns a key that is equal for outlines that match to a thousandth of a point. */
function geometrySignature(nodes: Nodes, node: Node): string | null {
  const subpaths = subpathsOf(nodes, node);
  if (!subpaths.length) return null;
  const round = (value: number) => Math.round(value * 1000);
  return JSON.stringify(
    subpaths.map(({ anchors, closed }) => [
      closed,
      anchors.map(({ x, y, ix, iy, ox, oy }) => [x, y, ix, iy, ox, oy].map(round)),
    ]),
  );
}

function deleteSubtreeFromMap(nodes: Nodes, id: string): void {
  const node = nodes.get(id);
  nodes.delete(id);
  for (const child of node?.children ?? []) deleteSubtreeFromMap(nodes, child);
}

/** Returns the noted settings of an item; null if the element has none. */
function specOf(element: Element): Entries | null {
  const text = element.getAttribute('data-appearance-spec');
  if (text === null) return null;
  const spec = parsedData(text);
  return typeof spec === 'object' && !Array.isArray(spec) ? (spec as Entries) : {};
}
