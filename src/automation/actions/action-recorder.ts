import { isEqual } from '../../base/equal';
import { isFiniteNumber } from '../../base/numbers';
import { wrap } from '../../base/plug';
import type { TransactionRecord } from '../../core/document/document-tree';
import type { HistoryEntry } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import type { LastTransform } from '../../core/editor/editor-types';
import type { Rect } from '../../core/geometry/types';
import { type EachEdits, eachEdits } from '../../editing/operations/change-each';
import { paintStyleHooks, type StylePatch } from '../../editing/operations/paint-style-hooks';
import { panelEdits } from '../../editing/operations/panel-edits';
import { stackInfo, targetedAppearanceItem } from '../../effects/appearance/appearance-target';
import { appearanceItemKeys } from '../../effects/appearance/edit-appearance';
import { fittingStyle } from '../../engines/paint/fitting-paint';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';
import type { RepeatedCommand } from '../../shell/commands/command';
import { worksOnArtwork } from '../../shell/commands/works-on-artwork';
import { type DialogOptions, dialogHooks } from '../../shell/ui/dialog-types';
import {
  type Action,
  actionStep,
  type CommandStep,
  commandStep,
  isPlainJson,
  type StyleStep,
  type TransformStep,
} from './action-records';
import { isDismissed, recordAnswer } from './dialog-answers';
import { isUserInput } from './is-user-input';
import { neededBy } from './needed-by';
import { playedArguments, recordedArguments } from './recorded-arguments';
import { RecordedSteps } from './recorded-steps';
import { stepLabel } from './step-label';
import { relativeTransform, selectionBox } from './step-transform';

/** Changes of the same values that follow each other within this time are one step, in milliseconds. */
const ONE_CHANGE = 1500;

/** What these do depends on whether fill or stroke is in front, so that what they set is recorded in their place. */
const BY_FOCUS = new Set(['paint.none', 'paint.color', 'paint.gradient', 'paint.toggleFocus']);

/** What the recorder tells its owner. */
export interface RecorderEvents {
  isPlaying(): boolean;
  /** The recorded steps have changed. */
  changed(): void;
  /** Something was done that no step stands for. */
  missed(what: string): void;
}

/** A command that is running and will be a step. */
interface RunningCommand {
  step: CommandStep;
  wasDismissed: boolean;
  /** The last undo step that it made. */
  entry: HistoryEntry | null;
}

/** A change of style whose undo step is still to come. */
interface AwaitedStyle {
  editor: Editor;
  label: string;
  step: StyleStep;
  was: StyleStep | null;
}

/**
 * Writes down what the user does while an action is being recorded: the commands that run with the answers of their
 * dialogs, the paints, text attributes and opacities that panels set, and the transforms that tools make.
 */
export class ActionRecorder {
  private readonly app: App;
  private readonly events: RecorderEvents;
  private recorded: RecordedSteps | null = null;
  /** For each command that is running, the event that it was begun in. */
  private readonly running: (Event | undefined)[] = [];
  private command: RunningCommand | null = null;
  /** A hook of another feature is applying what was recorded already. */
  private isApplying = false;
  private awaited: AwaitedStyle | null = null;
  /** What each editor had before the latest change. */
  private readonly before = new WeakMap<Editor, { transform: LastTransform | null; box: Rect | null }>();

  constructor(app: App, events: RecorderEvents) {
    this.app = app;
    this.events = events;
    app.own(
      wrap(app.commands, 'perform', perform => (id, argument) => this.run(perform, id, argument)),
      wrap(dialogHooks, 'open', open => (options, build) => {
        const show = () => (open ? open(options, build) : build(options));
        const { command } = this;
        return command && this.isInside && !events.isPlaying() ? this.watch(command, options, show) : show();
      }),
      wrap(paintStyleHooks, 'applyStyle', apply => (editor, patch, label, coalesce) => {
        const pass = () => apply?.(editor, patch, label, coalesce) ?? false;
        if (!this.hears(editor) || !isPlainJson(patch)) return pass();
        this.addStyle(editor, label, { patch: fittingStyle(patch), item: chosenItem(editor, patch) });
        this.isApplying = true;
        try {
          return pass();
        } finally {
          this.isApplying = false;
        }
      }),
      wrap(panelEdits, 'made', earlier => (editor, of, patch, label) => {
        earlier?.(editor, of, patch, label);
        if (!this.hears(editor) || !isPlainJson(patch)) return;
        const item = of === 'each' ? chosenItem(editor, changedBy(patch)) : undefined;
        this.addStyle(editor, label, { patch: { ...patch }, of, ...(item && { item }) });
      }),
    );
    app.on('closed', editor => {
      if (this.awaited?.editor === editor) this.awaited = null;
    });
    eachEditor(app, editor => {
      this.remember(editor);
      editor.doc.on('transaction', change => this.follow(editor, change));
      editor.on('selection', () => {
        const known = this.before.get(editor);
        if (this.recorded && known && !editor.doc.tx) known.box = selectionBox(editor);
      });
    });
  }

