import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';

/** Strokes that were let go, and on which the geometry engine works one after the other: whoever draws on loses none. */
export class StrokeQueue<S> {
  private readonly app: Pick<App, 'commands'>;
  private readonly waiting = new Map<S, Editor>();
  private work: Promise<unknown> = Promise.resolve();
  private unfinished = 0;

  constructor(app: Pick<App, 'commands'>) {
    this.app = app;
  }

  /** Whether the engine works on strokes, be it on one that was taken back. */
  get isWorking(): boolean {
    return this.unfinished > 0;
  }

  /** Those in a document that have not changed it yet. */
  in(editor: Editor | null): S[] {
    return [...this.waiting].filter(([, owner]) => owner === editor).map(([stroke]) => stroke);
  }

  /** Whether a stroke may still change the document. */
  has(stroke: S): boolean {
    return this.waiting.has(stroke);
  }

  /** Has `finish` do what the stroke is for, as soon as the ones before it are done. */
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

  /** Gives up the newest stroke in a document, as Undo does before it goes back to finished steps. */
  takeBack(editor: Editor | null): boolean {
    const newest = this.in(editor).at(-1);
    if (!newest) return false;
    this.waiting.delete(newest);
    editor?.emit('overlay');
    return true;
  }
}
