import type { WorkControls } from '../../../base/long-work';
import type { DocumentView } from '../../../core/document/document-view';
import type { Sides } from '../../../core/document/node';
import type { Cmyk } from '../../../core/document/paint-types';
import type { Rect } from '../../../core/geometry/types';
import type { Press } from '../../../engines/color/icc/press';
import type { PdfSecurity } from '../../../engines/pdf/objects/encryption';
import type { PrinterMarks } from '../../print/print-settings';
import type { TextShapes } from '../../text-outlines';
import type { KeptPictures } from './kept-pictures';
import type { EmbeddedKinds } from './text-fonts';

/** Converts color channels (0 to 1) from one device to another, like the transforms of the color engine. */
export interface ColorConversion {
  /** Exact, for single colors. */
  convert(values: ArrayLike<number>): ArrayLike<number>;
  /** Fast, for pixels. May write the result to `out`. */
  fast?(values: ArrayLike<number>, out?: number[] | Float32Array | Float64Array): ArrayLike<number>;
}

/** An ink with its own plate. */
export interface PdfSpotInk {
  name: string;
  /** Its color on screen, as `#rrggbb`. */
  color: string;
  /** The process inks that replace it where it isn't available. */
  cmyk?: Cmyk;
}

/** A document as each plate prints it on white. Darker means more ink. */
export interface PlateViews {
  /** Cyan, magenta, yellow and black. */
  process: readonly DocumentView[];
  /** By swatch id. */
  spots: ReadonlyMap<string, DocumentView>;
}

export interface PdfImageOptions {
  downsample: 'none' | 'average' | 'bicubic';
  /** The target resolution, for images that exceed `above`. */
  ppi: number;
  above: number;
  /** `auto` keeps JPEG images as JPEG, `zip` doesn't. `jpeg` uses JPEG for all images that get smaller. */
  compression: 'auto' | 'jpeg' | 'zip';
  /** From 0.05 to 1. Default is 0.85. */
  quality?: number;
}

/** The options for writing a PDF file. */
export interface PdfWriterOptions extends WorkControls {
  /** Default is 1.7. */
  version?: string;
  /** False keeps text and line art readable in the file. */
  compress?: boolean;
  security?: PdfSecurity;
  colorSpace?: 'rgb' | 'cmyk';
  /** The id of the profile that converts colors to inks if there is no transform. Default is `basic`. */
  profile?: string;
  /**
   * These convert the document's RGB to the output's CMYK, and the document's CMYK if it differs from the
   * output's.
   */
  cmykTransform?: ColorConversion | null;
  cmykNumbers?: ColorConversion | null;
  /** Whether plain black uses black ink only, as in documents made for print. */
  plainBlack?: boolean;
  /** Converts the document's RGB to the output's, if they differ. */
  rgbTransform?: ColorConversion | null;
  /** Profiles to embed. */
  iccCMYK?: { bytes: Uint8Array } | null;
  iccRGB?: { bytes: Uint8Array } | null;
  /** The printing condition that the file is made for: a registered name, or a name with its profile. */
  outputIntent?: string | { name: string; bytes?: Uint8Array; n?: number } | null;
  pdfx?: 'x1a' | 'x4' | null;
  /** Inks that keep their plates, by swatch id. */
  spots?: ReadonlyMap<string, PdfSpotInk>;
  /** Process inks that replace the other spot inks, by swatch id. */
  spotEquivalents?: ReadonlyMap<string, Cmyk & { color: string }>;
  /** Default is `preserve`. */
  overprint?: 'preserve' | 'simulate' | 'discard';
  images?: PdfImageOptions;
  /** Replaces transparency with pictures. With a balance of 0, each page becomes one picture. */
  flatten?: { balance: number; ppi: number } | null;
  /** Caches these pictures for the next file. */
  keptPictures?: KeptPictures;
  /**
   * Separates a document into plates for these pictures. Without it, their colors are converted as a whole.
   */
  plates?(doc: DocumentView, press: Press): PlateViews;
  /** The width of the artwork around each page, in points. */
  bleed?: number | Partial<Sides>;
  marks?: Partial<PrinterMarks>;
  markType?: 'roman' | 'japanese';
  markWeight?: number;
  markOffset?: number;
  /** Returns the line of text beneath a page. */
  pageInfo?(page: Rect): string;
  /** The color that fills each page. */
  background?: string | null;
  /** Writes only these nodes, in this order. */
  ids?: readonly string[];
  /** Lets viewers show and hide the top-level layers. */
  layers?: boolean;
  thumbnails?: boolean;
  /** The glyph shapes of texts. Texts that aren't included use a standard font. */
  texts?: TextShapes | null;
  /** Returns the glyph shapes for artwork outside the main document, such as pattern tiles. */
  textsOf?(doc: DocumentView, ids: readonly string[]): Promise<TextShapes>;
  /** Default is `text`, which can be searched and copied. */
  textMode?: 'text' | 'outlines';
  /** Default is all fonts that may be embedded. */
  embeddedFonts?: EmbeddedKinds;
  /** The title for a document that has none. */
  title?: string;
}

export interface PdfExportOptions extends PdfWriterOptions {
  /** False keeps all text as text. */
  textOutlines?: boolean;
}
