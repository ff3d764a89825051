import type { Node, StyleFields } from '../../core/document/node';
import type { Subpath } from '../../core/geometry/types';
import { buildSpine, type Spine } from './spine';
import type { WidthProfile } from './width-profile';

/** The stroke attributes that affect generated strokes. */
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

/** Returns the factor for the sizes of a brush. */
export function strokeWeight({ strokeWidth }: StrokeAttributes): number {
  return strokeWidth || 1;
}

/** Returns the outlines that are long enough for a stroke, each with its spine. */
export function strokeSpines(subpaths: readonly Subpath[]): { subpath: Subpath; spine: Spine }[] {
  return subpaths.flatMap(subpath => {
    if (subpath.anchors.length < 2) return [];
    const spine = buildSpine(subpath.anchors, subpath.closed);
    return spine.length > 1e-6 ? { subpath, spine } : [];
  });
}
