/** What one window shows and how; features add their own by declaration merging. */
export interface ViewOptions {
  mode: 'preview' | 'outline';
  /** Show the artwork as pixels of one point. */
  pixelPreview: boolean;
  rulers: boolean;
  grid: boolean;
  guides: boolean;
  lockGuides: boolean;
  alignmentGuides: boolean;
  snapToGrid: boolean;
  snapToPoint: boolean;
  snapToPixel: boolean;
  boundingBox: boolean;
  artboards: boolean;
  /** Outlines and anchors of the selection. */
  edges: boolean;
  transparencyGrid: boolean;
  textThreads: boolean;
  gradientAnnotator: boolean;
  cornerWidget: boolean;
  slices: boolean;
  lockSlices: boolean;
  /** Clip the artwork to the artboards. */
  trim: boolean;
  /** Show template layers. */
  template: boolean;
  overprint: boolean;
  /** The setup that proof colours follow. */
  proof: string;
  proofColors: boolean;
  printTiling: boolean;
  /** Measure from the first artboard instead of the active one. */
  globalRulers: boolean;
  videoRulers: boolean;
  /** Draw the grid above the artwork. */
  gridInFront?: boolean;
}

/** What a new editor starts with. The options are not stored; a new window on the same document copies them. */
export const VIEW_OPTION_DEFAULTS: Readonly<ViewOptions> = Object.freeze({
  mode: 'preview',
  pixelPreview: false,
  rulers: true,
  grid: false,
  guides: true,
  lockGuides: false,
  alignmentGuides: true,
  snapToGrid: false,
  snapToPoint: true,
  snapToPixel: false,
  boundingBox: true,
  artboards: true,
  edges: true,
  transparencyGrid: false,
  textThreads: true,
  gradientAnnotator: true,
  cornerWidget: true,
  slices: true,
  lockSlices: false,
  trim: false,
  template: true,
  overprint: false,
  proof: 'cmyk',
  proofColors: false,
  printTiling: false,
  globalRulers: false,
  videoRulers: false,
});