  start(action: Action): void {
    this.recorded = new RecordedSteps(action);
    this.awaited = null;
    for (const editor of this.app.editors) this.remember(editor);
  }

  stop(): void {
    this.recorded = null;
  }

  /** Whether a command is doing what happens now. One that waits for something leaves the user free to work. */
  private get isInside(): boolean {
    const { running } = this;
    return running.length > 0 && (running.includes(window.event) || !isUserInput());
  }

  /** Whether what happens now is the user's own doing, and not that of a command or a played action. */
  private hears(editor: Editor | null): boolean {
    return (
      !!this.recorded &&
      !this.isInside &&
      !this.isApplying &&
      editor === this.app.editor &&
      !this.events.isPlaying()
    );
  }

  private remember(editor: Editor): void {
    const box = this.recorded ? selectionBox(editor) : null;
    this.before.set(editor, { transform: editor.lastTransform, box });
  }

  private async run(perform: App['commands']['perform'], id: string, argument: unknown): Promise<unknown> {
    const { recorded } = this;
    const isRecorded = worksOnArtwork(id);
    const isHeard = !!recorded && isRecorded && this.hears(this.app.editor);
    if (isHeard && BY_FOCUS.has(id)) return perform(id, argument);
    if (isHeard && this.app.commands.isEnabled(id, argument))
      return this.record(recorded, perform, id, argument);
    const end = this.begin();
    try {
      const result = perform(id, argument);
      // While a file is being saved, the user goes on working.
      if (!isRecorded) return result;
      return await result;
    } finally {
      end();
    }
  }

  /** Counts a command as running until the answered function is called. */
  private begin(): () => void {
    const { event } = window;
    this.running.push(event);
    return () => void this.running.splice(this.running.indexOf(event), 1);
  }

  private async record(
    recorded: RecordedSteps,
    perform: App['commands']['perform'],
    id: string,
    argument: unknown,
  ): Promise<unknown> {
    const { editor, commands } = this.app;
    // What was done last, or is chosen in a panel, will be something else by then.
    const meant: RepeatedCommand = commands.get(id)?.repeats?.(this.app, argument) ?? { id, argument };
    const label = stepLabel(commands, meant.id);
    const step = commandStep(
      meant.id,
      label,
      meant.needs
        ? structuredClone({ args: meant.argument, needs: meant.needs })
        : recordedArguments(editor, meant.argument),
    );
    const isRepeatable =
      meant.argument === undefined || !editor || commands.isEnabled(meant.id, playedArguments(editor, step));
    const running: RunningCommand = { step, wasDismissed: false, entry: null };
    const waiting = this.command;
    this.command = running;
    // Others may come and go before it has ended, so that it takes its place now.
    if (isRepeatable) recorded.add(step);
    const end = this.begin();
    let isDone = false;
    try {
      const result = await perform(id, argument);
      isDone = !running.wasDismissed;
      return result;
    } finally {
      end();
      if (this.command === running) this.command = waiting;
      // What was dismissed or went wrong may have changed the drawing all the same.
      const counts = isDone || !!running.entry;
      if (!counts) recorded.remove(step);
      else if (running.entry) recorded.stepMade(running.entry, step, null);
      if (counts && !isRepeatable) this.events.missed(label);
      this.events.changed();
    }
  }

  private async watch(
    running: RunningCommand,
    options: DialogOptions,
    show: () => Promise<unknown>,
  ): Promise<unknown> {
    const answer = await show();
    const { step } = running;
    if (isDismissed(options, answer)) running.wasDismissed = true;
    else if (answer != null && answer !== false) {
      const dialog = recordAnswer(options, answer);
      if (dialog) step.dialogs.push(dialog);
      else Object.assign(step, { interactive: true, modal: true });
    }
    return answer;
  }

  private addStyle(editor: Editor, label: string, what: Pick<StyleStep, 'patch' | 'item' | 'of'>): void {
    const { last } = this.recorded!;
    const fields = structuredClone({ ...what, ...neededBy(editor.doc, what.patch), time: Date.now() });
    const joined = last?.kind === 'style' ? joinedPatches(last, what) : null;
    const continues =
      last?.kind === 'style' &&
      joined &&
      isEqual(Object.keys(last.patch).sort(), Object.keys(what.patch).sort()) &&
      isEqual(last.item, what.item) &&
      Date.now() - (last.time ?? 0) < ONE_CHANGE;
    if (continues) {
      const { awaited } = this;
      const { needs: _, of: __, ...kept } = last;
      const step: StyleStep = { ...kept, ...fields, patch: structuredClone(joined) };
      this.recorded!.replaceLast(step);
      this.awaited = { editor, label, step, was: awaited?.step === last ? awaited.was : last };
    } else {
      const step = actionStep('style', { label: label || 'Set Appearance', ...fields });
      this.recorded!.add(step);
      this.awaited = { editor, label, step, was: null };
    }
    this.events.changed();
  }

