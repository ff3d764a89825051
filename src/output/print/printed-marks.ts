import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { hexToRgb, rgbToHex } from '../../engines/paint/color';
import type { PrinterMark } from '../../io/print/printer-marks';
import { svgElement } from '../../shell/ui/svg-element';
import { isProcessPlate, type PrintPlate, plateToGray } from './print-plates';

const BLACK = '#000';

/** Converts a printer's mark to an SVG element. */
export function printedMark(
  mark: PrinterMark,
  plate: PrintPlate,
  transform: ColorTransform | null,
): SVGElement {
  switch (mark.kind) {
    case 'line': {
      const { x1, y1, x2, y2, w } = mark;
      return svgElement('line', { x1, y1, x2, y2, stroke: BLACK, 'stroke-width': w });
    }
    case 'registration': {
      const { x: cx, y: cy, r, w } = mark;
      const reach = 1.5 * r;
      return svgElement(
        'g',
        { fill: 'none', stroke: BLACK, 'stroke-width': w },
        svgElement('circle', { cx, cy, r }),
        svgElement('circle', { cx, cy, r: r / 2 }),
        svgElement('line', { x1: cx - reach, y1: cy, x2: cx + reach, y2: cy }),
        svgElement('line', { x1: cx, y1: cy - reach, x2: cx, y2: cy + reach }),
      );
    }
    case 'swatch': {
      const { x, y, w: width, h: height } = mark;
      return svgElement('rect', { x, y, width, height, fill: patchColor(mark.color, plate, transform) });
    }
    case 'text': {
      const { x, y, size } = mark;
      // The white outline keeps page numbers readable on top of artwork.
      const rim = { stroke: '#fff', 'stroke-width': size / 4, 'paint-order': 'stroke' };
      const text = svgElement('text', {
        x,
        y,
        'font-family': 'sans-serif',
        'font-size': size,
        fill: BLACK,
        ...rim,
      });
      text.textContent = plate.name ? `${mark.text}  ${plate.name}` : mark.text;
      return text;
    }
  }
}

/**
 * Returns the color of a color bar patch on a plate. Process inks appear only on their own plate, and no
 * patch appears on spot plates.
 */
export function patchColor(color: string, plate: PrintPlate, transform: ColorTransform | null): string {
  if (plate.spot) return '#ffffff';
  if (!isProcessPlate(plate) || !transform) return color;
  const { r, g, b } = hexToRgb(color);
  const pixel = new Uint8ClampedArray([r, g, b, 255]);
  plateToGray(pixel, transform, plate);
  return rgbToHex({ r: pixel[0], g: pixel[1], b: pixel[2] });
}
