import { copyFileSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

/**
 * Puts the spelling dictionaries of the installed packages, with their licences, into public/dictionaries/, unless they
 * are there already. British words are written out in full by their own affix file, since the program reads them with
 * the American one. Runs by itself before the program is built, served, tested or measured.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const target = `${root}public/dictionaries/`;
const expand = `${root}src/typography/proofing/dictionary/expand-words.ts`;
const source = (name, file) => `${root}node_modules/dictionary-${name}/${file}`;
const PACKAGES = { 'en-US': 'en', 'en-GB': 'en-gb', 'fr-FR': 'fr' };

const changed = [fileURLToPath(import.meta.url), expand, source('en-gb', 'index.dic')];
const last = `${target}en-GB.dic`;
if (!existsSync(last) || changed.some(file => statSync(file).mtimeMs > statSync(last).mtimeMs)) {
  mkdirSync(target, { recursive: true });
  for (const [key, name] of Object.entries(PACKAGES)) {
    copyFileSync(source(name, 'license'), `${target}${key}.license.txt`);
    if (key === 'en-GB') continue;
    for (const kind of ['aff', 'dic']) copyFileSync(source(name, `index.${kind}`), `${target}${key}.${kind}`);
  }
  const { module } = await runnerImport(expand, { configFile: false, logLevel: 'error' });
  const [affixes, words] = ['index.aff', 'index.dic'].map(file =>
    readFileSync(source('en-gb', file), 'utf8'),
  );
  writeFileSync(last, module.expandWords(affixes, words));
  console.log('Prepared the spelling dictionaries.');
}
