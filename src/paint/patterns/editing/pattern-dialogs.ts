import type { Editor } from '../../../core/editor/editor';
import type { App } from '../../../shell/app/app';
import { patternEditLayer } from './edit-layer';
import { savePatternCopy } from './pattern-editing';

export async function askTileEdgeColor(app: App): Promise<void> {
  const values = await app.dialogs.form<{ color: string }>({
    title: 'Tile Edge Color',
    fields: [
      {
        key: 'color',
        label: 'Tile edge color',
        type: 'color',
        value: app.prefs.get('patternTileEdgeColor'),
      },
    ],
  });
  if (!values) return;
  app.prefs.set('patternTileEdgeColor', values.color);
  app.editor?.emit('overlay');
}

/** Asks for a name and saves the current artwork as a new pattern. */
export async function saveCopyAs(app: App, editor: Editor): Promise<void> {
  const layer = patternEditLayer(editor.doc);
  if (!layer) return;
  const values = await app.dialogs.form<{ name: string }>({
    title: 'Save a Copy',
    description: 'The copy is added to Swatches; you keep editing the current pattern.',
    fields: [{ key: 'name', label: 'Name', type: 'text', value: `${layer.pattern.name} copy` }],
  });
  if (!values) return;
  const name = values.name.trim();
  if (savePatternCopy(editor, name))
    app.notify(`Saved "${name || 'pattern copy'}" to Swatches.`, { polite: true });
}
