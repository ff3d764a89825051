import { parseColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { parsePdfFunction } from '../../../engines/pdf/objects/functions';
import type { PdfDict, PdfValue } from '../../../engines/pdf/objects/values';
import { colorSpaceToPs, tintProcedure } from './pdf-object-to-ps';
import type { PdfToPostScript } from './pdf-to-postscript';
import { psNumber as n } from './ps-syntax';

/** How many bands replace a gradient. */
const BANDS = 128;
/** Longer than any page. */
const FAR = 100_000;

const NO_MIXED_INKS =
  'Level 2 PostScript cannot mix spot inks: gradients between them were drawn in process colors.';

/** Returns a function that sets the color for a position from 0 to 1 in a shading. */
export function shadingColor(ps: PdfToPostScript, shading: PdfDict): (t: number) => string {
  const { pdf } = ps;
  const choose = colorChooser(ps, shading.get('ColorSpace'));
  const compute = parsePdfFunction(pdf, shading.get('Function'));
  const [start, end] = shading.numbers('Domain', 2) ?? [0, 1];
  const { initial } = parseColorSpace(pdf, shading.get('ColorSpace'));
  return t => {
    const at = start + t * (end - start);
    const components = compute?.([at]) ?? initial.map(() => at);
    return `${components.map(value => n(value)).join(' ')} ${choose}`;
  };
}

/**
 * Returns the operators that follow the components of a color. Mixed inks, which Level 2 devices don't
 * support, are replaced with their alternate colors.
 */
function colorChooser(ps: PdfToPostScript, value: PdfValue | undefined): string {
  const space = colorSpaceToPs(value, ps.pdf);
  if (space.startsWith('/')) return `${space} sc`;
  if (!(Array.isArray(value) && space.startsWith('[/DeviceN '))) return `${ps.define(space)} sc`;
  ps.warnings.add(NO_MIXED_INKS);
  return `${ps.define(tintProcedure(ps.pdf.fetch(value[3])))} ${colorSpaceToPs(value[2], ps.pdf)} sc`;
}

/** Draws a shading for devices that don't support any, as solid bands or rings across the clipped area. */
export function bands(ps: PdfToPostScript, shading: PdfDict): string {
  const colorAt = shadingColor(ps, shading);
  const coordinates = shading.numbers('Coords', 4) ?? [0, 0, 1, 0];
  const type = shading.num('ShadingType', 2);
  if (type === 2) return stripes(coordinates, colorAt);
  return type === 3 && coordinates.length >= 6 ? rings(coordinates, colorAt) : `${colorAt(0.5)} clippath F`;
}

function stripes([x0, y0, x1, y1]: readonly number[], colorAt: (t: number) => string): string {
  const length = Math.hypot(x1 - x0, y1 - y0) || 1;
  const angle = (Math.atan2(y1 - y0, x1 - x0) * 180) / Math.PI;
  // Each band covers the area of all that follow. Between adjacent bands, smoothed edges would let the paper
  // show through.
  const area = (color: string, from: number) =>
    `${color} ${n(from)} ${-FAR} ${n(FAR - from)} ${2 * FAR} re F`;
  const inner = Array.from({ length: BANDS }, (_, i) =>
    area(colorAt((i + 0.5) / BANDS), (i * length) / BANDS),
  );
  return [
    `q ${n(x0)} ${n(y0)} translate ${n(angle)} rotate`,
    area(colorAt(0), -FAR),
    ...inner,
    `${area(colorAt(1), length)} Q`,
  ].join('\n');
}

function rings([x0, y0, r0, x1, y1, r1]: readonly number[], colorAt: (t: number) => string): string {
  const lines = [`${colorAt(1)} clippath F`];
  for (let i = BANDS; i >= 0; i--) {
    const t = i / BANDS;
    const [x, y, r] = [x0 + t * (x1 - x0), y0 + t * (y1 - y0), r0 + t * (r1 - r0)];
    lines.push(`${colorAt(t)} newpath ${n(x)} ${n(y)} ${n(Math.max(0, r))} 0 360 arc F`);
  }
  return lines.join('\n');
}
