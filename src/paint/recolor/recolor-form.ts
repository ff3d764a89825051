import { pluralCount } from '../../base/plural-count';
import {
  colorMapper,
  type HsbShift,
  isPreservedColor,
  type PreservedColors,
  randomSaturationBrightness,
} from '../../engines/color/palettes/color-changes';
import { HARMONY_RULES } from '../../engines/color/palettes/harmonies';
import {
  type ColorCount,
  type ColorMap,
  harmonyRecolorMap,
  nearestColorMap,
  reduceColorsMap,
} from '../../engines/color/palettes/recolor-maps';
import { isHexColor } from '../../engines/paint/color';
import { buildElement } from '../../shell/ui/build-element';
import type { AnswerField, FormField } from '../../shell/ui/dialog-types';
import { headedGroup } from '../../shell/ui/form-dialog';
import { fieldControl } from '../../shell/ui/form-fields';
import { smallButton } from '../../shell/ui/small-controls';
import type { ColorSet } from '../libraries/color-sets';
import { colorRows } from './color-rows';
import './recolor-form.css';

/** The current state of the dialog. */
export interface RecolorValues {
  change: (hex: string) => string;
  /** The new colors of spot inks, by their lowercase colors. */
  inks: ReadonlyMap<string, string>;
  preview: boolean;
  /** For a color group: also recolor the selected artwork. */
  art: boolean;
  /** For a color group: create a recolored copy instead of changing the group. */
  asNew: boolean;
}

/** The state of the dialog as plain data, as stored in actions. */
export interface RecolorAnswer extends PreservedColors, HsbShift {
  /** Pairs of an original color and its replacement. */
  colors: readonly (readonly [color: string, next: string])[];
  /** The same for spot inks. */
  inks: readonly (readonly [color: string, next: string])[];
  preview: boolean;
  art: boolean;
  asNew: boolean;
}

export interface RecolorFormOptions {
  colors: readonly ColorCount[];
  /** The colors of spot inks. They only change if the user chooses new ones for them. */
  inks?: readonly ColorCount[];
  /** The initial new colors, by the lowercase colors that they replace. */
  map?: ReadonlyMap<string, string>;
  sets: readonly ColorSet[];
  /** The edited color group. */
  group?: { name: string; canRecolorArt: boolean };
  onChange(values: RecolorValues): void;
}

export function recoloringOf(answer: RecolorAnswer): RecolorValues {
  const { colors, inks, preview, art, asNew } = answer;
  const mapped = colorMapper(new Map(colors), answer);
  const change = (color: string) => (isPreservedColor(color, answer) ? color : mapped(color));
  return { change, inks: new Map(inks), preview, art, asNew };
}

/** The fields of the dialog's answer with their initial values. */
export function recolorAnswerFields({ map = new Map() }: Pick<RecolorFormOptions, 'map'>): AnswerField[] {
  const check = (key: string, label: string, value = false) =>
    ({ key, label, type: 'checkbox', value }) as const;
  const shift = (key: string, label: string, reach: number) =>
    ({ key, label, type: 'number', min: -reach, max: reach }) as const;
  const areColors = (pair: unknown) =>
    Array.isArray(pair) && pair.length === 2 && pair.every(color => isHexColor(String(color)));
  const accepts = (value: unknown) => Array.isArray(value) && value.every(areColors);
  return [
    { key: 'colors', label: 'New Colors', value: [...map], accepts },
    { key: 'inks', label: 'New Spot Inks', value: [], accepts },
    check('white', 'White'),
    check('black', 'Black'),
    check('grays', 'Grays'),
    shift('h', 'Hue Shift', 180),
    shift('s', 'Saturation', 100),
    shift('b', 'Brightness', 100),
    check('art', 'Recolor Art'),
    check('asNew', 'Save as a New Color Group'),
    check('preview', 'Preview', true),
  ];
}

const COUNTS = [1, 2, 3, 4, 5, 6, 8];

