/*
 * Builds the toolbar that switches the mode of the free transform tool and its constrain setting.
 * The bar keeps no state of its own: a click changes the tool, and `refresh` then reads the tool
 * again to update all buttons. A change made elsewhere therefore doesn't show until the next click
 * in the bar.
 */
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { addIcons, type IconDrawing } from '../../shell/ui/icons';
import { iconButton } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import './free-transform-bar.css';

export type FreeTransformMode = 'free' | 'perspective' | 'distort';

/**
 * `as const` keeps the ids as literal types, so that they can be passed to `setMode`.
 */
const FREE_TRANSFORM_MODES = [
  { id: 'free', label: 'Free Transform' },
  { id: 'perspective', label: 'Perspective Distort' },
  { id: 'distort', label: 'Free Distort' },
] as const;

/**
 * Draws a filled 3 by 3 square around each place; for [5, 5] it reaches from 3.5 to 6.5.
 */
const corners = (...places: [number, number][]): IconDrawing =>
  places.map(([x, y]) => [
    'path',
    { d: `M${x - 1.5} ${y - 1.5}h3v3h-3z`, fill: 'currentColor', stroke: 'none' },
  ]);

// The names must be "ft-" followed by the id of a mode, since the buttons look them up that way.
addIcons({
  'ft-free': [['path', { d: 'M5 5h14v14H5z' }], ...corners([5, 5], [19, 5], [19, 19], [5, 19])],
  'ft-perspective': [['path', { d: 'M9 5h6l5 14H4z' }], ...corners([9, 5], [15, 5], [20, 19], [4, 19])],
  'ft-distort': [['path', { d: 'M5 8 19 4l-3 15L4 17z' }], ...corners([5, 8], [19, 4], [16, 19], [4, 17])],
  'ft-constrain': [['path', { d: 'M4 20 20 4M14 4h6v6M10 20H4v-6' }]],
});

/** The settings that the bar controls. */
export interface FreeTransformState {
  readonly mode: FreeTransformMode;
  constrain: boolean;
  setMode(mode: FreeTransformMode): void;
}

export interface FreeTransformBar {
  show(isShown: boolean): void;
}

/** Creates the bar above the canvas that selects the mode of the tool. */
export function freeTransformBar(app: App, tool: FreeTransformState): FreeTransformBar {
  const constrain = iconButton(
    'ft-constrain',
    'Constrain',
    () => {
      tool.constrain = !tool.constrain;
      refresh();
    },
    { pressed: false, size: 18 },
  );
  const modes = FREE_TRANSFORM_MODES.map(({ id, label }) => {
    const choose = () => {
      tool.setMode(id);
      refresh();
    };
    return { id, button: iconButton(`ft-${id}`, label, choose, { pressed: false, size: 18 }) };
  });
  // Computed on each use, because the constrain button is disabled and enabled again as the mode
  // changes.
  const buttons = () => [constrain, ...modes.map(({ button }) => button)].filter(({ disabled }) => !disabled);
  const refresh = (): void => {
    // Constrain can only be switched in the free mode. Its value is kept while the button is
    // disabled.
    constrain.disabled = tool.mode !== 'free';
    constrain.setAttribute('aria-pressed', String(tool.constrain));
    for (const { id, button } of modes) button.setAttribute('aria-pressed', String(id === tool.mode));
    // The constrain button is passed separately because `buttons` omits it while it is disabled,
    // and its tab stop has to be updated then too.
    setTabStop([constrain, ...buttons()], modes.find(({ id }) => id === tool.mode)!.button);
  };
  const el = buildElement(
    'div.free-transform-bar',
    {
      role: 'toolbar',
      'aria-label': 'Free Transform options',
      'aria-orientation': 'vertical',
      onkeydown: event => stepFocus(event, buttons(), { ArrowDown: 1, ArrowUp: -1 }),
    },
    constrain,
    buildElement('hr'),
    modes.map(({ button }) => button),
  );
  // All buttons are created as not pressed, so the first state has to be read from the tool.
  refresh();
  app.isolationBar.after(el);
  return {
    show: isShown => {
      el.hidden = !isShown;
    },
  };
}
