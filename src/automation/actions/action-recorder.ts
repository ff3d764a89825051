import { deepEqual } from '../../base/equal';
import { isFiniteNumber } from '../../base/numbers';
import { plug, wrap } from '../../base/plug';
import type { Editor } from '../../core/editor/editor';
import type { LastTransform } from '../../core/editor/editor-types';
import type { Point } from '../../core/geometry/types';
import { selectionCenter } from '../../editing/gestures/selection-middle';
import { panelEdits } from '../../editing/operations/panel-edits';
import { fittingStyle } from '../../engines/paint/fitting-paint';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';
import { isRecordableCommand } from '../../shell/commands/recordable-commands';
import type { DialogOptions } from '../../shell/ui/dialog-types';
import {
  type Action,
  type ActionStep,
  actionStep,
  type CommandStep,
  commandStep,
  isPlainJson,
  type StyleStep,
} from './action-records';
import { isDismissed, recordAnswer } from './dialog-answers';
import { neededBy } from './needed-by';
import { stepLabel } from './step-label';
import { relativeTransform } from './step-transform';

/** Changes of the same values within this time are recorded as one step, in milliseconds. */
const ONE_CHANGE = 1500;

/** These commands depend on the focused paint. The paint that they set is recorded in their place. */
const BY_FOCUS = new Set(['paint.none', 'paint.color', 'paint.gradient', 'paint.toggleFocus']);

/** Connects the recorder to its owner. */
export interface RecorderEvents {
  isPlaying(): boolean;
  /** The recorded steps have changed. */
  changed(): void;
}

/**
 * Records the user's work as the steps of an action: commands with the answers to their dialogs; paints, text
 * attributes and opacities set in panels; and transforms made with tools.
 */
export class ActionRecorder {
  private readonly app: App;
  private readonly events: RecorderEvents;
  private action: Action | null = null;
  /** The nesting depth of running commands and edits. Only the outermost one comes from the user. */
  private depth = 0;
  /** The running command that is being recorded. */
  private command: { step: CommandStep; wasDismissed: boolean } | null = null;
  /** The state of each editor before the latest change. */
  private readonly before = new WeakMap<Editor, { transform: LastTransform | null; center: Point | null }>();

  constructor(app: App, events: RecorderEvents) {
    this.app = app;
    this.events = events;
    app.own(
      wrap(app.commands, 'perform', perform => (id, argument) => this.run(perform, id, argument)),
      plug(panelEdits, (editor, kind, patch, label) => {
        if (!this.hears(editor) || !isPlainJson(patch)) return;
        if (kind === 'style') this.addStyle(editor, label, { patch: { ...fittingStyle(patch) } });
        else this.addStyle(editor, label, { patch: { ...patch }, of: kind });
      }),
    );
    eachEditor(app, editor => {
      this.remember(editor);
      editor.on('selection', () => {
        const known = this.before.get(editor);
        if (this.action && known && !editor.doc.tx) known.center = selectionCenter(editor);
      });
      editor.doc.on('transaction', () => {
        const isHeard = this.hears(editor);
        // Tools set `lastTransform` right after their undo step.
        queueMicrotask(() => this.follow(editor, isHeard));
      });
    });
  }

  start(action: Action): void {
    this.action = action;
    for (const editor of this.app.editors) this.remember(editor);
  }

  stop(): void {
    this.action = null;
  }

  /** Whether the user makes the current change, and not a command or a played action. */
  private hears(editor: Editor | null): boolean {
    return !!this.action && !this.depth && editor === this.app.editor && !this.events.isPlaying();
  }

  private remember(editor: Editor): void {
    const center = this.action ? selectionCenter(editor) : null;
    this.before.set(editor, { transform: editor.lastTransform, center });
  }

  private add(step: ActionStep): void {
    this.action?.steps.push(step);
    this.events.changed();
  }

