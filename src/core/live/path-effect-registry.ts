import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import type { ClaimAnchors, PaintedSubpath, StyledSubpaths } from '../document/styled-outlines';
import type { Rect } from '../geometry/types';
import { forgetLiveGenerators } from './live-kinds';

export interface PathEffectContext {
  bounds: Rect;
  node: Node;
  doc: DocumentView;
  /** Marks the result as preliminary, so that it isn't cached. */
  pending(): void;
  /** Throws if the effect would add too many anchors. The effect is then left out. */
  claim: ClaimAnchors;
}

/** A live effect that changes the outlines of a path. */
export interface PathEffect {
  /** Returns the new outlines. Anything but an array keeps the old ones. */
  apply(
    subpaths: PaintedSubpath[],
    effect: Effect,
    context: PathEffectContext,
  ): PaintedSubpath[] | null | undefined;
  /** The effect on several outlines together differs from that on each of them. */
  joint?: boolean;
  /** Returns how far the effect can paint outside the node's bounds, in points. */
  outset?(effect: Effect, context: { bounds: Rect; node: Node }): number;
  /** Applies to all outlines of a group together. Null skips all further effects. */
  combine?(
    entries: StyledSubpaths[],
    effect: Effect,
    context: { bounds: Rect; node: Node; doc: DocumentView },
  ): StyledSubpaths[] | null;
}

const definitions = new Map<string, PathEffect>();

export function registerPathEffect(type: string, definition: PathEffect): void {
  definitions.set(type, definition);
  forgetLiveGenerators();
}

export function hasPathEffectType(type: string): boolean {
  return definitions.has(type);
}

export function pathEffectDefinition(type: string): PathEffect | null {
  return definitions.get(type) ?? null;
}
