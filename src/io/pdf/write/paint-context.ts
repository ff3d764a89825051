import type { BlendMode } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import type { PdfContext } from '../../../engines/pdf/objects/pdf-painter';
import type { PdfResources } from '../../../engines/pdf/objects/pdf-resources';

/** A content stream that is being written: that of a page, or of a piece of artwork that is composited as a whole. */
export interface PaintContext extends PdfContext {
  readonly res: PdfResources;
  /** What lies outside is left out. */
  readonly cull: Rect;
  /** What clipping paths leave of the document, in which pictures needn't reach beyond it. */
  readonly clip?: Rect;
  /** The operators that chose the colors and the line in force, so that they aren't written for every shape. */
  chosen: { fill?: string; stroke?: string; line?: string };
}

/** How an object lies on what is beneath it, as far as that isn't the matter of a layer of its own. */
export interface Look {
  opacity: number;
  blendMode: BlendMode;
}

export const PLAIN_LOOK: Look = { opacity: 1, blendMode: 'normal' };
