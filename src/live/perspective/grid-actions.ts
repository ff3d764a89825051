import type { App } from '../../shell/app/app';
import { askPresetName, definedGrid } from './define-grid-dialog';
import { docPerspectiveGrid } from './document-grid';
import {
  builtinPresetOfType,
  type PerspectivePreset,
  savePerspectivePreset,
  suggestedPresetName,
} from './grid-presets';
import { movePerspectivePlane } from './move-plane';
import {
  type PerspectivePlane,
  type PerspectiveType,
  PLANE_LABELS,
  settingsFromGrid,
} from './perspective-grid';
import { storeGrid } from './store-grid';
import { perspectiveViewState, setPerspectiveView } from './view-state';

/** Applies a preset to the document's grid without moving it, and shows the grid. */
export function applyPerspectivePreset({ editor }: App, { name, settings }: PerspectivePreset): void {
  if (!editor) return;
  const { doc } = editor;
  doc.transact('Apply Grid Preset', () => storeGrid(doc, { ...definedGrid(editor, settings), name }));
  setPerspectiveView(editor, { visible: true });
}

/** Shows a grid of the given type. Keeps the document's grid if it already has this type. */
export function selectPerspectiveType(app: App, type: PerspectiveType): void {
  const { editor } = app;
  if (!editor) return;
  if (docPerspectiveGrid(editor.doc).type !== type) applyPerspectivePreset(app, builtinPresetOfType(type));
  else if (!perspectiveViewState(editor).visible) setPerspectiveView(editor, { visible: true });
}

/** Asks for a name, saves the document's grid as a preset and returns the name. */
export async function saveGridAsPreset(app: App): Promise<string | undefined> {
  const { editor, prefs } = app;
  if (!editor) return undefined;
  const settings = settingsFromGrid(docPerspectiveGrid(editor.doc));
  const wanted = await askPresetName(app, suggestedPresetName(prefs, settings.type));
  if (!wanted) return undefined;
  const name = savePerspectivePreset(prefs, wanted, settings);
  app.notify(`Saved the grid as "${name}".`, { polite: true });
  return name;
}

/** Asks for the position of a plane and whether its objects stay, move or are copied. */
export async function planePositionDialog(app: App, plane: PerspectivePlane): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const answer = await app.dialogs.form<{ offset: number; objects: 'stay' | 'move' | 'copy' }>({
    title: `${PLANE_LABELS[plane]} Position`,
    fields: [
      {
        key: 'offset',
        label: plane === 'floor' ? 'Height' : 'Distance from the corner',
        type: 'length',
        value: docPerspectiveGrid(editor.doc).planes[plane],
      },
      {
        key: 'objects',
        label: 'Objects on the plane',
        type: 'radio',
        value: 'stay',
        options: [
          { value: 'stay', label: 'Stay' },
          { value: 'move', label: 'Move with the plane' },
          { value: 'copy', label: 'Copy to the plane' },
        ],
      },
    ],
  });
  if (!answer || !Number.isFinite(answer.offset)) return;
  const { offset, objects } = answer;
  editor.doc.transact('Move Perspective Plane', () =>
    movePerspectivePlane(editor.doc, plane, offset, objects === 'copy' ? 'copy' : objects === 'move'),
  );
}
