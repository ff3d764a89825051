import type { Document } from '../../core/document/document';
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { isTraceObject } from '../../live/trace/trace-object';

/** A picture that is being cropped. Only applying it changes the document. */
export interface CropSession {
  doc: Document;
  imageId: string;
  /** What will be left of the picture, in its own units. */
  rect: Rect;
  /** The resolution that it is brought down to; null keeps it. */
  ppi: number | null;
  /** It is being applied. */
  busy: boolean;
}

declare module '../../shell/app/app' {
  interface AppEvents {
    /** The box of the picture that is being cropped has changed. */
    crop: undefined;
  }
  interface AppExtras {
    cropSession?: CropSession | null;
  }
}

/** The one selected picture, if it can be cropped: the one inside a trace can't. */
export function croppableImage(editor: Editor | null): ImageNode | null {
  const [id, other] = editor?.topSelection() ?? [];
  const image = id && !other ? editor!.doc.get(id) : null;
  if (image?.type !== 'image' || editor!.doc.isLocked(image.id)) return null;
  return isTraceObject(editor!.doc.get(image.parent ?? '')) ? null : image;
}
