/*
 * Builds the three sections of the Document Setup dialog, each with an element, a check and a
 * reader. The controls hold the entered values until the dialog calls `read`, and nothing here
 * writes to the document. Number fields are checked together with their limits by `firstMistake`,
 * whose result names the field to focus. The small helpers at the end give the sections a common
 * layout.
 */
import type { RootRecord } from '../../core/document/node';
import { evaluateExpression } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import {
  DOUBLE_QUOTE_PAIRS,
  QUOTE_STYLES,
  SINGLE_QUOTE_PAIRS,
  TYPE_OPTIONS_RANGES,
  typeOptionsOf,
} from '../../engines/type/layout/type-options';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { headedGroup } from '../../shell/ui/form-dialog';
import { type NumericText, numericText } from '../../shell/ui/numeric-text';
import { type SelectField, selectField } from '../../shell/ui/small-controls';
import { normalizeBleed } from '../format/bleed';
import { bleedFields } from '../new-document/bleed-fields';
import { convertLengths, lengthInput, textInput } from '../new-document/length-input';
import { DOCUMENT_LIMITS, SIDES, UNIT_OPTIONS } from '../new-document/new-document-settings';
import type { DocumentSetup } from './document-setup-patch';
import { GRID_COLORS, GRID_SIZES, transparencyGridOf } from './transparency-grid';

/** A section of the Document Setup dialog. */
export interface SetupSection {
  el: HTMLElement;
  /** Returns the first invalid value. */
  mistake(): { message: string; input: HTMLInputElement } | null;
  /**
   * Returns the current values of the controls, edited or not. The dialog also calls it before the
   * user has done anything.
   */
  read(): DocumentSetup;
}

/** A numeric text field with limits. A value that wasn't edited is always valid. */
interface BoundedText {
  input: HTMLInputElement;
  text: NumericText;
  /**
   * Both limits are inclusive, and in the unit that `text.read()` returns: points for lengths,
   * percent for type options.
   */
  min: number;
  max: number;
  message: string;
}

function firstMistake(fields: readonly BoundedText[]): ReturnType<SetupSection['mistake']> {
  // An unedited value passes even outside the limits, so a document with an unusual size can still
  // have its other settings changed. A reading of NaN fails both comparisons and counts as a
  // mistake.
  const isSound = ({ text, min, max }: BoundedText) =>
    !text.edited() || (text.read() >= min && text.read() <= max);
  return fields.find(field => !isSound(field)) ?? null;
}

