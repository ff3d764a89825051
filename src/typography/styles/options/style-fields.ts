import { clamp, isFiniteNumber } from '../../../base/numbers';
import type { DocumentView } from '../../../core/document/document-view';
import type { Paint } from '../../../core/document/paint-types';
import type { StyleAttrs } from '../../../core/document/text-types';
import { evaluateExpression, parseLength } from '../../../core/document/units';
import { faceStyleName, familyFaces, fontList, USUAL_FACES } from '../../../engines/type/fonts/catalog';
import { buildElement } from '../../../shell/ui/build-element';
import { arrowSteps } from '../../../shell/ui/numeric-text';
import type { NumberStyleField, SelectStyleField, StyleField, StyleKey, StyleValue } from './style-sections';
import { faceText, styleFieldText } from './style-summary';

/** The edited style. Keys missing from `attrs` are inherited. */
export interface StyleDraft {
  readonly doc: DocumentView;
  readonly attrs: StyleAttrs;
  readonly inherited: StyleAttrs;
  /** Changes attributes. Undefined makes them inherited. */
  change(patch: { [Key in StyleKey]?: StyleValue }): void;
}

export interface StyleControl {
  /** The elements next to the label. */
  els: readonly HTMLElement[];
  refresh(): void;
}

/** An option of a drop-down list. */
interface Entry {
  label: string;
  isSet(): boolean;
  choose(): void;
}

/** Returns a label such as "Inherit (12 pt)", or "Not set" if nothing is inherited. */
export const inheritLabel = (text: string): string => (text ? `Inherit (${text})` : 'Not set');

/** Builds a number field that shows the inherited value as a placeholder until a value is set. */
export function numberControl(draft: StyleDraft, field: NumberStyleField): StyleControl {
  const { key, label, type, min, max, auto } = field;
  const [step, unit] = type === 'number' ? [10, ''] : [1, type];
  const parse = (text: string): number =>
    unit === 'pt' ? parseLength(text) : evaluateExpression(text.replaceAll(/[%°]/g, ''));
  const input: HTMLInputElement = buildElement('input', {
    type: 'text',
    autocomplete: 'off',
    spellcheck: 'false',
    'aria-label': label,
    onchange() {
      const text = input.value.trim();
      if (!text) draft.change({ [key]: undefined });
      else if (auto && text.toLowerCase() === 'auto') draft.change({ [key]: null });
      else if (Number.isFinite(parse(text))) draft.change({ [key]: clamp(parse(text), min, max) });
      refresh();
    },
    onkeydown(event) {
      const steps = arrowSteps(event);
      if (!steps) return;
      event.preventDefault();
      const isTyped = input.value !== styleFieldText(field, draft.attrs[key]);
      const typed = isTyped ? parse(input.value) : undefined;
      const from = [typed, draft.attrs[key], draft.inherited[key], 0].find(isFiniteNumber)!;
      draft.change({ [key]: clamp(from + steps * step, min, max) });
    },
  });
  const refresh = (): void => {
    input.value = styleFieldText(field, draft.attrs[key]);
    input.placeholder = styleFieldText(field, draft.inherited[key]) || 'Not set';
  };
  return { els: [input], refresh };
}

export function selectControl(draft: StyleDraft, field: SelectStyleField): StyleControl {
  const { key, label, options } = field;
  return listControl(label, () => ({
    inherit: inheritLabel(styleFieldText(field, draft.inherited[key])),
    reset: () => draft.change({ [key]: undefined }),
    entries: withSetValue(options, draft.attrs[key]).map(({ value, label }) => ({
      label,
      isSet: () => draft.attrs[key] === value,
      choose: () => draft.change({ [key]: value }),
    })),
  }));
}

export function familyControl(draft: StyleDraft, { label }: StyleField): StyleControl {
  return listControl(label, () => ({
    inherit: inheritLabel(draft.inherited.fontFamily ?? ''),
    reset: () => draft.change({ fontFamily: undefined }),
    entries: withSetValue(
      fontList().map(({ family }) => ({ value: family, label: family })),
      draft.attrs.fontFamily,
    ).map(({ value, label }) => ({
      label,
      isSet: () => draft.attrs.fontFamily === value,
      choose: () => draft.change({ fontFamily: value }),
    })),
  }));
}

