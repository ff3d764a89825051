import type { HistoryEntry } from './history';
import { TEXT_CONTENT } from './merge-text';
import type { Node, NodePatch } from './node';
import { isPacked, packAnchors, unpackAnchors } from './packed-anchors';
import { changedFieldNames, fieldsOf } from './record-fields';

/** A heavier step keeps only the fields that it changed. Others keep their records, by which caches know them. */
const HEAVY_STEP = 1_000_000;

/** What a record takes with all that is known of it, such as its outline, besides the fields that were changed. */
const RECORD_WEIGHT = 1000;
/** What it takes a light step to know that a node changed. */
const ENTRY_WEIGHT = 100;

/**
 * Called once no later change can join a step: weighs in bytes, roughly, what only the step keeps in memory, and makes a
 * heavy one as light as it can be.
 */
export function finishStep(step: HistoryEntry): void {
  if (step.weight !== undefined) return;
  step.weight = weightOfStep(step);
  if (step.weight < HEAVY_STEP) return;
  for (const [id, old] of step.before) {
    const now = step.after.get(id);
    if (!old || !now) continue;
    const changed = changedFieldNames(old as Node, now as Node);
    // Formats fit only the text that they were made for.
    const isWritten = TEXT_CONTENT.some(name => changed.includes(name));
    const names = isWritten ? [...new Set([...changed, ...TEXT_CONTENT])] : changed;
    step.before.set(id, onlyFields(old, names));
    step.after.set(id, onlyFields(now, names));
  }
  step.isLight = true;
  step.weight = weightOfStep(step);
}

/** Whether a step keeps only what it changed in a node. */
export const isPartial = ({ isLight, before, after }: HistoryEntry, id: string): boolean =>
  !!isLight && !!before.get(id) && !!after.get(id);

/** A whole record again, of what a light step kept and the record that is present. */
export function completed(kept: NodePatch, present: Node): Node {
  const node = { ...fieldsOf(present), ...fieldsOf(kept) };
  for (const name in kept) if (node[name] === undefined) delete node[name];
  if ('anchors' in kept) node.anchors = unpackAnchors(node.anchors);
  return node as unknown as Node;
}

function onlyFields(record: NodePatch, names: readonly string[]): NodePatch {
  const [kept, all] = [{} as Record<string, unknown>, fieldsOf(record)];
  for (const name of names) kept[name] = name === 'anchors' ? packAnchors(all[name]) : all[name];
  return kept as NodePatch;
}

/** What stands after the step is kept by the next one, or by the document. */
function weightOfStep(step: HistoryEntry): number {
  let weight = 0;
  for (const [id, old] of step.before) {
    if (!old) continue;
    if (step.isLight) weight += ENTRY_WEIGHT + weightOf(old);
    else {
      const fields = fieldsOf(old);
      weight += RECORD_WEIGHT;
      for (const name of changedFieldNames(old as Node, step.after.get(id) as Node | undefined))
        weight += weightOf(fields[name]);
    }
  }
  return weight;
}

/** About the bytes of a value. In long lists the first item stands for all of them, since they are mostly alike. */
function weightOf(value: unknown): number {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || !value) return 8;
  if (isPacked(value)) return 8 * (value.end - value.start);
  if (Array.isArray(value)) return 32 + value.length * weightOf(value[0]);
  let weight = 32;
  for (const name in value) weight += 8 + weightOf((value as Record<string, unknown>)[name]);
  return weight;
}
