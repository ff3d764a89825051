/*
 * Connects gradient mesh editing to the app: a tool, a command and the hooks through which other
 * tools reach mesh points. The editing code and the dialog are imported dynamically, so each hook
 * looks up the editing module when it is called and gives an empty answer if the module is not
 * there. The hooks that move, clear and forget points go through the same `meshes` object of that
 * module, which holds the point selection.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { lateHook, plug } from '../../base/plug';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { partMovers } from '../../editing/operations/move-selection';
import { paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { MESH_PAINTS } from '../../engines/mesh/mesh-paints';
import { keptPaints } from '../../engines/paint/node-paints';
import type { App } from '../../shell/app/app';
import { clearings } from '../../tools/commands/clearings';
import { type EyedropperHook, eyedropperHooks } from '../../tools/eyedropper/eyedropper-hooks';
import { directSelectionPlugins } from '../../tools/selection/direct-selection-hooks';
import { registerMeshes } from './mesh-kind';
import { meshTargetPaths } from './mesh-targets';

const editing = artworkModule(() => import('./mesh-editing'));
const dialog = loadOnce(() => import('./create-mesh-dialog'));

/** Installs gradient meshes, and lets other tools edit their points. */
export function installMesh(app: App): void {
  registerMeshes();
  app.registerTool(
    lazyTool(
      {
        id: 'mesh',
        label: 'Mesh Tool',
        shortcut: 'U',
        icon: 'tool-mesh',
        hint: 'Click a filled object or mesh to add mesh lines | Click a mesh line to add one line | Option+Click to remove lines | Drag points and handles | Shift slides along a line',
      },
      async () => (await import('./mesh-tool')).MeshTool,
    ),
  );
  app.commands.register([
    {
      id: 'mesh.create',
      label: 'Create Gradient Mesh...',
      enabled: ({ editor }) => !!editor && meshTargetPaths(editor).length > 0,
      // Waits for the dialog module, so the dialog may appear a moment after the command is
      // chosen.
      run: async app => (await dialog()).createGradientMeshDialog(app),
    },
  ]);
  // The hooks are handed to the app as its own. `clear` returns false when no mesh point is
  // selected, and the part mover answers an empty list, meaning that no object had points moved.
  app.own(
    plug(clearings, { of: 'points', clear: ({ editor }) => editor && now(editing)?.clearMeshPoints(editor) }),
    plug(
      overlayPainters,
      onArtwork((context, editor) => {
        // The overlay only covers selected meshes and the hovered one, so without either there is
        // nothing to ask the module for.
        if (editor.selection.size || editor.hover) now(editing)?.drawMeshOverlay(context, editor);
      }),
    ),
    plug(
      directSelectionPlugins,
      lateHook(() => now(editing)?.meshDirectSelectionPlugin),
    ),
    plug(partMovers, (editor, dx, dy) => editing.value?.meshes.moveSelected(editor, dx, dy) ?? []),
    plug(eyedropperHooks, meshEyedropperHook),
    plug(keptPaints, MESH_PAINTS),
    plug(paintStyleHooks, {
      of: 'meshes',
      applyStyle: (...patch) => !!now(editing)?.applyMeshStyle(...patch),
      // An empty selection answers undefined without looking up the module.
      commonStyle: (editor, key) =>
        editor.selection.size ? now(editing)?.meshCommonStyle(editor, key) : undefined,
    }),
  );
  // The Selection tool works on whole objects and hides selected points, so Delete must not remove mesh
  // lines.
  app.on('tool', () => {
    // Point selections are kept inside the editing module, so if it is not there, there is nothing
    // to forget.
    if (app.toolId === 'selection' && app.editor) editing.value?.meshes.forget(app.editor);
  });
}

const meshEyedropperHook: EyedropperHook = {
  sample: (_, node, event) => now(editing)?.sampleMesh(node, event),
  apply: (editor, style) => now(editing)?.applyToMeshPoints(editor, style),
};
