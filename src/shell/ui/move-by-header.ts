import { clamp } from '../../base/numbers';
import { followPointer } from './follow-pointer';

/**
 * Lets the user drag a dialog or floating window by its header. It can't leave the window. Disabled on
 * phones.
 */
export function moveByHeader(el: HTMLElement, header: HTMLElement): void {
  header.addEventListener('pointerdown', press => {
    if (press.button !== 0 || window.innerWidth <= 760 || (press.target as Element).closest('button')) return;
    const { left, top } = el.getBoundingClientRect();
    followPointer(header, press, event => {
      const x = clamp(left + event.clientX - press.clientX, 0, window.innerWidth - 80);
      const y = clamp(top + event.clientY - press.clientY, 0, window.innerHeight - 40);
      const place = { left: `${x}px`, top: `${y}px`, right: 'auto', bottom: 'auto', margin: '0' };
      Object.assign(el.style, place);
    });
  });
}
