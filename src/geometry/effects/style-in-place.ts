import type { StyledSubpaths } from '../../core/document/styled-outlines';
import { subpathsBounds } from '../../core/geometry/curves';
import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';

/** Returns a style whose gradients keep their current position. Otherwise they would restart on each part. */
export function styleInPlace({
  style,
  subpaths,
}: Pick<StyledSubpaths, 'style' | 'subpaths'>): StyledSubpaths['style'] {
  const { fill = null, stroke = null } = style;
  const bounds = isGradientPaint(fill) || isGradientPaint(stroke) ? subpathsBounds(subpaths) : null;
  if (!bounds) return style;
  const fixed = (paint: typeof fill) => (isGradientPaint(paint) ? absoluteGradient(paint, bounds) : paint);
  return { ...style, fill: fixed(fill), stroke: fixed(stroke) };
}
