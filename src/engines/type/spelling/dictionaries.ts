import { runInSlices } from '../../../base/time-slices';
import { UserError } from '../../../base/user-error';
import { baseLanguage, isBritish } from '../hyphenation/languages';
import { parseAff } from './affix-file';
import { SpellDictionary } from './spell-dictionary';
import { readWordList } from './word-file';

/** The files of each dictionary. The British one lists all word forms, so it works with any affix file. */
const SPELL_DICTIONARIES = {
  'en-US': { affixes: 'en-US.aff', words: 'en-US.dic' },
  'en-GB': { affixes: 'en-US.aff', words: 'en-GB.dic' },
  'fr-FR': { affixes: 'fr-FR.aff', words: 'fr-FR.dic' },
} as const;

export type SpellKey = keyof typeof SPELL_DICTIONARIES;
export const SPELL_KEYS = Object.keys(SPELL_DICTIONARIES) as SpellKey[];

/** Loads dictionary files. Tests and hosts without a web server replace it. */
export const dictionarySource = {
  async read(file: string): Promise<string> {
    const response = await fetch(`${import.meta.env.BASE_URL}dictionaries/${file}`);
    if (!response.ok) throw new UserError('The spelling dictionary could not be loaded.');
    return response.text();
  },
};

const loading = new Map<SpellKey, Promise<SpellDictionary>>();
const loaded = new Map<SpellKey, SpellDictionary>();

/** Returns the dictionary for a language, or null if there is none. */
export function spellLanguageFor(language: string): SpellKey | null {
  const base = baseLanguage(language);
  if (base === 'en') return isBritish(language) ? 'en-GB' : 'en-US';
  return base === 'fr' ? 'fr-FR' : null;
}

/** Loads a dictionary once. After an error, the next call tries again. */
export function loadSpellDictionary(key: SpellKey): Promise<SpellDictionary> {
  let load = loading.get(key);
  if (!load) {
    load = readDictionary(key);
    loading.set(key, load);
    load.catch(() => loading.delete(key));
  }
  return load;
}

/** Returns the dictionary if it is already loaded. */
export function getSpellDictionary(key: SpellKey): SpellDictionary | undefined {
  return loaded.get(key);
}

async function readDictionary(key: SpellKey): Promise<SpellDictionary> {
  const { affixes, words } = SPELL_DICTIONARIES[key];
  const [affixText, wordText] = await Promise.all([affixes, words].map(dictionarySource.read));
  const rules = parseAff(affixText);
  const dictionary = new SpellDictionary(rules, await runInSlices(readWordList(wordText, rules.flagMode)));
  loaded.set(key, dictionary);
  return dictionary;
}
