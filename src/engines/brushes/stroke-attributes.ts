import type { Node, StyleFields } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { buildSpine, type Spine } from './spine';
import type { WidthProfile } from './width-profile';

/** What generated strokes read of their node. */
export interface StrokeAttributes
  extends Partial<
    Pick<
      StyleFields,
      'stroke' | 'strokeWidth' | 'strokeCap' | 'strokeJoin' | 'miterLimit' | 'strokeAlign' | 'dashOffset'
    >
  > {
  widthProfile?: WidthProfile;
}

export function strokeAttributes(node: Node): StrokeAttributes {
  const { stroke, strokeWidth, strokeCap, strokeJoin, miterLimit, strokeAlign, dashOffset, widthProfile } =
    node;
  return { stroke, strokeWidth, strokeCap, strokeJoin, miterLimit, strokeAlign, dashOffset, widthProfile };
}

/** The weight that multiplies the sizes of a brush. */
export function strokeWeight({ strokeWidth }: StrokeAttributes): number {
  return strokeWidth || 1;
}

/** The outlines that are long enough to be painted along, each with its spine. */
export function strokeSpines(subpaths: readonly Subpath[]): { subpath: Subpath; spine: Spine }[] {
  return subpaths.flatMap(subpath => {
    if (subpath.anchors.length < 2) return [];
    const spine = buildSpine(subpath.anchors, subpath.closed);
    return spine.length > 1e-6 ? { subpath, spine } : [];
  });
}
