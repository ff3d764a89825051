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

/** Converts the channels of one device, 0 to 1, into those of another. The color engine's transforms are such. */
export interface ColorConversion {
  /** Exact; for single colors. */
  convert(values: ArrayLike<number>): ArrayLike<number>;
  /** For pixels; may write into `out`. */
  fast?(values: ArrayLike<number>, out?: number[] | Float32Array | Float64Array): ArrayLike<number>;
}

/** An ink that has a plate of its own. */
export interface PdfSpotInk {
  name: string;
  /** What it looks like, as `#rrggbb`. */
  color: string;
  /** What is printed instead by who lacks the ink. */
  cmyk?: Cmyk;
}

/** A document as single plates print it, each on white: the darker something is, the more ink. */
export interface PlateViews {
  /** Cyan, magenta, yellow and black. */
  process: readonly DocumentView[];
  /** By the ids of their swatches. */
  spots: ReadonlyMap<string, DocumentView>;
}

export interface PdfImageOptions {
  downsample: 'none' | 'average' | 'bicubic';
  /** The resolution that images are brought down to, and the one that they must exceed for it. */
  ppi: number;
  above: number;
  /** What came as a JPEG stays one, except with `zip`; `jpeg` makes one of any picture where that is smaller. */
  compression: 'auto' | 'jpeg' | 'zip';
  /** 0.05 to 1; absent means 0.85. */
  quality?: number;
}

/** What a PDF file is like. Everything may be left out. */
export interface PdfWriterOptions extends WorkControls {
  /** Absent means 1.7. */
  version?: string;
  /** False leaves text and line art readable. */
  compress?: boolean;
  security?: PdfSecurity;
  colorSpace?: 'rgb' | 'cmyk';
  /** The id of the profile whose inks colors become where no transform is given; absent means `basic`. */
  profile?: string;
  /** From the document's RGB to the output's CMYK, and from the document's CMYK to it where they differ. */
  cmykTransform?: ColorConversion | null;
  cmykNumbers?: ColorConversion | null;
  /** Plain black is black ink alone, as in documents that are made for a press. */
  plainBlack?: boolean;
  /** From the document's RGB to the output's, where they differ. */
  rgbTransform?: ColorConversion | null;
  /** Profiles to embed. */
  iccCMYK?: { bytes: Uint8Array } | null;
  iccRGB?: { bytes: Uint8Array } | null;
  /** The printing condition that the file is made for: a name that is known, or one with its profile. */
  outputIntent?: string | { name: string; bytes?: Uint8Array; n?: number } | null;
  pdfx?: 'x1a' | 'x4' | null;
  /** Inks that keep their plates, by the ids of their swatches. */
  spots?: ReadonlyMap<string, PdfSpotInk>;
  /** What process inks stand in for the others, likewise. */
  spotEquivalents?: ReadonlyMap<string, Cmyk & { color: string }>;
  /** Absent means `preserve`. */
  overprint?: 'preserve' | 'simulate' | 'discard';
  images?: PdfImageOptions;
  /** Writes no transparency, but pictures of what it looks like. With a balance of 0 each page is one. */
  flatten?: { balance: number; ppi: number } | null;
  /** Where such pictures are found again for the next file. */
  keptPictures?: KeptPictures;
  /** Takes a document apart for such pictures; without it their colors are converted as a whole. */
  plates?(doc: DocumentView, press: Press): PlateViews;
  /** Points of artwork around each page. */
  bleed?: number | Partial<Sides>;
  marks?: Partial<PrinterMarks>;
  markType?: 'roman' | 'japanese';
  markWeight?: number;
  markOffset?: number;
  /** The line beneath a page. */
  pageInfo?(page: Rect): string;
  /** Fills each page. */
  background?: string | null;
  /** Nothing but these nodes, in this order. */
  ids?: readonly string[];
  /** Lets viewers switch the top-level layers. */
  layers?: boolean;
  thumbnails?: boolean;
  /** The shapes of texts; those that aren't in it are set in a standard font. */
  texts?: TextShapes | null;
  /** The same for artwork that documents keep beside their drawing, such as the tiles of patterns. */
  textsOf?(doc: DocumentView, ids: readonly string[]): Promise<TextShapes>;
  /** Absent means `text`, which can be searched and copied. */
  textMode?: 'text' | 'outlines';
  /** Absent means all that may be in a file. */
  embeddedFonts?: EmbeddedKinds;
  /** For a document without a title. */
  title?: string;
}

export interface PdfExportOptions extends PdfWriterOptions {
  /** False keeps all text as such. */
  textOutlines?: boolean;
}
