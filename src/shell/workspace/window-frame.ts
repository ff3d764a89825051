import { buildElement } from '../ui/build-element';
import { followPointer } from '../ui/follow-pointer';
import { iconButton } from '../ui/small-controls';

const LEAST = { width: 160, height: 120 };

/** Moves a floating canvas back inside the available area. */
export function keepInside(host: HTMLElement): void {
  const room = host.parentElement!;
  const place = (at: number, size: number, all: number) => `${Math.max(0, Math.min(at, all - size))}px`;
  host.style.left = place(host.offsetLeft, host.offsetWidth, room.clientWidth);
  host.style.top = place(host.offsetTop, host.offsetHeight, room.clientHeight);
}

/** Creates the title bar and the resize grip of a floating canvas. */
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
    // The frame is inside the canvas, which would otherwise start drawing.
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
