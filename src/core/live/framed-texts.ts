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
 * How the framed texts below a node are set, which no record of theirs tells: it also changes with the frames before them
 * in their thread, and with what they flow around. For the `deps` of live kinds that take texts as outlines.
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
