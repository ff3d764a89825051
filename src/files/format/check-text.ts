/*
 * Validates text nodes and text styles read from a file, using tables that pair each field with a
 * check and a replacement. `checkText` repairs the node's own fields first, then its character
 * attributes, paragraph attributes, runs and per-paragraph list. The helpers hand back the same
 * object when nothing was wrong, and these identities are compared to tell whether a node changed.
 * Code that copies a sound value would therefore make it look repaired.
 */
import { isFiniteNumber } from '../../base/numbers';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import { isPaint } from './check-paints';
import { soundAnchors } from './check-path';
import {
  type Field,
  hasNumbers,
  isMatrix,
  isNumberList,
  isRecord,
  isText,
  mended,
  type Raw,
  soundLike,
  soundList,
} from './check-values';

export function checkText(node: Raw): Raw | null {
  if (!isText(node.text)) return null;
  const sound = mended(node, TEXT_FIELDS);
  // Types are compared with the defaults first, then values with the table. A missing `char` takes
  // the defaults as a whole, which also counts as a change.
  const char = mended(soundLike(sound.char, CHAR_DEFAULTS) as unknown as Raw, CHAR_FIELDS);
  const para = soundParagraph(soundLike(sound.para, TEXT_PARA_DEFAULTS) as unknown as Raw);
  const runs = soundList(sound.runs, isRun);
  const paras = soundParagraphs(sound.paras);
  // A sound node comes back as the very object passed in. A missing run or paragraph list stays
  // undefined on both sides and so doesn't count as a change.
  if (char === sound.char && para === sound.para && runs === sound.runs && paras === sound.paras)
    return sound;
  return { ...sound, char, para, runs, paras };
}

/** Checks the paragraph attributes of a text, a paragraph, or a style. */
function soundParagraph(value: Raw): Raw {
  return mended(soundLike(value, TEXT_PARA_DEFAULTS) as unknown as Raw, PARAGRAPH_FIELDS);
}

/** Checks a character or paragraph style. Both kinds can set both kinds of attributes. */
export function soundTextStyle(style: Raw): Raw {
  // Attributes that a style doesn't set stay unset: an empty record passes through without being
  // filled with defaults. The paragraph checks run first, then the character and paint checks on
  // their result.
  const attrs = isRecord(style.attrs) ? soundParagraph(style.attrs) : {};
  return {
    ...style,
    basedOn: isText(style.basedOn) ? style.basedOn : null,
    attrs: mended(soundLike(attrs, CHAR_DEFAULTS) as unknown as Raw, RUN_FIELDS),
  };
}

/**
 * The field tables call this while the module loads, so it must stay above them.
 */
const orNull = (isSound: (value: unknown) => boolean) => (value: unknown) => value === null || isSound(value);

/**
 * Accepts a list only if `soundAnchors` returns that same list. Otherwise the table removes the
 * whole field instead of taking over the changed anchors.
 */
const isAnchorList = (value: unknown) => soundAnchors(value) === value;

const AREA_NUMBERS = ['inset', 'rows', 'columns', 'rowGutter', 'columnGutter', 'minBaseline'];

const TEXT_FIELDS: readonly Field[] = [
  ['kind', value => value === 'point' || value === 'area' || value === 'path', 'point'],
  ['x', isFiniteNumber, 0],
  ['y', isFiniteNumber, 0],
  ['width', isFiniteNumber, 0],
  ['height', isFiniteNumber, 0],
  ['transform', isMatrix, [1, 0, 0, 1, 0, 0]],
  ['areaPath', isAnchorList, undefined],
  ['pathAnchors', isAnchorList, undefined],
  ['areaOptions', value => hasNumbers(value, AREA_NUMBERS), undefined],
  ['pathOptions', value => hasNumbers(value, ['spacing', 'start']), undefined],
];

/**
 * Weight and offset may be missing or null. A missing color or dash is checked as null, but a dash
 * with one entry that isn't a number fails the whole decoration.
 */
