import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import type { MenuSpec } from '../shell/commands/menu-types';
import { paintButton } from '../shell/panels/style-controls';
import type { ElementChild } from '../shell/ui/build-element';
import { numberField } from '../shell/ui/number-field';
import { FONT_SIZE_RANGE, getCharAttrs, setCharAttrs } from '../type/attributes/type-attributes';
import { type BarButtonMakers, barButtonMakers, taskbarExtras } from './bar-buttons';
import { type ObjectKind, singleObject } from './object-kind';

/** The controls for one kind of selection. */
export interface BarContent {
  controls: ElementChild;
  /** Brings colours and values up to date. */
  refresh(editor: Editor): void;
}

/** What dissolves each kind of live group. */
const LIVE_RELEASE_COMMANDS: Readonly<Record<string, string>> = {
  repeat: 'repeat.release',
  trace: 'trace.release',
  envelope: 'envelope.release',
  paintRegions: 'paintRegions.release',
  interlace: 'interlace.release',
  onPath: 'objectsOnPath.release',
  graph: 'graph.release',
};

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

const SHAPE_TOOLS = ['rectangle', 'ellipse', 'polygon', 'star', 'line'];

const ICON_ONLY = { text: false };

export function barContent(app: App, kind: ObjectKind): BarContent {
  const make = barButtonMakers(app);
  const { button, cmdButton } = make;
  const paints = [paintButton(app, 'fill', 'Fill'), paintButton(app, 'stroke', 'Stroke')];
  const refreshing: ((editor: Editor) => void)[] = [];
  const fillAndStroke = (): ElementChild => {
    refreshing.push(...paints.map(({ refresh }) => refresh));
    return paints.map(paint => paint.button);
  };
  const lock = () => cmdButton('object.lock', 'Lock', 'lock', ICON_ONLY);
  const editPath = () => button('Edit Path', null, () => app.setTool('direct-selection'));
  const fontSize = (): ElementChild => {
    const field = fontSizeField(app);
    refreshing.push(field.refresh);
    return field.el;
  };

  const build: Record<ObjectKind, () => ElementChild> = {
    none: () => [
      app.toolClasses.has('pencil') && button('Draw with Pencil', 'tool-pencil', () => app.setTool('pencil')),
      shapesButton(app, make),
      cmdButton('file.place', 'Place Image', 'image-plus', ICON_ONLY),
      cmdButton('select.all', 'Select All'),
    ],
    path: () => [editPath(), cmdButton('path.offset', 'Offset Path'), fillAndStroke(), lock()],
    shape: () => [
      editPath(),
      button('Shape Properties', 'sliders-horizontal', () => app.openPanel('properties'), ICON_ONLY),
      cmdButton('shape.expand', 'Expand Shape'),
      fillAndStroke(),
      lock(),
    ],
    clip: () => [
      cmdButton('object.clipRelease', 'Release Mask'),
      cmdButton('object.isolate', 'Edit Contents'),
      lock(),
    ],
    image: () => [
      cmdButton('trace.make', 'Trace Image'),
      cmdButton('object.cropImage', 'Crop Image'),
      cmdButton('image.embed', 'Embed'),
      lock(),
    ],
    symbol: () => [
      cmdButton('symbol.edit', 'Edit Symbol'),
      cmdButton('symbol.breakLink', 'Break Link'),
      cmdButton('symbol.reset', 'Reset'),
      fillAndStroke(),
      lock(),
    ],
    multiple: () => [
      cmdButton('object.group', 'Group'),
      make.menuButton('Align', null, ALIGN_MENU),
      cmdButton('pathfinder.unite', 'Unite'),
      cmdButton('blend.make', 'Blend', 'tool-blend', ICON_ONLY),
      fillAndStroke(),
    ],
    group: () => [
      cmdButton('object.ungroup', 'Ungroup'),
      cmdButton('object.isolate', 'Isolate'),
      fillAndStroke(),
      lock(),
    ],
    live: () => {
      const live = singleObject(app.editor)?.live?.kind ?? '';
      const release = Object.hasOwn(LIVE_RELEASE_COMMANDS, live) && LIVE_RELEASE_COMMANDS[live];
      return [
        live === 'envelope' && cmdButton('envelope.editContents'),
        cmdButton('object.expand', 'Expand'),
        release && cmdButton(release, 'Release'),
        fillAndStroke(),
        lock(),
      ];
    },
    blend: () => [
      cmdButton('blend.options', 'Blend Options'),
      cmdButton('blend.expand', 'Expand'),
      cmdButton('blend.release', 'Release'),
    ],
    text: () => [cmdButton('type.createOutlines', 'Create Outlines'), fontSize(), fillAndStroke(), lock()],
    other: () => [cmdButton('object.lock', 'Lock', 'lock'), cmdButton('object.transform.move', 'Move')],
  };
  const controls = [build[kind](), ...Array.from(taskbarExtras, extra => extra(kind, make))];
  return {
    controls,
    refresh(editor) {
      for (const refresh of refreshing) refresh(editor);
    },
  };
}

function shapesButton(app: App, { menuButton }: BarButtonMakers): ElementChild {
  const tools = SHAPE_TOOLS.flatMap(id => app.toolClasses.get(id) ?? []);
  const entries = tools.map(({ id, label }) => ({
    label: label.replace(/ Tool$/, ''),
    run: () => app.setTool(id),
  }));
  return entries.length > 0 && menuButton('Shapes', 'tool-rectangle', entries);
}

function fontSizeField(app: App): { el: HTMLElement; refresh(): void } {
  const [min, max] = FONT_SIZE_RANGE;
  const field = numberField({
    ariaLabel: 'Font size',
    unit: 'pt',
    min,
    max,
    width: 64,
    onCommit: (fontSize, { live }) =>
      setCharAttrs(app, { fontSize }, { label: 'Font Size', coalesce: live ? 'font-size' : null }),
  });
  return { el: field.el, refresh: () => field.set(getCharAttrs(app)?.fontSize ?? 12) };
}
