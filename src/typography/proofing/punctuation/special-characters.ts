/*
 * Offers characters that keyboards lack through three menus and a set of shortcuts, and inserts
 * the chosen one into the text being edited. The character tables feed both ways: the menus are
 * built from them on each request, while the shortcuts are gathered into one map at installation.
 * Both ways end in `insertCharacter`, which looks up the active session itself.
 */
import { plug } from '../../../base/plug';
import type { App } from '../../../shell/app/app';
import type { MenuSpec } from '../../../shell/commands/menu-types';
import { normalizeShortcut, shortcutDisplay, shortcutFromEvent } from '../../../shell/commands/shortcuts';
import { activeTypeSession } from '../../../type/attributes/type-targets';
import { typeKeyHooks } from '../../../type/editing/key-map';

interface SpecialCharacter {
  label: string;
  character: string;
  /** Only works while text is edited. */
  shortcut?: string;
}

/**
 * A '-' entry isn't a character. It goes into the menu as it is, and is left out of the shortcut
 * map.
 */
type CharacterTable = readonly (SpecialCharacter | '-')[];

const character = (label: string, character: string, shortcut?: string): SpecialCharacter => ({
  label,
  character,
  shortcut,
});

/**
 * Each key becomes the label of a submenu, in the order written here.
 */
const SPECIAL_CHARACTERS: Readonly<Record<string, CharacterTable>> = {
  Symbols: [
    character('Bullet', '\u2022'),
    character('Copyright Symbol', '\u00a9'),
    character('Degree Sign', '\u00b0'),
    character('Ellipsis', '\u2026'),
    character('Multiplication Sign', '\u00d7'),
    character('Paragraph Symbol', '\u00b6'),
    character('Plus-Minus Sign', '\u00b1'),
    character('Registered Trademark Symbol', '\u00ae'),
    character('Section Symbol', '\u00a7'),
    character('Trademark Symbol', '\u2122'),
  ],
  'Hyphens and Dashes': [
    character('Em Dash', '\u2014'),
    character('En Dash', '\u2013'),
    character('Nonbreaking Hyphen', '\u2011'),
    '-',
    character('Discretionary Hyphen', '\u00ad', 'Shift+Mod+-'),
  ],
  'Quotation Marks': [
    character('Double Left Quotation Mark', '\u201c'),
    character('Double Right Quotation Mark', '\u201d'),
    character('Single Left Quotation Mark', '\u2018'),
    character('Single Right Quotation Mark', '\u2019'),
    '-',
    character('Left Guillemet', '\u00ab'),
    character('Right Guillemet', '\u00bb'),
  ],
};

const WHITESPACE_CHARACTERS: CharacterTable = [
  character('Em Space', '\u2003', 'Shift+Mod+M'),
  character('En Space', '\u2002', 'Shift+Mod+N'),
  '-',
  character('Nonbreaking Space', '\u00a0'),
  character('Figure Space', '\u2007'),
  '-',
  character('Thin Space', '\u2009', 'Alt+Shift+Mod+M'),
  character('Hair Space', '\u200a'),
];

const BREAK_CHARACTERS: CharacterTable = [character('Forced Line Break', '\u2028', 'Shift+Enter')];

/** Installs menus and shortcuts for characters that are missing on keyboards. */
export function installSpecialCharacters(app: App): void {
  const groups = Object.entries(SPECIAL_CHARACTERS);
  app.menuSources.set('insertSpecial', () =>
    groups.map(([label, table]) => ({ label, submenu: characterMenuItems(app, table) })),
  );
  app.menuSources.set('insertWhitespace', () => characterMenuItems(app, WHITESPACE_CHARACTERS));
  app.menuSources.set('insertBreak', () => characterMenuItems(app, BREAK_CHARACTERS));

  // The '-' entries and those without a shortcut drop out below. If two entries had the same
  // shortcut, the later one would win, since a map keeps the last value of a key.
  const tables = [...Object.values(SPECIAL_CHARACTERS), WHITESPACE_CHARACTERS, BREAK_CHARACTERS].flat();
  const byShortcut = new Map(
    tables.flatMap(entry =>
      entry !== '-' && entry.shortcut ? [[normalizeShortcut(entry.shortcut), entry.character]] : [],
    ),
  );
  const insertByKey = plug(typeKeyHooks, (session, event) => {
    // The map's keys went through `normalizeShortcut`, so that they can equal the string made from
    // the event.
    const character = byShortcut.get(shortcutFromEvent(event));
    // `insertCharacter` writes to the active session, not to the one passed in, so a key from
    // another session is turned down here.
    if (!character || session !== activeTypeSession(app)) return false;
    event.preventDefault();
    return insertCharacter(app, character);
  });
  app.own(insertByKey);
}

/** Inserts a character into the edited text. Returns false if no text is being edited. */
function insertCharacter(app: App, character: string): boolean {
  const session = activeTypeSession(app);
  session?.insert(character);
  session?.focus();
  return !!session;
}

function characterMenuItems(app: App, table: CharacterTable): MenuSpec[] {
  // Read once for the whole menu. This is why the menu sources are functions: a list built at
  // installation would keep the state of that moment.
  const enabled = !!activeTypeSession(app);
  return table.map(entry => {
    if (entry === '-') return entry;
    const { label, character, shortcut } = entry;
    return {
      label,
      enabled,
      shortcut: shortcutDisplay(shortcut),
      // Looks up the session again when the item is chosen, so the menu holds on to no session.
      run: () => insertCharacter(app, character),
    };
  });
}
