import type { Point } from '../../core/geometry/types';

/** A button in the footer of a dialog. */
export interface DialogButton {
  label: string;
  /** The result of the dialog. A function is called when the button closes the dialog. */
  value?: unknown;
  /** True for the default button, which Enter presses. */
  primary?: boolean;
  danger?: boolean;
  /** Places the button at the left end of the footer. */
  left?: boolean;
  disabled?: boolean;
  /** Called on click. The dialog stays open unless this returns true. */
  validate?(): unknown;
}

/** An open dialog, as passed to `onOpen`. */
export interface OpenedDialog {
  dialog: HTMLDialogElement;
  close(value?: unknown): void;
  /** Contains the buttons. Null without buttons. */
  footer: HTMLElement | null;
  /** The scrollable container of the body. */
  content: HTMLElement;
}

export interface DialogOptions {
  title: string;
  body: HTMLElement;
  buttons?: DialogButton[];
  className?: string;
  onOpen?(opened: OpenedDialog): void;
  onClose?(value: unknown): void;
  initialFocus?(): HTMLElement | null;
  describedBy?: string;
  /** The Preview checkbox, which is shown before the buttons. */
  preview?: HTMLElement | null;
  /**
   * True for dialogs that show their result on the artwork. They stand over the panels and don't dim the
   * page. Forms with `onChange` do this automatically.
   */
  hasPreview?: boolean;
  /**
   * The fields of the default button's result, with their initial values. Recorded answers are validated and
   * completed with them (see `recordedAnswer`).
   */
  fields?: readonly AnswerField[];
  /**
   * Receives the keys of all fields that the user has edited, even if the value is the same as before: other
   * objects may have different values. All values of a recorded answer count as edited.
   */
  entered?: Set<string>;
}

/** A value in the result of a dialog, with or without a form field. */
export type AnswerField = Pick<
  FormField,
  'key' | 'label' | 'type' | 'value' | 'options' | 'min' | 'max' | 'integer' | 'accepts'
> & {
  disabled?(values: FormValues): boolean;
  hidden?(values: FormValues): boolean;
};

/** A field of a form dialog with result type `V`. */
export interface FormField<V extends object = FormValues> {
  /** The key of the value in the result. Headings have none. */
  key?: keyof V & string;
  label: string;
  type?:
    | 'length'
    | 'number'
    | 'angle'
    | 'percent'
    | 'checkbox'
    | 'radio'
    | 'select'
    | 'range'
    | 'refpoint'
    | 'color'
    | 'textarea'
    | 'text'
    | 'heading';
  value?: unknown;
  options?: readonly { value: string | number; label: string; group?: string }[];
  min?: number;
  max?: number;
  /** Rounds what the user types to a whole number. */
  integer?: boolean;
  step?: number;
  /** Range of a slider beside the field. */
  slider?: readonly [number, number];
  sliderStep?: number;
  /** Number of decimals for lengths, angles and percentages. */
  digits?: number;
  dial?: boolean;
  /** The unit shown after the value of a `range`. */
  unit?: string;
  inline?: boolean;
  /**
   * The caption of a row shared with adjacent fields. The field's own label is then only for screen readers.
   */
  row?: string;
  /** The text before the control in a shared row. */
  sign?: string;
  rows?: number;
  placeholder?: string;
  help?: string;
  disabled?(values: V): boolean;
  /** Returns true if the field is hidden for these values. */
  hidden?(values: V): boolean;
  /** Returns a label that depends on the values. */
  caption?(values: V): string;
  onInput?(value: unknown, form: FormAccess<V>): void;
  /** Returns true for valid values. Replaces the check of the field type. */
  accepts?(value: unknown): boolean;
}

/**
 * The default type of a form's result. Numeric fields and `range` return numbers, `checkbox` a boolean,
 * `refpoint` a point, and all others strings.
 */
export type FormValues = Record<string, unknown>;

export interface FormAccess<V extends object = FormValues> {
  get<K extends keyof V & string>(key: K): V[K];
  set<K extends keyof V & string>(key: K, value: V[K]): void;
  values(): V;
}

/**
 * Set by actions, which record the answers of dialogs and give them again. Callers must rely on the result of
 * a dialog alone, so that a recorded answer works without a window.
 */
export interface DialogHooks {
  open?(options: DialogOptions, build: (options: DialogOptions) => Promise<unknown>): Promise<unknown>;
  fields?(title: string, fields: FormField[]): FormField[] | null | undefined;
}

export const dialogHooks: DialogHooks = {};

/** A button that closes a form. The result contains its `action`. */
export interface FormAction extends Omit<DialogButton, 'value'> {
  action: string;
  /** Fills in fields instead of closing the form. */
  fill?(form: FormAccess): void;
}

export interface FormDialogOptions<V extends object = FormValues> {
  title: string;
  fields: FormField<V>[];
  okLabel?: string;
  extraButtons?: FormAction[];
  /** Called with all values after each change, if the form is valid. */
  onChange?(values: V): void;
  description?: string;
  /** Returns an error message if the values are invalid in combination. The form then rejects them. */
  problem?(values: V): string | null;
  /** Also calls `onChange` with the initial values, to show a preview immediately. */
  previewToggle?: boolean;
  className?: string;
  /** Shows the fields below each heading as a page of their own. */
  hasPages?: boolean;
  /** An element above the fields. */
  figure?: HTMLElement;
  /** An element below the fields, for messages about the values. */
  note?: HTMLElement;
  /** See `DialogOptions`. Updated before `onChange` is called. */
  entered?: Set<string>;
  /** Stores the values that the user has entered, for the next time. Not called for recorded answers. */
  remember?(values: FormAnswer<V>): void;
}

/** The values of a form, with the `action` of the extra button that closed it. */
export type FormAnswer<V extends object = FormValues> = V & { __action?: string };

export interface ConfirmOptions {
  title: string;
  message: string;
  okLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  extra?: { label: string; value: unknown };
}

/** Dialogs that transform the selection by exact values. */
export type TransformKind = 'move' | 'rotate' | 'reflect' | 'scale' | 'shear' | 'each';

export interface TransformDialogOptions {
  /** The fixed point of the transform. Defaults to the center of the selection. */
  origin?: Point;
}
