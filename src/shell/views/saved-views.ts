import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Editor } from '../../core/editor/editor';

/** A saved position, zoom and rotation of the canvas. */
export interface SavedView {
  id: string;
  name: string;
  zoom: number;
  /** The document point at the center of the canvas. */
  cx: number;
  cy: number;
  /** In degrees. */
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

/** Returns the current view of an editor. */
export function captureView({ view, activeArtboard }: Editor, name: string): SavedView {
  const { x: cx, y: cy } = view.center;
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
  editor.view.centerOn(cx, cy);
  if (Number.isInteger(artboard) && artboard! >= 0 && artboard! < editor.doc.artboards.length)
    editor.setActiveArtboard(artboard!);
  editor.viewChanged();
}
