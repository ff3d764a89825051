/*
 * Builds the dialogs that ask for a symbol's options and for the fate of its instances, and
 * returns the answers without touching the document. The options form is put together from small
 * helpers that each return an element and a way to read its value. `symbolOptionsDialog` reads
 * them together when the form is submitted, and an `EntryError` thrown there points to the field
 * at fault. Guide distances are held in points and converted to the document's unit only in the
 * text fields.
 */
import { isFiniteNumber } from '../base/numbers';
import { randomToken } from '../base/random';
import type { SymbolKind } from '../core/document/symbol-records';
import { formatLength, parseLength } from '../core/document/units';
import type { Rect } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { askEntries, EntryError, formKit } from '../shell/ui/form-kit';
import { numericText } from '../shell/ui/numeric-text';
import { answerFields, oneOf } from '../shell/ui/recorded-answer';
import { REFERENCE_POINTS, referencePointPicker } from '../shell/ui/reference-point';
import { setTabStop } from '../shell/ui/tab-stop';
import { REGISTRATION_CODES, type RegistrationCode } from './model/symbol-bounds';
import './symbol-dialogs.css';

/** The distances of the 9-slice guides from the edges of the artwork, in points. */
export interface SliceInsets {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/**
 * Used in both directions: as the values that fill the form and as the answer that comes back.
 */
export interface SymbolOptionsResult {
  name: string;
  kind: SymbolKind;
  /** Null for a custom point. */
  registration: RegistrationCode | null;
  slice9: boolean;
  /**
   * Null when the guides are off, and also when they are on but the artwork has no bounds to
   * measure from.
   */
  insets: SliceInsets | null;
  pixelAlign: boolean;
}

export interface SymbolOptionsForm {
  title?: string;
  values: SymbolOptionsResult;
  /** The bounds of the artwork. Without them, the guides can't be edited. */
  bounds?: Rect | null;
}

/**
 * The position in this list links each kind to its radio button, and `kindChoice` reads the answer
 * back by that index.
 */
const KINDS: readonly { value: SymbolKind; label: string; help: string }[] = [
  { value: 'dynamic', label: 'Dynamic', help: 'Instances can recolor individual parts' },
  { value: 'static', label: 'Static', help: 'Every instance looks exactly like the master' },
];
/**
 * The order must match the destructuring in `read` of `guideFields`, which takes the distances by
 * position. Swapping two entries would swap their values without a type error.
 */
const SIDES = [
  ['left', 'Left'],
  ['top', 'Top'],
  ['right', 'Right'],
  ['bottom', 'Bottom'],
] as const;

/** Opens the symbol options. Returns undefined if they were canceled. */
export async function symbolOptionsDialog(
  app: App,
  { title = 'Symbol Options', values, bounds = null }: SymbolOptionsForm,
): Promise<SymbolOptionsResult | undefined> {
  // Falls back to points when no editor is open.
  const unit = app.editor?.doc.root.units ?? 'pt';
  const name = buildElement('input', {
    type: 'text',
    value: values.name,
    spellcheck: 'false',
    autocomplete: 'off',
  });
  const kinds = kindChoice(values.kind);
  const registration = registrationChoice(values.registration);
  const slices = buildElement('input', { type: 'checkbox', checked: values.slice9 });
  const aligned = buildElement('input', { type: 'checkbox', checked: values.pixelAlign });
  // Null without bounds, so the form then has no distance fields, and each later use goes through
  // `guides?.`.
  const guides = bounds && guideFields(bounds, values.insets, unit);
  const followSlices = (): void => guides?.enable(slices.checked);
  slices.addEventListener('change', followSlices);
  // Called once by hand, because setting the checkbox while building it fires no change event.
  // Otherwise the fields would start enabled even with the guides off.
  followSlices();
  // `fields` describes which values are acceptable as an answer, while `body` and `read` serve the
  // visible form. A rule such as the non-empty name therefore appears in both and has to be
  // changed in both.
  return askEntries(app, {
    title,
    className: 'symbol-options-dialog',
    initialFocus: name,
    fields: answerFields(values, {
      name: { label: 'Name', accepts: typed => typeof typed === 'string' && !!typed.trim() },
      kind: { label: 'Type', ...oneOf('dynamic', 'static') },
      registration: {
        label: 'Registration',
        // Null is a valid answer here: it keeps a custom point.
        accepts: code => code === null || REGISTRATION_CODES.some(each => each === code),
      },
      slice9: { label: 'Enable guides for 9-slice scaling', type: 'checkbox' },
      insets: { label: 'Guides from the edges', accepts: given => !given || fitIn(bounds, given) },
      pixelAlign: { label: 'Align to pixel grid', type: 'checkbox' },
    }),
    body: [
      buildElement(
        'div.form-rows',
        formKit.row('Name', name),
        kinds.el,
        registration.el,
        check('Enable guides for 9-slice scaling', slices),
        guides?.el,
        check('Align to pixel grid', aligned),
      ),
    ],
    // The distances are read only while the checkbox is on. Bad text left in the disabled fields
    // thus can't stop the user from closing the form.
    read() {
      if (!name.value.trim()) throw new EntryError('Enter a name for the symbol.', name);
      return {
        name: name.value.trim(),
        kind: kinds.get(),
        registration: registration.get(),
        slice9: slices.checked,
        insets: (slices.checked && guides?.read()) || null,
        pixelAlign: aligned.checked,
      };
    },
  });
}

/**
 * Expects insets that aren't null, which the caller checks first. A missing or negative side
 * fails, and so does any inset without bounds. At width 90, left 30 and right 60 pass because the
 * guides may meet, but 30 and 61 don't. The slack of 1e-9 allows for rounding, for example in
 * thirds.
 */
function fitIn(bounds: Rect | null, insets: unknown): boolean {
  const { left, top, right, bottom } = insets as SliceInsets;
  const areSound = [left, top, right, bottom].every(inset => isFiniteNumber(inset) && inset >= 0);
  return areSound && !!bounds && left + right <= bounds.w + 1e-9 && top + bottom <= bounds.h + 1e-9;
}

/** Asks whether to expand or delete the instances of deleted symbols. */
export async function deleteSymbolDialog(
  app: App,
  { names, count }: { names: readonly string[]; count: number },
): Promise<'expand' | 'delete' | undefined> {
  const subject = names.length === 1 ? `"${names[0]}" is` : `${names.length} of these symbols are`;
  const uses = `${count} instance${count === 1 ? '' : 's'}`;
  const answer = await app.dialogs.open({
    title: 'Delete Symbol',
    className: 'message',
    body: buildElement(
      'p',
      `${subject} used by ${uses}. Keep their artwork as plain objects, or delete them too?`,
    ),
    buttons: [
      { label: 'Cancel', left: true },
      { label: 'Delete Instances', value: 'delete', danger: true },
      { label: 'Expand Instances', value: 'expand', primary: true },
    ],
  });
  // Null and undefined both become undefined, so the caller has a single value for a canceled
  // dialog.
  return (answer as 'expand' | 'delete' | null | undefined) ?? undefined;
}

/**
 * The input sits inside its label, so a click on the text toggles it and no id is needed to link
 * them.
 */
function check(label: string, input: HTMLInputElement): HTMLElement {
  return buildElement('div.form-check', buildElement('label', input, label));
}

function kindChoice(value: SymbolKind): { el: HTMLElement; get(): SymbolKind } {
  // The random token keeps the radio group's name and the ids for the ARIA references from
  // clashing with another form on the page.
  const id = `kind-${randomToken()}`;
  const inputs = KINDS.map(kind =>
    buildElement('input', {
      type: 'radio',
      name: id,
      value: kind.value,
      checked: kind.value === value,
      'aria-describedby': `${id}-${kind.value}`,
    }),
  );
  const options = KINDS.map((kind, i) =>
    buildElement(
      'div',
      buildElement('label', inputs[i], kind.label),
      buildElement('p.form-help', { id: `${id}-${kind.value}` }, kind.help),
    ),
  );
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', { id }, 'Type'),
    buildElement(
      'div.form-control',
      buildElement('div.form-radios.symbol-kinds', { role: 'radiogroup', 'aria-labelledby': id }, options),
    ),
  );
  // If no button is checked, `findIndex` gives -1, the lookup gives undefined, and the answer
  // falls back to 'dynamic'.
  return { el, get: () => KINDS[inputs.findIndex(input => input.checked)]?.value ?? 'dynamic' };
}

