import { dropRunKeys } from '../../engines/type/layout/restyle-text';
import { frameAngleOf } from '../bounds/frame-angle';
import {
  appearanceItemPaint,
  appearanceStrokeProps,
  effectiveAppearance,
  isPathOrCompound,
  isVisibleStroke,
} from '../document/appearance';
import { createGroup } from '../document/create-node';
import type { DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import type { AppearanceItem, Effect, Node, StyleFields } from '../document/node';
import type { Paint } from '../document/paint-types';
import { onlyLeads } from '../document/painted-members';
import { isInstance } from '../document/symbol-records';
import { matrixScaleFactor } from '../geometry/matrix';
import { generateLive } from './generate-live';
import { contentsKindOf, type GeneratedArtwork, isPlainGroup } from './live-kinds';
import { hasPathEffectType, pathEffectDefinition } from './path-effect-registry';
import { outlinesFrame, pathEffectsOf, rawSubpaths } from './path-effects';

/** Fields that generated copies never take from their node, since they apply to the stack as a whole. */
const OF_THE_WHOLE = {
  appearance: undefined,
  opacityMask: undefined,
  graphicStyle: undefined,
  textWrap: undefined,
};
const NO_BRUSH = { brush: undefined, brushPressure: undefined, widthProfile: undefined };
const NO_ARROWS = { arrowStart: null, arrowEnd: null };

/**
 * Returns the nodes that draw a stack, from bottom to top: a copy of the node for each fill and stroke, and
 * its contents.
 */
export function generateAppearance(doc: DocumentView, node: Node): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const container = node.type === 'group' || node.type === 'layer';
  const spread = container ? [] : framedEffects(doc, node);
  const items = effectiveAppearance(node).flatMap(item => {
    if (item.hidden) return [];
    if (item.type === 'contents') {
      if (container && showsChildrenDirectly(node)) return node.children;
      return keep(extra, contentsNode(node, container ? pathEffectsOf(node) : spread));
    }
    if (!appearanceItemPaint(node, item) || (item.type === 'stroke' && !isVisibleStroke(node, item)))
      return [];
    return container
      ? appearanceItemGroup(doc, node, item, extra)
      : keep(extra, appearanceItemNode(node, item, spread));
  });
  return { items, extra };
}

function contentsNode(node: Node, effects: Effect[]): Node {
  return generated(node, {
    ...OF_THE_WHOLE,
    opacity: 1,
    blendMode: 'normal',
    effects,
    isolate: undefined,
    knockout: node.knockout ? true : undefined,
  });
}

/** Returns a copy of a path or text that shows one item. */
function appearanceItemNode(node: Node, item: AppearanceItem, spread: Effect[]): Node {
  return generated(node, {
    ...OF_THE_WHOLE,
    isolate: undefined,
    knockout: undefined,
    name: '',
    ...itemPaints(node, node, item),
    opacity: item.opacity ?? 1,
    blendMode: item.blendMode ?? 'normal',
    effects: [...(item.effects ?? []), ...spread],
    appearanceItem: itemName(item),
  });
}

