import { isEditable } from '../../shell/ui/is-editable';

let down = false;
let watching = false;

/** Returns true if the backquote key is held. Drags then leave a trail of shapes. */
export function trailKeyDown(): boolean {
  return down;
}

/** Starts listening for the key. Only the first call has an effect. */
export function watchTrailKey(): void {
  if (watching || !globalThis.window) return;
  watching = true;
  // In the capture phase, since other handlers may stop the event.
  const options = { capture: true };
  const press = (event: KeyboardEvent) => {
    if (isTrailKey(event) && !event.metaKey && !event.ctrlKey && !isTyping(event)) down = true;
  };
  const release = (event: KeyboardEvent) => {
    if (isTrailKey(event)) down = false;
  };
  window.addEventListener('keydown', press, options);
  window.addEventListener('keyup', release, options);
  window.addEventListener('blur', () => {
    down = false;
  });
}

const isTyping = ({ target }: KeyboardEvent) => target instanceof HTMLElement && isEditable(target);

function isTrailKey({ code, key }: KeyboardEvent): boolean {
  return code === 'Backquote' || key === '`' || key === '~';
}
