import type { Editor } from '../core/editor/editor';
import type { Point } from '../core/geometry/types';
import type { App } from '../shell/app/app';

declare module '../files/file-formats' {
  interface FileFormat {
    /** Places a file into a document. */
    place?: PlaceFile;
    /** Converts an image that browsers can't show; null if the bytes aren't an image. */
    decode?(bytes: Uint8Array): Promise<DecodedPicture | null>;
  }
}

export interface PlaceOptions {
  /** The document point for the center of the artwork; absent means the center of the view. */
  point?: Point;
  /** Absent means true. */
  select?: boolean;
  name?: string;
  /** Files with the same key are merged into one undo step. */
  step?: string;
  /** Cancels placing images. Drawings have their own Cancel button. */
  signal?: AbortSignal;
}

/**
 * Places a file into a document and returns the id of the new node, or null if nothing was placed. Errors are
 * shown to the user.
 */
export type PlaceFile = (
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions,
) => Promise<string | null>;

/** An image converted to a format that browsers can show. */
export interface DecodedPicture {
  mime: 'image/png';
  bytes: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
  /** Pixels per inch; 0 if the file doesn't say. */
  ppi: number;
  /** The file has further images, which are ignored. */
  isFirst?: boolean;
  /** The decoded image, so that drawing it doesn't decode the file again. */
  bitmap?: ImageBitmap;
}
