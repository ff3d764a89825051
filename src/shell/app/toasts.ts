import { buildElement } from '../ui/build-element';

const FADE = 300;

/** Shows a notice that goes away by itself. */
export function showToast(
  host: HTMLElement,
  message: string,
  { error = false, timeout = 3200 }: { error?: boolean; timeout?: number } = {},
): void {
  const toast = buildElement(error ? 'div.toast.error' : 'div.toast', message);
  host.append(toast);
  setTimeout(() => toast.classList.add('visible'), 10);
  setTimeout(() => {
    toast.classList.remove('visible');
    setTimeout(() => toast.remove(), FADE);
  }, timeout);
}
