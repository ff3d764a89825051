/** What a transform does beside moving artwork; tools fill it from the preferences. */
export interface TransformOptions {
  /** False moves only patterns; absent means true. */
  transformObjects?: boolean;
  /** Patterns follow their objects; absent means true. */
  transformPatterns?: boolean;
  /** Strokes, dashes and all lengths of effects grow with their objects. */
  scaleStrokes?: boolean;
  scaleCorners?: boolean;
  /** Letters grow as all else does. Without it the frame of a text changes, and its letters flow anew. */
  scaleText?: boolean;
  /** The page moves with all that stands on it: what follows that by itself stays as it is. */
  withPage?: boolean;
  /** What is drawn by its place on the page, as art in perspective is, looks as before and is free of the page from then on. */
  asSeen?: boolean;
  /** The colors of linear gradients are slanted with their objects. Without it they run straight between their ends. */
  slantsGradients?: boolean;
}

/** Everything grows alike, so that the artwork looks as before from nearer or further away. */
export const ENLARGED: TransformOptions = {
  scaleStrokes: true,
  scaleCorners: true,
  scaleText: true,
  asSeen: true,
};
