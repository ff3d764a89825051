import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { layerColorOf } from '../../core/render/selection-outlines';
import { storyFrames } from '../stories/story-frames';
import { drawHiddenCharacters } from './hidden-characters';
import { drawTextPorts, drawThreadLinks } from './text-ports';
import { drawWrapOutlines } from './wrap-outlines';

declare module '../../core/editor/view-options' {
  interface ViewOptions {
    /** Shows marks for spaces, tabs, and line breaks. */
    showHidden?: boolean;
  }
}

/** Draws marks, frames, and ports of texts over the artwork. */
export const typeOverlayPainter: OverlayPainter = (context, editor) => {
  const { doc, viewOptions, view, selection, textEdit } = editor;
  if (viewOptions.showHidden) {
    const seen = view.visibleRect(0);
    for (const node of doc.leaves()) {
      const bounds = node.type === 'text' && !doc.isHidden(node.id) && sharedBounds(doc, node, 'geometric');
      if (bounds && rectsIntersect(bounds, seen)) drawHiddenCharacters(context, editor, node);
    }
  }
  if (!viewOptions.edges) return;
  drawWrapOutlines(context, editor);
  drawThreadLinks(context, editor);
  const edited = textEdit && doc.get(textEdit.id);
  const frames = edited?.type === 'text' ? storyFrames(doc, edited).map(({ id }) => id) : [];
  for (const id of new Set([...selection, ...frames])) {
    const node = doc.get(id);
    if (node?.type === 'text' && !doc.isHidden(id))
      drawTextPorts(context, editor, node, layerColorOf(editor, id));
  }
};
