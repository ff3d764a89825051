/*
 * Builds the buttons and fields that the task bar shows for one kind of selection. A built-in
 * kind, given by its name, picks a builder here, while a registered kind lays out its own controls
 * through its `bar` function; both draw on the same makers. While they build, fields leave their
 * refresh functions in a list, which the returned `refresh` later runs with the current editor. A
 * new call starts a new list, so controls and refreshers are replaced together.
 */
import type { Editor } from '../core/editor/editor';
import { shortToolName } from '../editing/gestures/tool';
import type { App } from '../shell/app/app';
import type { MenuSpec } from '../shell/commands/menu-types';
import { type BarButtonMakers, type BarControls, barButtonMakers } from '../shell/panels/bar-buttons';
import type { ObjectKind } from '../shell/panels/object-kinds';
import type { ElementChild } from '../shell/ui/build-element';
import { paintButton } from '../tools/properties/style-controls';
import type { PlainKind } from './object-kind';

/** The controls for one kind of selection. */
export interface BarContent {
  controls: ElementChild;
  /** Updates colors and values. */
  refresh(editor: Editor): void;
}

const ALIGN_MENU: MenuSpec[] = [
  'align.left',
  'align.hcenter',
  'align.right',
  '-',
  'align.top',
  'align.vcenter',
  'align.bottom',
  '-',
  'distribute.hcenter',
  'distribute.vcenter',
  'distribute.hspace',
  'distribute.vspace',
];

/**
 * The menu lists the tools in this order, and an id without a registered tool is passed over.
 */
const SHAPE_TOOLS = ['rectangle', 'ellipse', 'polygon', 'star', 'line'];

const ICON_ONLY = { text: false };

export function barContent(app: App, kind: ObjectKind | PlainKind): BarContent {
  const refreshing: ((editor: Editor) => void)[] = [];
  const buttons = barButtonMakers(app);
  const make: BarControls = {
    ...buttons,
    // Fill and stroke go through `make.field` so that their colors are kept up to date. `make` can
    // be used here because this runs only after it is assigned.
    paints: () =>
      [paintButton(app, 'fill', 'Fill'), paintButton(app, 'stroke', 'Stroke')].map(({ button, refresh }) =>
        make.field({ el: button, refresh }),
      ),
    lock: () => buttons.cmdButton('object.lock', 'Lock', 'lock', ICON_ONLY),
    // Besides returning the element, each call adds a refresher, so call it once for each control
    // that is put in the bar.
    field({ el, refresh }) {
      refreshing.push(refresh);
      return el;
    },
  };
  return {
    controls: typeof kind === 'string' ? plainControls(app, kind, make) : kind.bar(make),
    refresh(editor) {
      for (const refresh of refreshing) refresh(editor);
    },
  };
}

function plainControls(app: App, kind: PlainKind, make: BarControls): ElementChild {
  const { button, cmdButton, paints, lock } = make;
  const editPath = () => button('Edit Path', null, () => app.setTool('direct-selection'));
  // The entries are functions so that only the chosen kind is built. Built eagerly, the other
  // kinds would add refreshers for fill and stroke controls that are not shown.
  const build: Record<PlainKind, () => ElementChild> = {
    none: () => [
      app.toolClasses.has('pencil') && button('Draw with Pencil', 'tool-pencil', () => app.setTool('pencil')),
      shapesButton(app, make),
      cmdButton('file.place', 'Place Image', 'image-plus', ICON_ONLY),
      cmdButton('select.all', 'Select All'),
    ],
    path: () => [editPath(), cmdButton('path.offset', 'Offset Path'), paints(), lock()],
    shape: () => [
      editPath(),
      button('Shape Properties', 'sliders-horizontal', () => app.openPanel('properties'), ICON_ONLY),
      cmdButton('shape.expand', 'Expand Shape'),
      paints(),
      lock(),
    ],
    clip: () => [
      cmdButton('object.clipRelease', 'Release Mask'),
      cmdButton('object.isolate', 'Edit Contents'),
      lock(),
    ],
    multiple: () => [
      cmdButton('object.group', 'Group'),
      make.menuButton('Align', null, ALIGN_MENU),
      cmdButton('pathfinder.unite', 'Unite'),
      cmdButton('blend.make', 'Blend', 'tool-blend', ICON_ONLY),
      paints(),
    ],
    group: () => [
      cmdButton('object.ungroup', 'Ungroup'),
      cmdButton('object.isolate', 'Isolate'),
      paints(),
      lock(),
    ],
    live: () => [cmdButton('object.expand', 'Expand'), paints(), lock()],
    other: () => [cmdButton('object.lock', 'Lock', 'lock'), cmdButton('object.transform.move', 'Move')],
  };
  return build[kind]();
}

function shapesButton(app: App, { menuButton }: BarButtonMakers): ElementChild {
  const tools = SHAPE_TOOLS.flatMap(id => app.toolClasses.get(id) ?? []);
  const entries = tools.map(tool => ({ label: shortToolName(tool), run: () => app.setTool(tool.id) }));
  // Without any of the tools, this is `false` instead of a button with an empty menu.
  return entries.length > 0 && menuButton('Shapes', 'tool-rectangle', entries);
}
