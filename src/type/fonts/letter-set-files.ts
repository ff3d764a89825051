import type { LetterSet } from './letter-sets';

/** Addresses of the files with further letters. There are many, so this module is loaded with the first face. */
const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource/{inter,roboto,open-sans,lato,montserrat,poppins,oswald,bebas-neue}/files/*-{latin-ext,cyrillic,greek}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-serif-4,merriweather,playfair-display,lora,roboto-mono}/files/*-{latin-ext,cyrillic,greek}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-code-pro,pacifico,lobster,dancing-script,noto-sans}/files/*-{latin-ext,cyrillic,greek}-{400,700}-{normal,italic}.woff',
  ],
  { query: '?url', import: 'default', eager: true },
);

/** The file with a set of letters of a face, if the family has them. */
export function letterSetUrl(
  family: string,
  weight: number,
  style: string,
  letters: LetterSet,
): string | undefined {
  const name = family.toLowerCase().replaceAll(' ', '-');
  return FILES[`/node_modules/@fontsource/${name}/files/${name}-${letters}-${weight}-${style}.woff`];
}
