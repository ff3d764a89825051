import { clamp } from '../../base/numbers';
import { baseIndex, HARMONY_RULES, harmonyRule } from '../../engines/color/palettes/harmonies';
import { COLOR_VARIATIONS, type VariationKind } from '../../engines/color/palettes/variations';
import { normalizeHex } from '../../engines/paint/color';
import { addColorGroup, rgbSwatchName } from '../../engines/paint/swatches';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton, selectField } from '../../shell/ui/small-controls';
import { setTabStop } from '../../shell/ui/tab-stop';
import { applyColorToFocusedPaint, focusedPaint, shownPaintColor } from '../focus/focused-paint';
import { type ColorSet, colorSets } from '../libraries/color-sets';
import {
  type ColorGuideSettings,
  colorGuideRows,
  colorGuideSettings,
  LEAST_AMOUNT,
  MOST_STEPS,
  soundSteps,
} from './guide-settings';
import '../focus/paint-panel.css';
import './color-guide-panel.css';

const NO_LIMIT = { value: 'none', label: 'None' };
const ARROWS: Readonly<Record<string, readonly [row: number, column: number]>> = {
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
};

/** Suggests colors that match a base color, with variations of each. */
export class ColorGuidePanel extends Panel {
  /** The grid cell that Tab moves to. */
  private focus = { r: 0, c: 0 };
  private cells: HTMLElement[][] = [];
  private sets: readonly ColorSet[] = [];
  private renderKey: readonly unknown[] = [];
  private controls!: ReturnType<ColorGuidePanel['buildControls']>;

  override build(): void {
    this.controls = this.buildControls();
    const { base, strip, rule, variation, left, right, grid, options } = this.controls;
    this.el.append(
      buildElement('div.guide-harmony', base, strip, rule.el),
      buildElement(
        'div.guide-variations',
        variation.el,
        buildElement('div.guide-ends', { 'aria-hidden': 'true' }, left, right),
        grid,
      ),
      options,
      buildElement(
        'div.guide-foot',
        iconButton('swatches', 'Save Color Group to Swatches', () => this.saveGroup()),
        iconButton('palette', 'Edit or Apply Colors (Recolor with Harmony)', () =>
          this.app.commands.run('color.preset.harmony'),
        ),
      ),
    );
  }

  override update(): void {
    this.el.inert = !this.canEdit;
    this.render();
  }

  override menu(): MenuSpec[] {
    const { app, settings } = this;
    const open = !!this.editor;
    return [
      ...COLOR_VARIATIONS.map(({ id, label }) => ({
        label: `Show ${label}`,
        choice: true,
        checked: settings.variation === id,
        run: () => this.set({ variation: id }),
      })),
      '-',
      {
        label: 'Harmony Rules',
        submenu: HARMONY_RULES.map(({ id, label }) => ({
          label,
          choice: true,
          checked: harmonyRule(settings.rule).id === id,
          run: () => this.setRule(id),
        })),
      },
      {
        label: 'Limit Colors to Swatch Library',
        submenu: this.limits().map(({ value, label }) => ({
          label,
          choice: true,
          checked: settings.limit === value,
          run: () => this.set({ limit: value }),
        })),
      },
      '-',
      { label: 'Set Base Color to Current Color', enabled: open, run: () => this.takeCurrent() },
      { label: 'Save Colors as Swatches', enabled: open, run: () => this.saveGroup() },
      {
        label: 'Edit or Apply Colors...',
        enabled: app.commands.isEnabled('color.preset.harmony'),
        run: () => app.commands.run('color.preset.harmony'),
      },
      '-',
      { label: 'Color Guide Options...', run: () => this.optionsDialog() },
    ];
  }

  get settings(): ColorGuideSettings {
    return colorGuideSettings(this.app.prefs);
  }

  set(patch: Partial<ColorGuideSettings>): void {
    const { rule: _, ...settings } = { ...this.settings, ...patch };
    this.app.prefs.set('colorGuide', settings);
    this.render();
  }

  setRule(id: string): void {
    this.app.prefs.set('colorGuideRule', id);
    this.render();
  }

  setBase(color: string): void {
    this.set({ base: normalizeHex(color) });
    this.app.notify(`Base color ${color.toUpperCase()}.`, { polite: true });
  }

  /** Uses the color of the focused paint as the base color. */
  private takeCurrent(): void {
    if (!this.editor) return;
    const { key, paint } = focusedPaint(this.editor);
    this.setBase(shownPaintColor(this.editor, key, paint).color);
  }

  private apply(color: string, { shiftKey }: MouseEvent): void {
    if (shiftKey) this.setBase(color);
    else if (this.editor) applyColorToFocusedPaint(this.editor, { color }, null, { forceSolid: true });
  }

  /** Saves the harmony as a color group in the document. */
  private saveGroup(): void {
    if (!this.editor) return;
    const { doc } = this.editor;
    const { settings } = this;
    const { label } = harmonyRule(settings.rule);
    const colors = new Set(colorGuideRows(settings, this.limitColors(settings)).harmony);
    const paints = Array.from(colors, color => ({
      name: rgbSwatchName(color),
      paint: { type: 'solid', color } as const,
    }));
    doc.transact('New Color Group', () => addColorGroup(doc, `${label} Group`, { paints }));
    this.app.notify(`Added a ${label} color group to Swatches.`, { polite: true });
  }

  private async optionsDialog(): Promise<void> {
    const { steps, amount } = this.settings;
    const take = (values: { steps: number; amount: number }) =>
      this.set({ steps: soundSteps(values.steps, steps), amount: values.amount });
    const answer = await this.app.dialogs.form<{ steps: number; amount: number }>({
      title: 'Color Guide Options',
      fields: [
        { key: 'steps', label: 'Steps (each side)', type: 'number', value: steps, min: 1, max: MOST_STEPS },
        {
          key: 'amount',
          label: 'Variation',
          type: 'range',
          value: amount,
          min: LEAST_AMOUNT,
          max: 100,
          step: 5,
          unit: '%',
        },
      ],
      onChange: take,
    });
    take(answer ?? { steps, amount });
  }

