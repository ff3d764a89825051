import type { LayerNode } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasEditor, onEditor } from '../shell/commands/conditions';
import { activateLayer } from './picked-layers';

export const LAYER_COMMANDS: readonly Command[] = [
  {
    id: 'layer.new',
    label: 'New Layer',
    shortcut: 'Mod+L',
    enabled: hasEditor,
    run: onEditor(editor => addLayerAbove(editor)),
  },
  {
    id: 'layer.newWithOptions',
    label: 'New Layer...',
    shortcut: 'Alt+Mod+L',
    enabled: hasEditor,
    run: onEditor(newLayerWithOptions),
  },
];

type LayerOptions = Pick<LayerNode, 'color' | 'locked' | 'hidden' | 'print'> & { template: boolean };

/**
 * Adds a layer above the active top-level layer, or the one that contains the active layer, and activates it.
 */
export function addLayerAbove(editor: Editor, name = '', options?: LayerOptions): void {
  const { doc } = editor;
  const layer = doc.transact('New Layer', () => {
    const added = doc.addLayer(name, indexAboveActive(editor));
    if (options) doc.update(added.id, options);
    return added;
  });
  activateLayer(editor, layer.id);
}

function indexAboveActive({ doc, activeLayerId }: Editor): number {
  const index = doc.root.children.findIndex(
    id => id === activeLayerId || (activeLayerId && doc.isAncestor(id, activeLayerId)),
  );
  return index < 0 ? doc.root.children.length : index + 1;
}

async function newLayerWithOptions(editor: Editor, app: App): Promise<void> {
  const values = await app.dialogs.form<LayerOptions & { name: string }>({
    title: 'Layer Options',
    fields: [
      { key: 'name', label: 'Name', type: 'text', value: `Layer ${editor.doc.layers.length + 1}` },
      { key: 'color', label: 'Color', type: 'color', value: '#4f80ff' },
      { key: 'locked', label: 'Lock', type: 'checkbox', value: false },
      { key: 'hidden', label: 'Hide', type: 'checkbox', value: false },
      { key: 'template', label: 'Template', type: 'checkbox', value: false },
    ],
  });
  if (!values) return;
  const { name, color, locked, hidden, template } = values;
  // A template is only for tracing, so it is locked and not printed.
  addLayerAbove(editor, name.trim(), {
    color,
    hidden,
    template,
    locked: locked || template,
    ...(template && { print: false }),
  });
}
