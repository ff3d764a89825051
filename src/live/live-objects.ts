import type { Node } from '../core/document/node';
import type { ObjectKind } from '../shell/panels/object-kinds';

/** Defines the context bar of live groups. `release` is the command that restores the sources. */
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
