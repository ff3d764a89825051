import type { Point } from '../geometry/types';
import type { Editor } from './editor';

/**
 * Returns the origin of rulers, the grid and position fields: the corner of the active artboard, or of the
 * first one with global rulers.
 */
export function rulerOrigin(editor: Pick<Editor, 'artboard' | 'doc' | 'viewOptions'>): Point {
  const { x, y } = (editor.viewOptions.globalRulers ? editor.doc.artboards[0] : editor.artboard()) ?? {
    x: 0,
    y: 0,
  };
  return { x, y };
}
