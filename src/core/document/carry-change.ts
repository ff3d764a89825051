import { haveLettersInCommon, type NamedContent, namedContentOf, ownNamesOf, setNames } from './letter-names';
import { applyEntryEdits, diffEntries } from './list-edits';
import { mergeText } from './merge-text';
import type { Node, NodePatch } from './node';
import { fieldsOf, patchFields } from './record-fields';
import { TEXT_CONTENT } from './text-content';

/**
 * Applies a collaborator's change of the named fields, from `old` to `now`, to another version of the record.
 * In lists of the root, such as the swatches, and in texts, only the differences are applied.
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

/** Whether a field holds the content of a text: its characters or their formats. */
export const isWritten = (name: string): boolean => (TEXT_CONTENT as readonly string[]).includes(name);

/**
 * Applies a collaborator's change of a text, from `old` to `now`, to the text of `words`. Returns `record`
 * with the result. If the versions have no letters in common, the result is the collaborator's text.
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
  // Include undefined fields, too: a step that keeps only changed fields must go on keeping all of these.
  const carried = { ...record, ...Object.fromEntries(TEXT_CONTENT.map(name => [name, content[name]])) };
  setNames(carried, content.names);
  return carried;
}

/** Whether two texts can be versions of one: they share letters, or one is empty. */
const isVersionOf = (was: NamedContent, is: NamedContent): boolean =>
  !was.text || !is.text || haveLettersInCommon(was.names, is.names);
