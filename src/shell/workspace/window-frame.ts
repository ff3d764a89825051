import { buildElement } from '../ui/build-element';
import { followPointer } from '../ui/follow-pointer';
import { iconButton } from '../ui/small-controls';

const LEAST = { width: 160, height: 120 };

/** Moves a floating canvas back to where all of it can be reached, and makes it no larger than the room it has. */
export function keepInside(host: HTMLElement): void {
  const room = host.parentElement!;
  const place = (at: number, size: number, all: number) => `${Math.max(0, Math.min(at, all - size))}px`;
  host.style.left = place(host.offsetLeft, host.offsetWidth, room.clientWidth);
  host.style.top = place(host.offsetTop, host.offsetHeight, room.clientHeight);
}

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
      host.style.left = `${offsetLeft + event.clientX - press.clientX}px`;
      host.style.top = `${offsetTop + event.clientY - press.clientY}px`;
      keepInside(host);
    });
  });
  grip.addEventListener('pointerdown', press => {
    press.stopPropagation();
    if (press.button !== 0) return;
    const { offsetWidth, offsetHeight } = host;
    followPointer(grip, press, event => {
      host.style.width = `${Math.max(LEAST.width, offsetWidth + event.clientX - press.clientX)}px`;
      host.style.height = `${Math.max(LEAST.height, offsetHeight + event.clientY - press.clientY)}px`;
      keepInside(host);
    });
  });
  return [head, grip];
}
