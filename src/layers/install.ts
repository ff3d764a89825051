import { plug } from '../base/plug';
import { type Needs, needsOf, takeOver } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import { type LayerLook, lookOfLayer, lookWithin } from '../core/document/layer-look';
import type { LayerNode } from '../core/document/node';
import { declarePreferences } from '../core/document/preferences';
import { canvasRenderHooks } from '../core/render/canvas-hooks';
import {
  type ClipboardData,
  type ClipboardHook,
  clipboardHooks,
} from '../editing/operations/clipboard-hooks';
import type { App } from '../shell/app/app';
import { eachEditor } from '../shell/app/each-editor';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { clearings } from '../tools/commands/clearings';
import { LAYER_COMMANDS } from './layer-commands';
import { LAYERS_MENU_COMMANDS } from './layers-menu-commands';
import { insertNewLayer } from './new-layer';
import { endPick, werePickedLast } from './picked-layers';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** Pastes objects to the layers that they were copied from. */
    pasteRemembersLayers: boolean;
  }
}
declarePreferences({ pasteRemembersLayers: false });
declare module '../editing/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The layer names of the copied objects, by their ids. Null for objects that aren't on a layer. */
    layerByRoot?: Record<string, string | null>;
    /**
     * The opacity, effects and similar attributes of the copied layers by name, and the records that these
     * need.
     */
    layerLooks?: { needs: Needs; looks: Record<string, LayerLook> };
  }
}

/** Installs the Layers panel and the commands that create layers. */
export function installLayers(app: App): void {
  app.registerPanel(
    lazyPanel(
      { id: 'layers', title: 'Layers', icon: 'layers', placement: 'dock' },
      async () => (await import('./layers-panel')).LayersPanel,
    ),
  );
  app.commands.register(LAYER_COMMANDS);
}

/** Installs the commands of the panel's menu, dimmed template images, and pasting to remembered layers. */
export function installLayerCommands(app: App): void {
  app.commands.register(LAYERS_MENU_COMMANDS);
  // If a layer was clicked last, Delete removes it instead of the selected objects.
  const isChosen = ({ editor }: App) => editor && werePickedLast(editor);
  app.own(
    plug(clearings, {
      of: 'layers',
      isChosen,
      clear: app => isChosen(app) && app.commands.run('layers.delete'),
    }),
    plug(canvasRenderHooks.artOptions, (_editor, options) => ({ ...options, layerModes: true })),
    plug(clipboardHooks, rememberLayers(app)),
  );
  // Commands apply to the selected objects again once the user continues to edit them.
  eachEditor(app, editor =>
    editor.on('doc-change', ({ commit, remote, ids }) => {
      if (!commit || remote || !werePickedLast(editor)) return;
      if ([...ids].some(id => editor.isInSelection(id))) endPick(editor);
    }),
  );
}

/** Stores the layers of copied objects, and pastes them there if the preference is on. */
function rememberLayers(app: App): ClipboardHook {
  return {
    copy(doc, rootIds, data) {
      const layerOf = new Map(rootIds.map(id => [id, doc.layerOf(id)]));
      data.layerByRoot = Object.fromEntries([...layerOf].map(([id, layer]) => [id, layer?.name ?? null]));
      const looks: Record<string, LayerLook> = {};
      for (const layer of new Set(layerOf.values())) {
        const look = layer && lookWithin(doc, layer);
        if (look) looks[layer.name] ??= look;
      }
      if (Object.keys(looks).length) data.layerLooks = { needs: needsOf(doc, looks), looks };
    },
    targetLayers(doc, { layerByRoot = {}, layerLooks }, items) {
      const layers = new Map<string, string>();
      if (!app.prefs.get('pasteRemembersLayers')) return layers;
      const known = new Map<string, LayerNode>();
      for (const { root } of items) {
        const name = Object.hasOwn(layerByRoot, root) && layerByRoot[root];
        if (!name) continue;
        const layer = known.get(name) ?? layerByName(doc, name, layerLooks);
        known.set(name, layer);
        if (!doc.isLocked(layer.id) && !doc.isHidden(layer.id)) layers.set(root, layer.id);
      }
      return layers;
    },
  };
}

/**
 * Returns the first layer with a name, or creates one on top. A new layer, or an empty one without
 * attributes, gets those of the copied layer.
 */
function layerByName(doc: Document, name: string, copied: ClipboardData['layerLooks']): LayerNode {
  let found: LayerNode | null = null;
  doc.walk(node => {
    if (found || node.type !== 'layer') return false;
    if (node.name === name) found = node;
    return true;
  });
  if (found && !isBlank(doc, found)) return found;
  const look = copied && Object.hasOwn(copied.looks, name) && takeOver(doc, copied.needs, copied.looks[name]);
  if (!found) return insertNewLayer(doc, 'root', undefined, { name, ...look });
  const { id } = found as LayerNode;
  if (look) doc.update(id, look);
  return doc.get(id) as LayerNode;
}

function isBlank(doc: Document, layer: LayerNode): boolean {
  const isOpen = !doc.isLocked(layer.id) && !doc.isHidden(layer.id);
  return isOpen && layer.parent === 'root' && !layer.children.length && !lookOfLayer(layer);
}
