import { clamp } from '../base/numbers';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { markBusy } from '../shell/ui/busy-window';
import './import-progress.css';

/** Takes how much of the work is done, from 0 to 1. */
export type OnProgress = (share: number) => void;

/** Shows the window as busy while a file is read, with a bar once that lasts longer than `delay` milliseconds. */
export async function withImportProgress<T>(
  app: Pick<App, 'root'>,
  label: string,
  work: (onProgress: OnProgress) => T | Promise<T>,
  { delay = 200 } = {},
): Promise<T> {
  const end = markBusy(app, 'io-busy');
  const bar = new ProgressBar(label);
  const timer = setTimeout(() => document.body.append(bar.element), delay);
  try {
    return await work(share => bar.show(share));
  } finally {
    end();
    clearTimeout(timer);
    bar.element.remove();
  }
}

class ProgressBar {
  readonly element: HTMLElement;
  private readonly bar = buildElement('span.io-progress-bar');
  private readonly percentage = buildElement('span.io-progress-pct');

  constructor(label: string) {
    this.element = buildElement(
      'div.busy-notice',
      { role: 'progressbar', 'aria-label': label, 'aria-valuemin': 0, 'aria-valuemax': 100 },
      buildElement('span.io-progress-label', {}, `${label}...`),
      buildElement('span.io-progress-track', { 'aria-hidden': 'true' }, this.bar),
      this.percentage,
    );
    this.show(0);
  }

  show(share: number): void {
    const percent = Math.round(clamp(share, 0, 1) * 100);
    this.bar.style.width = `${percent}%`;
    this.percentage.textContent = `${percent}%`;
    this.element.setAttribute('aria-valuenow', String(percent));
  }
}
