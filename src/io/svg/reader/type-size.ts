import type { TextNode } from '../../../core/document/node';
import type { CharAttrs } from '../../../core/document/text-types';
import { transformAnchors } from '../../../core/geometry/curves';
import { matrixScaleFactor, multiplyMatrix, scaleMatrix } from '../../../core/geometry/matrix';

const LENGTHS = ['fontSize', 'leading', 'baselineShift'] as const;

/**
 * Moves the scale of a text's transform into its font sizes, so that the panels show the visible size.
 * Drawings in millimeters, for example, scale all text. Stroke widths are already scaled.
 */
export function withShownSizes(text: TextNode): TextNode {
  const scale = matrixScaleFactor(text.transform);
  if (!(scale > 0) || Math.abs(scale - 1) < 1e-6) return text;
  const { x, y, width, height, char, runs, pathAnchors, pathOptions, transform } = text;
  const sized = <T extends Partial<CharAttrs>>(attributes: T): T => {
    const own = { ...attributes };
    for (const key of LENGTHS) if (own[key]) own[key] = Math.round(own[key] * scale * 1000) / 1000;
    return own;
  };
  return {
    ...text,
    x: x * scale,
    y: y * scale,
    width: width * scale,
    height: height * scale,
    char: sized(char),
    ...(runs && { runs: runs.map(sized) }),
    ...(pathAnchors && { pathAnchors: transformAnchors(pathAnchors, scaleMatrix(scale)) }),
    ...(pathOptions && { pathOptions: { ...pathOptions, start: (pathOptions.start ?? 0) * scale } }),
    transform: multiplyMatrix(transform, scaleMatrix(1 / scale)),
  };
}
