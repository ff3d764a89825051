/*
 * Builds the OpenType controls of a type panel and keeps them in line with the targeted text. A
 * refresh reads the text's attributes, looks up the feature tags of its font and hands both to
 * each control, which updates its element and returns the names of selected features that the font
 * lacks. These names end up in a note below the controls. User input takes the other direction and
 * is written with `setCharAttrs`; the handlers don't refresh the controls themselves.
 */
import type { CharAttrs } from '../../core/document/text-types';
import { parsedFontFor } from '../../engines/type/fonts/read-fonts';
import { MIXED, type MixedStyle } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { type SelectField, selectField } from '../../shell/ui/small-controls';
import { getCharAttrs, setCharAttrs } from '../../type/attributes/type-attributes';
import type { Choice } from '../attribute-choices';
import { ownFace } from '../fonts/own-face';
import type { TypeControls } from '../panels/type-control';
import {
  type FeatureTags,
  FIGURE_OPTIONS,
  OPENTYPE_TOGGLES,
  type OpenTypeToggle,
  POSITION_OPTIONS,
  STYLISTIC_SETS,
  supportsFigureStyle,
  supportsPosition,
  supportsStylisticSet,
  supportsToggle,
  withStylisticSet,
} from './opentype-choices';
import './opentype-panel.css';

/** A control for OpenType features. `refresh` returns the selected features that the font lacks. */
interface FeatureControl {
  el: HTMLElement;
  /**
   * With null tags, support is assumed, so nothing is reported as missing while a font is loading.
   */
  refresh(attrs: MixedStyle, tags: FeatureTags): string[];
}

/** Builds the controls for all OpenType features, with a note about selected features that the font lacks. */
export function buildOpenTypeControls(app: App): TypeControls {
  const choices = [figureControl(app), positionControl(app)];
  const features = [...OPENTYPE_TOGGLES.map(toggle => toggleButton(app, toggle)), stylisticSetsButton(app)];
  const note = buildElement('p.panel-note', { role: 'status' });
  // This order is also the order of the names in the note.
  const all = [...choices, ...features];
  return {
    el: buildElement(
      'div.type-controls',
      choices.map(({ el }) => el),
      buildElement(
        'div.opentype-toggles',
        { role: 'group', 'aria-label': 'OpenType features' },
        features.map(({ el }) => el),
      ),
      note,
    ),
    refresh() {
      const attrs = getCharAttrs(app);
      if (!attrs) return;
      const tags = tagsOfText(attrs);
      const missing = all.flatMap(control => control.refresh(attrs, tags));
      const family = attrs.fontFamily === MIXED ? 'This font' : attrs.fontFamily;
      // Missing features take precedence over the general message. An empty tag set means that the
      // font is known to have no features; null tags leave the note empty.
      const text = missing.length
        ? `${family} has no ${missing.join(', ')}.`
        : tags?.size === 0
          ? `${family} has no OpenType substitutions.`
          : '';
      // The note is a live region, so writing the same text again could make screen readers repeat
      // it.
      if (note.textContent !== text) note.textContent = text;
    },
  };
}

/**
 * Returns the feature tags of a text's font, or null while it is loading or if the text has several fonts.
 */
export function tagsOfText({ fontFamily, fontWeight, fontStyle }: MixedStyle): FeatureTags {
  if (fontFamily === MIXED) return null;
  // Text of mixed weight or style is judged by the regular weight or the normal style of its
  // family.
  const font = parsedFontFor({
    fontFamily,
    fontWeight: fontWeight === MIXED ? 400 : fontWeight,
    fontStyle: fontStyle === MIXED ? 'normal' : fontStyle,
  });
  // A font without a GSUB table gives an empty set, which must stay distinct from the null of an
  // unknown font.
  return font && new Set(font.tables.gsub?.features.map(({ tag }) => tag));
}

/**
 * Mixed sets count as none, so picking set 3 in such a text stores just `[3]` instead of adding to
 * what each part had.
 */
export function chosenSets({ stylisticSets }: MixedStyle): readonly number[] {
  return stylisticSets === MIXED ? [] : (stylisticSets ?? []);
}

export function stylisticSetEntry(
  app: App,
  sets: readonly number[],
  set: number,
): Extract<MenuSpec, { run: unknown }> {
  // Toggles against the sets passed in when the entry was made: with 1 and 3 chosen, running the
  // entry for 3 stores `[1]`.
  const run = () =>
    setCharAttrs(app, { stylisticSets: withStylisticSet([...sets], set) }, { label: 'Stylistic Sets' });
  return { label: `Stylistic Set ${set}`, checked: sets.includes(set), run };
}

function figureControl(app: App): FeatureControl {
  const field = selectField('Figure style', FIGURE_OPTIONS, null, value =>
    setCharAttrs(app, { figures: value as CharAttrs['figures'] }, { label: 'Figure Style' }),
  );
  return choiceRow('Figure', field, FIGURE_OPTIONS, supportsFigureStyle, {
    of: ({ figures }) => figures,
    missing: 'the figure style',
  });
}

function positionControl(app: App): FeatureControl {
  const field = selectField('Position', POSITION_OPTIONS, null, value =>
    setCharAttrs(
      app,
      { otPosition: value as CharAttrs['otPosition'] },
      {
        label: 'OpenType Position',
      },
    ),
  );
  return choiceRow('Position', field, POSITION_OPTIONS, supportsPosition, {
    of: ({ otPosition }) => otPosition,
    missing: 'the position',
  });
}

