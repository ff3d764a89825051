import { now } from '../../base/artwork-modules';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { textEngine } from '../text/text-engine';
import { recordsBelow } from './generate-live';
import { pathEffectState } from './path-effects';

interface Known {
  version: number;
  state: object;
  layouts: readonly unknown[];
}

const known = new WeakMap<Node, Known>();
const NONE: readonly unknown[] = [];

/**
 * Returns the layouts of all area texts below a node. They also depend on preceding frames of the thread and
 * on objects that the text flows around, so comparing records isn't enough. Used in the `deps` of live kinds
 * that convert text to outlines.
 */
export function framedTextLayouts(doc: DocumentView, node: Node): readonly unknown[] {
  const version = doc.nodesVersion;
  const before = known.get(node);
  if (before && before.version === version && before.state === pathEffectState()) return before.layouts;
  const texts = recordsBelow(doc, node).flatMap(record =>
    record.type === 'text' && record.kind === 'area' ? record : [],
  );
  const layouts = texts.length ? texts.map(text => now(textEngine)?.layoutText(text)) : NONE;
  if (version !== undefined) known.set(node, { version, state: pathEffectState(), layouts });
  return layouts;
}
