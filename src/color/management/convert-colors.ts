import type { Document } from '../../core/document/document';
import type { Node, Subtree } from '../../core/document/node';
import type { Cmyk, Paint } from '../../core/document/paint-types';
import type { TransformOptions } from '../../engines/color/icc/color-transform';
import { colorTransform, pressConversion } from '../../engines/color/profiles/profile-transforms';
import { hexToRgb, rgbToHex } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { mapNodePaints } from '../plain-paints';

/** Profile ids for RGB and CMYK colors. */
export interface ColorProfiles {
  rgb?: string;
  cmyk?: string;
}

interface Color {
  color: string;
  cmyk?: Cmyk;
}

/** Returns the changed fields of a color, or null if nothing changes. */
export type ConvertColor = (color: Color) => Partial<Color> | null;

/**
 * Returns a function that converts colors between profiles and keeps their appearance. CMYK values are
 * converted if there are any, or else the RGB color. Returns null if no conversion is needed.
 */
export function profileConversion(
  from: ColorProfiles,
  to: ColorProfiles,
  options: TransformOptions,
): ConvertColor | null {
  const between = <T>(
    convert: (a: string, b: string, options: TransformOptions) => T,
    a?: string,
    b?: string,
  ) => (a && b && a !== b ? convert(a, b, options) : null);
  const rgb = between(colorTransform, from.rgb, to.rgb);
  const cmyk = between(pressConversion, from.cmyk, to.cmyk);
  if (!rgb && !cmyk) return null;
  // Artwork has many more paints than distinct colors.
  const known = new Map<string, Partial<Color> | null>();
  return ({ color, cmyk: ink }) => {
    const key = ink ? [ink.c, ink.m, ink.y, ink.k].join() : color;
    let patch = known.get(key);
    if (patch === undefined) {
      if (ink) patch = cmyk && { cmyk: convertInk(ink, cmyk.convert) };
      else patch = rgb && { color: convertHex(color, rgb.convert) };
      known.set(key, patch);
    }
    return patch;
  };
}

function convertInk({ c, m, y, k }: Cmyk, convert: (values: number[]) => number[]): Cmyk {
  const [cyan, magenta, yellow, black] = convert([c, m, y, k].map(value => value / 100)).map(value =>
    Math.round(value * 100),
  );
  return { c: cyan, m: magenta, y: yellow, k: black };
}

function convertHex(hex: string, convert: (values: number[]) => number[]): string {
  const { r, g, b } = hexToRgb(hex);
  const [red, green, blue] = convert([r, g, b].map(value => value / 255)).map(value => value * 255);
  return rgbToHex({ r: red, g: green, b: blue });
}

/** Converts the colors of a paint. Freeform gradients and patterns are unchanged. */
export function convertPaint<P extends Paint | null>(paint: P, convert: ConvertColor): P {
  if (paint?.type === 'solid') {
    const patch = convert(paint);
    return patch ? { ...paint, ...patch } : paint;
  }
  if (!isGradientPaint(paint)) return paint;
  const stops = paint.stops.map(stop => {
    const patch = convert(stop);
    return patch ? { ...stop, ...patch } : stop;
  });
  return stops.every((stop, i) => stop === paint.stops[i]) ? paint : { ...paint, stops };
}

/** Returns the changed fields of a node, or null if nothing changes. */
function convertNodeColors(node: Node, convert: ConvertColor): Partial<Node> | null {
  return mapNodePaints(node, paint => convertPaint(paint, convert));
}

/**
 * Converts all paints and swatches of a document. Must run inside a transaction. Returns the number of
 * changed nodes.
 */
export function convertDocumentColors(doc: Document, convert: ConvertColor): number {
  let count = 0;
  for (const node of [...doc.nodes.values()]) {
    const patch = convertNodeColors(node, convert);
    if (!patch) continue;
    doc.update(node.id, patch);
    count++;
  }
  const { swatches } = doc.root;
  if (swatches)
    doc.updateRoot({
      swatches: swatches.map(swatch => {
        const paint = convertPaint(swatch.paint, convert);
        return paint === swatch.paint ? swatch : { ...swatch, paint };
      }),
    });
  return count;
}

/** Converts the colors of copied artwork. */
export function convertClipboardItems(items: readonly Subtree[], convert: ConvertColor): Subtree[] {
  return items.map(({ root, nodes }) => ({
    root,
    nodes: nodes.map(node => {
      const patch = convertNodeColors(node, convert);
      return patch ? ({ ...node, ...patch } as Node) : node;
    }),
  }));
}
