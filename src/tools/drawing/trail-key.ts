import { isEditable } from '../../shell/ui/is-editable';

let down = false;
let watching = false;

/** Whether the backquote key is held, with which a drag leaves a trail of shapes. */
export function trailKeyDown(): boolean {
  return down;
}

/** Follows the key from now on; once for the whole page. */
export function watchTrailKey(): void {
  if (watching || !globalThis.window) return;
  watching = true;
  // Before anyone else, since whoever handles a key may keep it from others.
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