  private follow(editor: Editor, { undo, redo, amend }: TransactionRecord): void {
    const { recorded, isInside } = this;
    if (!recorded || amend || editor !== this.app.editor) return;
    if (undo || redo) {
      if (recorded.follow(editor.doc, undo ? 'undo' : 'redo')) this.events.changed();
      queueMicrotask(() => this.remember(editor));
      return;
    }
    const entry = editor.doc.undoStack.at(-1)!;
    const command = isInside ? this.command : null;
    if (command) command.entry = entry;
    const isOwn = !command && !this.events.isPlaying();
    // Tools say what they did right after their undo step.
    queueMicrotask(() => {
      const { transform, box } = this.before.get(editor)!;
      const last = editor.lastTransform;
      this.remember(editor);
      if (!isOwn || this.recorded !== recorded) return;
      const isTransform = !isInside && last !== transform && !!last?.matrix && !!box;
      this.assign(recorded, editor, entry, isTransform ? relativeStep(last, box) : null);
    });
  }

  /** Finds the recorded step that stands for an undo step, or says that there is none. */
  private assign(
    recorded: RecordedSteps,
    editor: Editor,
    entry: HistoryEntry,
    transform: TransformStep | null,
  ): void {
    const { awaited } = this;
    this.awaited = null;
    if (awaited?.editor === editor && awaited.label === entry.label) {
      recorded.stepMade(entry, awaited.step, awaited.was);
      return;
    }
    if (!transform) {
      if (!recorded.knows(entry)) this.events.missed(entry.label);
      return;
    }
    const { last } = recorded;
    const joined = last?.kind === 'transform' && recorded.isFrom(last, entry) && joinedSteps(last, transform);
    if (joined) {
      recorded.replaceLast(joined);
      recorded.stepMade(entry, joined, null);
    } else recorded.add(transform, entry);
    this.events.changed();
  }
}

/** The further fill or stroke that a patch is about, as it can be found on other objects. */
function chosenItem(editor: Editor, patch: StylePatch): StyleStep['item'] {
  const target = targetedAppearanceItem(editor);
  if (!target || target.item.type === 'contents') return undefined;
  const { type } = target.item;
  if (!Object.keys(patch).some(key => appearanceItemKeys(type).includes(key))) return undefined;
  const below = stackInfo(editor)!.items.slice(0, target.index);
  return { type, index: below.filter(item => item.type === type).length };
}

/** The style fields that edits of objects by their own values change. */
const changedBy = (edits: object): StylePatch =>
  Object.assign({}, ...Object.entries(edits).map(([name, how]) => eachEdits[name as keyof EachEdits]!(how)));

/** What two changes come to, of which the later one is made on top; null where they are no single change. */
function joinedPatches(
  first: Pick<StyleStep, 'patch' | 'of'>,
  second: Pick<StyleStep, 'patch' | 'of'>,
): StyleStep['patch'] | null {
  if (first.of !== 'each' && second.of !== 'each') return second.patch;
  const [[name, how]] = Object.entries(second.patch) as [string, Record<string, unknown>][];
  const { by: before, to: old, ...former } = (first.patch[name] ?? {}) as Record<string, unknown>;
  const { by, to, ...now } = how;
  if (!isEqual(former, now)) return null;
  // Each press of an arrow key adds to what is there, and a typed number replaces it.
  if (isFiniteNumber(by) && isFiniteNumber(before)) return { [name]: { ...how, by: before + by } };
  return isFiniteNumber(to) && isFiniteNumber(old) ? second.patch : null;
}

function relativeStep(
  { matrix, inAll = matrix, copy, opts, typed }: LastTransform,
  box: Rect,
): TransformStep {
  return actionStep('transform', {
    label: copy ? 'Transform Copy' : 'Transform',
    ...relativeTransform(inAll!, box),
    copy: !!copy,
    opts: opts && isPlainJson(opts) ? { ...opts } : null,
    ...(typed && { typed }),
  });
}

/** Two transforms of one undo step as one: a key that is held moves many times, a dragged value is typed many times. */
function joinedSteps(first: TransformStep, second: TransformStep): TransformStep | null {
  if (first.typed || second.typed)
    return first.typed?.field === second.typed?.field ? { ...second, id: first.id } : null;
  const isMove = ({ m, copy }: TransformStep) => !copy && isEqual(m, [1, 0, 0, 1]);
  if (!isMove(first) || !isMove(second)) return null;
  return { ...first, d: [first.d[0] + second.d[0], first.d[1] + second.d[1]] };
}