/** The content of the Recolor dialog. */
export function recolorForm({ colors, inks = [], map, sets, group, onChange }: RecolorFormOptions) {
  const chosen: ColorMap = new Map(map);
  const chosenInks: ColorMap = new Map();
  const changed = (): void => onChange(recoloringOf(answer()));

  const check = (label: string, value: boolean) => fieldControl({ type: 'checkbox', label, value }, 'pt');
  const slider = (label: string, type: FormField['type'], reach: number) =>
    fieldControl(
      { type, label, value: 0, min: -reach, max: reach, slider: [-reach, reach], sliderStep: 1 },
      'pt',
    );
  const kept = {
    white: check('White', false),
    black: check('Black', false),
    grays: check('Grays', false),
  };
  const shifts = {
    h: slider('Hue Shift', 'angle', 180),
    s: slider('Saturation', 'percent', 100),
    b: slider('Brightness', 'percent', 100),
  };
  const art = check('Recolor Art', false);
  (art.input as HTMLInputElement).disabled = !group?.canRecolorArt;
  const asNew = check('Save as a New Color Group', false);
  const preview = check('Preview', true);

  const preserved = (): PreservedColors => ({
    white: !!kept.white.get(),
    black: !!kept.black.get(),
    grays: !!kept.grays.get(),
  });
  const isPreserved = (color: string): boolean => isPreservedColor(color, preserved());
  const answer = (): RecolorAnswer => {
    const shift = (control: typeof shifts.h) => (Number.isFinite(control.get()) ? Number(control.get()) : 0);
    return {
      colors: [...chosen],
      inks: [...chosenInks],
      ...preserved(),
      h: shift(shifts.h),
      s: shift(shifts.s),
      b: shift(shifts.b),
      preview: !!preview.get(),
      art: !!art.get(),
      asNew: !!asNew.get(),
    };
  };

  const rows = colorRows({ colors, chosen, isPreserved, onChoose: changed });
  const inkRows = colorRows({
    colors: inks,
    kind: 'spot ink ',
    chosen: chosenInks,
    isPreserved: () => false,
    onChoose: changed,
  });
  /** Sets the new color of each color that isn't preserved. */
  const assign = (next: (color: string, index: number) => string): void => {
    colors.forEach(({ color }, i) => {
      if (!isPreserved(color)) chosen.set(color, next(color, i));
    });
    rows.refresh();
    changed();
  };
  const current = (color: string): string => chosen.get(color) ?? color;
  const shuffle = (): void => {
    const order = shuffled(colors.flatMap(({ color }) => (isPreserved(color) ? [] : current(color))));
    assign(() => order.pop()!);
  };

  const choice = buildElement(
    'select',
    {
      'aria-label': 'Set new colors from',
      onchange: event => {
        event.stopPropagation();
        const [kind, id = ''] = choice.value.split(':');
        choice.selectedIndex = 0;
        // Preserved colors don't affect the new colors of the others.
        const free = colors.filter(({ color }) => !isPreserved(color));
        const found = mapFrom(kind, id, free, sets);
        if (found) assign(color => found.get(color) ?? color);
      },
    },
    buildElement('option', { value: '' }, 'Choose...'),
    optionGroup(
      'Number of colors',
      COUNTS.filter(count => count < colors.length).map(count => [
        `reduce:${count}`,
        pluralCount(count, 'color'),
      ]),
    ),
    optionGroup(
      'Harmony',
      HARMONY_RULES.map(({ id, label }) => [`harmony:${id}`, label]),
    ),
    optionGroup(
      'Library',
      sets.map(({ id, name }) => [`library:${id}`, name]),
    ),
  );

  const line = (label: string, ...controls: HTMLElement[]) =>
    buildElement(
      'div.form-row',
      buildElement('span.form-label', label),
      buildElement('div.form-control', controls),
    );
  const adjustAll = headedGroup('Adjust All');
  adjustAll.append(...Object.values(shifts).map(({ el }) => el));
  const keep = buildElement(
    'div.form-checks',
    Object.values(kept).map(({ el }) => el),
  );
  keep.addEventListener('change', () => {
    for (const { color } of colors) if (isPreserved(color)) chosen.delete(color);
    rows.refresh();
  });
  const el = buildElement(
    'div.dialog-form.recolor-form',
    buildElement(
      'div.form-rows',
      group && line('Color Group', buildElement('strong', group.name)),
      buildElement(
        'div.recolor-colors',
        buildElement(
          'div.recolor-header',
          buildElement('span', 'Current Colors'),
          buildElement('span', 'New'),
        ),
        colors.length > 0 && rows.el,
        inks.length > 0 && [buildElement('div.recolor-header', 'Spot Inks'), inkRows.el],
      ),
      line('Set new colors from', choice),
      line('Preserve', keep),
      adjustAll,
      buildElement(
        'div.recolor-random',
        smallButton('Randomly Change Color Order', shuffle),
        smallButton('Randomly Change Saturation and Brightness', () =>
          assign(color => randomSaturationBrightness(current(color))),
        ),
      ),
      group && buildElement('div.form-checks', art.el, asNew.el),
    ),
  );
  el.addEventListener('input', changed);
  el.addEventListener('change', changed);
  preview.el.addEventListener('change', changed);
  return { el, preview: preview.el, answer };
}

function mapFrom(
  kind: string,
  id: string,
  colors: readonly ColorCount[],
  sets: readonly ColorSet[],
): ColorMap | null {
  if (kind === 'reduce') return reduceColorsMap(colors, Number(id));
  if (kind === 'harmony') return harmonyRecolorMap(colors, id);
  const set = kind === 'library' && sets.find(each => each.id === id);
  return set ? nearestColorMap(colors, set.colors) : null;
}

function optionGroup(label: string, options: readonly (readonly [value: string, label: string])[]) {
  return (
    options.length > 0 &&
    buildElement(
      'optgroup',
      { label },
      options.map(([value, text]) => buildElement('option', { value }, text)),
    )
  );
}

/** Returns the items in random order. */
function shuffled<T>(items: readonly T[]): T[] {
  const order = [...items];
  for (let i = order.length - 1; i > 0; i--) {
    const k = Math.floor(Math.random() * (i + 1));
    [order[i], order[k]] = [order[k]!, order[i]!];
  }
  return order;
}
