import type { BlendMode } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import type { PdfContext } from '../../../engines/pdf/objects/pdf-painter';
import type { PdfResources } from '../../../engines/pdf/objects/pdf-resources';

/** A content stream that is being written, for a page or for artwork that is composited as a whole. */
export interface PaintContext extends PdfContext {
  readonly res: PdfResources;
  /** Objects outside this area are left out. */
  readonly cull: Rect;
  /** The area that clipping paths leave visible. Pictures don't have to extend beyond it. */
  readonly clip?: Rect;
  /** The operators that set the current colors and line, to avoid repeating them for every shape. */
  chosen: { fill?: string; stroke?: string; line?: string };
}

/** How an object that isn't composited separately is drawn on what lies beneath. */
export interface Look {
  opacity: number;
  blendMode: BlendMode;
}

export const PLAIN_LOOK: Look = { opacity: 1, blendMode: 'normal' };
