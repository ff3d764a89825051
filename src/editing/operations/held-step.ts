import type { Document } from '../../core/document/document';
import type { Transaction } from '../../core/document/history';

let dragging = false;
let drags = 0;
let release: AbortController | null = null;
/** The transaction opened by the first change of the drag. */
let held: { doc: Document; tx: Transaction } | null = null;

/** Changes to run when the control is released. */
let lastChanges: (() => void)[] = [];

/** The events that release a control. */
const RELEASES = { pointer: ['pointerup', 'pointercancel'], key: ['keyup', 'pointerdown', 'blur'] };

/**
 * Starts a continuous edit by dragging a control or holding a key. Until the release, all changes with the
 * same key share one transaction: a pause doesn't split the undo step, and only what changes is redrawn.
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
  // The release event is missed if it happens outside the page.
  if (by === 'pointer') window.addEventListener('pointermove', event => !event.buttons && end(), options);
}

/** Returns true while a control is dragged or a key is held. */
export function isStepHeld(): boolean {
  return dragging;
}

/** Runs a change when the control is released, as part of the same undo step. */
export function onStepEnd(change: () => void): void {
  lastChanges.push(change);
}

/** Runs a change in a transaction. With a `key`, it belongs to a continuous edit. */
export function changeInStep(doc: Document, label: string, key: string | null, edit: () => void): void {
  // Successive drags are separate undo steps.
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
