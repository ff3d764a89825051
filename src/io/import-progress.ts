import { clamp } from '../base/numbers';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import './import-progress.css';

/** Takes how much of the work is done, from 0 to 1. */
export type OnProgress = (share: number) => void;

/** Imports under way: the window is busy until the last of them has ended. */
let running = 0;

/** Shows the window as busy while a file is read, with a bar once that lasts longer than `delay` milliseconds. */
export async function withImportProgress<T>(
  app: Pick<App, 'root'>,
  label: string,
  work: (onProgress: OnProgress) => T | Promise<T>,
  { delay = 200 } = {},
): Promise<T> {
  running++;
  showBusy(app);
  const bar = new ProgressBar(label);
  const timer = setTimeout(() => document.body.append(bar.element), delay);
  try {
    return await work(share => bar.show(share));
  } finally {
    running--;
    clearTimeout(timer);
    bar.element.remove();
    showBusy(app);
  }
}

function showBusy({ root }: Pick<App, 'root'>): void {
  root.setAttribute('aria-busy', String(running > 0));
  document.body.classList.toggle('io-busy', running > 0);
}

class ProgressBar {
  readonly element: HTMLElement;
  private readonly bar = buildElement('span.io-progress-bar');
  private readonly percentage = buildElement('span.io-progress-pct');

  constructor(label: string) {
    this.element = buildElement(
      'div.io-progress',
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
