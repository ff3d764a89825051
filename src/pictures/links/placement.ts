import { pointsBounds } from '../../core/bounds/rects';
import type { ImageNode } from '../../core/document/node';
import { applyMatrix, invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { ImageNodeData } from '../../io/import-types';

declare module '../../core/document/node' {
  interface ImageNode {
    /**
     * The rectangle that the picture was given, in its own pixels, where it isn't exactly as large. It goes along with
     * every transform, and the next picture is fitted into it, not into what the last one left of it.
     */
    frame?: Rect;
  }
}

/** How a picture takes the place of one with another size in pixels, with the labels of the choice. */
export const LINK_PLACEMENTS = {
  transforms: 'Preserve Transforms',
  fit: 'Preserve Proportions (fit inside)',
  fill: 'Preserve Proportions (fill)',
  stretch: 'Fit to Bounds (stretch)',
  center: 'Center (keep pixel size)',
} as const;

export type LinkPlacement = keyof typeof LINK_PLACEMENTS;

type PlacedImage = Pick<ImageNode, 'width' | 'height' | 'transform' | 'frame'>;

/** Where a picture of `width` × `height` pixels stands in the place of an image. */
export function placementTransform(
  image: PlacedImage,
  width: number,
  height: number,
  placement: LinkPlacement = 'fit',
): Matrix {
  return multiplyMatrix(image.transform, withinFrame(frameOf(image), width, height, placement));
}

/** The fields by which another picture, as it was read from its file, takes the place of an image. */
export function placedInstead(
  image: PlacedImage,
  { node: picture, width, height }: Pick<ImageNodeData, 'node' | 'width' | 'height'>,
  placement: LinkPlacement,
): Pick<ImageNode, 'width' | 'height' | 'transform' | 'frame'> {
  const size = { width: picture.width, height: picture.height };
  const frame = frameOf(image);
  // Its own transform brings stored pixels upright.
  const within = multiplyMatrix(withinFrame(frame, width, height, placement), picture.transform);
  const transform = multiplyMatrix(image.transform, within);
  // As large as its pixels make it, the picture itself is the place from now on.
  if (placement === 'transforms') return { ...size, transform, frame: undefined };
  const back = invertMatrix(within);
  const own = pointsBounds([
    applyMatrix(back, frame.x, frame.y),
    applyMatrix(back, frame.x + frame.w, frame.y + frame.h),
  ]);
  const isWhole =
    isNear(own.x, 0) && isNear(own.y, 0) && isNear(own.w, size.width) && isNear(own.h, size.height);
  return { ...size, transform, frame: isWhole ? undefined : own };
}

/** Within a thousandth of a pixel. */
const isNear = (a: number, b: number) => Math.abs(a - b) < 0.001;

/** The rectangle that a picture was given, in its own pixels. */
export const frameOf = ({ frame, width, height }: PlacedImage): Rect =>
  frame ?? { x: 0, y: 0, w: width, h: height };

/** From the pixels of the new picture to those of the old one. */
function withinFrame({ x, y, w, h }: Rect, width: number, height: number, placement: LinkPlacement): Matrix {
  if (placement === 'transforms') return [1, 0, 0, 1, 0, 0];
  const [across, down] = [w / width, h / height];
  const both = { center: 1, fill: Math.max(across, down) }[placement as string] ?? Math.min(across, down);
  const [sx, sy] = placement === 'stretch' ? [across, down] : [both, both];
  return [sx, 0, 0, sy, x + (w - width * sx) / 2, y + (h - height * sy) / 2];
}
