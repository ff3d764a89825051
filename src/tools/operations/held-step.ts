import type { Document } from '../../core/document/document';
import type { Transaction } from '../../core/document/history';

let dragging = false;
let drags = 0;
/** The transaction that the drag's first change has opened. */
let held: { doc: Document; tx: Transaction } | null = null;

/**
 * Tells that a control of the interface is being dragged. Until the pointer is released all changes of one continuous
 * edit share one open transaction: a pause in the drag doesn't split its undo step, and the canvas draws only what
 * changes.
 */
export function holdStep(): void {
  endStep();
  dragging = true;
  drags++;
  const release = new AbortController();
  const options = { capture: true, signal: release.signal };
  const end = (): void => {
    release.abort();
    dragging = false;
    endStep();
  };
  for (const type of ['pointerup', 'pointercancel']) window.addEventListener(type, end, options);
  // A release outside the page may go by unheard.
  window.addEventListener('pointermove', event => !event.buttons && end(), options);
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
  const step = held;
  held = null;
  step?.tx.commit();
}
