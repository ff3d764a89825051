import { shortened } from '../../base/shortened';
import { timeSlices } from '../../base/time-slices';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { makeScriptApi, type ScriptApi } from './script-api';
import { type DocumentSummary, type FromScript, readMessage, type ToScript } from './script-messages';

export interface RunResult {
  ok: boolean;
  /** The script's return value. */
  value?: string;
  error?: string;
  changes?: number;
}

/** The maximum number of pending calls. The frame itself stays well below it. */
const MOST_WAITING = 1000;

/** Runs a script in a sandbox without access to the page, files or network. */
export function runScript(
  app: App,
  source: string,
  { name = 'Script', timeoutMs = 60_000 }: { name?: string; timeoutMs?: number } = {},
): Promise<RunResult> {
  const { editor } = app;
  if (!editor) return Promise.resolve({ ok: false, error: 'Open a document to run a script.' });
  return new Promise(resolve => new ScriptRun(app, editor, { name, source, timeoutMs }, resolve));
}

/** The maximum length of a notice. Scripts may return much longer texts. */
const LONGEST_NOTICE = 300;

/** Runs a script and shows its result, which is often all that the script produces. */
export async function runScriptAndNotify(app: App, name: string, source: string): Promise<RunResult> {
  const result = await runScript(app, source, { name });
  const tell = (text: string, error = false) => app.notify(shortened(text, LONGEST_NOTICE), { error });
  if (!result.ok) tell(`${name}: ${result.error}`, true);
  else if (result.value) tell(`${name}: ${result.value}`);
  else if (!result.changes) tell(`${name} finished.`);
  return result;
}

interface RunOptions {
  name: string;
  source: string;
  timeoutMs: number;
}

/** One run of a script in its frame, until it ends, fails or times out. */
class ScriptRun {
  private readonly editor: Editor;
  private readonly options: RunOptions;
  private readonly resolve: (result: RunResult) => void;
  private readonly api: ScriptApi;
  private readonly frame: HTMLIFrameElement;
  private readonly end = new AbortController();
  /** A private channel to the script. */
  private readonly line = new MessageChannel();
  private readonly pause = timeSlices();
  private readonly timer: ReturnType<typeof setTimeout>;
  /** Calls are answered one at a time, in order. */
  private queue: Promise<unknown> = Promise.resolve();
  private waiting = 0;

  constructor(app: App, editor: Editor, options: RunOptions, resolve: (result: RunResult) => void) {
    this.editor = editor;
    this.options = options;
    this.resolve = resolve;
    this.api = makeScriptApi(app, editor, options.name);
    this.frame = buildElement('iframe', {
      sandbox: 'allow-scripts',
      src: `${import.meta.env.BASE_URL}script-sandbox.html`,
      'aria-hidden': 'true',
      tabindex: '-1',
      style: 'position:fixed;width:0;height:0;border:0;opacity:0;pointer-events:none',
      onload: () => this.frame.contentWindow?.postMessage(null, '*', [this.line.port2]),
    });
    this.line.port1.onmessage = ({ data }) => this.hear(readMessage(data));
    const stop = (error: string) => () => this.finish({ ok: false, error });
    app.ended.addEventListener('abort', stop('The script was stopped.'), { signal: this.end.signal });
    const seconds = Math.round(options.timeoutMs / 1000);
    const timeout = stop(`The script took longer than ${seconds} seconds and was stopped.`);
    this.timer = setTimeout(timeout, options.timeoutMs);
    document.body.append(this.frame);
  }

  private hear(message: FromScript | null): void {
    if (this.end.signal.aborted) return;
    if (message?.__tq === 'ready')
      this.say({ __tq: 'run', source: this.options.source, doc: summaryOf(this.editor) });
    else if (message?.__tq === 'call') this.answer(message);
    else if (message?.__tq === 'done') {
      const { value, error } = message;
      void this.queue.then(() =>
        this.finish(error === undefined ? { ok: true, value } : { ok: false, error }),
      );
    }
  }

  private answer({ id, method, args }: FromScript & { __tq: 'call' }): void {
    if (++this.waiting > MOST_WAITING) {
      this.finish({ ok: false, error: 'The script asked for too much at once and was stopped.' });
      return;
    }
    this.queue = this.queue.then(async () => {
      await this.pause();
      if (this.end.signal.aborted) return;
      const reply = await this.replyTo(method, args);
      this.waiting--;
      if (!this.end.signal.aborted) this.say({ __tq: 'reply', id, ...reply });
    });
  }

  private async replyTo(method: string, args: unknown[]): Promise<{ value?: unknown; error?: string }> {
    const { operations } = this.api;
    if (!Object.hasOwn(operations, method)) return { error: `Unknown API "${method}".` };
    try {
      return { value: await operations[method](...args) };
    } catch (error) {
      return { error: messageOf(error) };
    }
  }

  private say(message: ToScript): void {
    this.line.port1.postMessage(message);
  }

  private finish(result: RunResult): void {
    if (this.end.signal.aborted) return;
    this.end.abort();
    clearTimeout(this.timer);
    this.line.port1.close();
    this.frame.remove();
    this.resolve({ ...result, changes: this.api.changes() });
  }
}

const messageOf = (error: unknown) => (error instanceof Error && error.message) || String(error);

function summaryOf({ doc, name }: Editor): DocumentSummary {
  return {
    name,
    units: doc.root.units,
    artboards: doc.artboards.map(({ name, x, y, w, h }) => ({ name, x, y, w, h })),
  };
}
