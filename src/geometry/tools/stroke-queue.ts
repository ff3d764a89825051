import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';

/**
 * Finished strokes that wait for the geometry engine, which processes them one after the other. The user can
 * keep drawing.
 */
export class StrokeQueue<S> {
  private readonly app: Pick<App, 'commands'>;
  private readonly waiting = new Map<S, Editor>();
  private work: Promise<unknown> = Promise.resolve();
  private unfinished = 0;

  constructor(app: Pick<App, 'commands'>) {
    this.app = app;
  }

  /** Whether the engine is processing strokes, including ones that were undone. */
  get isWorking(): boolean {
    return this.unfinished > 0;
  }

  /** Returns the strokes in a document that aren't applied yet. */
  in(editor: Editor | null): S[] {
    return [...this.waiting].filter(([, owner]) => owner === editor).map(([stroke]) => stroke);
  }

  /** Returns whether a stroke is still waiting to be applied. */
  has(stroke: S): boolean {
    return this.waiting.has(stroke);
  }

  /** Adds a stroke. `finish` is called once all previous strokes are done. */
  add(editor: Editor, stroke: S, finish: () => Promise<unknown>): void {
    this.waiting.set(stroke, editor);
    this.unfinished++;
    this.work = this.work
      .then(() => this.has(stroke) && this.app.commands.attempt(finish))
      .then(() => {
        this.waiting.delete(stroke);
        this.unfinished--;
        editor.emit('overlay');
      });
  }

  /** Discards the newest waiting stroke in a document. Undo calls this before it reverts finished steps. */
  takeBack(editor: Editor | null): boolean {
    const newest = this.in(editor).at(-1);
    if (!newest) return false;
    this.waiting.delete(newest);
    editor?.emit('overlay');
    return true;
  }
}
