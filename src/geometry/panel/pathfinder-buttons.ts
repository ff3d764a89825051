import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';
import type { App } from '../../shell/app/app';
import { withLocalKeys } from '../../shell/commands/shortcuts';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { compoundShapeKind, selectedCompoundShapes } from '../commands/compound-shape';
import { isShapeMode, type PathfinderEntry, pathfinderEnabled } from '../commands/pathfinder-kinds';
import './pathfinder-buttons.css';

/** What arrow keys and their like do among the buttons of a row. */
const STEPS = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

/**
 * The button of an operation. With Alt a Shape Mode makes a compound shape, whose members stay editable. Such ones whose
 * members are no paths, but texts, can only take the mode on.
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

/** A row of buttons with one stop for the Tab key. */
export function toolbarRow(label: string, buttons: readonly HTMLButtonElement[]): HTMLElement {
  setTabStop(buttons, buttons[0]);
  const onkeydown = (event: KeyboardEvent) => stepFocus(event, buttons, STEPS);
  return buildElement('div.pathfinder-row', { role: 'toolbar', 'aria-label': label, onkeydown }, buttons);
}

/** Brings the buttons in an element up to what is selected. */
export function refreshPathfinderButtons({ editor }: App, element: HTMLElement): void {
  const shapes = selectedCompoundShapes(editor);
  const mode = shapes.length === 1 ? compoundShapeKind(shapes[0]) : null;
  for (const button of element.querySelectorAll<HTMLButtonElement>('[data-kind]')) {
    const kind = button.dataset.kind as PathfinderKind;
    const hasLiveForm = isShapeMode(kind);
    // It stays in reach of the arrow keys, and keeps the focus when its own work leaves nothing more to do.
    button.ariaDisabled = String(!pathfinderEnabled(editor, kind) && !(hasLiveForm && shapes.length > 0));
    if (hasLiveForm) button.ariaPressed = String(kind === mode);
  }
}
