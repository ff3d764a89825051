import { frameAngleOf } from '../bounds/frame-angle';
import { rotatedFrameBounds } from '../bounds/frame-bounds';
import { unionRect } from '../bounds/rects';
import type { DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import type { Effect, Node } from '../document/node';
import type { StyledSubpaths } from '../document/styled-outlines';
import type { Rect } from '../geometry/types';
import { framedTextLayouts } from './framed-texts';
import type { GeneratedArtwork, LiveKind } from './live-kinds';
import { pathEffectDefinition } from './path-effect-registry';
import {
  activePathEffects,
  applyPathEffects,
  hasPathEffects,
  leaveEffectOut,
  pathEffectState,
} from './path-effects';
import { buildEffectArtwork, collectStyledSubpaths } from './styled-subpaths';

/** A group whose path effects work on the artwork in it, all measured by the group's own frame. */
export const groupEffectsKind: LiveKind = {
  bounds: 'source',
  test: node => node.type === 'group' && !node.live && hasPathEffects(node),
  deps: (doc, node) => [pathEffectState(), ...framedTextLayouts(doc, node)],
  generate: generateGroupEffects,
};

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
    const entries = combineEffects(doc, group, memberOutlines(doc, group), effects, frame);
    return buildEffectArtwork(entries, group.id);
  }
  return pushDown(doc, group, effects);
}

function memberOutlines(doc: DocumentView, { children = [] }: Node): StyledSubpaths[] {
  return children.flatMap(member =>
    collectStyledSubpaths(doc, { children: [member] }).map(entry => ({ ...entry, member })),
  );
}

/** Runs effects over all outlines: some see them together, others one entry after the other. */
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
        // What an effect asks about fill and stroke is meant for these outlines.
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

/** A copy of the group in which every path, compound path and text has the group's effects after its own. */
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
    if (node.type === 'group') return copy(node, {});
    if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text') return id;
    return copy(node, { source: node.source ?? id, effects: [...(node.effects ?? []), ...effects] });
  };
  // The group itself is drawn with its own opacity, blend mode and mask.
  const top = copy(group, { effects: [], opacity: 1, blendMode: 'normal', opacityMask: undefined });
  return { items: [top], extra };
}
