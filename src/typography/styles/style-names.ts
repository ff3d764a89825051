import type { TextStyle } from '../../core/document/text-types';
import { STYLE_KINDS, type StyleKind } from './text-styles';

/** Returns the name, with a number appended if it is taken. */
export function uniqueStyleName(list: readonly TextStyle[], name: string): string {
  const taken = new Set(list.map(style => style.name));
  if (!taken.has(name)) return name;
  let number = 2;
  while (taken.has(`${name} ${number}`)) number++;
  return `${name} ${number}`;
}

/** Returns a default name such as "Character Style 1". */
export function nextStyleName(list: readonly TextStyle[], kind: StyleKind): string {
  const taken = new Set(list.map(style => style.name));
  let number = 1;
  while (taken.has(`${STYLE_KINDS[kind].one} ${number}`)) number++;
  return `${STYLE_KINDS[kind].one} ${number}`;
}
