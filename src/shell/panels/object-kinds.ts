import type { Node } from '../../core/document/node';
import type { ElementChild } from '../ui/build-element';
import type { BarControls } from './bar-buttons';

/** A kind of object with its most frequent actions. Registered by the feature that owns it. */
export interface ObjectKind {
  is(node: Node): boolean;
  /** Returns the contents of the task bar for a selected object of this kind. */
  bar(make: BarControls): ElementChild;
  /** Labels by command id, for the Properties panel when only this kind is selected. */
  actions?: Readonly<Record<string, string>>;
}

/** Searched in this order. Plain paths and groups have no kind. */
export const objectKinds: ObjectKind[] = [];

export function objectKindOf(node: Node): ObjectKind | undefined {
  return objectKinds.find(kind => kind.is(node));
}
