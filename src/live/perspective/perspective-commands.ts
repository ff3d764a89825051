/*
 * Defines the commands for the perspective grid and its art, and builds the menu of grid presets.
 * Labels, check marks and conditions are functions that read the current view state, grid or
 * selection. The switches change the view state directly, whereas the grid and artwork commands
 * pass their work to a module that is imported on demand. The selection helpers serve both the
 * conditions and the actions, so a command acts on the same kind of group that enabled it.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { docPerspectiveGrid } from './document-grid';
import { allPerspectivePresets } from './grid-presets';
import {
  isPerspectivePlane,
  PERSPECTIVE_TYPE_LABELS,
  PERSPECTIVE_TYPES,
  type PerspectiveType,
} from './perspective-grid';
import {
  isPerspectiveAttachment,
  type PerspectiveAttachment,
  perspectiveGroupOf,
  textsInAttachment,
} from './perspective-group';
import {
  activePlane,
  type PerspectiveViewState,
  perspectiveViewState,
  setPerspectiveView,
} from './view-state';

/**
 * Only `run` functions may wait for this import. Labels, check marks and conditions are needed at
 * once and use the static imports.
 */
const actions = loadOnce(() => import('./perspective-actions'));

/**
 * Each name must be a boolean key of the view state, as it is used for both reading and writing.
 */
type Switch = 'visible' | 'rulers' | 'snap' | 'lock' | 'lockStation';

/**
 * Without an editor every switch counts as off.
 */
const isOn = ({ editor }: App, key: Switch): boolean => !!editor && perspectiveViewState(editor)[key];

/**
 * The state is read when the command runs, not when it is defined. The cast is needed because
 * TypeScript widens a computed key of a union type to any string.
 */
const toggle = (key: Switch) =>
  onEditor(editor =>
    setPerspectiveView(editor, {
      [key]: !perspectiveViewState(editor)[key],
    } as Partial<PerspectiveViewState>),
  );

const gridType = ({ editor }: App): PerspectiveType | null => editor && docPerspectiveGrid(editor.doc).type;

/** Returns the perspective groups that are selected as a whole. */
function selectedAttachments({ editor }: App): PerspectiveAttachment[] {
  // Takes only nodes that are perspective groups themselves. A selected child doesn't count,
  // unlike in `selectedWithText`.
  return (
    editor
      ?.topSelection()
      .flatMap(id => editor.doc.get(id) ?? [])
      .filter(isPerspectiveAttachment) ?? []
  );
}

/** Returns the id of the first selected or partly selected perspective group that contains text. */
function selectedWithText({ editor }: App): string | undefined {
  // Climbs from each selected node to its perspective group. Two children of one group yield it
  // twice, which doesn't matter because only the first match is used.
  const groups = editor?.topSelection().flatMap(id => perspectiveGroupOf(editor.doc, id) ?? []);
  return groups?.find(({ id }) => textsInAttachment(editor!.doc, id).length)?.id;
}

const switches: Command[] = [
  {
    id: 'perspective.show',
    // The label names what the command will do, so it is the opposite of the current state.
    label: app => (isOn(app, 'visible') ? 'Hide Grid' : 'Show Grid'),
    shortcut: 'Shift+Mod+I',
    enabled: hasEditor,
    run(app) {
      // Must come before the message, which reads the new state.
      toggle('visible')(app);
      app.notify(`Perspective grid ${isOn(app, 'visible') ? 'shown' : 'hidden'}`, { polite: true });
    },
  },
  {
    id: 'perspective.rulers',
    label: app => (isOn(app, 'rulers') ? 'Hide Rulers' : 'Show Rulers'),
    enabled: hasEditor,
    run: toggle('rulers'),
  },
  {
    id: 'perspective.snap',
    label: 'Snap to Grid',
    enabled: hasEditor,
    checked: app => isOn(app, 'snap'),
    run: toggle('snap'),
  },
  {
    id: 'perspective.lock',
    label: 'Lock Grid',
    enabled: hasEditor,
    checked: app => isOn(app, 'lock'),
    run: toggle('lock'),
  },
  {
    id: 'perspective.lockStation',
    label: 'Lock Station Point',
    // One-point grids have no station point; `gridFromSettings` sets `px` only for the other
    // types.
    enabled: app => !!app.editor && gridType(app) !== 'one',
    checked: app => isOn(app, 'lockStation'),
    run: toggle('lockStation'),
  },
];

