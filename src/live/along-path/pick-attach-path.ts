import type { DocumentView } from '../../core/document/document-view';
import type { PathNode } from '../../core/document/node';
import { subpathLength } from '../../core/geometry/curves';
import { isGuide } from './on-path-options';

/**
 * Returns the path that the other objects will follow: the key object if it is a path, otherwise the longest
 * open path, otherwise the longest closed one.
 */
export function pickAttachPath(
  doc: DocumentView,
  ids: readonly string[],
  keyObject: string | null | undefined,
): string | null {
  const paths = ids.flatMap(id => {
    const node = doc.get(id);
    return isGuide(node) ? node : [];
  });
  if (paths.some(({ id }) => id === keyObject)) return keyObject!;
  const open = paths.filter(({ closed }) => !closed);
  return longest(open.length ? open : paths)?.id ?? null;
}

function longest(paths: readonly PathNode[]): PathNode | null {
  if (paths.length < 2) return paths[0] ?? null;
  const lengths = paths.map(({ anchors, closed }) => subpathLength(anchors, closed));
  return paths[lengths.indexOf(Math.max(...lengths))];
}
