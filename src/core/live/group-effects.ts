import { frameAngleOf } from '../bounds/frame-angle';
import { rotatedFrameBounds } from '../bounds/frame-bounds';
import { unionRect } from '../bounds/rects';
import { hasAppearance } from '../document/appearance';
import { createGroup } from '../document/create-node';
import type { DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import type { Effect, Node } from '../document/node';
import type { StyledSubpaths } from '../document/styled-outlines';
import type { Rect } from '../geometry/types';
import { combineOutlines } from './combined-outlines';
import { framedTextLayouts } from './framed-texts';
import { generateAppearance } from './generate-appearance';
import { resolveArtwork } from './generate-live';
import {
  bentKinds,
  type GeneratedArtwork,
  type LiveKind,
  liveGeneratorOf,
  type RegisteredLiveKind,
} from './live-kinds';
import { pathEffectDefinition } from './path-effect-registry';
import {
  activePathEffects,
  applyPathEffects,
  hasPathEffects,
  leaveEffectOut,
  pathEffectState,
} from './path-effects';
import { virtualDocument } from './virtual-document';

/** A group with path effects that apply to all artwork in it, relative to the group's own frame. */
export const groupEffectsKind: LiveKind = {
  bounds: 'source',
  test: node => node.type === 'group' && !node.live && hasPathEffects(node),
  deps: (doc, node) => [pathEffectState(), ...framedTextLayouts(doc, node)],
  generate: generateGroupEffects,
};

/** Kinds of groups whose effects apply to their children. */
const PLAIN_KINDS: ReadonlySet<string> = new Set(['appearance', 'groupEffects']);

/** For each kind of live group, the kind that also applies effects to its generated artwork. */
const bent = new WeakMap<RegisteredLiveKind, RegisteredLiveKind>();

/** Properties that a kind keeps when effects apply to its artwork. */
const KEPT = [
  ...(['key', 'label', 'typeName', 'icon', 'transform', 'transformParams', 'release'] as const),
  ...(['ownSpace', 'textCommand', 'dependsOnPlace', 'highlight'] as const),
] as const;

/**
 * Makes the effects and the appearance stack of a live group apply to its generated artwork, as in a plain
 * group.
 */
bentKinds.of = (node, kind) => {
  if (node.type !== 'group' || kind.first || PLAIN_KINDS.has(kind.key)) return null;
  if (!hasPathEffects(node) && !hasAppearance(node)) return null;
  let bending = bent.get(kind);
  if (!bending) {
    const kept = Object.fromEntries(KEPT.map(name => [name, kind[name]]));
    bending = {
      ...(kept as Pick<RegisteredLiveKind, (typeof KEPT)[number]>),
      deps: (doc, group) => [pathEffectState(), ...(kind.deps?.(doc, group) ?? [])],
      generate: (doc, group) => bendArtwork(doc, group, kind.generate(doc, group)),
      ...(kind.expandArtwork && {
        expandArtwork: (doc, group) => bendArtwork(doc, group, kind.expandArtwork!(doc, group)),
      }),
    };
    bent.set(kind, bending);
  }
  return bending;
};

function bendArtwork(doc: DocumentView, group: Node, artwork: GeneratedArtwork): GeneratedArtwork {
  const { items, extra } = resolveArtwork(doc, artwork);
  const all = new Map(extra);
  for (const item of items) if (doc.get(item.id) !== item) all.set(item.id, item);
  const { appearance, effects, frameAngle } = group;
  const plain = createGroup(
    items.map(item => item.id),
    { id: group.id, effects, frameAngle, appearance },
  );
  if (appearance) {
    const { items: painted, extra } = generateAppearance(virtualDocument(doc, all), plain);
    return { items: painted, extra: new Map([...all, ...(extra ?? [])]) };
  }
  const made = generateGroupEffects(virtualDocument(doc, all), plain);
  for (const [id, node] of made.extra ?? []) all.set(id, node);
  const shown = made.items.flatMap(item => (typeof item === 'string' ? all.get(item)?.children : null) ?? []);
  return { items: shown, extra: all };
}

function generateGroupEffects(doc: DocumentView, group: Node): GeneratedArtwork {
  const visible = (group.children ?? []).filter(id => !doc.get(id)?.hidden);
  const angle = frameAngleOf(group);
  let bounds: Rect | null = null;
  for (const id of visible) bounds = unionRect(bounds, rotatedFrameBounds(doc, doc.get(id), angle));
  const frame = bounds && { ...bounds, angle };
  if (!frame) return { items: [] };
  const effects = (activePathEffects(group) ?? []).map(effect => ({
    ...effect,
    frame: effect.frame ?? frame,
  }));
  if (effects.some(effect => pathEffectDefinition(effect.type)?.combine)) {
    const combine = (entries: StyledSubpaths[]) => combineEffects(doc, group, entries, effects, frame);
    return combineOutlines(doc, group, effects, combine);
  }
  return pushDown(doc, group, effects);
}

/** Applies effects to all outlines. Some get them all together, others one entry at a time. */
function combineEffects(
  doc: DocumentView,
  group: Node,
  collected: StyledSubpaths[],
  effects: readonly (Effect & { frame: Rect })[],
  bounds: Rect,
): StyledSubpaths[] {
  let entries = collected;
  for (const effect of effects) {
    const definition = pathEffectDefinition(effect.type);
    if (definition?.combine) {
      try {
        const combined = definition.combine(entries, effect, { bounds: effect.frame, node: group, doc });
        if (!combined) break;
        entries = combined;
      } catch (error) {
        leaveEffectOut(group, effect, error);
      }
    } else {
      entries = entries.map(entry => {
        // Effects that read fill and stroke should get those of these outlines.
        const styled = { ...group, ...entry.style } as Node;
        return {
          ...entry,
          subpaths: applyPathEffects(doc, styled, entry.subpaths, [effect], bounds).subpaths,
        };
      });
    }
  }
  return entries;
}

/**
 * Returns a copy of the group in which each path, compound path and text has the group's effects after its
 * own.
 */
function pushDown(doc: DocumentView, group: Node, effects: readonly Effect[]): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const copy = (node: Node, changes: Partial<Node>): string => {
    const id = newVirtualId(node.id);
    const children = node.children?.flatMap(child => copyChild(child) ?? []);
    extra.set(id, { ...node, ...changes, id, ...(children && { children }) } as Node);
    return id;
  };
  const copyChild = (id: string): string | null => {
    const node = doc.get(id);
    if (!node) return null;
    const kind = liveGeneratorOf(node);
    if (!isOutlined(node) && kind && kind.key !== 'appearance' && !kind.exportSelf) {
      // Apply the effects to the generated artwork, not to its source. Effects of an inner group come first.
      const bentId = newVirtualId(id);
      extra.set(bentId, {
        ...node,
        id: bentId,
        source: node.source ?? id,
        effects: [...(node.effects ?? []), ...effects],
      });
      return bentId;
    }
    if (node.type === 'group') return copy(node, {});
    if (!isOutlined(node)) return id;
    return copy(node, { source: node.source ?? id, effects: [...(node.effects ?? []), ...effects] });
  };
  // The group itself is drawn with its opacity, blend mode and mask, so the copy needs none.
  const top = copy(group, { effects: [], opacity: 1, blendMode: 'normal', opacityMask: undefined });
  return { items: [top], extra };
}

function isOutlined({ type }: Node): boolean {
  return type === 'path' || type === 'compound' || type === 'text';
}
