/*
 * Builds the controls for character attributes and keeps them in step with the targeted text. Each
 * builder returns an element and a `refresh` method. The outer `refresh` reads the attributes once
 * and hands them down through the nested groups, where an attribute can be `MIXED`. User input
 * goes the other way: a commit writes one value, while a step computes a new value from each style
 * it is given. Font size, leading and kerning need builders of their own, since what they show
 * also depends on preferences, the paragraph or the caret.
 */
import { clamp } from '../../base/numbers';
import type { Mixed } from '../../core/document/paint-types';
import type { CharAttrs, ResolvedStyle } from '../../core/document/text-types';
import { DEFAULT_LANGUAGE, DOCUMENT_LANGUAGES } from '../../engines/type/hyphenation/languages';
import { fontHeightScale } from '../../engines/type/layout/measure-text';
import { automaticLeading } from '../../engines/type/layout/settings';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import {
  changeCharAttrs,
  FONT_SIZE_PRESETS,
  FONT_SIZE_RANGE,
  getCharAttrs,
  getCharStyles,
  getParaAttrs,
  setCharAttrs,
} from '../../type/attributes/type-attributes';
import { kerningAtCaret, setKerningAtCaret } from '../../type/editing/kerning';
import { stepFontSize, stepLeading } from '../../type/editing/key-actions';
import { ANTIALIAS_MODES, type Antialias, KERN_MODES } from '../attribute-choices';
import { currentAntialias, setAntialias } from '../commands/antialias';
import { type TypeNumberFieldOptions, type TypeValue, typeNumberField } from '../controls/type-number-field';
import { typeSelectRow } from '../controls/type-select';
import { commandToggles } from './command-toggles';
import { faceControl, familyControl } from './font-controls';
import type { TypeControl, TypeControls } from './type-control';
import './type-panels.css';
import '../panel-preferences';

const TRACKING_PRESETS = [-100, -75, -50, -25, -10, -5, 0, 5, 10, 25, 50, 75, 100, 200];
const KERNING_PRESETS = [0, -100, -75, -50, -25, -10, -5, 5, 10, 25, 50, 75, 100, 200];
const SCALE_PRESETS = [50, 75, 100, 125, 150, 200];
const ROTATION_PRESETS = [0, 15, 30, 45, 60, 90, 180, 270, -15, -30, -45, -90];

/** The space next to a character, in em. */
const AKI_OPTIONS = [
  { value: 0, label: 'None' },
  { value: 1 / 8, label: '1/8 em' },
  { value: 1 / 4, label: '1/4 em' },
  { value: 1 / 3, label: '1/3 em' },
  { value: 1 / 2, label: '1/2 em' },
  { value: 3 / 4, label: '3/4 em' },
  { value: 1, label: '1 em' },
];

/**
 * The values are those of the `fontSizeReference` preference. `as const` keeps them as literals,
 * from which the type below is derived.
 */
const FONT_HEIGHT_REFERENCES = [
  { value: 'em', label: 'Em Box' },
  { value: 'cap', label: 'Cap Height' },
  { value: 'x', label: 'x Height' },
  { value: 'icf', label: 'Ideographic Face (ICF)' },
] as const;
type FontHeightReference = (typeof FONT_HEIGHT_REFERENCES)[number]['value'];

/**
 * Each entry holds a command id, an icon name and a label, in the order that `commandToggles`
 * expects.
 */
const TOGGLES = [
  ['type.allCaps', 'case-upper', 'All Caps'],
  ['type.smallCaps', 'small-caps', 'Small Caps'],
  ['type.superscript', 'superscript', 'Superscript'],
  ['type.subscript', 'subscript', 'Subscript'],
  ['type.underline', 'underline', 'Underline'],
  ['type.strikethrough', 'strikethrough', 'Strikethrough'],
] as const;

