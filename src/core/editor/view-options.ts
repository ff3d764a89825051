/** View settings of one window. Features add their own by declaration merging. */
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
  /** The setup used for proof colors. */
  proof: string;
  proofColors: boolean;
  printTiling: boolean;
  /** Measure from the first artboard instead of the active one. */
  globalRulers: boolean;
  videoRulers: boolean;
  /** Draw the grid above the artwork. */
  gridInFront?: boolean;
}

/** Settings of a new editor. They aren't stored, but a new window of the same document copies them. */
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
