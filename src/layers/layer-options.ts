import { changedMembers } from '../base/changed-members';
import { clamp } from '../base/numbers';
import type { LayerNode, Node } from '../core/document/node';
import { LAYER_COLORS } from '../core/document/node-defaults';
import { displayName } from '../core/live/display-name';
import type { App } from '../shell/app/app';
import type { FormField } from '../shell/ui/dialog-types';
import { dropUnreachable } from './picked-layers';

declare module '../core/document/node' {
  interface LayerNode {
    /** False excludes the layer from print and export. */
    print?: boolean;
  }
}

/** The values of the layer dialogs. */
export interface LayerOptionValues {
  name: string;
  color: string;
  template: boolean;
  locked: boolean;
  show: boolean;
  print: boolean;
  preview: boolean;
  dim: boolean;
  dimImages: number;
}

/** Returns the fields that all layer dialogs start with. */
export function layerFields(layer: Partial<LayerNode> & { name: string }): FormField<LayerOptionValues>[] {
  const { name, color = LAYER_COLORS[0], template, locked, hidden } = layer;
  return [
    { key: 'name', label: 'Name', type: 'text', value: name },
    { key: 'color', label: 'Color', type: 'color', value: color },
    { key: 'template', label: 'Template', type: 'checkbox', value: !!template },
    { key: 'locked', label: 'Lock', type: 'checkbox', value: !!locked },
    { key: 'show', label: 'Show', type: 'checkbox', value: !hidden },
  ];
}

function optionsOf(layer: LayerNode): LayerOptionValues {
  const { color, template, locked, hidden, print, outline, dimImages } = layer;
  return {
    name: displayName(layer),
    color,
    template: !!template,
    locked: !!locked,
    show: !hidden,
    print: print !== false,
    preview: !outline,
    dim: dimImages === undefined ? !!template : dimImages > 0,
    dimImages: dimImages || 50,
  };
}

/** Opens the Layer Options dialog and applies the values as one undo step. */
export async function openLayerOptions(app: App, { id }: LayerNode): Promise<void> {
  const editor = app.editor;
  const layer = editor?.doc.get(id);
  if (!editor || layer?.type !== 'layer') return;
  const shown = optionsOf(layer);
  const answer = await app.dialogs.form<LayerOptionValues>({
    title: 'Layer Options',
    fields: [
      ...layerFields({ ...layer, name: displayName(layer) }),
      { key: 'print', label: 'Print', type: 'checkbox', value: shown.print },
      { key: 'preview', label: 'Preview', type: 'checkbox', value: shown.preview },
      { key: 'dim', label: 'Dim Images', type: 'checkbox', value: shown.dim },
      {
        key: 'dimImages',
        label: 'Dim images to (%)',
        type: 'number',
        value: shown.dimImages,
        min: 0,
        max: 100,
        disabled: values => !values.dim,
      },
    ],
  });
  const now = editor.doc.get(id);
  if (!answer || now?.type !== 'layer') return;
  const values = { ...optionsOf(now), ...changedMembers(shown, answer) };
  editor.doc.transact('Layer Options', () => {
    editor.doc.update(id, {
      name: values.name.trim() || now.name,
      color: values.color,
      template: values.template,
      // Becoming a template locks the layer.
      locked: values.locked || (values.template && !now.template),
      hidden: !values.show,
      print: values.print && !values.template,
      outline: !values.preview,
      dimImages: values.dim ? clamp(values.dimImages, 0, 100) : 0,
    });
    dropUnreachable(editor);
  });
}

/** Opens the options of an object that isn't a layer. */
export async function openObjectOptions(app: App, { id }: Node): Promise<void> {
  const editor = app.editor;
  const node = editor?.doc.get(id);
  if (!editor || !node) return;
  const values = await app.dialogs.form<Pick<LayerOptionValues, 'name' | 'show' | 'locked'>>({
    title: 'Options',
    fields: [
      { key: 'name', label: 'Name', type: 'text', value: node.name ?? '' },
      { key: 'show', label: 'Show', type: 'checkbox', value: !node.hidden },
      { key: 'locked', label: 'Lock', type: 'checkbox', value: !!node.locked },
    ],
  });
  if (!values || !editor.doc.has(id)) return;
  const { name, show, locked } = values;
  const shown = { name: node.name ?? '', hidden: !!node.hidden, locked: !!node.locked };
  editor.doc.transact('Options', () => {
    editor.doc.update(id, changedMembers(shown, { name: name.trim(), hidden: !show, locked }));
    dropUnreachable(editor);
  });
}
