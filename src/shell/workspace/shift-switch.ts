import type { App } from '../app/app';
import { iconButton } from '../ui/small-controls';

const POINTER_EVENTS = ['pointerdown', 'pointermove', 'pointerup', 'mousedown', 'click'] as const;

/** A button that holds the Shift key where there is no keyboard: canvas, lists and all else see it with every press. */
export function shiftSwitch(app: App): HTMLButtonElement {
  const button = iconButton('shift', 'Hold Shift', () => hold(!isHeld()), {
    pressed: false,
    className: 'tool-btn small keyless',
  });
  const isHeld = () => button.ariaPressed === 'true';
  const hold = (held: boolean): void => {
    button.ariaPressed = String(held);
  };
  const press = (event: MouseEvent): void => {
    if (isHeld() && !button.contains(event.target as Node))
      Object.defineProperty(event, 'shiftKey', { value: true });
  };
  for (const type of POINTER_EVENTS)
    window.addEventListener(type, press, { capture: true, signal: app.ended });
  return button;
}