/** Units, bleed, and the size of one artboard. */
export function measureSection(
  { doc, activeArtboard }: Editor,
  editArtboards: HTMLButtonElement | null,
): SetupSection {
  const { root, artboards } = doc;
  const { minSize, maxSize, maxBleed } = DOCUMENT_LIMITS;
  // The fields get this as a function, `() => unit`, so they follow a later choice of another
  // unit.
  let unit = root.units || 'pt';
  let chosen = activeArtboard;

  const bleed = bleedFields(() => unit, { suffix: true });
  bleed.show(normalizeBleed(root.bleed));
  const side = (label: string) => lengthInput(label, () => unit, { suffix: true });
  const [width, height] = [side('Width'), side('Height')];
  // Switching the artboard replaces the texts of both fields with its size. The dialog thus
  // resizes one artboard at a time, the one chosen last.
  const choose = (index: number): void => {
    chosen = index;
    width.text.show(artboards[index].w);
    height.text.show(artboards[index].h);
  };
  choose(chosen);
  // The unit changes inside the callback, so `convertLengths` can deal with the fields both before
  // and after the switch.
  const units = selectField('Units', UNIT_OPTIONS, unit, next =>
    convertLengths([...Object.values(bleed.sides), width, height], () => {
      unit = next;
    }),
  );
  const boards = selectField(
    'Artboard',
    artboards.map(({ name }, i) => ({ value: i, label: `${i + 1}  ${name || `Artboard ${i + 1}`}` })),
    chosen,
    index => choose(Number(index)),
  );
  const images = checkbox('Show Images in Outline Mode', root.showImagesInOutline);

  const size = { min: minSize, max: maxSize };
  const between = `must be between ${minSize} and ${maxSize} pt.`;
  return {
    el: column(
      group('General', row('Units', units.el), bleed.el),
      group(
        'Artboard Size',
        artboards.length > 1 && row('Artboard', boards.el),
        row('Width', width.input),
        row('Height', height.input),
        editArtboards && row('', editArtboards),
        images.el,
      ),
    ),
    // The order decides which mistake is reported first: the sides of the bleed, then the width,
    // then the height.
    mistake: () =>
      firstMistake([
        ...SIDES.map(each => ({
          ...bleed.sides[each],
          min: 0,
          max: maxBleed,
          message: `Bleed must be between 0 and ${maxBleed} pt.`,
        })),
        { ...width, ...size, message: `Width ${between}` },
        { ...height, ...size, message: `Height ${between}` },
      ]),
    // The artboard is looked up by its id, so its index fits the present list: if the third one
    // was chosen and the first is gone, the result is 1, not 2. If the chosen one itself is gone,
    // the result is -1, and `documentSetupPatch` leaves the sizes alone.
    read: () => ({
      units: unit,
      bleed: Object.fromEntries(
        SIDES.map(each => [each, bleed.sides[each].text.read()]),
      ) as unknown as DocumentSetup['bleed'],
      // Collaborators may have changed the artboards meanwhile.
      artboard: doc.artboards.findIndex(({ id }) => id === artboards[chosen].id),
      width: width.text.read(),
      height: height.text.read(),
      showImagesInOutline: images.input.checked,
    }),
  };
}

/** How transparency is shown, and the paper color. */
export function transparencySection(root: RootRecord): SetupSection {
  const grid = transparencyGridOf(root);
  const size = selectField('Grid Size', GRID_SIZES, grid.size);
  // Uses `colors` from below, which works because the callback runs only after a choice. A preset
  // without a pair of colors leaves the inputs as they are.
  const preset = selectField('Grid Colors', GRID_COLORS, grid.preset, name => {
    const pair = GRID_COLORS.find(({ value }) => value === name)?.colors;
    for (const [i, color] of pair?.entries() ?? []) colors[i].value = color;
  });
  const colors = [grid.color1, grid.color2].map((value, i) =>
    buildElement('input', {
      type: 'color',
      value,
      'aria-label': `Grid color ${i + 1}`,
      // Runs only for the user's own edits. Setting `value` from a script, as the preset does,
      // fires no input event, so a chosen preset isn't turned into a custom one.
      oninput: () => preset.set('custom'),
    }),
  );
  const paper = checkbox('Simulate Colored Paper', grid.simulatePaper);
  return {
    el: group('Transparency', row('Grid Size', size.el), row('Grid Colors', preset.el, colors), paper.el),
    // Lists, color inputs and a checkbox take no free text, so there is nothing to check.
    mistake: () => null,
    read: () => ({
      transparencyGrid: {
        size: Number(size.el.value),
        preset: preset.el.value,
        color1: colors[0].value,
        color2: colors[1].value,
        simulatePaper: paper.input.checked,
      },
    }),
  };
}

type PercentKey = keyof typeof TYPE_OPTIONS_RANGES;

