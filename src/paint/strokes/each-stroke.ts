import { clamp } from '../../base/numbers';
import type { Arrowhead } from '../../core/document/node';
import { eachEdits } from '../../editing/operations/change-each';
import type { PathEnd } from '../../engines/paint/arrowheads';

/** Edits of the Stroke panel that change each stroke individually, also when an action is played. */

/** The length of the first dash, in points. */
const FIRST_DASH = 12;

export const ARROWHEAD_SCALES = { min: 1, max: 1000 };

declare module '../../editing/operations/change-each' {
  interface EachEdits {
    /** Adds dashes to solid strokes. Dashed ones stay unchanged. */
    dashedLine: object;
    /** Scales are in percent. Without `end`, both arrowheads change if they exist. */
    arrowheads: { end?: PathEnd } & (
      | { to: number }
      | { by: number }
      | { align: NonNullable<Arrowhead['align']> }
    );
    swapArrowheads: object;
  }
}

eachEdits.dashedLine = () => ({
  dash: dash => (dash?.length ? dash : [FIRST_DASH]),
  dashAlign: (align, { dash }) => (dash?.length ? align : 'corners'),
});

eachEdits.arrowheads = ({ end, ...how }) => {
  const changed = (arrow?: Arrowhead | null): Arrowhead | null => {
    if (!arrow) return null;
    if ('align' in how) return { ...arrow, align: how.align };
    const scale = 'to' in how ? how.to : (arrow.scale ?? 100) + how.by;
    return { ...arrow, scale: clamp(scale, ARROWHEAD_SCALES.min, ARROWHEAD_SCALES.max) };
  };
  return { ...(end !== 'end' && { arrowStart: changed }), ...(end !== 'start' && { arrowEnd: changed }) };
};

eachEdits.swapArrowheads = () => ({
  arrowStart: (_, { arrowEnd = null }) => arrowEnd,
  arrowEnd: (_, { arrowStart = null }) => arrowStart,
});
