import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import { type PerspectiveViewState, perspectiveViewState, setPerspectiveView } from './view-state';

type Switch = 'visible' | 'rulers' | 'snap' | 'lock' | 'lockStation';

const isOn = ({ editor }: App, key: Switch): boolean => !!editor && perspectiveViewState(editor)[key];

const toggle = (key: Switch) =>
  onEditor(editor =>
    setPerspectiveView(editor, {
      [key]: !perspectiveViewState(editor)[key],
    } as Partial<PerspectiveViewState>),
  );

/** What the menus and shortcuts do with the grid and the art on it. */
export const PERSPECTIVE_COMMANDS: Command[] = [
  {
    id: 'perspective.show',
    label: app => (isOn(app, 'visible') ? 'Hide Grid' : 'Show Grid'),
    shortcut: 'Shift+Mod+I',
    enabled: hasEditor,
    run(app) {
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
];
