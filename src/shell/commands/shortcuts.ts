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

/** Signs that keyboards have on keys of their own, in places that differ. */
const OWN_KEYS = '+-,.';
/** Signs that many keyboards have on the keys of digits, where typing them takes Shift or AltGr. */
const ON_DIGITS = '/[]';

const typesSign = ({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): boolean =>
  /^Digit\d$/.test(code) && key.length === 1 && ON_DIGITS.includes(key);

/**
 * The key of a press: the Latin letter that it types, as it stands on the key, or one of the signs that have keys of their
 * own. All others go by their place on an American keyboard, whatever the layout and whether Shift is held, unless another
 * layout has them on a digit.
 */
export function keyFromEvent(event: Pick<KeyboardEvent, 'code' | 'key' | 'shiftKey'>): string {
  const { code = '', key = '', shiftKey } = event;
  if (/^[a-z]$/i.test(key) || typesSign(event)) return key.toLowerCase();
  if (!shiftKey && key.length === 1 && OWN_KEYS.includes(key)) return key;
  if (/^Key[A-Z]$/.test(code)) return code[3]!.toLowerCase();
  if (/^Digit\d$/.test(code)) return code[5]!;
  return PUNCTUATION[code] ?? key.toLowerCase();
}

/** Whether a press is one of F1 to F12, which never type anything. */
export const isFunctionKey = ({ key }: Pick<KeyboardEvent, 'key'>): boolean => /^F\d+$/.test(key);

/** The modifiers that a press means, without those that typing its sign takes. */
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

/** A key press in the form of `normalizeShortcut`. */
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
