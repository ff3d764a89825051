/**
 * Whether a pointer or a key was used last on the page. What opens by key takes the focus, so that the keys go on there;
 * who has opened it by pointer goes on with the pointer.
 */
export const lastInput = { byPointer: false };

// On the window, before anybody can keep a key to himself.
const follow = ({ type }: Event): void => {
  lastInput.byPointer = type === 'pointerdown';
};
for (const type of ['pointerdown', 'keydown'])
  globalThis.window?.addEventListener(type, follow, { capture: true });
