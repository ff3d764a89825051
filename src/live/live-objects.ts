import type { Node } from '../core/document/node';
import type { ObjectKind } from '../shell/panels/object-kinds';

/** What people do most with a live group; `release` is the command that gives them its sources back. */
export function liveObjects(is: (node: Node) => boolean, release: string): ObjectKind {
  return {
    is,
    bar: ({ cmdButton, paints, lock }) => [
      cmdButton('object.expand', 'Expand'),
      cmdButton(release, 'Release'),
      paints(),
      lock(),
    ],
  };
}
