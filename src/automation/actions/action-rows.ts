/*
 * Flattens the engine's sets, actions and steps into a list of visible rows, and builds the
 * element for one row. `actionRows` descends only into sets and actions whose ids are in
 * `expanded`, and `rowElement` takes the resulting rows one at a time. Nothing here changes the
 * sets or keeps state: clicks and checkbox changes go to the caller's handlers together with the
 * row.
 */
import { shortcutDisplay } from '../../shell/commands/shortcuts';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { iconButton } from '../../shell/ui/small-controls';
import { type Action, type ActionSet, type ActionStep, isDialogStep } from './action-records';
import type { ActionsEngine } from './actions-engine';
import { stepSummary } from './step-summary';

export type RowKind = 'set' | 'action' | 'step';

/**
 * Identifies a row without holding its data, so that a selection can outlast the row objects,
 * which are made anew by `actionRows`.
 */
export interface RowId {
  kind: RowKind;
  id: string;
}

/** A row of the tree. Its checkboxes apply to `steps`. */
export interface ActionRow extends RowId {
  level: 1 | 2 | 3;
  label: string;
  detail: string;
  /**
   * The action's own step objects, not copies, so a handler that sets `on` or `modal` on them
   * edits the action itself.
   */
  steps: readonly ActionStep[];
  /** Whether the row is expanded. Missing if it has no children. */
  open?: boolean;
}

export interface RowHandlers {
  select(row: ActionRow): void;
  open(row: ActionRow): void;
  toggleOn(row: ActionRow): void;
  toggleModal(row: ActionRow): void;
  toggleExpand(row: ActionRow): void;
}

/** Returns the visible rows, from top to bottom. */
export function actionRows({ sets, recording }: ActionsEngine, expanded: ReadonlySet<string>): ActionRow[] {
  const setRow = (set: ActionSet): ActionRow => ({
    kind: 'set',
    id: set.id,
    level: 1,
    label: set.name,
    detail: '',
    steps: set.actions.flatMap(({ steps }) => steps),
    open: expanded.has(set.id),
  });
  // For an action without steps, the spread value is 0, which adds no `open`, so the row gets no
  // arrow. A set has `open` even when it is empty.
  const actionRow = (action: Action): ActionRow => ({
    kind: 'action',
    id: action.id,
    level: 2,
    label: action.name,
    detail: recording?.action === action ? '(recording)' : '',
    steps: action.steps,
    ...(action.steps.length && { open: expanded.has(action.id) }),
  });
  const stepRow = (step: ActionStep): ActionRow => {
    const summary = stepSummary(step);
    const label = step.label || (step.kind === 'command' && step.cmd) || step.kind;
    return {
      kind: 'step',
      id: step.id,
      level: 3,
      label,
      detail: summary && `(${summary})`,
      steps: [step],
    };
  };
  // A collapsed set hides its actions even if their ids are in `expanded`. One open set with two
  // actions, one of them open with three steps, gives 1 + 2 + 3 = 6 rows.
  return sets.flatMap(set => [
    setRow(set),
    ...(expanded.has(set.id) ? set.actions : []).flatMap(action => [
      actionRow(action),
      ...(expanded.has(action.id) ? action.steps.map(stepRow) : []),
    ]),
  ]);
}

export function rowElement(row: ActionRow, shortcut: string | undefined, handlers: RowHandlers): HTMLElement {
  const { kind, id, level, label, detail, steps, open } = row;
  // With two of three steps enabled, the box is unchecked and indeterminate. With no steps at all,
  // 0 equals 0 and the box is checked.
  const on = steps.filter(step => step.on).length;
  const isPartly = on > 0 && on < steps.length;
  const box = buildElement('input', {
    type: 'checkbox',
    tabindex: '-1',
    'aria-label': `Include ${label}`,
    checked: on === steps.length,
    onchange: () => handlers.toggleOn(row),
  });
  // HTML has no attribute for this state, so it is set as a property.
  box.indeterminate = isPartly;
  const el = buildElement(
    'div.action-row',
    {
      id: `action-row-${id}`,
      role: 'treeitem',
      'aria-level': level,
      'aria-selected': 'false',
      'aria-expanded': open === undefined ? null : String(open),
      onclick: () => handlers.select(row),
      ondblclick: (event: MouseEvent) =>
        !(event.target as Element).closest('input, button') && handlers.open(row),
    },
    box,
    dialogToggle(row, handlers),
    buildElement('span.action-indent', { style: { width: `${(level - 1) * 14}px` } }),
    open === undefined ? buildElement('span.action-arrow') : arrow(row, open, handlers),
    kind === 'set' && icon('folder', 14),
    buildElement('span.action-label', label, detail && buildElement('span.action-detail', ` ${detail}`)),
    shortcut && buildElement('span.action-shortcut', shortcutDisplay(shortcut)),
  );
  el.classList.toggle('off', steps.length > 0 && on === 0);
  return el;
}

function arrow(row: ActionRow, open: boolean, { toggleExpand }: RowHandlers): HTMLElement {
  const button = iconButton(
    open ? 'chevron-down' : 'chevron-right',
    `${open ? 'Close' : 'Open'} ${row.label}`,
    event => {
      // Otherwise the click would also reach the row's own handler and select the row.
      event.stopPropagation();
      toggleExpand(row);
    },
    { className: 'action-arrow', size: 12 },
  );
  button.tabIndex = -1;
  return button;
}

/**
 * Sets, and rows without dialog steps, get an empty element in the button's place. The button is
 * pressed only if all dialog steps of the row have `modal` set.
 */
function dialogToggle(row: ActionRow, { toggleModal }: RowHandlers): HTMLElement {
  const asking = row.kind === 'set' ? [] : row.steps.filter(isDialogStep);
  if (!asking.length) return buildElement('span.action-dialog');
  const button = iconButton('modal-dialog', `Show dialog for ${row.label}`, () => toggleModal(row), {
    pressed: asking.every(step => step.modal),
    className: 'action-dialog',
    size: 14,
  });
  button.dataset.tip = 'Toggle Dialog On/Off';
  button.tabIndex = -1;
  return button;
}
