import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { followPointer } from '../shell/ui/follow-pointer';
import './symbol-drag.css';

/** The distance in pixels at which a press becomes a drag. */
const SLOP = 5;
/** The distance of the preview from the pointer, in pixels. */
const BESIDE = 8;

/**
 * Converts a point of the window to document coordinates. Returns null if the canvas isn't there or is
 * covered.
 */
function canvasPointAt(app: App, clientX: number, clientY: number): Point | null {
  const under = document.elementFromPoint(clientX, clientY);
  return app.editor && app.canvasHost.contains(under) ? app.eventToDoc({ clientX, clientY }) : null;
}

/** Starts dragging a list item to the canvas. A press without movement stays a click. */
export function startSymbolDrag(
  app: App,
  item: HTMLElement,
  press: PointerEvent,
  { preview, onDrop }: { preview(): HTMLElement; onDrop(point: Point): unknown },
): void {
  if (press.button !== 0) return;
  let ghost: HTMLElement | null = null;
  followPointer(
    item,
    press,
    ({ clientX, clientY }) => {
      if (!ghost && Math.hypot(clientX - press.clientX, clientY - press.clientY) <= SLOP) return;
      if (!ghost) {
        ghost = buildElement('div.sym-drag-ghost', { 'aria-hidden': 'true' }, preview());
        document.body.append(ghost);
      }
      ghost.style.left = `${clientX + BESIDE}px`;
      ghost.style.top = `${clientY + BESIDE}px`;
      ghost.classList.toggle('over-canvas', !!canvasPointAt(app, clientX, clientY));
    },
    ({ type, clientX, clientY }) => {
      if (!ghost) return;
      ghost.remove();
      if (type !== 'pointerup') return;
      swallowClick();
      const point = canvasPointAt(app, clientX, clientY);
      if (!point) return;
      onDrop(point);
      app.canvasHost.focus({ preventScroll: true });
    },
  );
}

/** Ignores the click event after a drag. */
function swallowClick(): void {
  const swallow = (event: Event): void => {
    event.stopPropagation();
    event.preventDefault();
  };
  window.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
}
