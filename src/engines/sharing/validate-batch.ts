import { isRecord } from '../../base/is-record';
import { MOST_RUNS } from '../../core/document/letter-names';
import type { EntryEdit } from '../../core/document/list-edits';
import { CollabError } from './collab-error';
import { BATCH_ID_PATTERN, type ChangeBatch } from './records';

/** More than the largest drawings have, since all objects may be moved at once. */
const MAX_NODE_OPS = 500_000;

/** Far more than any object has. Limited, since each change of a field copies the record. */
const MAX_FIELDS = 1000;

/** Maximum length of the writer's id in letter names. */
const MAX_WRITER = 20;

/**
 * Throws unless the value has the form of a change. Its effect on the document and the contents of its
 * comments are checked elsewhere.
 */
export function validateBatch(batch: unknown): asserts batch is ChangeBatch {
  need(isRecord(batch), 'Invalid edit.');
  need(isId(batch.id), 'Invalid edit id.');
  const { nodes = [], assets = {}, comments = [] } = batch;
  need(Array.isArray(nodes) && nodes.length <= MAX_NODE_OPS, 'Invalid edit.');
  for (const op of nodes) checkNodeOp(op);
  // Each node may appear only once, since every change of a long list copies the list.
  need(new Set(nodes.map(({ id }) => id)).size === nodes.length, 'Invalid edit.');
  need(isRecord(assets), 'Invalid image data.');
  for (const [id, asset] of Object.entries(assets))
    need(isId(id) && isRecord(asset) && isText(asset.data), 'Invalid image data.');
  need(Array.isArray(comments), 'Invalid comment.');
}

const CHANGES = ['set', 'unset', 'kids', 'lists', 'text'];

function checkNodeOp(op: unknown): void {
  need(isRecord(op) && isId(op.id), 'Invalid object id.');
  const isChange = CHANGES.some(name => op[name] !== undefined);
  const { put, del, story } = op;
  need(isChange || put !== undefined || del !== undefined, 'Invalid edit.');
  if (del !== undefined) need(del === true && !isChange && put === undefined, 'Invalid removal.');
  need(story === undefined || isText(story), 'Invalid edit.');
  if (put !== undefined) need(!isChange && isNode(put), 'Invalid object.');
  const losesRoot = op.id === 'root' && (!!del || (isRecord(put) && put.type !== 'root'));
  need(!losesRoot, 'The document root cannot be removed.');
  const { set = {}, unset = [], kids = [], lists = {}, text } = op;
  need(isRecord(set) && !Object.hasOwn(set, 'children') && isTexts(unset), 'Invalid change.');
  for (const fields of [put, set, unset, lists])
    need(Object.keys(fields ?? {}).length <= MAX_FIELDS, 'Invalid change.');
  need(isEdits(kids, isText), 'Invalid change.');
  need(areListEdits(lists), 'Invalid change.');
  if (text !== undefined)
    need(isRecord(text) && isTextContent(text.was) && isTextContent(text.now), 'Invalid change.');
  if (isRecord(text)) need(text.next === undefined || isText(text.next), 'Invalid change.');
}

function isNode(value: unknown): boolean {
  return isRecord(value) && isText(value.type) && (value.children === undefined || isTexts(value.children));
}

const areListEdits = (lists: unknown): boolean =>
  isRecord(lists) &&
  Object.values(lists).every(edits => isEdits(edits, isRecord) && areDistinct(edits as EntryEdit[]));

/** Returns whether each entry is changed only once, since every change copies the entry. */
function areDistinct(edits: readonly EntryEdit[]): boolean {
  const changed = edits.flatMap(edit => (edit[0] === '=' ? edit[1].id : []));
  return new Set(changed).size === changed.length;
}

/**
 * Returns whether a value is a valid list of edits. `isEntry` checks the added entries; removed ones are ids.
 */
function isEdits(value: unknown, isEntry: (entry: unknown) => boolean): boolean {
  const isNeighbor = (id: unknown) => id === undefined || id === null || isText(id);
  const isEdit = ([sign, entry, before, after]: unknown[]) => {
    if (sign === '-') return isText(entry);
    if (sign === '=') return isRecord(entry) && isTexts(before);
    return sign === '+' && isEntry(entry) && isNeighbor(before) && isNeighbor(after);
  };
  return Array.isArray(value) && value.every(edit => Array.isArray(edit) && isEdit(edit));
}

function isTextContent(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { text, runs = [], paras = [], names, dataSet = '' } = value;
  return (
    isText(text) &&
    isText(dataSet) &&
    Array.isArray(runs) &&
    Array.isArray(paras) &&
    areNames(names, text.length)
  );
}

/** Returns whether the value names exactly `length` letters. */
function areNames(names: unknown, length: number): boolean {
  let named = 0;
  const isRun = (run: unknown): boolean => {
    if (!Array.isArray(run) || run.length !== 3) return false;
    const [writer, first, count] = run;
    named += count;
    return (
      isText(writer) && writer.length <= MAX_WRITER && isCount(first) && count > 0 && isCount(first + count)
    );
  };
  return Array.isArray(names) && names.length <= 2 * MOST_RUNS && names.every(isRun) && named === length;
}

const isCount = (value: unknown): boolean => Number.isSafeInteger(value) && (value as number) >= 0;

const isText = (value: unknown): value is string => typeof value === 'string';

const isTexts = (value: unknown): boolean => Array.isArray(value) && value.every(isText);

const isId = (value: unknown): boolean => isText(value) && BATCH_ID_PATTERN.test(value);

function need(holds: boolean, message: string): asserts holds {
  if (!holds) throw new CollabError(message, 400);
}
