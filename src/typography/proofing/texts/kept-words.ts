import type { Document } from '../../../core/document/document';

/** Texts that are currently not shown, such as the values of other data sets. */
export interface KeptWords {
  /** Corrects all of these texts. Must run inside a transaction. */
  rewrite(doc: Document, rewrite: (words: string, place: KeptPlace) => string): void;
}

export interface KeptPlace {
  /** The ids of the text objects that show these values. */
  texts: readonly string[];
  /** Whether these values are currently shown. */
  isShown: boolean;
}

/** Sources of additional texts that are included when words are corrected everywhere. */
export const keptWords: KeptWords[] = [];

export const rewriteKeptWords: KeptWords['rewrite'] = (doc, rewrite) => {
  for (const words of keptWords) words.rewrite(doc, rewrite);
};
