import type { StyleFields } from '../../core/document/node';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import { isLike } from '../../shell/ui/recorded-answer';
import type { ToolSettings } from '../options/tool-settings';
import { type BuiltShape, type ShapeClick, ShapeTool } from './shape-tool';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The stored options of a tool. */
    [options: `toolOptions.${string}`]: object | undefined;
  }
}

/** A shape tool with stored options. A click opens a dialog for the options and then inserts the shape. */
export abstract class ShapeToolWithOptions<Options extends object> extends ShapeTool {
  static readonly defaults: object = {};

  /** The fields of the options dialog with their current values. */
  abstract get optionFields(): FormField[];

  /** Converts the values of the dialog to valid options. By default each field is an option. */
  readOptions(values: FormValues): Partial<Options> {
    return values as Partial<Options>;
  }

  /** Returns the shape for a click at a point, or null if its size is zero. */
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

  /** Applies each change through `readOptions`, which keeps it in range. */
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

  /**
   * Opens the options dialog and stores the options. Resolves to the entered values, or to null if canceled.
   */
  override async openOptions(): Promise<FormValues | null> {
    const values = await this.app.dialogs.form({ title: this.optionsTitle, fields: this.optionFields });
    if (!values) return null;
    this.setOptions(this.readOptions(values));
    return values;
  }

  override async clickDialog(x: number, y: number, click: ShapeClick): Promise<void> {
    if (await this.openOptions()) this.insertExact(this.exact(x, y, this.options, click));
  }

  /** Returns a style override that removes the fill unless `fill` is true. */
  protected fillStyle(fill: boolean): Partial<StyleFields> {
    return fill ? {} : { fill: null };
  }

  /** Changes options during a drag and redraws the shape. */
  protected redrawWith(patch: Partial<Options>): true {
    this.setOptions(patch);
    this.update(null);
    return true;
  }
}
