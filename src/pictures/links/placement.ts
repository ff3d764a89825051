import { pointsBounds } from '../../core/bounds/rects';
import type { ImageNode } from '../../core/document/node';
import { applyMatrix, invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { ImageNodeData } from '../../io/import-types';

declare module '../../core/document/node' {
  interface ImageNode {
    /**
     * The rectangle that the image was placed into, in its own pixels; absent if it is exactly as large. It
     * follows every transform, so that a replacement is fitted into the original rectangle and not into the
     * previous image.
     */
    frame?: Rect;
  }
}

/** How an image of another size is fitted when it replaces this one, with the labels of the options. */
export const LINK_PLACEMENTS = {
  transforms: 'Preserve Transforms',
  fit: 'Preserve Proportions (fit inside)',
  fill: 'Preserve Proportions (fill)',
  stretch: 'Fit to Bounds (stretch)',
  center: 'Center (keep pixel size)',
} as const;

export type LinkPlacement = keyof typeof LINK_PLACEMENTS;

type PlacedImage = Pick<ImageNode, 'width' | 'height' | 'transform' | 'frame'>;

/** Returns the changed fields of an image that is replaced by another one. */
export function placedInstead(
  image: PlacedImage,
  { node: picture, width, height }: Pick<ImageNodeData, 'node' | 'width' | 'height'>,
  placement: LinkPlacement,
): Pick<ImageNode, 'width' | 'height' | 'transform' | 'frame'> {
  const size = { width: picture.width, height: picture.height };
  const frame = frameOf(image);
  // Includes the new image's own transform, which rotates it upright.
  const within = multiplyMatrix(withinFrame(frame, width, height, placement), picture.transform);
  const transform = multiplyMatrix(image.transform, within);
  // The new image keeps its own size, so it no longer needs a frame.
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

/** Equal to a thousandth of a pixel. */
const isNear = (a: number, b: number) => Math.abs(a - b) < 0.001;

/** Returns the rectangle that an image was placed into, in its own pixels. */
const frameOf = ({ frame, width, height }: PlacedImage): Rect => frame ?? { x: 0, y: 0, w: width, h: height };

/** Returns the matrix from the new image's pixels to those of the old one. */
function withinFrame({ x, y, w, h }: Rect, width: number, height: number, placement: LinkPlacement): Matrix {
  if (placement === 'transforms') return [1, 0, 0, 1, 0, 0];
  const [across, down] = [w / width, h / height];
  const both = { center: 1, fill: Math.max(across, down) }[placement as string] ?? Math.min(across, down);
  const [sx, sy] = placement === 'stretch' ? [across, down] : [both, both];
  return [sx, 0, 0, sy, x + (w - width * sx) / 2, y + (h - height * sy) / 2];
}
