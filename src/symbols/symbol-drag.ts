import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { followPointer } from '../shell/ui/follow-pointer';
import './symbol-drag.css';

/** How far the pointer has to move before a press becomes a drag, in pixels. */
const SLOP = 5;
/** Where the picture hangs at the pointer. */
const BESIDE = 8;

/** The document point at a point of the window; null where the canvas doesn't lie on top. */
function canvasPointAt(app: App, clientX: number, clientY: number): Point | null {
  const under = document.elementFromPoint(clientX, clientY);
  return app.editor && app.canvasHost.contains(under) ? app.eventToDoc({ clientX, clientY }) : null;
}

/** Lets a pressed item of a list be dragged onto the canvas; a press that doesn't move stays a click. */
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

/** The release of a drag is no click on the item that it began on. */
function swallowClick(): void {
  const swallow = (event: Event): void => {
    event.stopPropagation();
    event.preventDefault();
  };
  window.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
}
