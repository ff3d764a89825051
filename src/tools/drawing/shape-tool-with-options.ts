import type { StyleFields } from '../../core/document/node';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import type { ToolSettings } from '../options/tool-settings';
import { type BuiltShape, type ShapeClick, ShapeTool } from './shape-tool';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** What a tool draws with, as far as it was changed. */
    [options: `toolOptions.${string}`]: object | undefined;
  }
}

/** A shape tool whose settings are stored, and asked for in a dialog before a shape is drawn by numbers. */
export abstract class ShapeToolWithOptions<Options extends object> extends ShapeTool {
  /** The options of a tool that was never changed. */
  static readonly defaults: object = {};

  /** The fields of the options dialog with the values of now. */
  abstract get optionFields(): FormField[];

  /** What the dialog's values change; it brings them into their ranges. */
  abstract readOptions(values: FormValues): Partial<Options>;

  /** The shape for a click at a point, or null where its size is nothing. */
  abstract exact(x: number, y: number, options: Options, click: ShapeClick): BuiltShape;

  get options(): Options {
    const { defaults, id } = this.constructor as typeof ShapeToolWithOptions;
    const stored = Object.entries(this.app.prefs.get(`toolOptions.${id}`) ?? {});
    const usable = stored.filter(([key, value]) => isLike(value, (defaults as FormValues)[key]));
    return { ...defaults, ...Object.fromEntries(usable) } as Options;
  }

  setOptions(patch: Partial<Options>): void {
    this.app.prefs.set(`toolOptions.${this.id}`, { ...this.options, ...patch });
  }

  /** Each change is read like the whole dialog, which keeps it within its range. */
  override settings(): ToolSettings {
    const fields = this.optionFields;
    return {
      fields,
      set: (changed, value) => {
        const values = Object.fromEntries(fields.flatMap(({ key, value: old }) => (key ? [[key, old]] : [])));
        this.setOptions(this.readOptions({ ...values, [changed]: value }));
      },
    };
  }

  get optionsTitle(): string {
    return `${this.title} Tool Options`;
  }

  /** Asks for the options and stores them; resolves to what was entered, or to null. */
  override async openOptions(): Promise<FormValues | null> {
    const values = await this.app.dialogs.form({ title: this.optionsTitle, fields: this.optionFields });
    if (!values) return null;
    this.setOptions(this.readOptions(values));
    return values;
  }

  override async clickDialog(x: number, y: number, click: ShapeClick): Promise<void> {
    if (await this.openOptions()) this.insertExact(this.exact(x, y, this.options, click));
  }

  /** New artwork keeps its fill only where the user wants one. */
  protected fillStyle(fill: boolean): Partial<StyleFields> {
    return fill ? {} : { fill: null };
  }

  /** Changes options during a drag and draws with them. */
  protected redrawWith(patch: Partial<Options>): true {
    this.setOptions(patch);
    this.update(null);
    return true;
  }
}

/** Whether a stored value can stand for a default one. */
function isLike(value: unknown, usual: unknown): boolean {
  return typeof value === typeof usual && (typeof value !== 'number' || Number.isFinite(value));
}
