/**
 * Whether the last input on the page was a pointer or a key. Elements opened with the keyboard should take
 * the focus, those opened with the pointer shouldn't.
 */
export const lastInput = { byPointer: false };

// Listen on the window, before other handlers can stop the event.
const follow = ({ type }: Event): void => {
  lastInput.byPointer = type === 'pointerdown';
};
for (const type of ['pointerdown', 'keydown'])
  globalThis.window?.addEventListener(type, follow, { capture: true });
