import { getOrMake } from '../../../base/get-or-make';
import { clamp } from '../../../base/numbers';
import type { BlendMode, Node } from '../../../core/document/node';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import type { PdfFile } from '../../../engines/pdf/objects/pdf-file';
import { formatPdfNumber } from '../../../engines/pdf/objects/pdf-syntax';
import { BLEND_MODES_TO_PDF } from '../blend-modes';
import type { PdfWriterOptions } from './pdf-writer-options';

export const PRINTS_OPAQUE = 'Some transparency could not be flattened and prints opaque.';

/** The parts of an object that overprint. */
export type Overprints = Pick<Node, 'overprintFill' | 'overprintStroke'> & Partial<Pick<Node, 'effects'>>;

/**
 * Creates the graphics states of a file for opacity, blending, overprinting and masks. Equal ones share an
 * object.
 */
export class GraphicsStates {
  private readonly file: PdfFile;
  private readonly options: PdfWriterOptions;
  private readonly warnings: Set<string>;
  private readonly gsCache = new Map<string, number>();

  constructor(file: PdfFile, options: PdfWriterOptions, warnings: Set<string>) {
    this.file = file;
    this.options = options;
    this.warnings = warnings;
  }

  /** Returns the object of a graphics state; null for the default state. `mask` is an additional entry. */
  state(
    fillOpacity: number,
    strokeOpacity: number,
    blendMode: BlendMode | null | undefined,
    node?: Overprints | null,
    mask = '',
  ): number | null {
    const isPlain = fillOpacity === 1 && strokeOpacity === 1 && (!blendMode || blendMode === 'normal');
    if (isPlain && !mask && !node?.overprintFill && !node?.overprintStroke) return null;
    let fill = clamp(fillOpacity, 0, 1);
    let stroke = clamp(strokeOpacity, 0, 1);
    let mode = blendMode ? BLEND_MODES_TO_PDF[blendMode] : undefined;
    let shownMask = mask;
    const { pdfx, overprint = 'preserve' } = this.options;
    if (pdfx === 'x1a' && (fill < 1 || stroke < 1 || mode || mask)) {
      this.warnings.add(PRINTS_OPAQUE);
      fill = stroke = 1;
      mode = undefined;
      shownMask = '';
    }
    let inks = { fill: !!node?.overprintFill, stroke: !!node?.overprintStroke };
    if (overprint !== 'preserve') {
      // An object with effects would be blended with its own shadow.
      const isMixed = (inks.fill || inks.stroke) && !activeRasterEffects({ effects: node?.effects });
      if (overprint === 'simulate' && pdfx !== 'x1a' && isMixed) mode ??= 'Multiply';
      inks = { fill: false, stroke: false };
    }
    // Blending already keeps the inks that an object lacks. Overprinting as well would apply the inks beneath
    // twice.
    const overprints = !mode && (inks.fill || inks.stroke);
    if (fill === 1 && stroke === 1 && !mode && !overprints && !shownMask) return null;
    const share = (value: number) => formatPdfNumber(value, 3);
    const body =
      `<< /Type /ExtGState /ca ${share(fill)} /CA ${share(stroke)}${mode ? ` /BM /${mode}` : ''}` +
      `${overprints ? ` /op ${inks.fill} /OP ${inks.stroke} /OPM 1` : ''}${shownMask && ` ${shownMask}`} >>`;
    return getOrMake(this.gsCache, body, () => this.file.add(body));
  }
}
