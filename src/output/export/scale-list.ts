import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import './scale-list.css';
import { DEVICE_SCALES, type ExportScale, hasScale, SCALES, scaleSuffix } from './scales';

export interface ScaleListOptions {
  scales: readonly ExportScale[];
  formats: readonly { value: string; label: string }[];
  /** Returns the scale for a new row, given the scales already in use. */
  nextScale(used: readonly number[]): number;
  /** The label of the remove button, followed by the row number. */
  removeLabel: string;
  /** Placeholder of an empty suffix. Defaults to "none". */
  noSuffix?: string;
  /** Called after the user has changed the list. */
  onChange?(scales: readonly ExportScale[]): void;
}

/** Edits a list of export scales and formats, one row for each file. */
export class ScaleList {
  readonly el: HTMLElement;
  private readonly options: ScaleListOptions;
  private readonly rows = buildElement('div.scale-rows');
  private current: readonly ExportScale[] = [];

  constructor(options: ScaleListOptions) {
    this.options = options;
    const preset = (label: string, scales: readonly ExportScale[]) =>
      buildElement('button.btn.small', { type: 'button', onclick: () => this.change([...scales]) }, label);
    const add = buildElement('button.btn.small', { type: 'button', onclick: () => this.add() }, 'Add Scale');
    this.el = buildElement(
      'div.scale-list',
      buildElement(
        'div.scale-presets',
        buildElement('span', 'Presets:'),
        preset('iOS', DEVICE_SCALES.ios),
        preset('Android', DEVICE_SCALES.android),
      ),
      this.rows,
      add,
    );
    this.show(options.scales);
  }

  get scales(): readonly ExportScale[] {
    return this.current;
  }

  /** Shows other rows and keeps the focus in place. */
  show(scales: readonly ExportScale[]): void {
    if (scales === this.current) return;
    this.current = scales;
    const focused = (document.activeElement as HTMLElement | null)?.getAttribute('aria-label');
    const had = this.rows.contains(document.activeElement);
    this.rows.replaceChildren(
      buildElement('span', 'Scale'),
      buildElement('span', 'Suffix'),
      buildElement('span', 'Format'),
      buildElement('span'),
      ...scales.flatMap((scale, i) => this.row(scale, i)),
    );
    if (had) (this.control(focused ?? '') ?? this.control(`Scale ${scales.length}`))?.focus();
  }

  private row(row: ExportScale, i: number): HTMLElement[] {
    const { formats, removeLabel, noSuffix = 'none' } = this.options;
    const scales = [...new Set([...SCALES, row.scale])].sort((a, b) => a - b);
    const scale = buildElement(
      'select',
      {
        'aria-label': `Scale ${i + 1}`,
        value: String(row.scale),
        onchange: () => rescale(),
      },
      scales.map(value => buildElement('option', { value: String(value) }, `${value}x`)),
    );
    const suffix = buildElement('input', {
      type: 'text',
      value: row.suffix,
      placeholder: noSuffix,
      autocomplete: 'off',
      spellcheck: 'false',
      'aria-label': `Suffix ${i + 1}`,
      onchange: () => patch(),
    });
    const format = buildElement(
      'select',
      {
        'aria-label': `Format ${i + 1}`,
        value: row.format,
        onchange: () => {
          if (hasScale(format.value)) return patch();
          // Vector formats have no scale, so "@3x" in the file name would be wrong.
          scale.value = '1';
          rescale();
        },
      },
      formats.map(({ value, label }) => buildElement('option', { value }, label)),
    );
    const rescale = () => {
      // Suffixes typed by the user are kept.
      if (['', scaleSuffix(this.current[i].scale)].includes(suffix.value.trim()))
        suffix.value = scaleSuffix(Number(scale.value));
      patch();
    };
    /** Doesn't rebuild the controls, since the user may be moving on to the next one. */
    const patch = () => {
      const changed = { scale: Number(scale.value), suffix: suffix.value.trim(), format: format.value };
      this.current = this.current.map((each, k) => (k === i ? changed : each));
      this.options.onChange?.(this.scales);
    };
    const remove = iconButton('x', 'Remove', () => this.change(this.current.filter((_, k) => k !== i)), {
      disabled: this.current.length < 2,
    });
    remove.ariaLabel = `${removeLabel} ${i + 1}`;
    return [scale, suffix, format, remove];
  }

  private add(): void {
    const scale = this.options.nextScale(this.current.map(each => each.scale));
    const format = this.current.at(-1)?.format ?? 'png';
    this.change([...this.current, { scale, suffix: scaleSuffix(scale), format }]);
    this.control(`Scale ${this.current.length}`)?.focus();
  }

  private change(scales: readonly ExportScale[]): void {
    this.show(scales);
    this.options.onChange?.(scales);
  }

  private control(label: string): HTMLElement | null {
    return this.rows.querySelector(`[aria-label="${CSS.escape(label)}"]`);
  }
}
