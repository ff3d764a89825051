import { clamp } from '../../base/numbers';
import { declarePreferences } from '../../core/document/preferences';
import { convertPathToMesh } from '../../engines/mesh/convert-path';
import type { MeshAppearance, MeshOptions } from '../../engines/mesh/mesh-from-path';
import type { App } from '../../shell/app/app';
import { previewForm } from '../../shell/ui/preview-form';
import { meshTargetPaths } from './mesh-targets';

interface MeshCreateOptions {
  rows: number;
  cols: number;
  appearance: MeshAppearance;
  /** In percent. */
  highlight: number;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    meshCreate: Partial<MeshCreateOptions>;
  }
}
declarePreferences({ meshCreate: {} });

const MESH_CREATE_DEFAULTS: MeshCreateOptions = {
  rows: 4,
  cols: 4,
  appearance: 'flat',
  highlight: 100,
};

const MOST_LINES = 50;

/** Opens a dialog and replaces the selected paths with gradient meshes. Returns whether it was confirmed. */
export async function createGradientMeshDialog(app: App): Promise<boolean> {
  const { editor, prefs } = app;
  if (!editor) return false;
  const { doc } = editor;
  const targets = meshTargetPaths(editor).map(({ id }) => id);
  if (!targets.length) {
    app.notify('Select a path to turn into a gradient mesh.');
    return false;
  }
  const stored = { ...MESH_CREATE_DEFAULTS, ...prefs.get('meshCreate') };
  const answer = await previewForm<MeshCreateOptions>(app, doc, {
    title: 'Create Gradient Mesh',
    remember(entered) {
      const { rows, cols } = meshOptions(entered);
      prefs.set('meshCreate', { rows, cols, appearance: entered.appearance, highlight: entered.highlight });
    },
    fields: [
      { key: 'rows', label: 'Rows', type: 'number', value: stored.rows, min: 1, max: MOST_LINES },
      { key: 'cols', label: 'Columns', type: 'number', value: stored.cols, min: 1, max: MOST_LINES },
      {
        key: 'appearance',
        label: 'Appearance',
        type: 'select',
        value: stored.appearance,
        options: [
          { value: 'flat', label: 'Flat' },
          { value: 'center', label: 'Highlight to Center' },
          { value: 'edge', label: 'Highlight to Edge' },
        ],
      },
      {
        key: 'highlight',
        label: 'Highlight',
        type: 'percent',
        value: stored.highlight,
        min: 0,
        max: 100,
        help: 'How close the highlight gets to white.',
      },
    ],
    apply: options =>
      editor.select(targets.flatMap(id => convertPathToMesh(doc, id, meshOptions(options))?.id ?? [])),
  });
  return !!answer;
}

/** Returns the entered options, limited to their ranges. */
function meshOptions({
  rows,
  cols,
  appearance,
  highlight,
}: MeshCreateOptions): Required<Pick<MeshOptions, 'rows' | 'cols' | 'appearance' | 'highlight'>> {
  const lines = (value: number) => clamp(Math.round(value) || 1, 1, MOST_LINES);
  return { rows: lines(rows), cols: lines(cols), appearance, highlight: clamp(highlight, 0, 100) / 100 };
}
