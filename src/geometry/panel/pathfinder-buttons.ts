import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';
import type { App } from '../../shell/app/app';
import { withLocalKeys } from '../../shell/commands/shortcuts';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { compoundShapeKind, selectedCompoundShapes } from '../commands/compound-shape';
import { isShapeMode, type PathfinderEntry, pathfinderEnabled } from '../commands/pathfinder-kinds';
import './pathfinder-buttons.css';

/** The steps of arrow keys, Home and End in a row of buttons. */
const STEPS = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

/**
 * Returns the button of a Pathfinder operation. With Alt, Shape Modes create a live compound shape. If the
 * operation can't run on the selected compound shapes, for example because they contain texts, the button
 * changes their mode.
 */
export function pathfinderButton(
  app: App,
  { kind, label, icon }: PathfinderEntry,
  size = 18,
): HTMLButtonElement {
  const hasLiveForm = isShapeMode(kind);
  const run = ({ altKey }: MouseEvent) => {
    const shapes = selectedCompoundShapes(app.editor);
    const staysLive =
      !pathfinderEnabled(app.editor, kind) &&
      shapes.length > 0 &&
      shapes.length === app.editor!.topSelection().length;
    return hasLiveForm && (altKey || staysLive)
      ? app.commands.run('pathfinder.makeCompoundShape', { kind })
      : app.commands.run(`pathfinder.${kind}`);
  };
  const button = iconButton(icon, label, run, { size, className: 'pathfinder-button' });
  button.dataset.kind = kind;
  if (hasLiveForm)
    button.setAttribute('aria-description', withLocalKeys('Alt-click for a live compound shape'));
  return button;
}

/** A toolbar with a single tab stop. */
export function toolbarRow(label: string, buttons: readonly HTMLButtonElement[]): HTMLElement {
  setTabStop(buttons, buttons[0]);
  const onkeydown = (event: KeyboardEvent) => stepFocus(event, buttons, STEPS);
  return buildElement('div.pathfinder-row', { role: 'toolbar', 'aria-label': label, onkeydown }, buttons);
}

/** Updates the buttons in an element to match the selection. */
export function refreshPathfinderButtons({ editor }: App, element: HTMLElement): void {
  const shapes = selectedCompoundShapes(editor);
  const mode = shapes.length === 1 ? compoundShapeKind(shapes[0]) : null;
  for (const button of element.querySelectorAll<HTMLButtonElement>('[data-kind]')) {
    const kind = button.dataset.kind as PathfinderKind;
    const hasLiveForm = isShapeMode(kind);
    // Use `aria-disabled`, so that the button stays reachable by arrow keys and keeps the focus after it was
    // used.
    button.ariaDisabled = String(!pathfinderEnabled(editor, kind) && !(hasLiveForm && shapes.length > 0));
    if (hasLiveForm) button.ariaPressed = String(kind === mode);
  }
}
