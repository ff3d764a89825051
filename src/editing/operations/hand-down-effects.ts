import { sharedBounds } from '../../core/bounds/node-bounds';
import { containsRect, inflateRect, rectsIntersect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Effect, Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { groupFrame } from '../../core/live/group-effects';
import { artworkKindOf } from '../../core/live/live-kinds';
import { hasPathEffectType, pathEffectDefinition } from '../../core/live/path-effect-registry';

/**
 * Gives the effects of a group to what it holds where that looks the same: to a single object, and to several as long as
 * the effects do to each by itself what they did to all together.
 */
export function handDownEffects(doc: Document, group: Node, contents: readonly string[]): void {
  const { effects = [] } = group;
  if (contents.length > 1 && !workOnEach(doc, group, contents)) return;
  for (const id of contents) doc.update(id, { effects: [...(doc.get(id)!.effects ?? []), ...effects] });
}

/** More shadows and the like would take long to draw. */
const MOST_WITH_EFFECTS = 200;

function workOnEach(doc: Document, group: Node, contents: readonly string[]): boolean {
  if (contents.length > MOST_WITH_EFFECTS) return false;
  const effects = (group.effects ?? []).filter(({ hidden }) => !hidden);
  // What joins all outlines, or makes one solid of them, needs them together.
  if (artworkKindOf(group)?.drawsEffect) return false;
  if (effects.some(({ type }) => pathEffectDefinition(type)?.combine)) return false;
  const boxes = (more: readonly Effect[], kind: 'reshaped' | 'visual') =>
    contents.map(id => {
      const node = doc.get(id)!;
      return sharedBounds(doc, { ...node, effects: [...(node.effects ?? []), ...more] } as Node, kind);
    });
  const bending = effects.filter(({ type }) => hasPathEffectType(type));
  if (bending.length) {
    const frame = groupFrame(doc, group) ?? undefined;
    const together = boxes(
      bending.map(effect => ({ ...effect, frame })),
      'reshaped',
    );
    const alone = boxes(bending, 'reshaped');
    if (!alone.every((box, i) => isSameBox(box, together[i]))) return false;
  }
  if (bending.length === effects.length) return true;
  // The shadow of one would fall on another.
  const shown = boxes(effects, 'visual');
  return !shown.some((box, i) => shown.slice(0, i).some(other => box && other && rectsIntersect(box, other)));
}

/** In points: what nobody sees. */
const SAME = 0.01;

function isSameBox(a: Rect | null, b: Rect | null): boolean {
  if (!a || !b) return a === b;
  return containsRect(inflateRect(a, SAME), b) && containsRect(inflateRect(b, SAME), a);
}
