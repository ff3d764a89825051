import { buildElement } from '../ui/build-element';
import { iconButton, smallButton } from '../ui/small-controls';

export interface NoticeAction {
  label: string;
  run(): void;
}

const FADE = 300;

/** Shows a notice that disappears by itself. With an action it stays longer and can be closed. */
export function showToast(
  host: HTMLElement,
  message: string,
  {
    error = false,
    action,
    timeout = action ? 15_000 : 3200,
  }: { error?: boolean; action?: NoticeAction; timeout?: number },
): void {
  const act = () => {
    toast.remove();
    action?.run();
  };
  const toast: HTMLElement = buildElement(
    error ? 'div.toast.error' : 'div.toast',
    message,
    action && [
      smallButton(action.label, act),
      iconButton('x', 'Close notice', () => toast.remove(), { size: 14 }),
    ],
  );
  // Replace an identical notice instead of showing it twice.
  for (const shown of [...host.children]) if (shown.textContent === toast.textContent) shown.remove();
  host.append(toast);
  setTimeout(() => toast.classList.add('visible'), 10);
  setTimeout(() => {
    toast.classList.remove('visible');
    setTimeout(() => toast.remove(), FADE);
  }, timeout);
}
