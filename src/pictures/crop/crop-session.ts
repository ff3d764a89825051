import type { Document } from '../../core/document/document';
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { isTraceObject } from '../../live/trace/trace-object';

/** An image that is being cropped. The document only changes when the crop is applied. */
export interface CropSession {
  doc: Document;
  imageId: string;
  /** The part of the image to keep, in the image's units. */
  rect: Rect;
  /** The resolution to which the image is reduced; null keeps it. */
  ppi: number | null;
  /** The crop is being applied. */
  busy: boolean;
}

declare module '../../shell/app/app' {
  interface AppEvents {
    /** The crop box has changed. */
    crop: undefined;
  }
  interface AppExtras {
    cropSession?: CropSession | null;
  }
}

/**
 * Returns the selected image if it is the only selected object and can be cropped. The source image of a
 * trace can't.
 */
export function croppableImage(editor: Editor | null): ImageNode | null {
  const [id, other] = editor?.topSelection() ?? [];
  const image = id && !other ? editor!.doc.get(id) : null;
  if (image?.type !== 'image' || editor!.doc.isLocked(image.id)) return null;
  return isTraceObject(editor!.doc.get(image.parent ?? '')) ? null : image;
}
