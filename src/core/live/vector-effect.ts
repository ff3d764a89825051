import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { PaintedSubpath, StyledSubpaths } from '../document/styled-outlines';
import type { Rect } from '../geometry/types';
import { type EffectType, registerEffectType, soundParameters } from './effect-types';
import { type PathEffectContext, registerPathEffect } from './path-effect-registry';

/** A type of effect that changes outlines. `P` are its parameters. */
export interface VectorEffect<P extends object> extends Omit<EffectType, 'defaults'> {
  defaults: Readonly<P>;
  /** Returns the new outlines. Undefined keeps the old ones. */
  apply(subpaths: PaintedSubpath[], params: P, context: PathEffectContext): PaintedSubpath[] | undefined;
  /** The effect on several outlines together differs from that on each of them. */
  joint?: boolean;
  /** Returns how far strokes that the effect adds reach beyond the outlines, in points. */
  outset?(params: P): number;
  /** Applies to all outlines of a group together. Null draws them unchanged until a late result arrives. */
  combine?(
    entries: StyledSubpaths[],
    params: P,
    context: { bounds: Rect; node: Node; doc: DocumentView },
  ): StyledSubpaths[] | null;
}

/**
 * Registers an effect on outlines, both its type for commands, dialogs and panels, and its geometry. Call it
 * while the feature's module loads. The functions always get valid parameters, whatever a file contains.
 */
export function registerVectorEffect<P extends object>(name: string, effect: VectorEffect<P>): void {
  const { apply, joint, outset, combine, defaults, ...type } = effect;
  registerEffectType(name, { ...type, defaults: defaults as Readonly<Record<string, unknown>> });
  registerPathEffect(name, {
    apply: (subpaths, record, context) => apply(subpaths, soundParameters<P>(record), context),
    joint,
    outset: outset && (record => outset(soundParameters<P>(record))),
    combine: combine && ((entries, record, context) => combine(entries, soundParameters<P>(record), context)),
  });
}
