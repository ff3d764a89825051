import type { Needs } from '../../core/document/definitions';
import { newId } from '../../core/document/ids';
import type { Subtree } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { PanelEditKind } from '../../editing/operations/panel-edits';

/** A named group of actions, as listed in the Actions panel and saved in files. */
export interface ActionSet {
  id: string;
  name: string;
  actions: Action[];
}

/** Recorded steps that can be played on another selection. */
export interface Action {
  id: string;
  name: string;
  /** The button's color, if it has one. */
  color?: string;
  /** In the format of command shortcuts: "Alt+Shift+Mod+I". */
  shortcut?: string;
  steps: ActionStep[];
}

interface StepBase {
  id: string;
  /** Whether the step is enabled. Disabled steps are skipped. */
  on: boolean;
  /** Whether to show the command's dialogs, filled in with the recorded values. */
  modal: boolean;
  label?: string;
}

export interface CommandStep extends StepBase {
  kind: 'command';
  cmd: string;
  label: string;
  args: unknown;
  dialogs: RecordedDialog[];
  /** Whether a dialog had an answer that can't be recorded, so that it must be shown. */
  interactive?: boolean;
}

export interface StyleStep extends StepBase {
  kind: 'style';
  patch: Record<string, unknown>;
  /** The time of the last change, in milliseconds since 1970. */
  time?: number;
  /** The inks, patterns and brushes that the patch refers to. */
  needs?: Needs;
  /** The kind of values in the patch, if it doesn't set the objects' paint. */
  of?: PanelEditKind;
}

export interface TransformStep extends StepBase {
  kind: 'transform';
  /** The linear part of the matrix. */
  m: [a: number, b: number, c: number, d: number];
  /** The movement of the selection's center, in points. */
  d: [dx: number, dy: number];
  copy: boolean;
  opts: Record<string, unknown> | null;
}

export interface StopStep extends StepBase {
  kind: 'stop';
  message: string;
  canContinue: boolean;
}

export interface SelectStep extends StepBase {
  kind: 'select';
  /** Compared with the names and notes of objects. */
  name: string;
}

export interface PathStep extends StepBase {
  kind: 'path';
  subs: Subtree[];
  needs?: Needs;
}

export type ActionStep = CommandStep | StyleStep | TransformStep | StopStep | SelectStep | PathStep;

/** The answer to a dialog. `value` has the values of its fields, or true for a confirmation. */
export interface RecordedDialog {
  title: string;
  value: unknown;
}

/** Playback options. `pause` is in seconds. */
export interface PlaybackOptions {
  mode: 'accelerated' | 'step' | 'pause';
  pause: number;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    actionSets: ActionSet[] | null;
    actionPlayback: PlaybackOptions;
  }
}
declarePreferences({ actionSets: null, actionPlayback: { mode: 'accelerated', pause: 1 } });

type StepOf<K extends ActionStep['kind']> = Extract<ActionStep, { kind: K }>;

export function actionStep<K extends ActionStep['kind']>(
  kind: K,
  fields: Omit<StepOf<K>, 'id' | 'kind' | 'on' | 'modal'> & Partial<Pick<StepBase, 'on' | 'modal'>>,
): StepOf<K> {
  return { id: newId('st'), kind, on: true, modal: false, ...fields } as unknown as StepOf<K>;
}

export function commandStep(cmd: string, label: string, fields: Partial<CommandStep> = {}): CommandStep {
  return actionStep('command', { cmd, label, args: null, dialogs: [], ...fields });
}

export const dialogValue = (title: string, value: unknown): RecordedDialog => ({
  title,
  value: structuredClone(value),
});

/** Whether a step has dialogs that can be shown. */
export const isDialogStep = (step: ActionStep): step is CommandStep =>
  step.kind === 'command' && (step.dialogs.length > 0 || !!step.interactive);

const DEEPEST = 20;

/** Whether a value can be saved as JSON without loss. */
export function isPlainJson(value: unknown, depth = 0): boolean {
  if (depth > DEEPEST) return false;
  if (value === null || typeof value === 'boolean' || typeof value === 'string') return true;
  if (typeof value === 'number') return Number.isFinite(value);
  if (typeof value !== 'object') return false;
  if (Array.isArray(value)) return value.every(entry => isPlainJson(entry, depth + 1));
  const prototype = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== null) return false;
  return Object.values(value).every(member => member === undefined || isPlainJson(member, depth + 1));
}

export function findAction(
  sets: readonly ActionSet[],
  id: string | null | undefined,
): { set: ActionSet; action: Action } | null {
  for (const set of sets) {
    const action = set.actions.find(each => each.id === id);
    if (action) return { set, action };
  }
  return null;
}
