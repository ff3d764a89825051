/*
 * Builds the element of one appearance row and keeps it in line with the row's current values. The
 * constructor creates all controls once and fixes the id and kind, so a view fits only rows that
 * share both. show() then updates texts, visibility and states in place. Buttons carry only a
 * `data-act` name, by which the list's click handler finds the action, while the weight field
 * reports through the callbacks it was given.
 */
import { deepEqual } from '../../base/equal';
import { MIXED } from '../../engines/paint/paint';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { type NumberField, type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';
import { iconButton } from '../../shell/ui/small-controls';
import type { AppearanceRow } from './appearance-rows';

/** The actions of a row's buttons, as in their `data-act` attribute. */
export type AppearanceAct = 'hide' | 'fold' | 'paint' | 'open' | 'remove';

/**
 * The element of a row. It is reused when values change, so that clicks and text input aren't interrupted.
 */
export class AppearanceRowView {
  readonly el: HTMLElement;
  row: AppearanceRow;
  /**
   * The state of the last full update, or null before the first.
   */
  private shown: { row: AppearanceRow; selected: boolean; unit: string } | null = null;
  private readonly fold = actButton('fold', 'chevron-right');
  private readonly swatch = paintSwatch(null);
  private readonly label = buildElement('button.ap-label', { type: 'button', dataset: { act: 'open' } });
  private readonly badge: HTMLElement;
  private readonly weight: NumberField;
  private readonly hide = actButton('hide', 'eye');
  private readonly remove = actButton('remove', 'trash');
  private readonly paint = buildElement(
    'button.paint-button',
    { type: 'button', dataset: { act: 'paint' } },
    this.swatch,
  );

  constructor(row: AppearanceRow, weighing: Pick<NumberFieldOptions, 'onCommit' | 'onStep'>) {
    this.row = row;
    const tip = 'Has its own effects or opacity';
    this.badge = buildElement(
      'span.ap-badge',
      { role: 'img', 'aria-label': tip, 'data-tip': tip },
      icon('fx', 12),
    );
    this.weight = numberField({
      ariaLabel: 'Stroke weight',
      min: 0,
      width: 64,
      ...weighing,
    });
    this.el = buildElement(
      'div.ap-row',
      { role: 'listitem', tabindex: '-1', dataset: { id: row.id, kind: row.kind } },
      row.kind === 'note'
        ? row.text
        : [this.fold, this.paint, this.label, this.badge, this.weight.el, this.hide, this.remove],
    );
  }

  /**
   * Updates the row. Skips DOM changes if nothing differs, since the panel calls this after every document
   * change.
   */
  show(row: AppearanceRow, selected: boolean, unit: string): void {
    const state = { row, selected, unit };
    // Set even if the row is unchanged, because typing can alter the field without altering the
    // row.
    this.weight.set(row.weight);
    // Compared by value, so a rebuilt row with the same contents causes no work.
    if (deepEqual(state, this.shown)) return;
    this.shown = state;
    this.row = row;
    const { el, fold, label, paint, hide, remove, weight } = this;
    const { kind, text, item, effect } = row;
    const isPaint = kind === 'fill' || kind === 'stroke';
    const name = effect === null ? text : 'effect';
    el.classList.toggle('selected', selected);
    // Marks the rows that belong to an item: its effects and its opacity.
    el.classList.toggle('inner', item !== null && (effect !== null || kind === 'opacity'));
    el.classList.toggle('dim', !!row.hidden);
    // Rows of an item can be dragged if their visibility can be toggled, which leaves out rows
    // such as its opacity. Outside items, only effects can be dragged.
    el.draggable = item !== null ? row.hidden !== null : effect !== null;
    if (selected) el.setAttribute('aria-current', 'true');
    else el.removeAttribute('aria-current');

    // Hidden but not removed, to keep the rows aligned.
    fold.style.visibility = row.open === null ? 'hidden' : '';
    fold.ariaExpanded = String(!!row.open);
    setLabel(fold, `${row.open ? 'Collapse' : 'Expand'} ${text}`);
    paint.hidden = !isPaint;
    setLabel(paint, `${text} color`);
    // Differing paints have no color to show, so the swatch gets null and a separate flag.
    updatePaintSwatch(this.swatch, row.paint === MIXED ? null : row.paint, row.paint === MIXED);
    label.textContent = isPaint ? `${text}:` : text;
    this.badge.hidden = !row.holdsMore;
    weight.el.hidden = row.weight === null;
    weight.setUnit(unit);
    hide.hidden = row.hidden === null;
    setLabel(hide, `${row.hidden ? 'Show' : 'Hide'} ${name}`);
    hide.replaceChildren(icon(row.hidden ? 'eye-off' : 'eye', 14));
    remove.hidden = !row.removable;
    setLabel(remove, `Delete ${effect === null ? text : 'Effect'}`);
  }
}

/** Not focusable, since the row itself has keyboard shortcuts for these actions. */
function actButton(act: AppearanceAct, iconName: string): HTMLButtonElement {
  // The label is empty because show() names the button after its row.
  const button = iconButton(iconName, '', null, { size: 14 });
  button.dataset.act = act;
  button.tabIndex = -1;
  return button;
}

function setLabel(button: HTMLElement, label: string): void {
  // Icon buttons have no text, so screen readers and the tooltip get the same label.
  button.ariaLabel = label;
  button.dataset.tip = label;
}
