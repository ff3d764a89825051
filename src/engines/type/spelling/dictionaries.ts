import { runInSlices } from '../../../base/time-slices';
import { UserError } from '../../../base/user-error';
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

const BRITISH_REGIONS = ['gb', 'au', 'nz', 'ie', 'za', 'in'];

const loading = new Map<SpellKey, Promise<SpellDictionary>>();
const loaded = new Map<SpellKey, SpellDictionary>();

/** Returns the dictionary for a language, or null if there is none. */
export function spellLanguageFor(language: string): SpellKey | null {
  const [base, region] = (language || 'en-US').toLowerCase().split(/[-_]/);
  if (base === 'fr') return 'fr-FR';
  if (base !== 'en') return null;
  return BRITISH_REGIONS.includes(region) ? 'en-GB' : 'en-US';
}

/** Loads a dictionary once. After an error, the next call tries again. Unknown keys load the American one. */
export function loadSpellDictionary(key: string = 'en-US'): Promise<SpellDictionary> {
  const known = SPELL_KEYS.find(each => each === key) ?? 'en-US';
  let load = loading.get(known);
  if (!load) {
    load = readDictionary(known);
    loading.set(known, load);
    load.catch(() => loading.delete(known));
  }
  return load;
}

/** Returns the dictionary if it is already loaded. */
export function getSpellDictionary(key: string = 'en-US'): SpellDictionary | undefined {
  return loaded.get(key as SpellKey);
}

async function readDictionary(key: SpellKey): Promise<SpellDictionary> {
  const { affixes, words } = SPELL_DICTIONARIES[key];
  const [affixText, wordText] = await Promise.all([affixes, words].map(dictionarySource.read));
  const rules = parseAff(affixText);
  const dictionary = new SpellDictionary(rules, await runInSlices(readWordList(wordText, rules.flagMode)));
  loaded.set(key, dictionary);
  return dictionary;
}
