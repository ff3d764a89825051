import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { blackAsLight, isBlackInk } from '../../engines/paint/chosen-color';
import { hexToRgb } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { inksOf } from '../../engines/paint/named-inks';
import type { DrawnFace } from './render-threed';

/**
 * Shades faces painted with pure black ink in black ink only, as lighting would otherwise turn them into a
 * mix of all inks. Only applies to CMYK documents with neutral light.
 */
export function facesInInks(
  doc: DocumentView,
  faces: readonly DrawnFace[],
  lightColor: string,
): readonly DrawnFace[] {
  const { r, g, b } = hexToRgb(lightColor);
  if (doc.root.colorMode !== 'CMYK' || r !== g || g !== b) return faces;
  return faces.map(face => {
    const { own, fill, stroke } = face;
    const isLit = own && (fill ?? stroke) !== own;
    return isLit && isBlackInk(inksOf(own))
      ? { ...face, fill: inBlack(fill), stroke: inBlack(stroke) }
      : face;
  });
}

function inBlack(paint: Paint | null): Paint | null {
  const inked = <Part extends ColorFields>(part: Part): Part => ({
    ...part,
    ...blackAsLight(hexToRgb(part.color).g),
  });
  if (paint?.type === 'solid') return inked(paint);
  return isGradientPaint(paint) ? { ...paint, stops: paint.stops.map(inked) } : paint;
}
