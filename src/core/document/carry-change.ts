import { namedContentOf, setNames } from './letter-names';
import { isAnotherText } from './letter-places';
import { applyEntryEdits, diffEntries } from './list-edits';
import { mergeText } from './merge-text';
import type { Node, NodePatch } from './node';
import { fieldsOf, patchFields } from './record-fields';
import { applyEffectEdits, applySettings, diffEffects, diffSettings } from './settings-edits';
import { TEXT_CONTENT } from './text-content';

/**
 * Does to a record what somebody else's change from `old` to `now` did to the named fields. Of lists of the root, such as
 * the swatches, of settings and effects and of what is written in texts only the difference is taken over: the rest of the
 * record's own stays.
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
  for (const name of names) {
    if (own[name] === before[name]) continue;
    const edit = diffSettings(name, before[name], after[name]);
    if (edit) carried[name] = applySettings(own[name], edit);
    if (name === 'effects')
      carried[name] = applyEffectEdits(own[name], diffEffects(before[name], after[name]));
    if (carried[name] === undefined && !(name in own)) delete carried[name];
  }
  const isWritten = (name: string) => (TEXT_CONTENT as readonly string[]).includes(name);
  if (old.type === 'text' && now.type === 'text' && names.some(isWritten) && own.text !== undefined) {
    const isSame = TEXT_CONTENT.every(name => own[name] === before[name]);
    // Letters of the old words would be lost among those of the new ones.
    const content =
      isSame || isOtherText || isAnotherText(old.text, now.text)
        ? namedContentOf(now)
        : mergeText(namedContentOf(old), namedContentOf(now), namedContentOf(record), { keepsBoth: false });
    // A step that keeps only some fields has to go on keeping these.
    for (const name of TEXT_CONTENT) carried[name] = content[name];
    setNames(carried as NodePatch, content.names);
  }
  return carried as T;
}
