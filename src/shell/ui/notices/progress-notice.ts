import { clamp } from '../../../base/numbers';
import { buildElement } from '../build-element';
import { keepNoticesInReach } from './notices';
import './progress-notice.css';
import { smallButton } from '../small-controls';
import { topDialog } from '../top-dialog';

/** Says in the window how far some work is, and lets people cancel it where it can be. */
export class ProgressNotice {
  private readonly element: HTMLElement;
  private readonly bar = buildElement('span.progress-bar');
  private readonly percentage = buildElement('span.progress-percent');
  private readonly timer: ReturnType<typeof setTimeout>;

  /** It appears after `delay` milliseconds, so that short work shows none. */
  constructor(label: string, delay: number, onCancel?: () => void) {
    this.element = buildElement(
      'div.busy-notice',
      { role: 'progressbar', 'aria-label': label, 'aria-valuemin': 0, 'aria-valuemax': 100 },
      buildElement('span.progress-label', {}, `${label}...`),
      buildElement('span.progress-track', { 'aria-hidden': 'true' }, this.bar),
      this.percentage,
      onCancel && smallButton('Cancel', onCancel),
    );
    this.show(0);
    this.timer = setTimeout(() => this.appear(), delay);
  }

  show(share: number): void {
    const percent = Math.round(clamp(share, 0, 1) * 100);
    this.bar.style.width = `${percent}%`;
    this.percentage.textContent = `${percent}%`;
    this.element.setAttribute('aria-valuenow', String(percent));
  }

  end(): void {
    clearTimeout(this.timer);
    this.element.remove();
  }

  private appear(): void {
    document.body.append(this.element);
    if (topDialog()) keepNoticesInReach();
  }
}
