import { copyFileSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

/**
 * Copies the spelling dictionaries and licenses of the installed packages to public/dictionaries/, if they
 * are missing. British words are expanded with their own affix file, since the program reads them with the
 * American one. Runs automatically before building, serving, testing and benchmarking.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const target = `${root}public/dictionaries/`;
const expand = `${root}src/engines/type/spelling/expand-words.ts`;
const source = (name, file) => `${root}node_modules/dictionary-${name}/${file}`;
const PACKAGES = { 'en-US': 'en', 'en-GB': 'en-gb', 'fr-FR': 'fr' };

/** Common words with accents, which both English dictionaries lack. */
const ACCENTED = `
  à appliqué/MS attaché/MS blasé brûlée/MS café/MS canapé/MS château/MS châteaux cliché/MS clichéd communiqué/MS
  consommé/MS coupé/MS crème/MS crêpe/MS crudités décor/MS déjà éclair/MS émigré/MS entrée/MS exposé/MS façade/MS
  fête/MS fiancé/MS fiancée/MS flambé frappé/MS glacé hôtel jalapeño/MS mâché maître matinée/MS mêlée/MS naïve naïvely
  naïveté/M née pâté/MS piñata/MS première/MS protégé/MS purée/MS puréed résumé/MS risqué rosé/MS sauté/MS sautéed
  señor/MS señora/MS soirée/MS soufflé/MS touché über voilà
`;
const withAccents = list => `${list.trimEnd()}\n${ACCENTED.trim().split(/\s+/).join('\n')}\n`;

const changed = [fileURLToPath(import.meta.url), expand, source('en-gb', 'index.dic')];
const last = `${target}en-GB.dic`;
if (!existsSync(last) || changed.some(file => statSync(file).mtimeMs > statSync(last).mtimeMs)) {
  mkdirSync(target, { recursive: true });
  for (const [key, name] of Object.entries(PACKAGES)) {
    copyFileSync(source(name, 'license'), `${target}${key}.license.txt`);
    if (key === 'en-GB') continue;
    for (const kind of ['aff', 'dic']) copyFileSync(source(name, `index.${kind}`), `${target}${key}.${kind}`);
  }
  writeFileSync(`${target}en-US.dic`, withAccents(readFileSync(source('en', 'index.dic'), 'utf8')));
  const { module } = await runnerImport(expand, { configFile: false, logLevel: 'error' });
  const [affixes, words] = ['index.aff', 'index.dic'].map(file =>
    readFileSync(source('en-gb', file), 'utf8'),
  );
  writeFileSync(last, withAccents(module.expandWords(affixes, words)));
  console.log('Prepared the spelling dictionaries.');
}
