import type { Document } from '../core/document/document';

/** A document imported from another format, with warnings about what was lost. */
export type ImportedDocument = Document & { importWarnings?: string[] };
