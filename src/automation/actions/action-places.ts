import { newId } from '../../core/document/ids';
import type { ActionOptions } from './action-dialogs';
import type { Action, ActionSet, ActionStep } from './action-records';
import type { RowId } from './action-rows';

/** The set, action and step that a row of the panel belongs to. */
export interface RowPlace {
  set: ActionSet;
  action?: Action;
  step?: ActionStep;
  /** The index of the step in its action, or else -1. */
  index: number;
}

export function placeOfRow(sets: readonly ActionSet[], row: RowId | null): RowPlace | null {
  const { kind, id } = row ?? {};
  if (kind === 'set') {
    const set = sets.find(each => each.id === id);
    return set ? { set, index: -1 } : null;
  }
  for (const set of sets)
    for (const action of set.actions) {
      const index = action.steps.findIndex(step => step.id === id);
      if (action.id === id || index >= 0) return { set, action, step: action.steps[index], index };
    }
  return null;
}

/** Applies options to an action. A new or moved action goes to the end of its set. */
export function giveOptions(
  sets: readonly ActionSet[],
  action: Action,
  { name, set: wanted, shortcut, color }: ActionOptions,
): void {
  action.name = name;
  action.shortcut = shortcut || undefined;
  action.color = color === 'none' ? undefined : color;
  const target = sets.find(({ id }) => id === wanted) ?? sets[0];
  if (!target || target.actions.includes(action)) return;
  for (const set of sets) set.actions = set.actions.filter(each => each !== action);
  target.actions.push(action);
}

/** Inserts a copy of an action or a set after the original, and returns its row. Shortcuts aren't copied. */
export function duplicateRow(sets: ActionSet[], { set, action }: RowPlace): RowId {
  const copyOf = ({ shortcut: _, ...original }: Action, name = original.name): Action => ({
    ...structuredClone(original),
    id: newId('act'),
    name,
    steps: original.steps.map(step => ({ ...structuredClone(step), id: newId('st') })),
  });
  if (action) {
    const copy = copyOf(action, `${action.name} copy`);
    set.actions.splice(set.actions.indexOf(action) + 1, 0, copy);
    return { kind: 'action', id: copy.id };
  }
  const actions = set.actions.map(each => copyOf(each));
  const copy = { id: newId('set'), name: `${set.name} copy`, actions };
  sets.splice(sets.indexOf(set) + 1, 0, copy);
  return { kind: 'set', id: copy.id };
}
