import type { Node } from '../../core/document/node';
import type { ElementChild } from '../ui/build-element';
import type { BarControls } from './bar-buttons';

/** A kind of objects as people meet it. The feature that owns it says what is done with one most often. */
export interface ObjectKind {
  is(node: Node): boolean;
  /** What the task bar offers while one of them is selected. */
  bar(make: BarControls): ElementChild;
  /** Commands that the Properties panel offers while nothing else is selected, and what it calls them. */
  actions?: Readonly<Record<string, string>>;
}

/** Asked in order. Plain paths and groups are none of them. */
export const objectKinds: ObjectKind[] = [];

export function objectKindOf(node: Node): ObjectKind | undefined {
  return objectKinds.find(kind => kind.is(node));
}