/** Builds the character controls. With `compact`, only those for font, size and spacing. */
export function buildCharacterControls(app: App, { compact = false } = {}): TypeControls {
  const family = familyControl(app);
  const face = faceControl(app);
  const basic = pair(sizeControl(app), leadingControl(app), kerningControl(app), trackingControl(app));
  const options = compact ? [] : optionalControls(app);
  // In compact mode the row is not built at all, whereas `showFontHeightOptions` merely hides an
  // existing row on refresh.
  const reference = compact ? null : fontHeightControl(app);
  const controls = [family, face, ...(reference ? [reference] : []), basic, ...options];
  return {
    el: buildElement(
      'div.type-controls',
      controls.map(({ el }) => el),
    ),
    refresh() {
      const attrs = getCharAttrs(app);
      // Without attributes the controls keep what they last showed.
      if (attrs) for (const control of controls) control.refresh(attrs);
    },
  };
}

function optionalControls(app: App): TypeControl[] {
  const scales = pair(
    attributeField(app, 'verticalScale', 'Vertical Scale', {
      label: 'Vertical scale',
      iconName: 'vertical-scale',
      kind: 'percent',
      min: 1,
      max: 10000,
      presets: SCALE_PRESETS,
    }),
    attributeField(app, 'horizontalScale', 'Horizontal Scale', {
      label: 'Horizontal scale',
      iconName: 'horizontal-scale',
      kind: 'percent',
      min: 1,
      max: 10000,
      presets: SCALE_PRESETS,
    }),
    attributeField(app, 'baselineShift', 'Baseline Shift', {
      label: 'Baseline shift',
      iconName: 'baseline-shift',
      // Passed as a function, so that the field can read the current preference rather than the
      // one at build time.
      units: () => app.prefs.get('typeUnits'),
      min: -5000,
      max: 5000,
    }),
    attributeField(app, 'rotation', 'Character Rotation', {
      label: 'Character rotation',
      iconName: 'char-rotation',
      kind: 'angle',
      min: -360,
      max: 360,
      presets: ROTATION_PRESETS,
    }),
  );
  const toggles = commandToggles(app, 'Character options', TOGGLES);
  const all = [scales, eastAsianControls(app), toggles, languageControl(app), antialiasControl(app)];
  // Marks the outer elements only. The East Asian group also sets its own `hidden` state when
  // refreshed.
  for (const { el } of all) el.classList.add('type-optional');
  return all;
}

/** Arranges controls in two columns. */
function pair<Attrs>(...controls: readonly TypeControl<Attrs>[]): TypeControl<Attrs> {
  return {
    el: buildElement(
      'div.type-grid',
      controls.map(({ el }) => el),
    ),
    refresh(attrs) {
      for (const control of controls) control.refresh(attrs);
    },
  };
}

/**
 * The attributes whose type is a number, with or without `null`. This lets `attributeField` do
 * arithmetic on any key it accepts; a text attribute such as `language` is rejected at compile
 * time.
 */
type NumberKey = {
  [K in keyof CharAttrs]: CharAttrs[K] extends number | null ? K : never;
}[keyof CharAttrs];

/** Builds a field for an attribute. Changes in quick succession form one undo step. */
function attributeField(
  app: App,
  key: NumberKey,
  undoText: string,
  options: Omit<TypeNumberFieldOptions, 'onCommit'>,
): TypeControl {
  const onCommit = (value: TypeValue) =>
    setCharAttrs(app, { [key]: value }, { label: undoText, coalesce: `char-${key}` });
  const { min = -Infinity, max = Infinity } = options;
  // Steps from the value of each style instead of the displayed one, so mixed text keeps its
  // differences until a limit is reached. For example, a tsume of 98 stepped by 5 gives 103, which
  // is stored as 100.
  const onStep = (amount: number) =>
    changeCharAttrs(app, style => ({ [key]: clamp((style[key] ?? 0) + amount, min, max) }), {
      label: undoText,
      coalesce: `char-${key}`,
    });
  const field = typeNumberField(app, { ...options, onCommit, onStep });
  return { el: field.el, refresh: attrs => field.set(attrs[key]) };
}

/**
 * Builds the font size field. Depending on the user's setting, it measures the em or the height of certain
 * letters, which differs between fonts.
 */
