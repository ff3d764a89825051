import type { Document } from '../../core/document/document';
import type { HistoryEntry } from '../../core/document/history';
import type { Action, ActionStep } from './action-records';

/** What an undo step changed of the recorded ones: `was` and `is` are null where there is no step. */
interface Trace {
  id: string;
  was: ActionStep | null;
  is: ActionStep | null;
  index: number;
}

/**
 * The steps of an action while it is being recorded. Each knows the undo step that it made: what is undone isn't played,
 * and what is redone is.
 */
export class RecordedSteps {
  readonly action: Action;
  private readonly traces = new WeakMap<HistoryEntry, Trace[]>();

  constructor(action: Action) {
    this.action = action;
  }

  get last(): ActionStep | undefined {
    return this.action.steps.at(-1);
  }

  /** Adds a step that made an undo step, or none. */
  add(step: ActionStep, entry?: HistoryEntry | null): void {
    this.action.steps.push(step);
    if (entry) this.trace(entry, { id: step.id, was: null, is: step, index: 0 });
  }

  remove({ id }: ActionStep): void {
    this.action.steps = this.action.steps.filter(step => step.id !== id);
  }

  /** Puts another state of the last step in its place. */
  replaceLast(step: ActionStep): void {
    this.action.steps.splice(-1, 1, step);
  }

  /** Tells which undo step the last change of a recorded one has made; `was` is that one before. */
  stepMade(entry: HistoryEntry, step: ActionStep, was: ActionStep | null): void {
    const known = this.traces.get(entry)?.find(({ id }) => id === step.id);
    if (known) known.is = step;
    else this.trace(entry, { id: step.id, was, is: step, index: 0 });
  }

  /** Whether a step was made by this undo step alone. */
  isFrom(step: ActionStep, entry: HistoryEntry): boolean {
    return !!this.traces.get(entry)?.some(({ id, was }) => id === step.id && !was);
  }

  /** Whether some recorded step stands for this undo step. */
  knows(entry: HistoryEntry): boolean {
    return this.traces.has(entry);
  }

  /** To be called after each undo and redo; answers whether the recorded steps have changed. */
  follow(doc: Document, way: 'undo' | 'redo'): boolean {
    const entry = (way === 'undo' ? doc.redoStack : doc.undoStack).at(-1);
    const traces = (entry && this.traces.get(entry)) ?? [];
    for (const trace of way === 'undo' ? traces.toReversed() : traces) this.swap(trace, way);
    return traces.length > 0;
  }

  private trace(entry: HistoryEntry, trace: Trace): void {
    this.traces.set(entry, [...(this.traces.get(entry) ?? []), trace]);
  }

  private swap(trace: Trace, way: 'undo' | 'redo'): void {
    const { steps } = this.action;
    const wanted = way === 'undo' ? trace.was : trace.is;
    const at = steps.findIndex(({ id }) => id === trace.id);
    if (at >= 0) {
      trace.index = at;
      steps.splice(at, 1, ...(wanted ? [wanted] : []));
    } else if (wanted) steps.splice(trace.index, 0, wanted);
  }
}
