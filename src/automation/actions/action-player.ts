import { wrap } from '../../base/plug';
import { timeSlices } from '../../base/time-slices';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { worksOnArtwork } from '../../shell/commands/works-on-artwork';
import { dialogHooks } from '../../shell/ui/dialog-types';
import { topDialog } from '../../shell/ui/top-dialog';
import type { ActionStep, CommandStep, PlaybackOptions } from './action-records';
import { DialogAnswers } from './dialog-answers';
import { DONE, playStep, type StepResult } from './play-step';
import { playedArguments } from './recorded-arguments';

/** How an action ended. */
export interface PlaybackResult {
  ok: boolean;
  /** How many steps were carried out. */
  done: number;
  /** The place among the played steps of the one that ended it early. */
  stoppedAt?: number;
  /** Why; absent when the user stopped it. */
  message?: string;
}

/** Between the steps of an action that is watched step by step, in milliseconds. */
const GLANCE = 120;

/** Carries out steps one after the other, and answers the dialogs of their commands. */
export class ActionPlayer {
  isPlaying = false;
  private readonly app: App;
  private answers: DialogAnswers | null = null;
  /** What the running command has complained of. */
  private complaint: string | null = null;
  private isStopped = false;
  /** Ends the pause between two steps. */
  private goOn = () => {};

  constructor(app: App) {
    this.app = app;
    app.own(
      wrap(dialogHooks, 'open', open => (options, build) => {
        const show = () => (open ? open(options, build) : build(options));
        return this.answers ? this.answers.answer(options, show) : show();
      }),
      wrap(dialogHooks, 'fields', earlier => (title, given) => {
        const fields = earlier?.(title, given) ?? given;
        return this.answers?.fill(title, fields) ?? fields;
      }),
      wrap(app, 'notify', notify => (message, options) => {
        if (options?.error && this.answers) this.complaint ??= message;
        notify(message, options);
      }),
    );
  }

  /** Ends the action after the step that is being carried out. */
  stop(): void {
    this.isStopped = true;
    this.goOn();
  }

  async play(
    editor: Editor,
    steps: readonly ActionStep[],
    options: PlaybackOptions,
  ): Promise<PlaybackResult> {
    const listening = new AbortController();
    window.addEventListener('keydown', event => this.stopByKey(event), {
      capture: true,
      signal: listening.signal,
    });
    this.isPlaying = true;
    this.isStopped = false;
    const breathe = timeSlices();
    let done = 0;
    try {
      for (const [i, step] of steps.entries()) {
        if (!step.on) continue;
        await breathe();
        if (this.isStopped) return { ok: false, done, stoppedAt: i };
        const result = await playStep(this.app, editor, step, command => this.run(editor, command));
        if (!result.done)
          return { ok: false, done, stoppedAt: i, ...(result.reason && { message: result.reason }) };
        if (i < steps.length - 1) await this.pause(options);
        done++;
      }
      return { ok: true, done };
    } finally {
      this.isPlaying = false;
      this.answers = null;
      listening.abort();
    }
  }

  /** Dialogs keep the key for themselves. */
  private stopByKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || topDialog()) return;
    event.preventDefault();
    event.stopPropagation();
    this.stop();
  }

  private async run(editor: Editor, step: CommandStep): Promise<StepResult> {
    const { commands } = this.app;
    if (!worksOnArtwork(step.cmd) || !commands.get(step.cmd))
      return { done: false, reason: `"${step.label}" is not available.` };
    const args = playedArguments(editor, step);
    if (!commands.isEnabled(step.cmd, args))
      return { done: false, reason: `"${step.label}" cannot be used with the current selection.` };
    const last = editor.doc.undoStack.at(-1);
    const answers = new DialogAnswers(step);
    this.answers = answers;
    this.complaint = null;
    try {
      await commands.perform(step.cmd, args);
    } finally {
      this.answers = null;
    }
    if (editor.doc.undoStack.at(-1) !== last) return DONE;
    // Whoever dismisses a dialog, or is told that something is missing, doesn't want the rest done to other objects.
    if (answers.wasDismissed) return { done: false };
    return this.complaint ? { done: false, reason: this.complaint } : DONE;
  }

  private async pause({ mode, pause }: PlaybackOptions): Promise<void> {
    if ((mode !== 'step' && mode !== 'pause') || this.isStopped) return;
    this.app.dock.update();
    const seconds = Math.min(60, Math.max(0, Number(pause) || 0));
    await new Promise<void>(resolve => {
      const timer = setTimeout(resolve, mode === 'step' ? GLANCE : seconds * 1000);
      this.goOn = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }
}
