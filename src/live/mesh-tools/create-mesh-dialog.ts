/*
 * Asks for the size and shading of a gradient mesh and converts the selected paths with the
 * answer. The form starts from the stored preferences, passes its values to the conversion, and
 * writes them back through `remember`. The highlight is a percentage in the form and in the
 * preferences, and becomes a fraction only for the conversion.
 */
import { declarePreferences } from '../../core/document/preferences';
import { convertPathToMesh } from '../../engines/mesh/convert-path';
import type { MeshAppearance } from '../../engines/mesh/mesh-from-path';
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

/**
 * Adds the key to the shared preference type, so that `get` and `set` below are type-checked. The
 * defaults are declared separately and must match this shape.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    meshCreate: MeshCreateOptions;
  }
}
declarePreferences({ meshCreate: { rows: 4, cols: 4, appearance: 'flat', highlight: 100 } });

/** Opens a dialog and replaces the selected paths with gradient meshes. Returns whether it was confirmed. */
export async function createGradientMeshDialog(app: App): Promise<boolean> {
  const { editor, prefs } = app;
  if (!editor) return false;
  const { doc } = editor;
  // Collected once, before the dialog opens, so every conversion works on the same paths. Keeping
  // ids instead of nodes leaves it to the conversion to look up the path in the document.
  const targets = meshTargetPaths(editor).map(({ id }) => id);
  if (!targets.length) {
    app.notify('Select a path to turn into a gradient mesh.');
    return false;
  }
  const stored = prefs.get('meshCreate');
  // Limits for both directions. The largest grid, 50 by 50, already has 51 * 51 = 2601 points.
  const lines = { type: 'number', integer: true, min: 1, max: 50 } as const;
  const answer = await previewForm<MeshCreateOptions>(app, doc, {
    title: 'Create Gradient Mesh',
    remember: options => prefs.set('meshCreate', options),
    fields: [
      { ...lines, key: 'rows', label: 'Rows', value: stored.rows },
      { ...lines, key: 'cols', label: 'Columns', value: stored.cols },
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
    // Turns 75 percent into 0.75 and passes rows, columns and appearance on as they are.
    apply({ highlight, ...options }) {
      const look = { ...options, highlight: highlight / 100 };
      // The new meshes become the selection. A path that yields no mesh contributes an empty list
      // and so drops out.
      editor.select(targets.flatMap(id => convertPathToMesh(doc, id, look)?.id ?? []));
    },
  });
  return !!answer;
}
