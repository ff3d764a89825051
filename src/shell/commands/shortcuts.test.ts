/*
 * Checks that written shortcuts and key events normalize to the same text, and that shortcuts are
 * displayed properly on macOS and elsewhere. Each test loads the module anew through load, because
 * the platform is a constant fixed at import.
 */
import { afterAll, describe, expect, test, vi } from 'vitest';

/**
 * Builds only the event fields that the module reads. The code is the physical key and the key is
 * the character typed, so the two can disagree as on foreign layouts.
 */
const press = (
  code: string,
  modifiers: Partial<Record<'meta' | 'ctrl' | 'alt' | 'shift', true>> = {},
  key = '',
) => ({
  code,
  key,
  metaKey: !!modifiers.meta,
  ctrlKey: !!modifiers.ctrl,
  altKey: !!modifiers.alt,
  shiftKey: !!modifiers.shift,
});

/**
 * The order matters: the reset drops the cached module, and doMock affects only imports that come
 * after it.
 */
async function load(isMac: boolean) {
  vi.resetModules();
  vi.doMock('../../base/platform', () => ({ IS_MAC: isMac }));
  return import('./shortcuts');
}

afterAll(() => vi.doUnmock('../../base/platform'));

describe('away from macOS', () => {
  test('a written shortcut equals the press that it describes', async () => {
    // For example, Digit9 typing “]” with Ctrl and Alt becomes “mod+]”, because Alt counts as part
    // of typing the sign. Digit1 typing “&” falls back to its position and gives “mod+1”.
    const { normalizeShortcut, shortcutFromEvent } = await load(false);
    for (const [written, event] of [
      ['Shift+Mod+]', press('BracketRight', { ctrl: true, shift: true }, '}')],
      ['Mod++', press('NumpadAdd', { ctrl: true }, '+')],
      ['Shift+Mod+=', press('Equal', { ctrl: true, shift: true }, '+')],
      ['Delete', press('Delete', {}, 'Delete')],
      ['Alt+Shift+Mod+K', press('KeyK', { ctrl: true, alt: true, shift: true }, 'к')],
      ['Ctrl+K', press('KeyK', { ctrl: true }, 'k')],
      ['esc', press('Escape', {}, 'Escape')],
      ['Space', press('Space', {}, ' ')],
      ['F5', press('F5', {}, 'F5')],
      // German, French and Russian keyboards.
      ['Mod+Z', press('KeyY', { ctrl: true }, 'z')],
      ['Mod++', press('BracketRight', { ctrl: true }, '+')],
      ['-', press('Slash', {}, '-')],
      ['Mod+Z', press('KeyW', { ctrl: true }, 'z')],
      ['Mod+1', press('Digit1', { ctrl: true }, '&')],
      [',', press('KeyM', {}, ',')],
      ['Mod+Z', press('KeyZ', { ctrl: true }, 'я')],
      // Signs on the digits of German and Nordic keyboards; some browsers tell of AltGr as Ctrl and Alt.
      ['/', press('Digit7', { shift: true }, '/')],
      ['Mod+]', press('Digit9', { ctrl: true }, ']')],
      ['Mod+]', press('Digit9', { ctrl: true, alt: true }, ']')],
      ['Shift+Mod+1', press('Digit1', { ctrl: true, shift: true }, '!')],
    ] as const)
      expect(shortcutFromEvent(event), written).toBe(normalizeShortcut(written));
  });

  // Only whole words are replaced, so “Options” stays. Mod and Ctrl both read Ctrl here and are
  // merged into one.
  test('shortcuts are shown in words, and so are keys in texts', async () => {
    const { shortcutDisplay, withLocalKeys } = await load(false);
    expect(withLocalKeys('Option+Drag | Command keeps | Options')).toBe('Alt+Drag | Ctrl keeps | Options');
    expect(
      ['Alt+Shift+Mod+K', 'Mod+W', 'Mod++', 'Delete', 'Mod+Ctrl+ArrowUp', 'F5', ''].map(shortcutDisplay),
    ).toEqual(['Alt+Shift+Ctrl+K', 'Ctrl+W', 'Ctrl++', 'Del', 'Ctrl+↑', 'F5', '']);
  });
});

// Here Ctrl stays a modifier of its own, while Cmd and the Meta key both become mod.
test('on macOS Control and Command differ, and shortcuts are shown in symbols', async () => {
  const { normalizeShortcut, shortcutFromEvent, shortcutDisplay } = await load(true);
  expect(normalizeShortcut('Ctrl+K')).toBe('ctrl+k');
  expect(normalizeShortcut('Cmd+K')).toBe('mod+k');
  expect(shortcutFromEvent(press('KeyK', { meta: true, shift: true }))).toBe(
    normalizeShortcut('Shift+Mod+K'),
  );
  expect(shortcutDisplay('Alt+Shift+Mod+K')).toBe('⌥⇧⌘K');
});