  private limits(): { value: string; label: string }[] {
    return [NO_LIMIT, ...this.sets.map(({ id, name }) => ({ value: id, label: name }))];
  }

  private limitColors({ limit }: ColorGuideSettings): readonly string[] | null {
    return this.sets.find(({ id }) => id === limit)?.colors ?? null;
  }

  private render(): void {
    const { controls, editor, settings } = this;
    const swatches = editor?.doc.root.swatches;
    const renderKey = [swatches, JSON.stringify(settings)];
    if (this.renderKey.length && renderKey.every((part, i) => part === this.renderKey[i])) return;
    this.renderKey = renderKey;
    this.sets = editor ? colorSets(editor.doc) : [];
    this.showSettings(settings);

    const { harmony, rows } = colorGuideRows(settings, this.limitColors(settings));
    const { left, right } = COLOR_VARIATIONS.find(({ id }) => id === settings.variation)!;
    const middle = settings.steps;
    const atBase = baseIndex(harmonyRule(settings.rule));
    controls.strip.replaceChildren(
      ...harmony.map((color, i) =>
        this.colorButton(color, i === atBase ? 'Base color' : `Harmony color ${i + 1}`),
      ),
    );
    this.cells = rows.map((row, r) =>
      row.map((color, c) => {
        const side = c === middle ? 'harmony color' : (c < middle ? left : right).toLowerCase();
        const cell = this.colorButton(color, `Row ${r + 1}, ${side}`);
        cell.classList.toggle('center', c === middle);
        return cell;
      }),
    );
    controls.left.textContent = left;
    controls.right.textContent = right;
    controls.grid.style.setProperty('--columns', String(2 * middle + 1));
    controls.grid.replaceChildren(...this.cells.flat());
    this.moveFocus(0, 0);
  }

  private showSettings({ base, rule, variation, steps, amount, limit }: ColorGuideSettings): void {
    const { controls } = this;
    controls.base.style.background = base;
    controls.rule.set(harmonyRule(rule).id);
    controls.variation.set(variation);
    if (document.activeElement !== controls.steps) controls.steps.value = String(steps);
    controls.amount.value = String(amount);
    const options = this.limits();
    controls.limit.replaceChildren(
      ...options.map(({ value, label }) => buildElement('option', { value }, label)),
    );
    controls.limit.value = options.some(({ value }) => value === limit) ? limit : NO_LIMIT.value;
  }

  private colorButton(color: string, label: string): HTMLElement {
    const hex = color.toUpperCase();
    return buildElement('button.guide-color', {
      type: 'button',
      'aria-label': `${label} ${hex}`,
      'data-tip': `${hex} (Shift+click: make base color)`,
      style: { background: color },
      onclick: event => this.apply(color, event),
    });
  }

  /** Moves the grid's tab stop by some rows and columns, within the grid, and returns the new cell. */
  private moveFocus(rows: number, columns: number): HTMLElement {
    const r = clamp(this.focus.r + rows, 0, this.cells.length - 1);
    const c = clamp(this.focus.c + columns, 0, this.cells[r].length - 1);
    this.focus = { r, c };
    const cell = this.cells[r][c];
    setTabStop(this.cells.flat(), cell);
    return cell;
  }

  private onKey(event: KeyboardEvent): void {
    const step = ARROWS[event.key];
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    this.moveFocus(...step).focus();
  }

  private buildControls() {
    const entries = (list: readonly { id: string; label: string }[]) =>
      list.map(({ id, label }) => ({ value: id, label }));
    const steps: HTMLInputElement = buildElement('input', {
      type: 'number',
      min: 1,
      max: MOST_STEPS,
      'aria-label': 'Steps',
      onchange: () => {
        const next = soundSteps(steps.valueAsNumber);
        steps.value = String(next);
        this.set({ steps: next });
      },
    });
    const amount: HTMLInputElement = buildElement('input', {
      type: 'range',
      min: LEAST_AMOUNT,
      max: 100,
      step: 5,
      'aria-label': 'Variation amount',
      oninput: () => this.set({ amount: amount.valueAsNumber }),
    });
    const limit: HTMLSelectElement = buildElement('select', {
      'aria-label': 'Limit colors to a swatch library',
      onchange: () => this.set({ limit: limit.value }),
    });
    const row = (label: string, control: HTMLElement) =>
      buildElement('label.guide-option', buildElement('span', label), control);
    return {
      steps,
      amount,
      limit,
      base: buildElement('button.guide-base', {
        type: 'button',
        'aria-label': 'Set base color to the current color',
        'data-tip': 'Set Base Color to the Current Color',
        onclick: () => this.takeCurrent(),
      }),
      strip: buildElement('div.guide-strip', { role: 'group', 'aria-label': 'Harmony colors' }),
      rule: selectField('Harmony rule', entries(HARMONY_RULES), null, id => this.setRule(id)),
      variation: selectField('Variations', entries(COLOR_VARIATIONS), null, id =>
        this.set({ variation: id as VariationKind }),
      ),
      left: buildElement('span'),
      right: buildElement('span'),
      grid: buildElement('div.guide-grid', {
        role: 'group',
        'aria-label': 'Color variations',
        onkeydown: event => this.onKey(event),
      }),
      options: buildElement(
        'details.guide-options',
        buildElement('summary', 'Options'),
        row('Steps', steps),
        row('Variation', amount),
        row('Limit To', limit),
      ),
    };
  }
}
