/*
 * Shows the Magic Wand options as checkboxes, sliders and number fields, and offers selecting by
 * them without the tool. The preferences hold the state and the controls only mirror it. A
 * committed change goes through `set`, which stores it and calls `update` to write the stored
 * values back into the controls. `build` has to run before `update`, because it creates the rows
 * and groups that `update` fills.
 */
import { declarePreferences } from '../../core/document/preferences';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { selectSimilar } from './wand-matches';
import {
  MAGIC_WAND_DEFAULTS,
  type MagicWandOptions,
  magicWandOptions,
  setMagicWandOption,
  type ToleranceMember,
  toleranceUnit,
  WAND_TOLERANCES,
  type WandTolerance,
} from './wand-options';
import './magic-wand-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /**
     * These two only control which groups the panel shows. A hidden group's options still apply
     * when matching.
     */
    magicWandStrokeOptions: boolean;
    magicWandTransparencyOptions: boolean;
  }
}
declarePreferences({ magicWandStrokeOptions: true, magicWandTransparencyOptions: true });

/** The controls of one tolerance. */
interface ToleranceRow {
  /**
   * Pairs a row's element with the function that refreshes it, so `update` needs no access to the
   * single controls.
   */
  el: HTMLElement;
  show(value: WandTolerance, unit: string): void;
}

/** The tolerances of the Magic Wand, with a button that selects objects similar to the selection. */
export class MagicWandPanel extends Panel {
  private readonly rows = new Map<ToleranceMember, ToleranceRow>();
  private readonly blendMode: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => this.set('blendMode', { on: this.blendMode.checked }),
  });
  /**
   * Assigned in `build`, not in the constructor, hence the `!`.
   */
  private strokeGroup!: HTMLElement;
  private transparencyGroup!: HTMLElement;

  override build(): void {
    // All rows are created first, because the groups below look them up by member with a non-null
    // assertion.
    for (const tolerance of WAND_TOLERANCES) this.rows.set(tolerance.member, this.toleranceRow(tolerance));
    const row = (member: ToleranceMember) => this.rows.get(member)!.el;
    this.strokeGroup = buildElement('div.wand-group', row('stroke'), row('strokeWeight'));
    this.transparencyGroup = buildElement(
      'div.wand-group',
      row('opacity'),
      buildElement('label.wand-check', this.blendMode, 'Blending Mode'),
    );
    const button = (label: string, onclick: () => unknown, kind = '') =>
      buildElement('button', { type: 'button', class: `btn small ${kind}`.trim(), onclick }, label);
    this.el.append(
      row('fill'),
      this.strokeGroup,
      this.transparencyGroup,
      buildElement(
        'div.wand-footer',
        button('Reset', () => this.reset()),
        button('Use Tool', () => this.app.setTool('magic-wand')),
        button('Select Similar', () => selectSimilar(this.app), 'primary'),
      ),
    );
  }

  override update(): void {
    const { prefs, editor } = this.app;
    const options = magicWandOptions(prefs);
    // The unit is worked out on each update, since it follows the current document: a stroke
    // weight shows px if the document uses px, otherwise pt.
    for (const [member, row] of this.rows)
      row.show(options[member], toleranceUnit(member, editor?.doc.root.units));
    this.blendMode.checked = options.blendMode.on;
    this.strokeGroup.hidden = !prefs.get('magicWandStrokeOptions');
    this.transparencyGroup.hidden = !prefs.get('magicWandTransparencyOptions');
  }

  override menu(): MenuSpec[] {
    const { prefs } = this.app;
    const group = (
      key: 'magicWandStrokeOptions' | 'magicWandTransparencyOptions',
      name: string,
    ): MenuSpec => {
      // Read when the menu is built, so the label and the value that `run` writes always belong
      // together.
      const isShown = prefs.get(key);
      const run = () => {
        prefs.set(key, !isShown);
        this.update();
      };
      return { label: `${isShown ? 'Hide' : 'Show'} ${name} Options`, run };
    };
    // Use All Layers has no control in the panel body, so this menu entry is where the panel
    // changes it.
    const { on } = magicWandOptions(prefs).allLayers;
    return [
      group('magicWandStrokeOptions', 'Stroke'),
      group('magicWandTransparencyOptions', 'Transparency'),
      '-',
      { label: 'Reset', run: () => this.reset() },
      '-',
      { label: 'Use All Layers', checked: on, run: () => this.set('allLayers', { on: !on }) },
    ];
  }

  /**
   * The type parameter ties the patch to its member, so `blendMode` can't be given a tolerance.
   * Fields missing from the patch keep their stored values.
   */
  private set<K extends keyof MagicWandOptions>(member: K, patch: Partial<MagicWandOptions[K]>): void {
    setMagicWandOption(this.app, member, patch);
    this.update();
  }

  /**
   * Replaces the whole stored object with a shallow copy of the frozen defaults. Its nested
   * objects are shared with them, so they must be replaced, as `setMagicWandOption` does, and not
   * modified. Which groups are shown isn't reset.
   */
  private reset(): void {
    this.app.prefs.set('magicWand', { ...MAGIC_WAND_DEFAULTS });
    this.update();
  }

  private toleranceRow({ member, label, max, step }: (typeof WAND_TOLERANCES)[number]): ToleranceRow {
    const toggle: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      onchange: () => this.set(member, { on: toggle.checked }),
    });
    const slider: HTMLInputElement = buildElement('input', {
      type: 'range',
      min: 0,
      max,
      step,
      'aria-label': `${label} tolerance slider`,
      // Dragging only updates the number beside the slider. The preference is written by
      // `onchange`, once the value is committed. `field` is declared further down, which works
      // because the handler can't run before that.
      oninput: () => field.set(slider.valueAsNumber),
      onchange: () => this.set(member, { tol: slider.valueAsNumber }),
    });
    const field = numberField({
      label: 'Tolerance',
      ariaLabel: `${label} tolerance`,
      kind: 'number',
      min: 0,
      max,
      step,
      width: 52,
      onCommit: tol => this.set(member, { tol }),
    });
    const unitText = buildElement('span.wand-unit');
    field.el.append(unitText);
    return {
      el: buildElement(
        'div.wand-row',
        buildElement('label.wand-check', toggle, label),
        buildElement('div.wand-tolerance', field.el, slider),
      ),
      // Setting these properties from code fires no input or change event, so refreshing a row
      // doesn't store anything again.
      show({ on, tol }, unit) {
        toggle.checked = on;
        slider.disabled = field.input.disabled = !on;
        // The range input limits the value to its maximum. A stroke weight tolerance of 250, which
        // the dialog accepts, puts the slider at 100 while the field is given 250.
        slider.valueAsNumber = tol;
        field.set(tol);
        unitText.textContent = unit;
      },
    };
  }
}