/**
 * Builds a list of the available weights and styles of the current family, or of common ones if there is
 * none.
 */
export function faceControl(draft: StyleDraft, { label }: StyleField): StyleControl {
  const current = () => ({ fontWeight: 400, fontStyle: 'normal', ...draft.inherited, ...draft.attrs });
  const isSet = () => draft.attrs.fontWeight !== undefined || draft.attrs.fontStyle !== undefined;
  return listControl(label, () => {
    const family = draft.attrs.fontFamily ?? draft.inherited.fontFamily;
    const faces = family ? familyFaces(family) : [...USUAL_FACES];
    const { fontWeight, fontStyle } = current();
    const isShown = ({ weight, style }: (typeof faces)[number]) =>
      weight === fontWeight && style === fontStyle;
    if (isSet() && !faces.some(isShown))
      faces.push({ weight: fontWeight, style: fontStyle as 'normal' | 'italic' });
    return {
      inherit: inheritLabel(faceText(draft.inherited)),
      reset: () => draft.change({ fontWeight: undefined, fontStyle: undefined }),
      entries: faces.map(face => ({
        label: faceStyleName(face.weight, face.style),
        isSet: () => isSet() && isShown(face),
        choose: () => draft.change({ fontWeight: face.weight, fontStyle: face.style }),
      })),
    };
  });
}

/** Builds a paint control: none, a color, or the current gradient of the style. */
export function paintControl(draft: StyleDraft, field: StyleField): StyleControl {
  const key = field.key as 'fill' | 'stroke';
  const colorOf = (paint: Paint | null | undefined) => (paint?.type === 'solid' ? paint.color : undefined);
  const setColor = (): void => draft.change({ [key]: { type: 'solid', color: well.value } });
  const well: HTMLInputElement = buildElement('input', {
    type: 'color',
    'aria-label': `${field.label} color`,
    oninput: setColor,
  });
  const list = listControl(field.label, () => {
    const paint = draft.attrs[key];
    const gradient = paint && paint.type !== 'solid' ? paint : null;
    return {
      inherit: inheritLabel(styleFieldText(field, draft.inherited[key], draft.doc)),
      reset: () => draft.change({ [key]: undefined }),
      entries: [
        { label: 'None', isSet: () => paint === null, choose: () => draft.change({ [key]: null }) },
        {
          label:
            paint?.type === 'solid' && paint.swatchId ? styleFieldText(field, paint, draft.doc) : 'Color',
          isSet: () => paint?.type === 'solid',
          choose: setColor,
        },
        ...(gradient ? [{ label: 'Gradient', isSet: () => true, choose: () => {} }] : []),
      ],
    };
  });
  return {
    els: [...list.els, well],
    refresh() {
      list.refresh();
      well.value = colorOf(draft.attrs[key]) ?? colorOf(draft.inherited[key]) ?? '#000000';
      well.disabled = draft.attrs[key]?.type !== 'solid';
    },
  };
}

/** Builds a drop-down list that is rebuilt on each refresh. The first option makes the value inherited. */
export function listControl(
  label: string,
  content: () => { inherit: string; reset(): void; entries: readonly Entry[] },
): StyleControl {
  let choices: (() => void)[] = [];
  let shown = '';
  const select: HTMLSelectElement = buildElement('select.select', {
    'aria-label': label,
    onchange: () => choices[select.selectedIndex]?.(),
  });
  return {
    els: [select],
    refresh() {
      const { inherit, reset, entries } = content();
      choices = [reset, ...entries.map(({ choose }) => choose)];
      const labels = [inherit, ...entries.map(({ label }) => label)];
      if (labels.join('\n') !== shown)
        select.replaceChildren(...labels.map(text => buildElement('option', text)));
      shown = labels.join('\n');
      select.selectedIndex = entries.findIndex(({ isSet }) => isSet()) + 1;
    },
  };
}

/** Returns the options, with the current value added if it is missing. */
function withSetValue<T extends string | boolean>(
  options: readonly { value: T; label: string }[],
  value: StyleValue,
): { value: T; label: string }[] {
  const missing = value !== undefined && !options.some(option => option.value === value);
  return missing ? [...options, { value: value as T, label: String(value) }] : [...options];
}
