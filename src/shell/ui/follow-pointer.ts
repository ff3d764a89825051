import { holdStep } from '../../editing/operations/held-step';

/**
 * Calls `move` for every movement of a pressed pointer, even outside the element and the window. Calls `end`
 * when the pointer is released or canceled.
 */
export function followPointer(
  element: HTMLElement,
  press: PointerEvent,
  move: (event: PointerEvent) => unknown,
  end?: (event: PointerEvent) => unknown,
): void {
  holdStep();
  const following = new AbortController();
  const { signal } = following;
  const mine = (event: PointerEvent): boolean => event.pointerId === press.pointerId;
  const stop = (event: PointerEvent): void => {
    if (!mine(event)) return;
    following.abort();
    end?.(event);
  };
  element.setPointerCapture(press.pointerId);
  element.addEventListener('pointermove', event => mine(event) && move(event), { signal });
  element.addEventListener('pointerup', stop, { signal });
  element.addEventListener('pointercancel', stop, { signal });
}
