import type { DocumentView } from '../../core/document/document-view';
import type { RootRecord } from '../../core/document/node';

/** Pictures that a document names by their paths and shows only now and then, as the portraits of a table are. */
export interface NamedPictures {
  paths(doc: DocumentView): Iterable<string>;
  /** The same document with these files in other places. */
  moved(root: RootRecord, places: ReadonlyMap<string, string>): RootRecord;
}

/** Packages hold these pictures, too. */
export const namedPictures: NamedPictures[] = [];