/** Returns a group with copies of everything in a container, painted with one item. */
function appearanceItemGroup(
  doc: DocumentView,
  node: Node,
  item: AppearanceItem,
  extra: Map<string, Node>,
): string {
  const effects = item.effects ?? [];
  // If an effect combines outlines, all effects have to work on the whole group, in their order.
  const joins = effects.some(effect => !effect.hidden && pathEffectDefinition(effect.type)?.combine);
  const [onLeaves, onWhole] = partition(effects, effect => !joins && hasPathEffectType(effect.type));
  const showsContents = effectiveAppearance(node).some(({ type, hidden }) => type === 'contents' && !hidden);

  const repaintChildren = (parent: Node, within = doc): string[] =>
    (parent.children ?? []).flatMap((id, i, all) => {
      const child = within.get(id);
      if (!child || child.hidden) return [];
      if (parent.type === 'group' && parent.clip && i === all.length - 1) return id;
      return repaint(child, within) ?? [];
    });

  const repaint = (child: Node, within: DocumentView): string | null => {
    if (onlyLeads(child)) return null;
    const textWrap = showsContents ? undefined : child.textWrap;
    const plain = { ...OF_THE_WHOLE, textWrap, opacity: 1, blendMode: 'normal' } as const;
    if (isPathOrCompound(child) || child.type === 'text') {
      const effects = [...pathEffectsOf(child), ...onLeaves];
      return keep(
        extra,
        generated(child, { ...plain, ...NO_BRUSH, ...itemPaints(child, node, item), effects }),
      );
    }
    const isSublayer = child.type === 'layer';
    if (!isSublayer && !isPlainGroup(child))
      return child.children || isInstance(child) ? repaintArtwork(child, within) : null;
    const group = { ...plain, effects: pathEffectsOf(child), children: repaintChildren(child, within) };
    return keep(extra, generated(child, { ...group, ...(isSublayer && { type: 'group', clip: false }) }));
  };

  /** Paints the visible artwork of a live group or symbol, not the nodes that it is generated from. */
  const repaintArtwork = (live: Node, within = doc): string => {
    const { items, extra: shown, vdoc } = generateLive(within, live);
    for (const record of shown.values()) keep(extra, record);
    const children = items.flatMap(item => repaint(item, vdoc) ?? []);
    return keep(extra, createGroup(children, { id: newVirtualId(live.id), source: live.source ?? live.id }));
  };

  const isPlain = node.type === 'layer' || isPlainGroup(node);
  const children = isPlain
    ? repaintChildren(node)
    : [repaintArtwork({ ...node, appearance: undefined } as Node)];
  const group = createGroup(children, {
    id: newVirtualId(node.id),
    clip: node.type === 'group' && node.clip,
    ...(node.frameAngle && { frameAngle: node.frameAngle }),
    opacity: item.opacity ?? 1,
    blendMode: item.blendMode ?? 'normal',
    effects: onWhole,
    source: node.source ?? node.id,
    appearanceItem: item.type,
  });
  return keep(extra, group);
}

/** Returns the fields with which `copy` shows only one item of `owner`. */
function itemPaints(copy: Node, owner: Node, item: AppearanceItem): Record<string, unknown> {
  const paint: Paint | null = appearanceItemPaint(owner, item);
  const runs =
    copy.type === 'text' && !item.base ? { runs: dropRunKeys(copy, ['fill', 'stroke', 'strokeWidth']) } : {};
  if (item.type === 'fill')
    return { ...runs, ...NO_BRUSH, ...NO_ARROWS, fill: paint, stroke: null, dashAlign: undefined };
  const props =
    item.base && copy === owner
      ? {}
      : { ...NO_BRUSH, dashAlign: undefined, ...appearanceStrokeProps(owner, item) };
  const scale = copy.type === 'text' ? matrixScaleFactor(copy.transform) : 1;
  return { ...runs, ...props, ...(scale !== 1 && thinner(props, scale)), fill: null, stroke: paint };
}

/** Divides stroke widths by the scale of a text. It would scale them, but those of a stack are absolute. */
function thinner(
  { strokeWidth, dash, dashOffset }: Partial<StyleFields>,
  scale: number,
): Partial<StyleFields> {
  const by = scale || 1;
  return {
    strokeWidth: (strokeWidth ?? 0) / by,
    dash: dash?.map(length => length / by) ?? [],
    dashOffset: (dashOffset ?? 0) / by,
  };
}

function generated(node: Node, changes: Record<string, unknown>): Node {
  return { ...node, ...changes, id: newVirtualId(node.id), source: node.source ?? node.id } as Node;
}

function keep(extra: Map<string, Node>, node: Node): string {
  extra.set(node.id, node);
  return node.id;
}

function itemName(item: AppearanceItem): string {
  return item.base ? `${item.type} base` : item.type;
}

/**
 * Whether the contents of a layer or group are simply its children. Not the case if the group clips, knocks
 * out or generates artwork.
 */
function showsChildrenDirectly(node: Node): boolean {
  return (
    node.type === 'layer' || (node.type === 'group' && !node.clip && !node.knockout && !contentsKindOf(node))
  );
}

/**
 * Returns the path effects of a node, with its own outline as their frame, whatever effects of an item come
 * before them.
 */
function framedEffects(doc: DocumentView, node: Node): Effect[] {
  const effects = pathEffectsOf(node);
  if (!effects.length || node.type === 'text') return effects;
  const frame = outlinesFrame(rawSubpaths(doc, node), frameAngleOf(node));
  return effects.map(effect => (effect.frame || !frame ? effect : { ...effect, frame }));
}

function partition<T>(list: readonly T[], test: (value: T) => boolean): [T[], T[]] {
  return [list.filter(test), list.filter(value => !test(value))];
}
