import type { LetterSet } from './letter-sets';

/** Give the addresses of the files with further letters; each is asked for when a text needs it. */
const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource/{inter,roboto,open-sans,lato,montserrat,poppins,oswald,bebas-neue}/files/*-{latin-ext,vietnamese,cyrillic,greek}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-serif-4,merriweather,playfair-display,lora,roboto-mono}/files/*-{latin-ext,vietnamese,cyrillic,greek}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-code-pro,pacifico,lobster,dancing-script,noto-sans}/files/*-{latin-ext,vietnamese,cyrillic,greek}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/dejavu-sans/files/dejavu-sans-latin-{400,700}-{normal,italic}.woff',
  ],
  { query: '?url', import: 'default' },
);

/** The file with a set of letters of a face, if the family has them, or with signs for all of them. */
export async function findLetterSet(
  family: string,
  weight: number,
  style: string,
  letters: LetterSet,
): Promise<string | undefined> {
  const symbols = letters === 'symbols';
  const name = symbols ? 'dejavu-sans' : family.toLowerCase().replaceAll(' ', '-');
  const subset = symbols ? 'latin' : letters;
  return FILES[`/node_modules/@fontsource/${name}/files/${name}-${subset}-${weight}-${style}.woff`]?.();
}
