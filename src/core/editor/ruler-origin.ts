import type { Point } from '../geometry/types';
import type { Editor } from './editor';

/** Where rulers and all fields that show a place count from: the active artboard, or the first for all. */
export function rulerOrigin(editor: Pick<Editor, 'artboard' | 'doc' | 'viewOptions'>): Point {
  const { x, y } = (editor.viewOptions.globalRulers ? editor.doc.artboards[0] : editor.artboard()) ?? {
    x: 0,
    y: 0,
  };
  return { x, y };
}