  private async run(perform: App['commands']['perform'], id: string, argument: unknown): Promise<unknown> {
    if (BY_FOCUS.has(id)) return perform(id, argument);
    const { commands, editor } = this.app;
    const isRecorded = isRecordableCommand(id);
    let command: typeof this.command = null;
    if (isRecorded && this.hears(editor) && commands.isEnabled(id, argument)) {
      const args = argument !== undefined && isPlainJson(argument) ? structuredClone(argument) : null;
      command = { step: commandStep(id, stepLabel(commands, id), { args }), wasDismissed: false };
      this.command = command;
    }
    this.depth++;
    try {
      const result = perform(id, argument);
      // Other commands, such as saving, aren't awaited, so that the user's work in the meantime is recorded.
      return isRecorded ? await result : result;
    } finally {
      this.depth--;
      if (command) {
        this.command = null;
        if (!command.wasDismissed) this.add(command.step);
      }
    }
  }

  /** Shows a dialog and records its answer as part of the running command. */
  async watch(options: DialogOptions, show: () => Promise<unknown>): Promise<unknown> {
    const { command } = this;
    const answer = await show();
    if (!command) return answer;
    const { step } = command;
    if (isDismissed(options, answer)) command.wasDismissed = true;
    else if (answer != null && answer !== false) {
      const dialog = recordAnswer(options, answer);
      if (dialog) step.dialogs.push(dialog);
      else Object.assign(step, { interactive: true, modal: true });
    }
    return answer;
  }

  private addStyle(editor: Editor, label: string, what: Pick<StyleStep, 'patch' | 'of'>): void {
    const { steps } = this.action!;
    const last = steps.at(-1);
    const fields = structuredClone({ ...what, ...neededBy(editor.doc, what.patch), time: Date.now() });
    const joined = last?.kind === 'style' ? joinedPatches(last, what) : null;
    const continues =
      last?.kind === 'style' &&
      joined &&
      deepEqual(Object.keys(last.patch).sort(), Object.keys(what.patch).sort()) &&
      Date.now() - (last.time ?? 0) < ONE_CHANGE;
    if (continues) {
      const { needs: _, of: __, ...kept } = last;
      steps.splice(-1, 1, { ...kept, ...fields, patch: structuredClone(joined) });
      this.events.changed();
    } else this.add(actionStep('style', { label: label || 'Set Appearance', ...fields }));
  }

  /** Records a transform that a tool has made since the last change. */
  private follow(editor: Editor, isHeard: boolean): void {
    const { transform, center } = this.before.get(editor)!;
    const { lastTransform: last } = editor;
    this.remember(editor);
    if (!isHeard || last === transform || !last?.matrix || !center) return;
    const { matrix, inAll = matrix, copy, opts } = last;
    this.add(
      actionStep('transform', {
        label: copy ? 'Transform Copy' : 'Transform',
        ...relativeTransform(inAll, center),
        copy: !!copy,
        opts: opts && isPlainJson(opts) ? { ...opts } : null,
      }),
    );
  }
}

/** Combines two successive changes into one. Returns null if that isn't possible. */
function joinedPatches(
  first: Pick<StyleStep, 'patch' | 'of'>,
  second: Pick<StyleStep, 'patch' | 'of'>,
): StyleStep['patch'] | null {
  if (first.of !== 'each' && second.of !== 'each') return second.patch;
  const [[name, how]] = Object.entries(second.patch) as [string, Record<string, unknown>][];
  const { by: before, to: old, ...former } = (first.patch[name] ?? {}) as Record<string, unknown>;
  const { by, to, ...now } = how;
  if (!deepEqual(former, now)) return null;
  // Arrow keys change the value by an amount, while a typed number replaces it.
  if (isFiniteNumber(by) && isFiniteNumber(before)) return { [name]: { ...how, by: before + by } };
  return isFiniteNumber(to) && isFiniteNumber(old) ? second.patch : null;
}
