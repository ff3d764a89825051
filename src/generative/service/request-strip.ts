import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { type GenerativeProvider, requireGenerative } from './access';
import { describeGenerativeError, isAbortError } from './failures';
import { generativeProgress } from './generative-controls';

/**
 * What dialogs show of the requests that they make: how one goes, its way out, and in the end what came of it. There is
 * one at a time.
 */
export class RequestStrip {
  readonly progress: HTMLElement;
  readonly status = buildElement('p.generate-status', { role: 'status' });
  private readonly app: App;
  private readonly button: HTMLButtonElement;
  private readonly strip;
  private running: AbortController | null = null;

  /** The button rests while a request runs. */
  constructor(app: App, label: string, button: HTMLButtonElement) {
    this.app = app;
    this.button = button;
    this.strip = generativeProgress({ label, onCancel: () => this.abort() });
    this.progress = this.strip.el;
  }

  /** Nothing happens while another one runs, or when people don't sign in. What fails is said here. */
  async run(task: (provider: GenerativeProvider, signal: AbortSignal) => Promise<string>): Promise<void> {
    if (this.running) return;
    const running = new AbortController();
    this.running = running;
    this.button.disabled = true;
    try {
      const provider = await requireGenerative(this.app);
      if (!provider) return;
      this.say('');
      this.strip.start();
      this.say(await task(provider, running.signal));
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

  /** For the dialog's end, too. */
  abort(): void {
    this.running?.abort();
  }
}
