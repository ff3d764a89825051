import type { DocumentView } from '../../core/document/document-view';
import type { RootRecord } from '../../core/document/node';

/** Images that a document refers to by path, such as the values of image variables. */
export interface NamedPictures {
  paths(doc: DocumentView): Iterable<string>;
  /** Returns the root record with the paths replaced. */
  moved(root: RootRecord, places: ReadonlyMap<string, string>): RootRecord;
}

/** Sources of additional images that are included in packages. */
export const namedPictures: NamedPictures[] = [];