function sizeControl(app: App): TypeControl {
  const [min, max] = FONT_SIZE_RANGE;
  const field = typeNumberField(app, {
    label: 'Font size',
    iconName: 'font-size',
    units: () => app.prefs.get('typeUnits'),
    presets: FONT_SIZE_PRESETS,
    onCommit(value) {
      const options = { label: 'Font Size', coalesce: 'char-size' };
      // Converts the entered height to a font size. With a letter height of 0.7 per unit of size,
      // an entry of 35 gives 35 / 0.7 = 50. The limits apply to the resulting font size, not to
      // the entry.
      const sizeOf = (style: ResolvedStyle) => clamp(Number(value) / fontHeightFactor(app, style), min, max);
      // The set drops duplicate sizes. If one remains, a single value fits the whole target; if
      // fonts or scales call for different sizes, each style has to get its own.
      const [fontSize, ...others] = new Set(getCharStyles(app).map(sizeOf));
      if (others.length) changeCharAttrs(app, style => ({ fontSize: sizeOf(style) }), options);
      else setCharAttrs(app, { fontSize }, options);
    },
    onStep: amount => stepFontSize(app, amount),
  });
  return {
    el: field.el,
    // In letter mode the attributes are not enough, because ranges of equal font size can differ
    // in letter height, and ranges of different size can share one.
    refresh: ({ fontSize }) => field.set(isByLetters(app) ? letterHeight(app) : fontSize),
  };
}

/** Returns the common letter height of all ranges, which can have different fonts, or `MIXED`. */
function letterHeight(app: App): number | Mixed {
  const heights = getCharStyles(app).map(style => style.fontSize * fontHeightFactor(app, style));
  // Compares with a tolerance, since the products carry rounding errors. Heights of 10 and 10.0004
  // count as equal and show as 10.
  return heights.every(height => Math.abs(height - heights[0]) < 1e-3) ? heights[0] : MIXED;
}

/**
 * Needs both preferences. While the reference row is hidden, a reference chosen earlier has no
 * effect and sizes are measured by the em.
 */
const isByLetters = ({ prefs }: App): boolean =>
  prefs.get('showFontHeightOptions') && prefs.get('fontSizeReference') !== 'em';

/** Returns the letter height for a font size of 1. Includes the vertical scale. */
function fontHeightFactor(app: App, style: ResolvedStyle): number {
  if (!isByLetters(app)) return 1;
  const scale = fontHeightScale(style, app.prefs.get('fontSizeReference'));
  // A scale of 0.7 at a vertical scale of 200 gives 0.7 * 200 / 100 = 1.4. The fallback to 1
  // replaces zero and `NaN`, because `sizeControl` divides by this factor.
  return (scale * (style.verticalScale ?? 100)) / 100 || 1;
}

function leadingControl(app: App): TypeControl {
  const field = typeNumberField(app, {
    label: 'Leading',
    iconName: 'leading',
    units: () => app.prefs.get('typeUnits'),
    auto: true,
    min: 0,
    max: 5000,
    presets: [null, ...FONT_SIZE_PRESETS],
    // `null` stands for automatic leading and is stored as such, so the leading can go on
    // following the font size.
    onCommit: leading =>
      setCharAttrs(
        app,
        { leading: leading as number | null },
        { label: 'Leading', coalesce: 'char-leading' },
      ),
    onStep: amount => stepLeading(app, amount),
  });
  return {
    el: field.el,
    refresh({ leading, fontSize }) {
      const justification = getParaAttrs(app)?.justification ?? null;
      // Automatic leading is computed from the font size and the justification settings. If either
      // is mixed there is no single result, so no `autoValue` is passed.
      const isMixed = fontSize === MIXED || justification === MIXED;
      field.set(leading, isMixed ? {} : { autoValue: automaticLeading({ justification }, fontSize) });
    },
  };
}

