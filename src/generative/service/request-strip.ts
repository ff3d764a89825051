import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { type GenerativeProvider, requireGenerative } from './access';
import { describeGenerativeError, isAbortError } from './failures';
import { type GenerativeProgress, generativeProgress } from './generative-controls';

/** Runs the requests of a dialog or panel, one at a time, and shows their progress, a Cancel button and the result. */
export class RequestStrip {
  readonly progress: HTMLElement;
  readonly status = buildElement('p.generate-status', { role: 'status' });
  private readonly app: App;
  private readonly button: HTMLButtonElement;
  private readonly strip: GenerativeProgress;
  private running: AbortController | null = null;

  /** `button` is disabled while a request runs. */
  constructor(app: App, label: string, button: HTMLButtonElement) {
    this.app = app;
    this.button = button;
    this.strip = generativeProgress({ label, onCancel: () => this.abort() });
    this.progress = this.strip.el;
  }

  get isRunning(): boolean {
    return !!this.running;
  }

  /**
   * Runs a task and shows the message that it returns, if any. Does nothing if another one is running or the
   * user doesn't sign in.
   */
  async run(
    task: (
      provider: GenerativeProvider,
      signal: AbortSignal,
      progress: GenerativeProgress,
    ) => Promise<string>,
  ): Promise<void> {
    if (this.running) return;
    const running = new AbortController();
    this.running = running;
    this.button.disabled = true;
    try {
      const provider = await requireGenerative(this.app);
      if (!provider) return;
      this.say('');
      this.strip.start();
      const message = await task(provider, running.signal, this.strip);
      if (message) this.say(message);
    } catch (error) {
      this.say(isAbortError(error) ? 'Cancelled.' : describeGenerativeError(error));
    } finally {
      this.running = null;
      this.button.disabled = false;
      this.strip.stop();
    }
  }

  say(text: string): void {
    this.status.textContent = text;
  }

  /** Also call this when the dialog closes. */
  abort(): void {
    this.running?.abort();
  }
}
