import type { Point, Rect } from '../../core/geometry/types';

/** One button in the footer of a dialog. */
export interface DialogButton {
  label: string;
  /** What the dialog resolves to; a function is called when the button closes it. */
  value?: unknown;
  /** Clicked by Enter. */
  primary?: boolean;
  danger?: boolean;
  /** Stands at the left end of the footer. */
  left?: boolean;
  disabled?: boolean;
  /** Runs on click; anything but true keeps the dialog open. */
  validate?(): unknown;
}

/** What a dialog hands to the feature that opened it, once it shows. */
export interface OpenedDialog {
  dialog: HTMLDialogElement;
  close(value?: unknown): void;
  /** Holds the buttons; absent without any. */
  footer: HTMLElement | null;
  /** The part that scrolls, around the given body. */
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
  /**
   * For a dialog whose results are seen on the artwork while it is open: nothing dims that, and the dialog keeps clear
   * of this part of the window. `() => selectionOnScreen(app)` in most cases; forms with `onChange` do so by themselves.
   */
  beside?(): Rect | null;
  /**
   * What the answer of the default button holds, with the values that it has at first. A recorded answer is checked and
   * completed by them (`recordedAnswer`).
   */
  fields?: readonly AnswerField[];
  /** The fields show what the selected thing has now: a recording keeps only what the person entered of them. */
  describes?: boolean;
  /**
   * Gets the keys of what the person enters something for, be it the same as before: other objects may have something
   * else. What an action answers was entered by whoever recorded it.
   */
  entered?: Set<string>;
}

/** What a dialog answers under one name, also where no field of a form asks for it. */
export type AnswerField = Pick<
  FormField,
  'key' | 'label' | 'type' | 'value' | 'options' | 'min' | 'max' | 'accepts'
> & {
  disabled?(values: FormValues): boolean;
  hidden?(values: FormValues): boolean;
};

/** One field of a form dialog that answers a `V`. */
export interface FormField<V extends object = FormValues> {
  /** The value's name in the result; a heading has none. */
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
  step?: number;
  /** Bounds of a slider beside the text. */
  slider?: readonly [number, number];
  sliderStep?: number;
  /** Decimals shown of lengths, angles and percentages. */
  digits?: number;
  dial?: boolean;
  /** Stands behind the value that a `range` shows. */
  unit?: string;
  inline?: boolean;
  /** The caption of a row that the field shares with its neighbours; its own label is only read out. */
  row?: string;
  /** Stands before the control in such a row. */
  sign?: string;
  rows?: number;
  placeholder?: string;
  help?: string;
  disabled?(values: V): boolean;
  /** Takes the field away while the form holds these values. */
  hidden?(values: V): boolean;
  /** What the field is called while the form holds these values, in place of its label. */
  caption?(values: V): string;
  onInput?(value: unknown, form: FormAccess<V>): void;
  /** Whether a value can be used, in place of the rule that its type has. */
  accepts?(value: unknown): boolean;
}

/**
 * What a form answers when its caller names no type of its own. Numeric fields and `range` give numbers, `checkbox` a
 * boolean, `refpoint` a point, all others text.
 */
export type FormValues = Record<string, unknown>;

export interface FormAccess<V extends object = FormValues> {
  get<K extends keyof V & string>(key: K): V[K];
  set<K extends keyof V & string>(key: K, value: V[K]): void;
  values(): V;
}

/**
 * Lets a recorder watch dialogs and answer or fill them in; a later hook calls the one that it found. What a dialog
 * answers is all that its caller goes by, so that a recorded answer does the same without a window.
 */
export interface DialogHooks {
  open?(options: DialogOptions, build: (options: DialogOptions) => Promise<unknown>): Promise<unknown>;
  fields?(title: string, fields: FormField[]): FormField[] | null | undefined;
}

export const dialogHooks: DialogHooks = {};

/** A button that closes a form with its values and the button's `action`. */
export interface FormAction extends Omit<DialogButton, 'value'> {
  action: string;
  /** Fills in some of the fields; the form then stays open. */
  fill?(form: FormAccess): void;
}

export interface FormDialogOptions<V extends object = FormValues> {
  title: string;
  fields: FormField<V>[];
  okLabel?: string;
  extraButtons?: FormAction[];
  /** Called with all values after each change, while the whole form is valid. */
  onChange?(values: V): void;
  description?: string;
  /** What is wrong with values each of which could be entered; they aren't taken then. */
  problem?(values: V): string | null;
  /** Calls `onChange` once with the initial values, so that a live preview shows from the start. */
  previewToggle?: boolean;
  className?: string;
  /** Stands above the fields. */
  figure?: HTMLElement;
  /** Stands below the fields, for what the caller has to tell while values change. */
  note?: HTMLElement;
  /** As in `DialogOptions`. */
  describes?: boolean;
  /** As in `DialogOptions`; filled before `onChange` is called. */
  entered?: Set<string>;
  /** Keeps for the next time what a person has entered. What a recording answers is kept nowhere. */
  remember?(values: FormAnswer<V>): void;
}

/** The values of a form, and the `action` of the extra button that closed it. */
export type FormAnswer<V extends object = FormValues> = V & { __action?: string };

export interface ConfirmOptions {
  title: string;
  message: string;
  okLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  extra?: { label: string; value: unknown };
}

/** The dialogs that transform the selection by exact values. */
export type TransformKind = 'move' | 'rotate' | 'reflect' | 'scale' | 'shear' | 'each';

export interface TransformDialogOptions {
  /** The point that stays where it is; by default the selection's centre. */
  origin?: Point;
}
