import { isFiniteNumber } from '../../base/numbers';
import { contentOf } from '../../core/document/text-content';
import { checkNode } from '../../files/format/check-nodes';
import { isFlag, isRecord, isText, type Raw, soundList } from '../../files/format/check-values';
import type { DecimalSign } from '../../live/graph/read-numbers';
import { VARIABLE_TYPE_LABELS, type VariableType } from './variable-types';

export const isVariableType = (value: unknown): value is VariableType =>
  isText(value) && Object.hasOwn(VARIABLE_TYPE_LABELS, value);

const isVariable = (value: unknown): value is Raw =>
  isRecord(value) && isText(value.id) && isText(value.name) && isVariableType(value.type);

/** Returns the valid variables of a document. Ids are unique. */
export function soundVariables(value: unknown): unknown {
  const variables = soundList(value, isVariable);
  const ids = new Set(variables?.map(({ id }) => id));
  return variables?.length === ids.size ? variables : variables?.filter(({ id }) => ids.delete(id));
}

const isDataSet = (value: unknown): value is Raw & { values: Raw } =>
  isRecord(value) && isText(value.id) && isText(value.name) && isRecord(value.values);

const isValue = (value: unknown) => isText(value) || isFlag(value);

export const isDecimal = (value: unknown): value is DecimalSign | undefined =>
  value === undefined || value === '.' || value === ',';

/** Returns the valid data sets of a document. Invalid values are removed, so their objects don't change. */
export function soundDataSets(value: unknown): unknown {
  const sets = soundList(value, isDataSet);
  const isSound = ({ values, decimal, pictures }: Raw & { values: Raw }) =>
    isDecimal(decimal) && soundPictures(pictures) === pictures && Object.values(values).every(isValue);
  if (sets?.every(isSound)) return sets;
  return sets?.map(set => ({
    ...set,
    decimal: isDecimal(set.decimal) ? set.decimal : undefined,
    pictures: soundPictures(set.pictures),
    values: Object.fromEntries(Object.entries(set.values).filter(([, each]) => isValue(each))),
  }));
}

/** Validates the stored pictures of images, by variable. */
const soundPictures = (value: unknown) =>
  isRecord(value) && Object.values(value).every(isShownPicture) ? value : undefined;

const isShownPicture = (value: unknown) =>
  isRecord(value) && isText(value.asset) && isText(value.path) && isNumberIfAny(value.modified);

const isNumberIfAny = (value: unknown) => value === undefined || isFiniteNumber(value);

const isFilled = (value: unknown) =>
  isRecord(value) && (value.picture === undefined || isShownPicture(value.picture));

export const soundFilled = (value: unknown) =>
  isRecord(value) && Object.values(value).every(isFilled) ? value : undefined;

/** Removes invalid looks for data sets from a text, which keeps its current formatting. */
export function withSoundLooks(node: Raw): Raw {
  const { looks, ...shown } = node;
  if (looks === undefined) return node;
  const { runs: _, paras: __, ...others } = shown;
  const isSound = (look: unknown) => {
    if (!isRecord(look) || !isText(look.text)) return false;
    const designed: Raw = { ...others, ...contentOf(look) };
    return checkNode(designed) === (designed as unknown);
  };
  return isRecord(looks) && looks.design && Object.values(looks).every(isSound) ? node : shown;
}

export const soundDataSet = (value: unknown) => (isText(value) ? value : undefined);
