/*
 * Keeps named views of the drawing in the root record of the document and brings them back.
 * Capturing reads the editor, and restoring writes the same values to it. The dialogs replace the
 * whole list in one transaction, and cancelling them changes nothing.
 */
import { roundTo } from '../../base/numbers';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { namedListEditor } from '../panels/named-list-editor';

/** A part of the drawing to come back to. */
export interface SavedView {
  id: string;
  name: string;
  zoom: number;
  /** The document point in the middle of the canvas. */
  cx: number;
  cy: number;
  /** Degrees. */
  rotation?: number;
  /** The index of the active artboard. */
  artboard?: number;
}

declare module '../../core/document/node' {
  interface RootRecord {
    views?: SavedView[];
  }
}

export function savedViews({ root }: Document): readonly SavedView[] {
  return root.views ?? [];
}

/** What the editor shows now. */
export function captureView({ view, activeArtboard }: Editor, name: string): SavedView {
  // Stores a document point, not a scroll offset, so the same spot is centred again in a canvas of
  // another size.
  const { x: cx, y: cy } = view.toDoc(view.width / 2, view.height / 2);
  return {
    id: newId('vw'),
    name,
    zoom: view.zoom,
    cx,
    cy,
    rotation: view.rotation,
    artboard: activeArtboard,
  };
}

export function restoreView(editor: Editor, { zoom, rotation = 0, cx, cy, artboard }: SavedView): void {
  editor.view.set({ zoom, rotation });
  // Comes after zoom and rotation, which decide where a document point appears.
  editor.view.centerOn(cx, cy);
  // The artboard may be gone by now, or the view may name none. The active one then stays.
  if (Number.isInteger(artboard) && artboard! >= 0 && artboard! < editor.doc.artboards.length)
    editor.setActiveArtboard(artboard!);
  editor.viewChanged();
}

/** Keeps the current view in the document, under a name of the user's choice. */
export async function newView(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  // With two saved views this offers View 3, which also replaces a blank name below.
  const offered = `View ${savedViews(doc).length + 1}`;
  const values = await app.dialogs.form<{ name: string }>({
    title: 'New View',
    fields: [{ key: 'name', label: 'Name', type: 'text', value: offered }],
  });
  if (!values) return;
  const view = captureView(editor, values.name.trim() || offered);
  doc.transact('New View', () => doc.updateRoot({ views: [...savedViews(doc), view] }));
}

export async function editViewsDialog({ doc }: Editor, app: App): Promise<void> {
  const list = namedListEditor<SavedView>({
    items: savedViews(doc),
    label: 'Saved views',
    empty: 'No saved views.',
    // A zoom of 1.5 turned by 30 degrees reads 150%, 30°. No rotation is shown for zero.
    detail: ({ zoom, rotation }) =>
      `${roundTo(zoom * 100, 1)}%${rotation ? `, ${Math.round(rotation)}°` : ''}`,
    keepsPlace: true,
  });
  const ok = await app.dialogs.open({
    title: 'Edit Views',
    body: list.el,
    buttons: [{ label: 'Cancel' }, { label: 'OK', value: true, primary: true }],
  });
  if (!ok) return;
  const views = list.items().map(view => ({ ...view, name: view.name.trim() || 'View' }));
  doc.transact('Edit Views', () => doc.updateRoot({ views }));
}