/** Builds the kerning field. Keywords choose an automatic method, numbers add manual kerning. */
function kerningControl(app: App): TypeControl {
  const options = { label: 'Kerning', coalesce: 'char-kerning' };
  const field = typeNumberField(app, {
    label: 'Kerning (between the characters at the insertion point)',
    iconName: 'kerning',
    kind: 'number',
    words: KERN_MODES,
    min: -1000,
    max: 10000,
    step: 10,
    presets: [...KERN_MODES.map(({ value }) => value), '-', ...KERNING_PRESETS],
    onCommit(value) {
      // A keyword also clears the manual kerning. Otherwise `refresh` would go on showing the old
      // number instead of the chosen method.
      if (typeof value !== 'number')
        setCharAttrs(app, { kernMode: value as CharAttrs['kernMode'], kerning: 0 }, options);
      else if (!setKerningAtCaret(app, value)) setCharAttrs(app, { kerning: value }, options);
    },
    onStep: amount => changeCharAttrs(app, ({ kerning }) => ({ kerning: kerning + amount }), options),
  });
  return {
    el: field.el,
    refresh(attrs) {
      // A kerning of 0 is falsy, so the field then shows the automatic method. The pair at the
      // caret takes precedence, and `??` lets its 0 count as a value instead of falling back to
      // the attributes.
      field.set((kerningAtCaret(app) ?? attrs.kerning) || attrs.kernMode);
    },
  };
}

function trackingControl(app: App): TypeControl {
  return attributeField(app, 'tracking', 'Tracking', {
    label: 'Tracking',
    iconName: 'tracking',
    kind: 'number',
    min: -1000,
    max: 10000,
    step: 10,
    presets: TRACKING_PRESETS,
  });
}

function fontHeightControl(app: App): TypeControl {
  const row = typeSelectRow('font-height', 'Font height reference', FONT_HEIGHT_REFERENCES, value => {
    app.prefs.set('fontSizeReference', value as FontHeightReference);
    // The preference changes no text, but the font size field now measures something else and has
    // to be refreshed.
    app.dock.update();
  });
  row.el.classList.add('type-optional');
  return {
    el: row.el,
    refresh() {
      // Reads preferences only, so the attributes passed by the caller are ignored.
      row.el.hidden = !app.prefs.get('showFontHeightOptions');
      row.set(app.prefs.get('fontSizeReference'));
    },
  };
}

function eastAsianControls(app: App): TypeControl {
  const tsume = attributeField(app, 'tsume', 'Tsume', {
    label: 'Tsume (tighten the space beside characters)',
    iconName: 'tsume',
    kind: 'percent',
    min: 0,
    max: 100,
    step: 5,
    presets: [0, 10, 25, 50, 75, 100],
  });
  const aki = (key: 'akiBefore' | 'akiAfter', iconName: string, label: string): TypeControl => {
    // The select reports its choice in a form that needs `Number`, as the attribute stores a
    // fraction of an em.
    const row = typeSelectRow(iconName, label, AKI_OPTIONS, value =>
      setCharAttrs(app, { [key]: Number(value) }, { label: 'Aki' }),
    );
    return { el: row.el, refresh: attrs => row.set(attrs[key]) };
  };
  const all = pair(
    tsume,
    aki('akiBefore', 'aki-before', 'Aki (space before the characters)'),
    aki('akiAfter', 'aki-after', 'Aki (space after the characters)'),
  );
  return {
    el: all.el,
    refresh(attrs) {
      all.el.hidden = !app.prefs.get('showEastAsianOptions');
      // Refreshes the fields even while hidden, so they are current when the group is shown again.
      all.refresh(attrs);
    },
  };
}

function languageControl(app: App): TypeControl {
  // A new array for this control, because `refresh` can append to it without touching
  // `DOCUMENT_LANGUAGES`.
  const languages = DOCUMENT_LANGUAGES.map(({ code, label }) => ({ value: code, label }));
  const row = typeSelectRow('text-language', 'Language', languages, language =>
    setCharAttrs(app, { language }, { label: 'Language' }),
  );
  return {
    el: row.el,
    refresh({ language }) {
      const code = language || DEFAULT_LANGUAGE;
      // Text can carry a language that the list lacks. Its code is added as its own label, since
      // the select would otherwise have no matching option. The entry stays, so each code is added
      // once.
      if (code !== MIXED && !languages.some(({ value }) => value === code)) {
        languages.push({ value: code, label: code });
        row.setOptions(languages);
      }
      row.set(code);
    },
  };
}

function antialiasControl(app: App): TypeControl {
  const row = typeSelectRow('antialias', 'Anti-aliasing', ANTIALIAS_MODES, mode =>
    setAntialias(app, mode as Antialias),
  );
  // The mode is read through `currentAntialias`, not from the character attributes.
  return { el: row.el, refresh: () => row.set(currentAntialias(app)) };
}
