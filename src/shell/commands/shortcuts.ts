import { IS_MAC } from '../../base/platform';

/** The parts of a key event that shortcuts look at. */
export type KeyPress = Pick<KeyboardEvent, 'code' | 'key' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>;

const KEY_ALIASES: Record<string, string> = {
  esc: 'escape',
  del: 'delete',
  space: ' ',
  plus: '+',
  return: 'enter',
};

const PUNCTUATION: Record<string, string> = {
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Slash: '/',
  Period: '.',
  Comma: ',',
  Semicolon: ';',
  Quote: "'",
  Backquote: '`',
  Minus: '-',
  Equal: '=',
  NumpadAdd: '+',
  NumpadSubtract: '-',
  Space: ' ',
};

/**
 * A written shortcut ("Alt+Shift+Mod+K") in the form that key presses are compared in: lower case, modifiers in
 * a fixed order. Away from macOS, Ctrl and Mod are the same key.
 */
export function normalizeShortcut(shortcut: string): string {
  const { words, key } = parts(shortcut);
  const has = (word: string) => words.includes(word);
  return combination({
    mod: has('mod') || (IS_MAC ? has('cmd') || has('meta') : has('ctrl')),
    ctrl: IS_MAC && has('ctrl'),
    alt: has('alt'),
    shift: has('shift'),
    key: KEY_ALIASES[key.toLowerCase()] ?? key.toLowerCase(),
  });
}

/** The key of a press by its place on the keyboard, whatever the layout and whether Shift is held. */
export function keyFromEvent({ code = '', key }: Pick<KeyboardEvent, 'code' | 'key'>): string {
  if (/^Key[A-Z]$/.test(code)) return code[3]!.toLowerCase();
  if (/^Digit\d$/.test(code)) return code[5]!;
  return PUNCTUATION[code] ?? (key ?? '').toLowerCase();
}

/** A key press in the form of `normalizeShortcut`. */
export function shortcutFromEvent(event: KeyPress): string {
  return combination({
    mod: IS_MAC ? event.metaKey : event.ctrlKey,
    ctrl: IS_MAC && event.ctrlKey,
    alt: event.altKey,
    shift: event.shiftKey,
    key: keyFromEvent(event),
  });
}

const KEY_NAMES: Record<string, string> = {
  arrowup: '↑',
  arrowdown: '↓',
  arrowleft: '←',
  arrowright: '→',
  delete: 'Del',
  backspace: '⌫',
  escape: 'Esc',
  enter: '↵',
  ' ': 'Space',
  tab: 'Tab',
};

const MAC_SYMBOLS: [word: string, symbol: string][] = [
  ['ctrl', '⌃'],
  ['alt', '⌥'],
  ['shift', '⇧'],
  ['mod', '⌘'],
  ['cmd', '⌘'],
];

const MODIFIER_NAMES: Record<string, string> = {
  ctrl: 'Ctrl',
  alt: 'Alt',
  shift: 'Shift',
  mod: 'Ctrl',
  cmd: 'Ctrl',
};

/** A text that names keys (Command, Option or Alt) in the words of the user's own keyboard. */
export function withLocalKeys(text: string): string {
  if (IS_MAC) return text.replace(/\bAlt\b/g, 'Option');
  return text.replace(/\bCommand\b/g, 'Ctrl').replace(/\bOption\b/g, 'Alt');
}

/** A written shortcut as menus and tooltips show it: "⌥⇧⌘K" on macOS, "Alt+Shift+Ctrl+K" elsewhere. */
export function shortcutDisplay(shortcut: string | null | undefined): string {
  if (!shortcut) return '';
  const { words, key } = parts(shortcut);
  const known = KEY_ALIASES[key.toLowerCase()] ?? key.toLowerCase();
  const name = KEY_NAMES[known] ?? (known.length === 1 ? known.toUpperCase() : key);
  if (IS_MAC) {
    const symbols = MAC_SYMBOLS.filter(([word]) => words.includes(word)).map(([, symbol]) => symbol);
    return symbols.join('') + name;
  }
  return [...new Set(words.map(word => MODIFIER_NAMES[word] ?? word)), name].join('+');
}

/** Splits at each "+" but a last one, which is a key itself. */
function parts(shortcut: string): { words: string[]; key: string } {
  const all = shortcut.split(/\+(?!$)/).map(part => (part === ' ' ? part : part.trim()));
  return { words: all.slice(0, -1).map(word => word.toLowerCase()), key: all.at(-1)! };
}

function combination(press: {
  mod: boolean;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  key: string;
}): string {
  const modifiers = (['mod', 'ctrl', 'alt', 'shift'] as const).filter(name => press[name]);
  return [...modifiers, press.key].join('+');
}
