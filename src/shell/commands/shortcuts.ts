import { IS_MAC } from '../../base/platform';

/** The parts of a key event that matter for shortcuts. */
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
 * Converts a written shortcut such as "Alt+Shift+Mod+K" to a comparable form: lowercase, with modifiers in a
 * fixed order. On other systems than macOS, Ctrl equals Mod.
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

/** Characters with their own keys, whose positions differ between keyboard layouts. */
const OWN_KEYS = '+-,.';
/** Characters that many layouts have on digit keys, where typing them requires Shift or AltGr. */
const ON_DIGITS = '/[]';

const typesSign = ({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): boolean =>
  /^Digit\d$/.test(code) && key.length === 1 && ON_DIGITS.includes(key);

/**
 * Returns the key of an event: the Latin letter, or one of the characters above. All other keys are
 * identified by their position on a US keyboard, regardless of layout and Shift.
 */
export function keyFromEvent(event: Pick<KeyboardEvent, 'code' | 'key' | 'shiftKey'>): string {
  const { code = '', key = '', shiftKey } = event;
  if (/^[a-z]$/i.test(key) || typesSign(event)) return key.toLowerCase();
  if (!shiftKey && key.length === 1 && OWN_KEYS.includes(key)) return key;
  if (/^Key[A-Z]$/.test(code)) return code[3].toLowerCase();
  if (/^Digit\d$/.test(code)) return code[5];
  return PUNCTUATION[code] ?? key.toLowerCase();
}

/** Returns true for function keys such as F1. */
export const isFunctionKey = ({ key }: Pick<KeyboardEvent, 'key'>): boolean => /^F\d+$/.test(key);

/** Returns the modifiers of an event, without those needed to type its character. */
export function modifiersOf(
  event: KeyPress,
  isMac = IS_MAC,
): Record<'mod' | 'ctrl' | 'alt' | 'shift', boolean> {
  const isTyped = typesSign(event);
  return {
    mod: isMac ? event.metaKey : event.ctrlKey,
    ctrl: isMac && event.ctrlKey,
    alt: event.altKey && !isTyped,
    shift: event.shiftKey && !isTyped,
  };
}

/** Returns a key event in the form of `normalizeShortcut`. */
export const shortcutFromEvent = (event: KeyPress): string =>
  combination({ ...modifiersOf(event), key: keyFromEvent(event) });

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

/** Replaces key names (Command, Option, Alt) in a text by those of the user's keyboard. */
export function withLocalKeys(text: string): string {
  if (IS_MAC) return text.replace(/\bAlt\b/g, 'Option');
  return text.replace(/\bCommand\b/g, 'Ctrl').replace(/\bOption\b/g, 'Alt');
}

/** Formats a shortcut for menus and tooltips: "⌥⇧⌘K" on macOS, "Alt+Shift+Ctrl+K" elsewhere. */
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

/** Splits a shortcut at each "+", except a last one, which is the key itself. */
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
