import { takeOver } from '../core/document/definitions';
import type { Editor } from '../core/editor/editor';
import type { Point } from '../core/geometry/types';
import { applyStyleToSelection, commonStyleValue, rememberSolid } from '../editing/operations/apply-paint';
import { pasteClipboard } from '../editing/operations/paste-clipboard';
import { applyGraphicStyle } from '../effects/styles/apply-graphic-style';
import { laidLike } from '../engines/paint/stroke-gradient';
import { pasteWords } from '../io/clipboard/paste-foreign';
import type { App } from '../shell/app/app';
import { setCharAttrs, setParaAttrs } from '../type/attributes/type-attributes';
import { activeTypeSession } from '../type/attributes/type-targets';
import type { LibraryItem } from './library';
import { contentOf, type LibraryContent } from './read-item';

/**
 * Applies a library item to the selection, or inserts its content at `point` or in the center of the view.
 * Returns false if there was nothing to do.
 */
export async function applyLibraryItem(
  app: App,
  item: LibraryItem,
  { point = null }: { point?: Point | null } = {},
): Promise<boolean> {
  const { editor } = app;
  const content = editor && contentOf(item);
  if (!content) return false;
  const { doc } = editor;
  const { needs } = content;
  switch (content.type) {
    case 'graphic':
      return placeLibraryGraphic(editor, content, point).length > 0;
    case 'text':
      return insertText(app, content.text);
  }
  switch (content.type) {
    case 'paint':
      doc.transact('Apply Library Color', () => {
        const which = editor.focusPaint;
        const paint = laidLike(takeOver(doc, needs, content.paint), commonStyleValue(editor, which));
        rememberSolid(editor, which, paint);
        applyStyleToSelection(editor, { [which]: paint }, 'Apply Library Color');
      });
      return true;
    case 'style':
      doc.transact('Apply Graphic Style', () =>
        applyGraphicStyle(editor, takeOver(doc, needs, content.style)),
      );
      return true;
    case 'char': {
      const label = 'Apply Character Style';
      doc.transact(label, () => setCharAttrs(app, takeOver(doc, needs, content.char), { label }));
      return true;
    }
    case 'para': {
      const label = 'Apply Paragraph Style';
      doc.transact(label, () => setParaAttrs(app, takeOver(doc, needs, content.para), { label }));
      return true;
    }
  }
}

/** Places a library graphic and everything it needs into the document. Returns the ids of its objects. */
function placeLibraryGraphic(
  editor: Editor,
  { items, bounds, needs, colorProfiles }: Extract<LibraryContent, { type: 'graphic' }>,
  point: Point | null = null,
): string[] {
  const copy = { ...needs, items, bounds, colorProfiles, artboard: null, stamp: Date.now() };
  pasteClipboard(editor, 'center', copy, { label: 'Place Library Graphic', center: point });
  return [...editor.topSelection()];
}

/** Inserts text into the text being edited, or else as a new text object. */
async function insertText(app: App, text: string): Promise<boolean> {
  const session = activeTypeSession(app);
  if (!session) return pasteWords(app, text, { label: 'Insert Library Text' });
  session.insert(text, 'paste');
  return true;
}
