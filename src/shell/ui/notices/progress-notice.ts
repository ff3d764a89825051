/*
 * Builds a progress bar at once but adds it to the page only after a delay, so `show` and
 * `endsSoon` can update it before it is visible. `end` has to follow in every case, because it
 * both stops the pending timer and takes the element away.
 */
import { clamp } from '../../../base/numbers';
import { buildElement } from '../build-element';
import { keepNoticesInReach } from './notices';
import './progress-notice.css';
import { smallButton } from '../small-controls';
import { topDialog } from '../top-dialog';

/** Shows the progress of a task, with a Cancel button if possible. */
export class ProgressNotice {
  private readonly element: HTMLElement;
  private readonly bar = buildElement('span.progress-bar');
  private readonly percentage = buildElement('span.progress-percent');
  private readonly label: HTMLElement;
  private readonly cancelButton: HTMLButtonElement | undefined;
  private readonly timer: ReturnType<typeof setTimeout>;

  /** The notice appears after `delay` milliseconds, so that short tasks show none. */
  constructor(label: string, delay: number, onCancel?: () => void) {
    this.label = buildElement('span.progress-label', {}, `${label}...`);
    this.cancelButton = onCancel && smallButton('Cancel', onCancel);
    this.element = buildElement(
      'div.busy-notice',
      { role: 'progressbar', 'aria-label': label, 'aria-valuemin': 0, 'aria-valuemax': 100 },
      this.label,
      buildElement('span.progress-track', { 'aria-hidden': 'true' }, this.bar),
      this.percentage,
      this.cancelButton,
    );
    this.show(0);
    this.timer = setTimeout(() => this.appear(), delay);
  }

  show(share: number): void {
    // Shares beyond 0 to 1 are clamped first: 0.254 becomes 25, and 1.2 becomes 100.
    const percent = Math.round(clamp(share, 0, 1) * 100);
    this.bar.style.width = `${percent}%`;
    this.percentage.textContent = `${percent}%`;
    this.element.setAttribute('aria-valuenow', String(percent));
  }

  /** Shows that the task is being canceled, which can take a while. */
  endsSoon(): void {
    this.label.textContent = 'Canceling...';
    if (this.cancelButton) this.cancelButton.disabled = true;
  }

  end(): void {
    // Removing the element isn't enough for a task that ends within the delay, since the timer
    // would still append it afterwards.
    clearTimeout(this.timer);
    this.element.remove();
  }

  private appear(): void {
    document.body.append(this.element);
    // The body lies outside an open dialog, so the notice has to move into it.
    if (topDialog()) keepNoticesInReach();
  }
}
