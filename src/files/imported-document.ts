import type { Document } from '../core/document/document';

/** A document made from a foreign file, with what could not be taken over. */
export type ImportedDocument = Document & { importWarnings?: string[] };
