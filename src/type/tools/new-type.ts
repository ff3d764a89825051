import { createText } from '../../core/document/create-node';
import type { PathNode, TextNode } from '../../core/document/node';
import { applyLiveCorners } from '../../core/geometry/corners';
import { subpathBounds } from '../../core/geometry/curves';
import { isRectangle } from '../../engines/type/layout/area-shape';
import type { App } from '../../shell/app/app';
import { ensureTypeDefaults } from '../attributes/type-targets';

/** Creates an empty text with the default attributes. */
export function newTextNode(
  app: App,
  vertical: boolean,
  x: number,
  y: number,
  extra: Partial<TextNode> = {},
): TextNode {
  const { char, para, ...defaults } = ensureTypeDefaults(app);
  const text = createText('', x, y, {
    ...defaults,
    char,
    para,
    ...(vertical && { vertical }),
  });
  return { ...text, ...extra };
}

/** Returns the frame for type inside a path. If `isPlain` is true for the path, it needs no outline. */
export function frameFromPath(
  path: PathNode,
  vertical: boolean,
  isPlain = isRectangle,
): Partial<TextNode> & { x: number; y: number } {
  const { x, y, w, h } = subpathBounds(path.anchors, true)!;
  const shape = vertical || isPlain(path.anchors) ? {} : { areaPath: path.anchors };
  return { kind: 'area', x, y, width: w, height: h, ...shape };
}

/** Returns the fields for type on a path, with live corners applied. */
export function typeAlongPath({ anchors, closed }: PathNode): Partial<TextNode> {
  return {
    kind: 'path',
    pathAnchors: applyLiveCorners(anchors, closed),
    pathClosed: closed,
    pathOptions: { effect: 'rainbow', align: 'baseline', start: 0 },
  };
}
