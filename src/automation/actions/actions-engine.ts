import { wrap } from '../../base/plug';
import { UserError } from '../../base/user-error';
import type { App } from '../../shell/app/app';
import { dialogHooks } from '../../shell/ui/dialog-types';
import { ActionPlayer, type PlaybackResult } from './action-player';
import { ActionRecorder } from './action-recorder';
import { type Action, type ActionSet, findAction } from './action-records';
import { loadActionSets } from './sound-actions';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Records and plays actions. */
    actions?: ActionsEngine;
  }
}

/** Keeps the user's action sets, records actions and plays them on open documents. */
export class ActionsEngine {
  sets: ActionSet[];
  /** The action that is being recorded. */
  recording: { set: ActionSet; action: Action } | null = null;
  /** Increases with every change that the panel shows. */
  version = 0;
  private readonly app: App;
  private readonly onChange: () => void;
  private readonly recorder: ActionRecorder;
  private readonly player: ActionPlayer;
  private hasToldOfRoom = false;

  /** `onChange` is called after every change of the sets, and when recording or playing starts or ends. */
  constructor(app: App, onChange: () => void) {
    this.app = app;
    this.onChange = onChange;
    this.sets = loadActionSets(app.prefs);
    this.player = new ActionPlayer(app);
    this.recorder = new ActionRecorder(app, {
      isPlaying: () => this.playing,
      changed: () => this.save(),
    });
    // The player answers the dialogs of a played action, and the recorder watches all others.
    const { player, recorder } = this;
    app.own(
      wrap(dialogHooks, 'open', () => (options, build) => {
        const show = () => build(options);
        return player.isPlaying ? player.answer(options, show) : recorder.watch(options, show);
      }),
      wrap(dialogHooks, 'fields', () => (title, fields) => player.fill(title, fields)),
    );
  }

  get playing(): boolean {
    return this.player.isPlaying;
  }

  /** Call after every change of the sets. */
  save(): void {
    this.saveActionSets();
    this.changed();
  }

  /** Reloads the sets after the preferences were changed elsewhere. */
  reload(): void {
    this.stopRecording();
    this.sets = loadActionSets(this.app.prefs);
    this.changed();
  }

  startRecording(id: string): void {
    const found = findAction(this.sets, id);
    if (!found) throw new UserError('Choose an action to record into.');
    this.recording = found;
    this.recorder.start(found.action);
    this.changed();
  }

  stopRecording(): void {
    if (!this.recording) return;
    this.recording = null;
    this.recorder.stop();
    this.save();
  }

  /** Plays an action on the active document, beginning with the step at index `from`. */
  async play(id: string, from = 0): Promise<PlaybackResult> {
    const { app, player } = this;
    const action = findAction(this.sets, id)?.action;
    if (!action) throw new UserError('This action no longer exists.');
    if (player.isPlaying) return { ok: false, done: 0, message: 'An action is already playing.' };
    const { editor } = app;
    if (!editor) throw new UserError('Open a document to play an action.');
    const playing = player.play(editor, action.steps.slice(from), app.prefs.get('actionPlayback'));
    this.changed();
    const result = await playing;
    this.changed();
    if (result.message) {
      const number = from + result.stoppedAt! + 1;
      app.notify(`Action "${action.name}" stopped at step ${number}: ${result.message}`, {
        error: true,
        timeout: 6000,
      });
    }
    return result;
  }

  /** Plays an action on every open document, until the user stops it. */
  async playOnAll(id: string): Promise<PlaybackResult[]> {
    const { app } = this;
    const { editor: active } = app;
    const results: PlaybackResult[] = [];
    for (const editor of [...app.editors]) {
      if (!app.editors.includes(editor)) continue;
      app.activate(editor);
      const result = await this.play(id);
      results.push(result);
      if (result.stoppedAt !== undefined && !result.message) break;
    }
    if (active && app.editors.includes(active)) app.activate(active);
    return results;
  }

  private changed(): void {
    this.version++;
    this.onChange();
  }

  /**
   * Stores the sets. Steps may contain artwork: sets too large for the storage are kept only for this
   * session, so that other preferences can still be stored.
   */
  private saveActionSets(): void {
    const { prefs } = this.app;
    const sets = structuredClone(this.sets);
    if (prefs.setIfStored('actionSets', sets)) return;
    prefs.values.actionSets = sets;
    if (this.hasToldOfRoom || !prefs.storage) return;
    this.hasToldOfRoom = true;
    this.app.notify('There is no room left to keep your actions. Save them as a file.', { error: true });
  }
}