const grids: Command[] = [
  {
    id: 'perspective.define',
    label: 'Define Grid...',
    enabled: hasEditor,
    run: async app => (await actions()).defineGridDialog(app),
  },
  ...PERSPECTIVE_TYPES.map(
    (type): Command => ({
      id: `perspective.${type}`,
      label: PERSPECTIVE_TYPE_LABELS[type],
      enabled: hasEditor,
      checked: app => gridType(app) === type,
      choice: true,
      run: async app => (await actions()).selectPerspectiveType(app, type),
    }),
  ),
  {
    id: 'perspective.savePreset',
    label: 'Save Grid as Preset...',
    enabled: hasEditor,
    run: async app => (await actions()).saveGridAsPreset(app),
  },
  {
    id: 'edit.perspectivePresets',
    label: 'Perspective Grid Presets...',
    run: async app => (await actions()).perspectivePresetsDialog(app),
  },
  {
    id: 'perspective.planePosition',
    label: 'Plane Position...',
    enabled: hasEditor,
    async run(app, argument) {
      const plane = (argument as { plane?: unknown } | undefined)?.plane;
      // The argument is untyped, so an unknown plane is ignored. For example, 'floor' is used as
      // given, 'top' gives way to the active plane, and without an active plane the dialog opens
      // for 'left'.
      const chosen = isPerspectivePlane(plane) ? plane : app.editor && activePlane(app.editor);
      return (await actions()).planePositionDialog(app, chosen ?? 'left');
    },
  },
];

const artwork: Command[] = [
  {
    id: 'perspective.attach',
    label: 'Attach to Active Plane',
    // Needs a target plane as well as a selection, since there may be no active plane.
    enabled: ({ editor }) => !!editor && !!activePlane(editor) && editor.hasSelection(),
    run: onEditor(async editor => (await actions()).attachSelection(editor)),
  },
  {
    id: 'perspective.release',
    label: 'Release with Perspective',
    enabled: app => selectedAttachments(app).length > 0,
    // The arguments are evaluated after the import has loaded, so the selection at that moment is
    // released.
    run: async app =>
      (await actions()).releaseSelection(
        app,
        selectedAttachments(app).map(({ id }) => id),
      ),
  },
  {
    id: 'perspective.movePlane',
    label: 'Move Plane to Match Object',
    // Requires exactly one group, which lets `run` read the first one. A group with its own grid
    // is excluded because it doesn't follow the document's planes.
    enabled(app) {
      const [group, ...others] = selectedAttachments(app);
      return !!group && !others.length && !group.live.grid;
    },
    run: onEditor(async (editor, app) =>
      (await actions()).matchPlane(editor, selectedAttachments(app)[0].id),
    ),
  },
  {
    id: 'perspective.editText',
    label: 'Edit Text',
    enabled: app => !!selectedWithText(app),
    // The group is looked up again after the import, and the assertion relies on the condition
    // above.
    run: async app => (await actions()).editPerspectiveText(app, selectedWithText(app)!),
  },
];

/** All commands of the perspective grid and its art. */
export const PERSPECTIVE_COMMANDS: Command[] = [...switches, ...grids, ...artwork];

/** Returns the menu items of all grid presets. */
export function presetMenu({ editor, prefs }: App): MenuSpec[] {
  // Presets are matched by the name stored in the grid, not by their values. A grid moved with
  // `movedGrid` keeps its name and so its check mark.
  const current = editor && docPerspectiveGrid(editor.doc).name;
  return allPerspectivePresets(prefs).map(preset => ({
    label: preset.name,
    enabled: !!editor,
    checked: preset.name === current,
    run: async (app: App) => (await actions()).applyPerspectivePreset(app, preset),
  }));
}
