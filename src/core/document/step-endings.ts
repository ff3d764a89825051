import type { Document } from './document';
import type { NodeStates } from './history';

/**
 * Called when a step is about to end, with the records that it has changed as they were before. What follows from its
 * changes, whichever command made them, joins it.
 */
export type StepEnding = (doc: Document, before: NodeStates) => void;

export const stepEndings = new Set<StepEnding>();
