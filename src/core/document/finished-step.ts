import type { HistoryEntry } from './history';
import type { NodePatch } from './node';
import { isPacked, packAnchors } from './packed-anchors';
import { changedFieldNames, fieldsOf } from './record-fields';
import { TEXT_CONTENT } from './text-content';

const PICTURE = ['asset', 'link', 'width', 'height', 'frame', 'transform'] as const;

/**
 * Steps above this weight in bytes keep only changed fields. Others keep whole records, which are keys of
 * caches.
 */
const HEAVY_STEP = 1_000_000;

/** Estimated bytes of a record with its cached data, without the changed fields. */
const RECORD_WEIGHT = 1000;
/** Estimated bytes that a light step needs for each changed node. */
const ENTRY_WEIGHT = 100;

/** Number of nodes after which the page may do other work. */
const NODES_AT_ONCE = 500;

/**
 * Estimates how much memory a step takes, and makes a heavy step as light as possible. Run it once no later
 * change can merge into the step. Nothing else may use the step until it has finished.
 */
export function* finishStep(step: HistoryEntry): Generator<undefined, void> {
  if (step.weight !== undefined) return;
  let weight = 0;
  for (const [id, old] of step.before) {
    if (!old) continue;
    const fields = fieldsOf(old);
    weight += RECORD_WEIGHT;
    // The values after the step are kept anyway, by the next step or by the document.
    for (const name of changedFieldNames(old, step.after.get(id))) weight += weightOf(fields[name]);
    if (weight >= HEAVY_STEP) return yield* lighten(step);
  }
  step.weight = weight;
}

function* lighten(step: HistoryEntry): Generator<undefined, void> {
  const { before, after } = step;
  let weight = 0;
  let count = 0;
  for (const [id, old] of before) {
    if (!old) continue;
    if (++count % NODES_AT_ONCE === 0) yield;
    const now = after.get(id);
    let kept = old;
    if (now) {
      const changed = changedFieldNames(old, now);
      // Keep formats together with their text, and sizes with their picture.
      const isWritten = TEXT_CONTENT.some(name => changed.includes(name));
      const whole = isWritten ? TEXT_CONTENT : changed.includes('asset') ? PICTURE : [];
      const names = whole.length ? [...new Set([...changed, ...whole])] : changed;
      kept = onlyFields(old, names);
      before.set(id, kept);
      after.set(id, onlyFields(now, names));
    }
    weight += ENTRY_WEIGHT + weightOf(kept);
  }
  step.isLight = true;
  step.weight = weight;
}

/** Whether a step keeps only the changed fields of a node. */
export const isPartial = ({ isLight, before, after }: HistoryEntry, id: string): boolean =>
  !!isLight && !!before.get(id) && !!after.get(id);

function onlyFields(record: NodePatch, names: readonly string[]): NodePatch {
  const [kept, all] = [{} as Record<string, unknown>, fieldsOf(record)];
  for (const name of names) kept[name] = name === 'anchors' ? packAnchors(all[name]) : all[name];
  return kept as NodePatch;
}

/** Estimates the bytes of a value. In lists the first item stands for all, since they are usually alike. */
function weightOf(value: unknown): number {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || !value) return 8;
  if (isPacked(value)) return 8 * (value.end - value.start);
  if (Array.isArray(value)) return 32 + value.length * weightOf(value[0]);
  let weight = 32;
  for (const name in value) weight += 8 + weightOf((value as Record<string, unknown>)[name]);
  return weight;
}
