import { holdStep } from '../../editing/operations/held-step';

/**
 * Hands every move of a pressed pointer to `move` until it is released or taken away, also outside the element
 * and the window; then calls `end`.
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
