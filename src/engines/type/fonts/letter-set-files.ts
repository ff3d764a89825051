import { LETTERS_OF_ALL, type LetterSet } from './letter-sets';

/** Functions that return the URLs of files with additional characters. Called when a text needs them. */
const FILES = import.meta.glob<string>(
  [
    '/node_modules/@fontsource/{inter,roboto,open-sans,lato,montserrat,poppins,oswald,bebas-neue}/files/*-{latin-ext,vietnamese,cyrillic,cyrillic-ext,greek,greek-ext}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-serif-4,merriweather,playfair-display,lora,roboto-mono}/files/*-{latin-ext,vietnamese,cyrillic,cyrillic-ext,greek,greek-ext}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/{source-code-pro,pacifico,lobster,dancing-script,noto-sans}/files/*-{latin-ext,vietnamese,cyrillic,cyrillic-ext,greek,greek-ext}-{400,700}-{normal,italic}.woff',
    '/node_modules/@fontsource/dejavu-sans/files/dejavu-sans-latin-{400,700}-{normal,italic}.woff',
  ],
  { query: '?url', import: 'default' },
);

const ADDRESSES = Object.keys(FILES);

const fileName = (family: string, letters: LetterSet) =>
  `/${family.toLowerCase().replaceAll(' ', '-')}-${letters === 'symbols' ? 'latin' : letters}-`;

/**
 * Returns the family whose files have certain characters for a family. Inter provides those that are missing,
 * so that text has outlines in every language and looks the same everywhere.
 */
export function familyWithLetters(family: string, letters: LetterSet): string {
  if (letters === 'symbols') return 'DejaVu Sans';
  const name = fileName(family, letters);
  return ADDRESSES.some(address => address.includes(name)) ? family : LETTERS_OF_ALL;
}

/** Returns the URL of the file with certain characters for a face. */
export async function findLetterSet(
  family: string,
  weight: number,
  style: string,
  letters: LetterSet,
): Promise<string | undefined> {
  const name = `${fileName(familyWithLetters(family, letters), letters)}${weight}-${style}.woff`;
  return FILES[ADDRESSES.find(address => address.endsWith(name)) ?? '']?.();
}
