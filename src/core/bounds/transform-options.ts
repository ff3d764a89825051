/** What a transform does beside moving artwork; tools fill it from the preferences. */
export interface TransformOptions {
  /** False moves only patterns; absent means true. */
  transformObjects?: boolean;
  /** Patterns follow their objects; absent means true. */
  transformPatterns?: boolean;
  scaleStrokes?: boolean;
  scaleCorners?: boolean;
}
