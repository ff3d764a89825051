import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import type { ClaimAnchors, PaintedSubpath, StyledSubpaths } from '../document/styled-outlines';
import type { Rect } from '../geometry/types';
import { forgetLiveGenerators } from './live-kinds';

export interface PathEffectContext {
  bounds: Rect;
  node: Node;
  doc: DocumentView;
  /** Tells that the result is provisional and must not be kept. */
  pending(): void;
  /** An effect that is refused here is left out. */
  claim: ClaimAnchors;
}

/** A live effect that turns the outlines of a path into others. */
export interface PathEffect {
  /** Anything but a list keeps the input. */
  apply(
    subpaths: PaintedSubpath[],
    effect: Effect,
    context: PathEffectContext,
  ): PaintedSubpath[] | null | undefined;
  /** What it makes of several outlines together is another thing than what it makes of each. */
  joint?: boolean;
  /** How far the effect may draw outside the node's bounds, in points. */
  outset?(effect: Effect, context: { bounds: Rect; node: Node }): number;
  /** Works on all outlines of a group together; null stops the chain. */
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
