import type { Document } from './document';
import type { NodeStates } from './history';

/**
 * Called before an undo step ends, with the previous records of all changed nodes. Adds changes that have to
 * follow, whichever command made the step.
 */
export type StepEnding = (doc: Document, before: NodeStates) => void;

export const stepEndings = new Set<StepEnding>();