/**
 * Builds a labeled select whose options are disabled if the font lacks them. `of` picks the
 * attribute to show, and `missing` is its name in the note.
 */
function choiceRow<Value extends string>(
  caption: string,
  field: SelectField,
  options: readonly Choice<Value>[],
  supports: (tags: FeatureTags, value: Value) => boolean,
  { of, missing }: { of(attrs: MixedStyle): Value | typeof MIXED | undefined; missing: string },
): FeatureControl {
  // Lets the field show mixed values, but users can't choose it, so its empty value isn't written
  // to text.
  const mixed = buildElement('option', { value: '', hidden: true, disabled: true }, 'Mixed');
  field.el.prepend(mixed);
  return {
    el: buildElement('label.opentype-choice', buildElement('span', caption), field.el),
    refresh(attrs, tags) {
      // An attribute that isn't set counts as the first option, so the default has to come first
      // in `options`.
      const value = of(attrs) ?? options[0].value;
      field.set(value === MIXED ? '' : value);
      options.forEach((option, i) => {
        // The index is one higher because the Mixed option was put in front.
        field.el.options[i + 1].disabled = !supports(tags, option.value);
      });
      // An unsupported value stays selected in the field although its option is disabled, and the
      // note explains it.
      return value === MIXED || supports(tags, value) ? [] : [missing];
    },
  };
}

/** Builds a button that shows sample text with the feature turned on. */
function toggleButton(app: App, toggle: OpenTypeToggle): FeatureControl {
  const { key, label, sample, tags: own, byDefault } = toggle;
  const text = buildElement('span', { 'aria-hidden': 'true' }, sample);
  // The sample shows the feature even while it is off in the text. Contextual alternates turn on
  // two tags: `"calt" 1, "clig" 1`.
  text.style.fontFeatureSettings = own.map(tag => `"${tag}" 1`).join(', ');
  const el = buildElement(
    'button.opentype-toggle',
    {
      type: 'button',
      'aria-label': label,
      onclick: () => {
        // Read at the time of the click. An unset attribute counts as its default, so the first
        // click stores false for standard ligatures but true for swash.
        const value = getCharAttrs(app)?.[key] ?? byDefault;
        // Mixed values are reset to the default.
        setCharAttrs(app, { [key]: value === MIXED ? byDefault : !value }, { label });
      },
    },
    text,
  );
  return {
    el,
    refresh(attrs, tags) {
      const value = attrs[key] ?? byDefault;
      const offered = supportsToggle(tags, toggle);
      showPressed(el, value, offered);
      el.dataset.tip = offered ? label : `${label} (not in this font)`;
      text.style.fontFamily = ownFace(attrs.fontFamily === MIXED ? '' : attrs.fontFamily);
      // Features that are on by default aren't reported, since the user didn't have to select
      // them.
      return offered || !value || byDefault ? [] : [label];
    },
  };
}

function stylisticSetsButton(app: App): FeatureControl {
  const el: HTMLButtonElement = buildElement(
    'button.opentype-toggle',
    {
      type: 'button',
      'aria-label': 'Stylistic Sets',
      'aria-haspopup': 'menu',
      'data-tip': 'Stylistic Sets',
      // The entries are built on each click, so they match the current text and font. `entries` is
      // declared further down, which works because no click can arrive before this function has
      // finished.
      onclick: () => app.showMenuAt(el, entries(), 'Stylistic Sets'),
    },
    buildElement('span', { 'aria-hidden': 'true' }, 'ss'),
    icon('chevron-down', 12),
  );
  const entries = (): MenuSpec[] => {
    const attrs = getCharAttrs(app);
    if (!attrs) return [];
    const [tags, sets] = [tagsOfText(attrs), chosenSets(attrs)];
    // While the tags are unknown, all 20 sets are offered.
    const offered = STYLISTIC_SETS.filter(set => supportsStylisticSet(tags, set));
    const clear = () => setCharAttrs(app, { stylisticSets: null }, { label: 'Stylistic Sets' });
    // Chosen sets that the font lacks have no entry of their own. The Clear entry can still remove
    // them, even if the font has no sets at all.
    return [
      ...(offered.length
        ? offered.map(set => stylisticSetEntry(app, sets, set))
        : [{ label: 'This font has no stylistic sets', enabled: false, run: () => {} }]),
      ...(attrs.stylisticSets ? ['-', { label: 'Clear Stylistic Sets', run: clear }] : []),
    ];
  };
  return {
    el,
    refresh(attrs, tags) {
      const sets = chosenSets(attrs);
      const offered = STYLISTIC_SETS.some(set => supportsStylisticSet(tags, set));
      showPressed(el, attrs.stylisticSets === MIXED ? MIXED : sets.length > 0, offered);
      // Sets are reported one by one: with 2 and 5 chosen and only `ss02` in the font, the note
      // names Stylistic Set 5.
      return sets.filter(set => !supportsStylisticSet(tags, set)).map(set => `Stylistic Set ${set}`);
    },
  };
}

function showPressed(el: HTMLElement, value: boolean | typeof MIXED, offered: boolean): void {
  // The attribute knows `true`, `false` and `mixed`, so MIXED has to read as the last of these
  // when turned into a string.
  el.ariaPressed = String(value);
  // Only marks the button. It isn't disabled, so a selected feature can still be turned off in a
  // font that lacks it.
  el.classList.toggle('not-offered', !offered);
}
