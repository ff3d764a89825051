import type { Editor } from '../core/editor/editor';
import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';

declare module '../files/file-formats' {
  interface FileFormat {
    /** Places a file into a document. */
    place?: PlaceFile;
    /** Makes a picture that browsers show of one that they don't; null for bytes that are none. */
    decode?(bytes: Uint8Array): Promise<DecodedPicture | null>;
  }
}

export interface PlaceOptions {
  /** The document point for the middle of the artwork; absent means the middle of the view. */
  point?: Point;
  /** Absent means true. */
  select?: boolean;
  name?: string;
  /** Tells the files that become one undo step from others. */
  step?: string;
  /** Pictures are no longer placed once it is aborted; drawings have a button of their own to cancel them. */
  signal?: AbortSignal;
}

/**
 * Places a file into a document and answers the id of the new node; null when nothing was placed. What it throws is
 * shown to the user.
 */
export type PlaceFile = (
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions,
) => Promise<string | null>;

/** A picture turned into a format that browsers show. */
export interface DecodedPicture {
  mime: 'image/png';
  bytes: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
  /** Pixels per inch; 0 when the file doesn't say. */
  ppi: number;
  /** The file has further pictures, which aren't taken. */
  isFirst?: boolean;
  /** What the screen shows, so that nobody has to unpack the file again. */
  bitmap?: ImageBitmap;
}
