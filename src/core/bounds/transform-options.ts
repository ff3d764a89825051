/** What a transform changes apart from the positions of artwork. Tools set this from the preferences. */
export interface TransformOptions {
  /** False transforms only patterns; absent means true. */
  transformObjects?: boolean;
  /** Patterns are transformed with their objects; absent means true. */
  transformPatterns?: boolean;
  /** Strokes, dashes and all lengths of effects scale with their objects. */
  scaleStrokes?: boolean;
  scaleCorners?: boolean;
  /** Letters scale with the text. Otherwise only the text frame changes, and the text reflows. */
  scaleText?: boolean;
  /** The whole page moves, so artwork that follows the page by itself isn't changed. */
  withPage?: boolean;
  /**
   * Artwork that depends on its position on the page, such as art in perspective, keeps its look and no
   * longer depends on it.
   */
  asSeen?: boolean;
  /**
   * Skews the colors of linear gradients with their objects. Otherwise they stay perpendicular to the
   * gradient's direction.
   */
  slantsGradients?: boolean;
}

/** Scales everything, so that the artwork looks the same at another size. */
export const ENLARGED: TransformOptions = {
  scaleStrokes: true,
  scaleCorners: true,
  scaleText: true,
  asSeen: true,
};
