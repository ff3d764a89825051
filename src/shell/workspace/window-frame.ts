import { buildElement } from '../ui/build-element';
import { followPointer } from '../ui/follow-pointer';
import { iconButton } from '../ui/small-controls';

const LEAST = { width: 160, height: 120 };

/** The title bar and the grip of a floating canvas, by which it is moved and sized. */
export function windowFrame(
  host: HTMLElement,
  name: string,
  { activate, dock }: { activate(): void; dock(): void },
): HTMLElement[] {
  const close = iconButton('x', `Dock ${name}`, dock, { size: 12 });
  close.dataset.tip = 'Consolidate into tabs';
  const head = buildElement('div.window-head', buildElement('span', name), close);
  const grip = buildElement('div.window-grip');

  head.addEventListener('pointerdown', press => {
    // The canvas lies around the frame and would draw.
    press.stopPropagation();
    if (press.button !== 0 || close.contains(press.target as Node)) return;
    activate();
    const { offsetLeft, offsetTop } = host;
    followPointer(head, press, event => {
      host.style.left = `${Math.max(0, offsetLeft + event.clientX - press.clientX)}px`;
      host.style.top = `${Math.max(0, offsetTop + event.clientY - press.clientY)}px`;
    });
  });
  grip.addEventListener('pointerdown', press => {
    press.stopPropagation();
    if (press.button !== 0) return;
    const { offsetWidth, offsetHeight } = host;
    followPointer(grip, press, event => {
      host.style.width = `${Math.max(LEAST.width, offsetWidth + event.clientX - press.clientX)}px`;
      host.style.height = `${Math.max(LEAST.height, offsetHeight + event.clientY - press.clientY)}px`;
    });
  });
  return [head, grip];
}
