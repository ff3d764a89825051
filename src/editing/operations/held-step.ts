import type { Document } from '../../core/document/document';
import type { Transaction } from '../../core/document/history';

let dragging = false;
let drags = 0;
let release: AbortController | null = null;
/** The transaction that the drag's first change has opened. */
let held: { doc: Document; tx: Transaction } | null = null;

/** What is still to be done for the drag's step. */
let lastChanges: (() => void)[] = [];

/** What lets go of a control. */
const RELEASES = { pointer: ['pointerup', 'pointercancel'], key: ['keyup', 'pointerdown', 'blur'] };

/**
 * Tells that a control of the interface is being dragged, or worked by a key that is held. Until it is released all
 * changes of one continuous edit share one open transaction: a pause doesn't split its undo step, and the canvas draws
 * only what changes.
 */
export function holdStep(by: 'pointer' | 'key' = 'pointer'): void {
  release?.abort();
  endStep();
  dragging = true;
  drags++;
  const listening = new AbortController();
  release = listening;
  const options = { capture: true, signal: listening.signal };
  const end = (): void => {
    listening.abort();
    endStep();
    dragging = false;
  };
  for (const type of RELEASES[by]) window.addEventListener(type, end, options);
  // A release outside the page may go by unheard.
  if (by === 'pointer') window.addEventListener('pointermove', event => !event.buttons && end(), options);
}

/** Whether a control is being dragged. */
export function isStepHeld(): boolean {
  return dragging;
}

/** Has a change that belongs to the drag's step made when the control is released. */
export function onStepEnd(change: () => void): void {
  lastChanges.push(change);
}

/** Runs a change that, with a `key`, belongs to a continuous edit. */
export function changeInStep(doc: Document, label: string, key: string | null, edit: () => void): void {
  // Two drags soon after each other are two steps.
  const coalesce = key && dragging ? `${key} ${drags}` : key;
  if (held && (held.doc !== doc || held.tx.coalesce !== coalesce)) endStep();
  if (dragging && coalesce && !doc.tx) held = { doc, tx: doc.begin(label, { coalesce }) };
  try {
    doc.transact(label, edit, { coalesce });
  } catch (error) {
    held?.tx.cancel();
    held = null;
    throw error;
  }
}

function endStep(): void {
  const changes = lastChanges;
  lastChanges = [];
  for (const change of changes) change();
  const step = held;
  held = null;
  step?.tx.commit();
}
