import { isPdfX, PDF_STANDARDS, type PdfPreset, pdfSecurityOn } from './pdf-preset';

/** Facts about the exported document that affect warnings. */
export interface PdfWarningContext {
  hasSpots: boolean;
  /** Whether effects or meshes mix spot inks with other colors. */
  mixesSpots: boolean;
  /** The names of spot inks on 3D objects whose lighting changes their colors. */
  litSpots: readonly string[];
  /** Whether artwork uses blend modes that work on light and must be converted to inks. */
  mixesLight: boolean;
  /** Whether the file uses CMYK. In CMYK files, images of transparent artwork keep spot inks. */
  isInked: boolean;
  /** Whether plain black is converted like other colors. */
  mixesBlack: boolean;
  /** Whether text outlines are available. */
  hasTextOutlines: boolean;
  hasText: boolean;
  /** Whether the document has RGB colors or images. */
  hasRgb: boolean;
  /** The profile of the output intent. */
  outputProfile?: { kind: string; version: string };
  /** Whether the bleed is larger than zero. */
  bleed: boolean;
}

/** What is assumed about facts that aren't given. */
const UNKNOWN_DOCUMENT: PdfWarningContext = {
  hasSpots: false,
  mixesSpots: false,
  litSpots: [],
  mixesLight: false,
  isInked: false,
  mixesBlack: false,
  hasTextOutlines: true,
  hasText: true,
  hasRgb: true,
  bleed: true,
};

/** Returns warnings about unexpected results of a preset. */
export function pdfPresetWarnings(preset: PdfPreset, facts: Partial<PdfWarningContext> = {}): string[] {
  const context = { ...UNKNOWN_DOCUMENT, ...facts };
  const { hasSpots, mixesSpots, litSpots, mixesLight, isInked } = context;
  const { compat, standard, requireOpen, restrict, spotsToProcess, flatten } = preset;
  const warnings: [boolean, string][] = [
    [
      pdfSecurityOn(preset) && compat < '1.6',
      'Password protection uses AES, so the file is written as PDF 1.6.',
    ],
    [preset.layers && compat < '1.5', 'Layers need PDF 1.5 or later; they are left out.'],
    ...(isPdfX(preset) ? pdfXWarnings(preset, context) : []),
    [
      standard === 'press' && (requireOpen || restrict),
      'Print production files cannot be password protected; security is off.',
    ],
    [
      restrict && !preset.permissionsPassword,
      'Without a permissions password, nobody can lift the restrictions later.',
    ],
    [
      context.mixesBlack,
      'Black lines and text are printed in all four inks, since the document is RGB. File > Document Color Mode > CMYK makes them black ink alone.',
    ],
    [hasSpots && spotsToProcess, 'Spot colors will be converted to process colors.'],
    [!context.hasTextOutlines, 'Text is written with a standard font because outlines are not available.'],
    [
      mixesSpots && !spotsToProcess && !flatten,
      `Spot colors in gradient meshes${isInked ? '' : ' and in artwork with effects such as blurs'} are converted to process colors.`,
    ],
    [
      litSpots.length > 0 && !spotsToProcess,
      `Spot colors on shaded 3D objects are converted to process colors: ${litSpots.join(', ')}.`,
    ],
    [
      mixesLight && !flatten,
      `Artwork in blend modes other than Normal and Multiply is written as images${hasSpots ? ' in process colors' : ''}, with what lies beneath it.`,
    ],
    [flatten, 'Transparent artwork is rasterized at the flattener preset’s resolution.'],
    [
      hasSpots && flatten && !spotsToProcess && (!isInked || mixesSpots || mixesLight),
      'Spot colors in transparent artwork are converted to process colors.',
    ],
  ];
  return warnings.filter(([applies]) => applies).map(([, sentence]) => sentence);
}

function pdfXWarnings({ standard }: PdfPreset, context: PdfWarningContext): [boolean, string][] {
  const { hasTextOutlines, hasText, hasRgb, outputProfile, bleed } = context;
  const name = PDF_STANDARDS[standard];
  const isX1a = standard === 'x1a';
  return [
    [
      isX1a && hasRgb,
      `${name} allows only CMYK and spot colors: RGB colors and images are converted to CMYK.`,
    ],
    [
      isX1a,
      `${name} allows no transparency: transparent artwork, opacity masks, effects and images with transparency are flattened.`,
    ],
    [
      hasText && !hasTextOutlines,
      `Text is written with a standard font that is not embedded; ${name} requires embedded fonts, so the file will not conform. Convert the text to outlines first.`,
    ],
    [
      !!outputProfile && outputProfile.kind !== 'CMYK',
      `The output intent must be a CMYK printing profile; ${name} files describe the press they are made for.`,
    ],
    [
      isX1a && !!outputProfile?.version.startsWith('4'),
      `${name} needs a version 2 ICC output profile; this one is version 4.`,
    ],
    [!bleed, `There is no bleed: artwork that touches the trim edge may show a white sliver after trimming.`],
    [true, `${name} files carry no security, page thumbnails or links.`],
  ];
}
