import { timeSlices } from '../../base/time-slices';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { isRecordableCommand } from '../../shell/commands/recordable-commands';
import type { DialogOptions, FormField } from '../../shell/ui/dialog-types';
import type { ActionStep, CommandStep, PlaybackOptions } from './action-records';
import { DialogAnswers } from './dialog-answers';
import { DONE, playStep, type StepResult } from './play-step';

/** The result of playing an action. */
export interface PlaybackResult {
  ok: boolean;
  /** The number of completed steps. */
  done: number;
  /** The index, among the played steps, of the step that ended playback early. */
  stoppedAt?: number;
  /** The reason. Missing if the user stopped playback. */
  message?: string;
}

/** The delay between steps in step-by-step playback, in milliseconds. */
const GLANCE = 120;

/** Plays steps one after another, and answers the dialogs of their commands. */
export class ActionPlayer {
  isPlaying = false;
  private readonly app: App;
  private answers: DialogAnswers | null = null;

  constructor(app: App) {
    this.app = app;
  }

  /** Answers a dialog of the step that is being played. All others are shown. */
  answer(options: DialogOptions, show: () => Promise<unknown>): Promise<unknown> {
    return this.answers ? this.answers.answer(options, show) : show();
  }

  /** Fills in the recorded values of a form. */
  fill(title: string, fields: FormField[]): FormField[] {
    return this.answers?.fill(title, fields) ?? fields;
  }

  async play(
    editor: Editor,
    steps: readonly ActionStep[],
    options: PlaybackOptions,
  ): Promise<PlaybackResult> {
    this.isPlaying = true;
    const breathe = timeSlices();
    let done = 0;
    try {
      for (const [i, step] of steps.entries()) {
        if (!step.on) continue;
        await breathe();
        const result = await playStep(this.app, editor, step, command => this.run(command));
        if (!result.done)
          return { ok: false, done, stoppedAt: i, ...(result.reason && { message: result.reason }) };
        if (i < steps.length - 1) await this.pause(options);
        done++;
      }
      return { ok: true, done };
    } finally {
      this.isPlaying = false;
    }
  }

  /** Errors inside a command are reported by the command registry and don't stop the action. */
  private async run(step: CommandStep): Promise<StepResult> {
    const { commands } = this.app;
    const { cmd, label } = step;
    const args = structuredClone(step.args ?? undefined);
    if (!isRecordableCommand(cmd) || !commands.get(cmd))
      return { done: false, reason: `"${label}" is not available.` };
    if (!commands.isEnabled(cmd, args))
      return { done: false, reason: `"${label}" cannot be used with the current selection.` };
    this.answers = new DialogAnswers(step);
    try {
      await commands.run(cmd, args);
    } finally {
      this.answers = null;
    }
    return DONE;
  }

  private async pause({ mode, pause }: PlaybackOptions): Promise<void> {
    if (mode !== 'step' && mode !== 'pause') return;
    this.app.dock.update();
    const seconds = Math.min(60, Math.max(0, Number(pause) || 0));
    await new Promise(resolve => setTimeout(resolve, mode === 'step' ? GLANCE : seconds * 1000));
  }
}
