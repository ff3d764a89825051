import { lineAnchors } from '../../core/geometry/shapes';
import { variableWidthOutline } from '../../engines/brushes/variable-width';
import { type WidthProfile, widthProfileMaxFactor } from '../../engines/brushes/width-profile';
import { writePathData } from '../../engines/svg/write-path-data';
import { svgElement } from '../../shell/ui/svg-element';

/** The stroke thickness in previews as a share of their height. Less for profiles that are wider than 1. */
const THICKNESS = 0.62;
const INSET = 3;

/** Draws a preview of a width profile. Null stands for a uniform width. */
export function profilePreview(
  profile: WidthProfile | null,
  { w, h }: { w: number; h: number },
): SVGSVGElement {
  const subpaths = [{ anchors: lineAnchors(INSET, h / 2, w - INSET, h / 2), closed: false }];
  const [outline] = variableWidthOutline(subpaths, {
    stroke: { type: 'solid', color: '#000000' },
    strokeWidth: h * Math.min(THICKNESS, 1 / widthProfileMaxFactor(profile)),
    strokeCap: 'butt',
    widthProfile: profile ?? undefined,
  });
  return svgElement(
    'svg',
    {
      class: 'profile-preview',
      viewBox: `0 0 ${w} ${h}`,
      width: w,
      height: h,
      // In narrow places, the preview gets shorter but not thinner.
      preserveAspectRatio: 'none',
      'aria-hidden': 'true',
    },
    svgElement('path', { d: writePathData(outline?.subpaths ?? [], { precision: 2 }), fill: 'currentColor' }),
  );
}
