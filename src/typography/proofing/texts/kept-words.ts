import type { Document } from '../../../core/document/document';

/** Words that texts will say at another time, as the other rows of a table do. */
export interface KeptWords {
  /** Has all of them corrected, inside a transaction of the caller. */
  rewrite(doc: Document, rewrite: (words: string, place: KeptPlace) => string): void;
}

export interface KeptPlace {
  /** The texts that say such words, by their ids. */
  texts: readonly string[];
  /** Whether they say these at present. */
  isShown: boolean;
}

/** Whoever corrects a word in all texts means these, too. */
export const keptWords: KeptWords[] = [];

export const rewriteKeptWords: KeptWords['rewrite'] = (doc, rewrite) => {
  for (const words of keptWords) words.rewrite(doc, rewrite);
};
