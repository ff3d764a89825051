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
import { turnsToArtwork } from '../shell/app/key-places';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { clearings } from '../tools/commands/clearings';
import { LAYER_COMMANDS } from './layer-commands';
import { LAYERS_MENU_COMMANDS } from './layers-menu-commands';
import { insertNewLayer } from './new-layer';
import { endPick, werePickedLast } from './picked-layers';

declare module '../core/document/preferences' {
  interface PreferenceValues {
    /** Pasted objects return to the layers that they were copied from. */
    pasteRemembersLayers: boolean;
  }
}
declarePreferences({ pasteRemembersLayers: false });
declare module '../editing/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The names of the layers of all copied objects; null for an object in none. */
    layerByRoot?: Record<string, string | null>;
    /** What the layers do to all of their artwork, by their names, and what that needs of the document. */
    layerLooks?: { needs: Needs; looks: Record<string, LayerLook> };
  }
}

/** Installs the Layers panel and the commands that make layers. */
export function installLayers(app: App): void {
  app.registerPanel(
    lazyPanel(
      { id: 'layers', title: 'Layers', icon: 'layers', placement: 'dock' },
      async () => (await import('./layers-panel')).LayersPanel,
    ),
  );
  app.commands.register(LAYER_COMMANDS);
}

/** Installs what the Layers panel's menu does, faded template images, and pasting into remembered layers. */
export function installLayerCommands(app: App): void {
  app.commands.register(LAYERS_MENU_COMMANDS);
  // Delete is for the layer that was just clicked, and not for an object that is selected elsewhere.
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
  endPicksOnArtwork(app);
}

/** Whoever goes on with what is selected no longer means the layer that they clicked before. */
function endPicksOnArtwork(app: App): void {
  const onKey = (event: KeyboardEvent): void => {
    if (!app.editor || !werePickedLast(app.editor) || event.target !== app.canvasHost) return;
    const isForLayers = /^layers?\./.test(app.commands.match(event) ?? '');
    if (!isForLayers && turnsToArtwork(app, event)) endPick(app.editor);
  };
  document.addEventListener('keydown', onKey, { capture: true, signal: app.ended });
  eachEditor(app, editor =>
    editor.on('doc-change', ({ commit, remote, ids }) => {
      if (!commit || remote || !werePickedLast(editor)) return;
      if ([...ids].some(id => editor.isInSelection(id))) endPick(editor);
    }),
  );
}

/** Copies tell which layers they come from, and pasting brings them back there where the user wants it. */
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
 * The first layer of a name; where there is none, one is made on top. It looks like the one copied from, and so does an
 * empty one that has no look yet, as that of a new document.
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
