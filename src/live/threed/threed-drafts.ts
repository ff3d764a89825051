import type { Node } from '../../core/document/node';

/** The objects that are being dragged or changed by a slider: they are drawn with fewer faces meanwhile. */
let drafts: ReadonlySet<string> = new Set();

export function setThreeDDraft(ids: Iterable<string>): void {
  drafts = new Set(ids);
}

export function isThreeDDraft(node: Node): boolean {
  return drafts.has(node.source ?? node.id);
}
