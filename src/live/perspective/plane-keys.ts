import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { PLANE_LABELS } from './perspective-grid';
import { type PerspectiveViewState, setPerspectiveView } from './view-state';

const PLANE_KEYS: Readonly<Record<string, PerspectiveViewState['plane']>> = {
  '1': 'left',
  '2': 'floor',
  '3': 'right',
  '4': 'none',
};

/** Makes a plane the active one and announces it to screen readers. */
export function choosePlane(app: App, editor: Editor, plane: PerspectiveViewState['plane']): void {
  setPerspectiveView(editor, { plane });
  app.notify(`${PLANE_LABELS[plane]} active`, { polite: true });
}

/** Selects a plane with the keys 1 to 4. Returns whether the key was handled. */
export function handlePlaneKey(app: App, { key, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  const plane = PLANE_KEYS[key];
  if (!plane || metaKey || ctrlKey || altKey || !app.editor) return false;
  choosePlane(app, app.editor, plane);
  return true;
}
