import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { PaintedSubpath, StyledSubpaths } from '../document/styled-outlines';
import type { Rect } from '../geometry/types';
import { type EffectType, registerEffectType, soundParameters } from './effect-types';
import { type PathEffectContext, registerPathEffect } from './path-effect-registry';

/** A type of effect that changes outlines, with its geometry; `P` are its parameters. */
export interface VectorEffect<P extends object> extends Omit<EffectType, 'defaults'> {
  defaults: Readonly<P>;
  /** Nothing keeps the outlines as they are. */
  apply(subpaths: PaintedSubpath[], params: P, context: PathEffectContext): PaintedSubpath[] | undefined;
  /** What it makes of several outlines together is another thing than what it makes of each. */
  joint?: boolean;
  /** How far strokes that the effect adds reach beyond the outlines, in points. */
  outset?(params: P): number;
  /** Works on all outlines of a group together; null draws them as they are until a late result has come. */
  combine?(
    entries: StyledSubpaths[],
    params: P,
    context: { bounds: Rect; node: Node; doc: DocumentView },
  ): StyledSubpaths[] | null;
}

/**
 * Brings an effect on outlines: its type for commands, dialogs and panels, and its geometry for all that draws or
 * measures. Every feature that has such effects calls this while its module loads. The geometry gets sound parameters,
 * whatever a record from outside says.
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