function registrationChoice(value: RegistrationCode | null): {
  el: HTMLElement;
  get(): RegistrationCode | null;
} {
  let code = value;
  // Looks up the label by the code's index, so `REFERENCE_POINTS` and `REGISTRATION_CODES` must
  // keep the same order.
  const nameOf = () => (code ? REFERENCE_POINTS[REGISTRATION_CODES.indexOf(code)].label : 'Custom point');
  const said = buildElement('span.symbol-point', { role: 'status' }, nameOf());
  const picker = referencePointPicker(code ? REGISTRATION_CODES.indexOf(code) : -1, index => {
    // `code` is the state that the picker, the status text and `get` share. It is set before the
    // text, because `nameOf` reads it.
    code = REGISTRATION_CODES[index] ?? null;
    said.textContent = nameOf();
  });
  // With a custom point, no cell is selected. Keyboard navigation starts at the center.
  const cells = [...picker.el.querySelectorAll('button')];
  if (!code) setTabStop(cells, cells[4]);
  picker.el.ariaLabel = 'Registration';
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', 'Registration'),
    buildElement('div.form-control', picker.el, said),
  );
  return { el, get: () => code };
}

function guideFields({ w, h }: Rect, insets: SliceInsets | null, unit: string) {
  // Without insets, the guides start at thirds: artwork of 90 by 60 gets 30 at the left and right,
  // and 20 at the top and bottom.
  const start = insets ?? { left: w / 3, top: h / 3, right: w / 3, bottom: h / 3 };
  const inputs = SIDES.map(() =>
    buildElement('input.form-number', { type: 'text', inputmode: 'decimal', autocomplete: 'off' }),
  );
  // Each field works in points on the inside and shows the document's unit. The index ties a side
  // to its input, as it does for the labels below.
  const distances = SIDES.map(([side], i) => {
    const distance = numericText(
      inputs[i],
      value => formatLength(value, unit),
      typed => parseLength(typed, unit),
    );
    distance.show(start[side]);
    return distance;
  });
  const id = `guides-${randomToken()}`;
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', { id }, 'Guides from the edges'),
    buildElement(
      'div.form-control.symbol-guides',
      { role: 'group', 'aria-labelledby': id },
      SIDES.map(([, label], i) => buildElement('label', buildElement('span', label), inputs[i])),
    ),
  );
  return {
    el,
    enable(isOn: boolean): void {
      // Disabling leaves the text in place, so turning the guides off and on again keeps the
      // distances.
      for (const input of inputs) input.disabled = !isOn;
    },
    read(): SliceInsets {
      const [left = 0, top = 0, right = 0, bottom = 0] = distances.map(distance => distance.read());
      // Finds the first side that isn't a finite number of zero or more, so the error can name
      // that very input.
      const bad = [left, top, right, bottom].findIndex(value => !(Number.isFinite(value) && value >= 0));
      if (bad >= 0) throw new EntryError('Enter a distance of zero or more for each guide.', inputs[bad]);
      // Opposite guides may meet but not cross: at width 90, 45 and 45 pass, while 50 and 50
      // don't. No single field is at fault then, so the error is tied to the first one.
      if (left + right > w + 1e-9 || top + bottom > h + 1e-9)
        throw new EntryError('The guides cross: make the distances smaller.', inputs[0]);
      return { left, top, right, bottom };
    },
  };
}
