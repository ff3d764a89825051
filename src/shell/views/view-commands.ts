/*
 * Defines the commands for view modes, zoom, visibility switches and guides as plain data. Labels,
 * checks and enabled states are functions of the app, so they follow the current editor each time
 * they are evaluated. Most switches come from `toggle`, which writes through `setViewOption`.
 * Commands that move the view directly call `viewChanged` once, after their last change.
 */
import type { Editor } from '../../core/editor/editor';
import type { ViewOptions } from '../../core/editor/view-options';
import type { App } from '../app/app';
import type { Command } from '../commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../commands/conditions';
import { makeGuides, releaseGuides } from './guide-commands';

/**
 * Maps every option that is not a boolean to `never`, which vanishes from the union, so passing
 * `mode` to `toggle` does not compile. Removing the optional modifier keeps `undefined` out of the
 * union.
 */
type ViewSwitch = {
  [K in keyof ViewOptions]-?: ViewOptions[K] extends boolean ? K : never;
}[keyof ViewOptions];

/**
 * Creates a command that toggles a view option. With two labels, the first is shown while the option is on.
 */
export function toggle(
  id: string,
  option: ViewSwitch,
  label: string | [string, string],
  shortcut?: string,
): Command {
  // Without an editor this is false, so a pair of labels shows its second text, such as Show Grid.
  const isOn = (app: App) => !!app.editor?.viewOptions[option];
  return {
    id,
    label: typeof label === 'string' ? label : app => label[isOn(app) ? 0 : 1],
    shortcut,
    enabled: hasEditor,
    checked: isOn,
    labelTells: typeof label !== 'string',
    run: onEditor(editor => editor.setViewOption(option, !editor.viewOptions[option])),
  };
}

/**
 * The order matters: `toggle` takes the first entry while the option is on, when the next run will
 * hide things.
 */
export const hideOrShow = (what: string): [string, string] => [`Hide ${what}`, `Show ${what}`];

/**
 * Paired labels name what the command will do next, so `lockGuides` lists Unlock Guides first.
 */
export const VIEW_COMMANDS: readonly Command[] = [
  {
    id: 'view.outline',
    // Names the mode that running the command switches to, not the current one.
    label: app => (app.editor?.viewOptions.mode === 'outline' ? 'Preview' : 'Outline'),
    shortcut: 'Mod+Y',
    enabled: hasEditor,
    run: onEditor(editor =>
      editor.setViewOption('mode', editor.viewOptions.mode === 'outline' ? 'preview' : 'outline'),
    ),
  },
  toggle('view.pixelPreview', 'pixelPreview', 'Pixel Preview', 'Alt+Mod+Y'),
  {
    id: 'view.zoomIn',
    label: 'Zoom In',
    shortcut: 'Mod+=',
    altShortcuts: ['Mod++', 'Shift+Mod+='],
    enabled: hasEditor,
    run: onEditor(editor => stepZoomAroundSelection(editor, 1)),
  },
  {
    id: 'view.zoomOut',
    label: 'Zoom Out',
    shortcut: 'Mod+-',
    enabled: hasEditor,
    run: onEditor(editor => stepZoomAroundSelection(editor, -1)),
  },
  {
    id: 'view.fitArtboard',
    label: 'Fit Artboard in Window',
    shortcut: 'Mod+0',
    enabled: hasEditor,
    run: onEditor(editor => editor.fitArtboard()),
  },
  {
    id: 'view.fitAll',
    label: 'Fit All in Window',
    shortcut: 'Alt+Mod+0',
    enabled: hasEditor,
    run: onEditor(editor => editor.fitAll()),
  },
  {
    id: 'view.actualSize',
    label: 'Actual Size',
    shortcut: 'Mod+1',
    enabled: hasEditor,
    run: onEditor(editor => editor.actualSize()),
  },
  {
    id: 'view.fitSelection',
    label: 'Zoom to Selection',
    enabled: hasSelectedObjects,
    run: onEditor(zoomToSelection),
  },
  {
    id: 'view.resetRotation',
    label: 'Reset View Rotation',
    shortcut: 'Shift+Mod+1',
    // Rotation 0 counts as false, so the command is off when there is nothing to reset.
    enabled: app => !!app.editor?.view.rotation,
    run: onEditor(editor => {
      editor.view.rotateView(0);
      editor.viewChanged();
    }),
  },
  toggle('view.edges', 'edges', hideOrShow('Edges'), 'Mod+H'),
  toggle('view.artboards', 'artboards', hideOrShow('Artboards'), 'Shift+Mod+H'),
  toggle('view.boundingBox', 'boundingBox', hideOrShow('Bounding Box'), 'Shift+Mod+B'),
  toggle('view.transparencyGrid', 'transparencyGrid', hideOrShow('Transparency Grid'), 'Shift+Mod+D'),
  toggle('view.rulers', 'rulers', hideOrShow('Rulers'), 'Mod+R'),
  toggle('view.alignmentGuides', 'alignmentGuides', 'Alignment Guides', 'Mod+U'),
  toggle('view.guides', 'guides', hideOrShow('Guides'), 'Mod+;'),
  toggle('view.lockGuides', 'lockGuides', ['Unlock Guides', 'Lock Guides'], 'Alt+Mod+;'),
  toggle('view.grid', 'grid', hideOrShow('Grid'), "Mod+'"),
  toggle('view.snapGrid', 'snapToGrid', 'Snap to Grid', "Shift+Mod+'"),
  toggle('view.snapPoint', 'snapToPoint', 'Snap to Point', "Alt+Mod+'"),
  toggle('view.snapPixel', 'snapToPixel', 'Snap to Pixel'),
  {
    id: 'view.makeGuides',
    edits: true,
    label: 'Make Guides',
    shortcut: 'Mod+5',
    // One selected path with exactly two anchors is enough, even among other objects.
    enabled: app =>
      !!app.editor?.selectedNodes().some(node => node.type === 'path' && node.anchors.length === 2),
    run: onEditor(makeGuides),
  },
  {
    id: 'view.releaseGuides',
    edits: true,
    label: 'Release Guides',
    shortcut: 'Alt+Mod+5',
    // A missing list and an empty one both disable the command.
    enabled: app => !!app.editor?.doc.root.guides?.length,
    run: onEditor(releaseGuides),
  },
];

/** Zooms by one step. Centers the selection, if the user's preferences say so. */
function stepZoomAroundSelection(editor: Editor, direction: 1 | -1): void {
  const { view } = editor;
  // Zooms before centering, so that centering works at the new zoom and has the last word on the
  // position.
  view.stepZoom(direction);
  // Null if the preference is off or nothing is selected; the position that the zoom step left is
  // then kept.
  const bounds = editor.prefs.get('zoomToSelection') ? editor.selectionBounds() : null;
  // Bounds at x 100 with width 50 put document x 125 in the middle.
  if (bounds) view.centerOn(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
  editor.viewChanged();
}

function zoomToSelection(editor: Editor): void {
  const bounds = editor.selectionBounds();
  // Guards against a selection without bounds, which leaves the view as it is.
  if (!bounds) return;
  // A horizontal line has height 0; raising each side to at least 1 point keeps the fit from
  // dividing by an empty size.
  editor.view.fit({ ...bounds, w: Math.max(1, bounds.w), h: Math.max(1, bounds.h) }, 80);
  editor.viewChanged();
}
