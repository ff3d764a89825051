import { haveLettersInCommon, type NamedContent, namedContentOf, ownNamesOf, setNames } from './letter-names';
import { applyEntryEdits, diffEntries } from './list-edits';
import { mergeText } from './merge-text';
import type { Node, NodePatch } from './node';
import { fieldsOf, patchFields } from './record-fields';
import { TEXT_CONTENT } from './text-content';

/**
 * Does to a record what somebody else's change from `old` to `now` did to the named fields. Of lists of the root, such as
 * the swatches, and of what is written in texts only the difference is taken over: the rest of the record's own stays.
 */
export function carryChange<T extends NodePatch>(
  record: T,
  names: readonly string[],
  old: Node,
  now: Node,
  { isOtherText = false } = {},
): T {
  const [own, before, after] = [fieldsOf(record), fieldsOf(old), fieldsOf(now)];
  const carried = fieldsOf(patchFields(record, names, now));
  if (now.id === 'root')
    for (const name of names) {
      const edits =
        own[name] !== before[name] && name !== 'children' && diffEntries(before[name], after[name]);
      if (edits) carried[name] = applyEntryEdits(own[name], edits);
    }
  if (old.type === 'text' && now.type === 'text' && names.some(isWritten) && own.text !== undefined)
    return carryWords(carried as T, record, old, now, { isOtherText });
  setNames(carried as T, ownNamesOf(record));
  return carried as T;
}

/** Whether a field is what is written in a text, or the formats that lie on it. */
export const isWritten = (name: string): boolean => (TEXT_CONTENT as readonly string[]).includes(name);

/**
 * Gives a record the words of another one of that text, with what others did to these from `old` to `now`. Where no letters are
 * left that both have, the text stays as the others have written it.
 */
export function carryWords<T extends NodePatch>(
  record: T,
  words: NodePatch,
  old: NodePatch,
  now: NodePatch,
  { isOtherText = false } = {},
): T {
  const [own, was, is] = [words, old, now].map(namedContentOf);
  const isMerged = !isOtherText && [own, is].every(each => isVersionOf(was, each));
  const content = isMerged ? mergeText(was, is, own, { keepsBoth: false }) : is;
  // A step that keeps only some fields has to go on keeping these.
  const carried = { ...record, ...Object.fromEntries(TEXT_CONTENT.map(name => [name, content[name]])) };
  setNames(carried, content.names);
  return carried;
}

/** Whether a text has come of another one, in which there may have been nothing yet. */
const isVersionOf = (was: NamedContent, is: NamedContent): boolean =>
  !was.text || !is.text || haveLettersInCommon(was.names, is.names);