function isDecoration(value: unknown): boolean {
  if (!hasNumbers(value, ['weight', 'offset'])) return false;
  const { color = null, dash = null } = value;
  return isPaint(color) && (dash === null || isNumberList(dash));
}

/**
 * Splitting compares whole words, so for 'normal all small' the value 'small' passes and 'all
 * small' doesn't.
 */
const oneOf = (choices: string) => (value: unknown) => isText(value) && choices.split(' ').includes(value);

/** Character attributes that need more than a check of their type. */
const CHAR_FIELDS: readonly Field[] = [
  ['caps', oneOf('normal all small'), 'normal'],
  ['position', oneOf('normal super sub'), 'normal'],
  [
    'figures',
    oneOf('default tabular-lining proportional-lining proportional-oldstyle tabular-oldstyle'),
    'default',
  ],
  ['otPosition', oneOf('default sups subs numr dnom'), 'default'],
  ['leading', orNull(isFiniteNumber), null],
  ['underlineStyle', orNull(isDecoration), null],
  ['strikeStyle', orNull(isDecoration), null],
  ['stylisticSets', orNull(isNumberList), null],
  ['altGlyph', orNull(isFiniteNumber), null],
  ['charStyle', orNull(isText), null],
];

/** Attributes of a run that differ from its text, including paint. */
const RUN_FIELDS: readonly Field[] = [
  ...CHAR_FIELDS,
  ['fill', isPaint, null],
  ['stroke', isPaint, null],
  ['strokeWidth', isFiniteNumber, 1],
];

/**
 * A run is kept or rejected, never repaired: anything the two helpers would change makes them
 * return a copy, which fails the comparison. `{ len: 3, strokeWidth: '2' }` is rejected, as is a
 * length of 0.
 */
function isRun(run: unknown): run is Raw {
  if (!isRecord(run) || !isFiniteNumber(run.len) || run.len <= 0) return false;
  return soundLike(run, CHAR_DEFAULTS) === run && mended(run, RUN_FIELDS) === run;
}

/**
 * The position is required. The other three may be missing, but null fails, unlike in
 * `hasNumbers`.
 */
function isTabStop(value: unknown): boolean {
  if (!isRecord(value) || !isFiniteNumber(value.pos)) return false;
  return [value.align, value.leader, value.decimal].every(each => each === undefined || isText(each));
}

function isListSpec(value: unknown): boolean {
  if (!hasNumbers(value, ['start'])) return false;
  return [value.kind, value.bullet, value.format, value.suffix].every(
    each => each === undefined || isText(each),
  );
}

const HYPHENATION_NUMBERS = ['minWord', 'minBefore', 'minAfter', 'limit', 'zone'];

const JUSTIFICATION_NUMBERS = [
  'wordMin',
  'wordDesired',
  'wordMax',
  'letterMin',
  'letterDesired',
  'letterMax',
  'glyphMin',
  'glyphDesired',
  'glyphMax',
  'autoLeading',
];

/**
 * Each of these is all or nothing. One tab stop without a position turns the whole `tabs` list
 * into null, and one text among the justification numbers discards the others with it.
 */
const PARAGRAPH_FIELDS: readonly Field[] = [
  ['tabs', orNull(value => Array.isArray(value) && value.every(isTabStop)), null],
  ['list', orNull(isListSpec), null],
  ['hyphenation', orNull(value => hasNumbers(value, HYPHENATION_NUMBERS)), null],
  ['justification', orNull(value => hasNumbers(value, JUSTIFICATION_NUMBERS)), null],
  ['paraStyle', orNull(isText), null],
];

/**
 * Checks the list of attributes per paragraph. Invalid entries become null, since removing them would shift
 * the others.
 */
function soundParagraphs(value: unknown): (Raw | null)[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const sound = value.map(entry => (isRecord(entry) ? soundParagraph(entry) : null));
  // An entry that was null already equals its result, so such gaps don't force a new list. `[null,
  // 5]` becomes a new `[null, null]`.
  return sound.every((entry, i) => entry === value[i]) ? value : sound;
}
