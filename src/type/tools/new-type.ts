import { createText } from '../../core/document/create-node';
import type { PathNode, TextNode } from '../../core/document/node';
import { hasInHandle, hasOutHandle, subpathBounds } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import type { App } from '../../shell/app/app';
import { ensureTypeDefaults } from '../attributes/type-targets';

/** A new text without characters that looks as new type does. */
export function newTextNode(
  app: App,
  vertical: boolean,
  x: number,
  y: number,
  extra: Partial<TextNode> = {},
): TextNode {
  const { char, para, ...defaults } = ensureTypeDefaults(app);
  return createText('', x, y, {
    ...defaults,
    char: { ...char },
    para: { ...para },
    ...(vertical && { vertical }),
    ...extra,
  });
}

/** The frame that a path becomes when type flows inside it. */
export function frameFromPath(
  path: PathNode,
  vertical: boolean,
): Partial<TextNode> & { x: number; y: number } {
  const { x, y, w, h } = subpathBounds(path.anchors, true)!;
  const shape = vertical || isRectangle(path.anchors) ? {} : { areaPath: path.anchors };
  return { kind: 'area', x, y, width: w, height: h, ...shape };
}

/** Type that runs along a path. */
export function typeAlongPath({ anchors, closed }: PathNode): Partial<TextNode> {
  return {
    kind: 'path',
    pathAnchors: anchors,
    pathClosed: closed,
    pathOptions: { effect: 'rainbow', align: 'baseline', start: 0 },
  };
}

/** Whether a closed outline is an upright rectangle, which a frame is without any outline. */
function isRectangle(anchors: readonly Anchor[]): boolean {
  const distinct = (values: number[]) => new Set(values.map(value => Math.round(value * 1000))).size;
  return (
    anchors.length === 4 &&
    !anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor)) &&
    distinct(anchors.map(({ x }) => x)) === 2 &&
    distinct(anchors.map(({ y }) => y)) === 2
  );
}
