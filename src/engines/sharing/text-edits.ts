import { deepEqual } from '../../base/equal';
import {
  areOfOneText,
  firstNames,
  type NamedContent,
  ownNamesOf,
  placesByName,
} from '../../core/document/letter-names';
import type { Node } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { partOf, sharedEnds, withPart } from '../../core/document/text-parts';
import type { TextEdit } from './records';

/** Letters that travel around what was changed: others may have deleted the nearest ones. */
const AROUND = 1000;

/**
 * What others need to know of an edit. Of a long text it is only the part around what has changed, as long as all letters have names;
 * `isWhole` has all of it told.
 */
export function writtenEdit(old: Node, now: Node, { isWhole = false } = {}): TextEdit {
  const [oldNames, newNames] = [ownNamesOf(old), ownNamesOf(now)];
  const [was, is] = [contentOf(old), contentOf(now)];
  const isNamed = newNames || (!oldNames && was.text === is.text);
  if (!isNamed) return { was, now: is };
  const [before, after] = [withNames({ ...was, names: oldNames }), withNames({ ...is, names: newNames })];
  const skipped = sharedEnds(before, after).map(length => Math.max(0, length - AROUND));
  if (isWhole || !Math.max(...skipped)) return { was: { ...was, names: oldNames }, now: after };
  const [start, end] = skipped;
  const part = (content: NamedContent) => partOf(content, start, content.text.length - end);
  return { was: part(before), now: part(after), skipped: [start, end] };
}

/** Whether nobody has changed a text since somebody saw it, who has edited it. */
export const isSameText = ({ was, now }: TextEdit, present: NamedContent): boolean =>
  now.names ? deepEqual(withNames(was), withNames(present)) : deepEqual(was, contentOf(present));

/** Does to a text what somebody has done to the one that he saw; `merge` does so to the part that he has sent. */
export function applyTextEdit(
  { was: given, now, skipped: [before, after] = [0, 0] }: TextEdit,
  content: NamedContent,
  merge: (was: NamedContent, now: NamedContent, present: NamedContent) => NamedContent,
): NamedContent {
  if (!now.names) return merge(given, now, contentOf(content));
  const [was, present] = [given, content].map(withNames);
  const { length } = present.text;
  let [start, end] = [Math.min(before, length), Math.max(length - after, Math.min(before, length))];
  if (areOfOneText(was.names, present.names)) {
    const places = placesByName(was.names!, present.names!)
      .subarray(0, -1)
      .filter(place => place >= 0);
    // Where others have deleted all that stood there, it comes to the end.
    if (before) start = places.at(0) ?? length;
    if (after) end = (places.at(-1) ?? start - 1) + 1;
  }
  return withPart(present, start, end, merge(was, now, partOf(present, start, end)));
}

const withNames = (content: NamedContent): NamedContent =>
  content.names ? content : { ...content, names: firstNames(content.text) };
