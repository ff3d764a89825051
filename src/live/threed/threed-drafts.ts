import type { Node } from '../../core/document/node';

/** Ids of the objects that are being dragged or changed with a slider, which are drawn with fewer faces. */
let drafts: ReadonlySet<string> = new Set();

export function setThreeDDraft(ids: Iterable<string>): void {
  drafts = new Set(ids);
}

export function isThreeDDraft(node: Node): boolean {
  return drafts.has(node.source ?? node.id);
}