/** Quotation marks, and the size and position of superscript, subscript, and small caps. */
export function typeSection(root: RootRecord): SetupSection {
  const options = typeOptionsOf(root);
  const double = quoteField('Double Quotes', 'double', options.double, DOUBLE_QUOTE_PAIRS);
  const single = quoteField('Single Quotes', 'single', options.single, SINGLE_QUOTE_PAIRS);
  // A language only fills in its pairs of quotes. The user can still pick others afterwards, since
  // `read` takes the language and both pairs from their own fields.
  const language = selectField('Language', QUOTE_STYLES, options.language, name => {
    const style = QUOTE_STYLES.find(({ value }) => value === name);
    double.set(style?.double);
    single.set(style?.single);
  });
  const quotes = checkbox("Use Typographer's Quotes", options.quotes);

  // Makes a field that shows a value such as 58.3 as 58.3%, with the limits that the type engine
  // sets for this option.
  const percent = (key: PercentKey, label: string): BoundedText => {
    const input = textInput(label);
    const text = numericText(input, value => `${value}%`, evaluateExpression);
    text.show(options[key]);
    const [min, max] = TYPE_OPTIONS_RANGES[key];
    return { input, text, min, max, message: `${label} must be between ${min}% and ${max}%.` };
  };
  // The keys equal the names of the type options, since `read` copies them into its result. The
  // record type demands an entry for each key in `TYPE_OPTIONS_RANGES`, so a new range without a
  // field doesn't compile.
  const percents: Record<PercentKey, BoundedText> = {
    superSize: percent('superSize', 'Superscript size'),
    superPos: percent('superPos', 'Superscript position'),
    subSize: percent('subSize', 'Subscript size'),
    subPos: percent('subPos', 'Subscript position'),
    smallCaps: percent('smallCaps', 'Small caps size'),
  };
  const { superSize, superPos, subSize, subPos, smallCaps } = percents;
  return {
    el: group(
      'Type',
      row('Language', language.el),
      row('Double Quotes', double.el),
      row('Single Quotes', single.el),
      quotes.el,
      row('', buildElement('span.form-label', 'Size'), buildElement('span.form-label', 'Position')),
      row('Superscript', superSize.input, superPos.input),
      row('Subscript', subSize.input, subPos.input),
      row('Small Caps', smallCaps.input, buildElement('span')),
    ),
    mistake: () => firstMistake(Object.values(percents)),
    read: () => ({
      typeOptions: {
        language: language.el.value,
        double: double.el.value,
        single: single.el.value,
        quotes: quotes.input.checked,
        ...Object.fromEntries(Object.entries(percents).map(([key, { text }]) => [key, text.read()])),
      },
    }),
  };
}

/** Offers pairs of quotation marks: the common ones, those of every language, and the document's own. */
function quoteField(
  label: string,
  kind: 'double' | 'single',
  current: string,
  usual: readonly string[],
): SelectField {
  // The document's own pair is put in front only if it isn't a common one, so the list can always
  // show the current value. The set drops pairs that several languages share.
  const pairs = new Set([...(usual.includes(current) ? [] : [current]), ...usual]);
  for (const style of QUOTE_STYLES) pairs.add(style[kind]);
  // The two marks of a pair are its first two characters, so »« is offered as »abc«.
  const options = [...pairs].map(pair => ({ value: pair, label: `${pair[0]}abc${pair[1]}` }));
  return selectField(label, options, current);
}

/**
 * The input sits inside its label, so a click on the text toggles it too. A setting that the
 * document lacks shows as unchecked.
 */
function checkbox(label: string, checked: boolean | undefined) {
  const input = buildElement('input', { type: 'checkbox', checked: !!checked });
  return { input, el: buildElement('div.form-check', buildElement('label', input, label)) };
}

const column = (...groups: HTMLElement[]) => buildElement('div', groups);

/**
 * Rows may be false or null, as when a document has only one artboard to choose from. They are
 * filtered out here, because `append` would write them as text.
 */
function group(label: string, ...rows: ElementChild[]): HTMLElement {
  const el = headedGroup(label);
  el.append(...rows.filter(each => each instanceof Node));
  return el;
}

/**
 * An empty label still makes its element, so the controls of such a row have the same structure as
 * the others.
 */
function row(label: string, ...controls: ElementChild[]): HTMLElement {
  return buildElement(
    'div.form-row',
    buildElement('span.form-label', label),
    buildElement('div.form-control', controls),
  );
}
