/** Settings of the lighting effect, which applies the light of the photo below the artwork. */
export interface Lighting {
  /** How much the brightness changes, from 0 to 1. */
  strength: number;
  /** How far light and shadow shift the artwork, in points, so that it follows folds. */
  displace: number;
  /**
   * The brightness of the photo at which the artwork stays unchanged. Measured under the artwork if missing.
   */
  level?: number;
  hidden?: boolean;
}

export const MOCKUP_LIGHTING_DEFAULTS: Readonly<Lighting> = Object.freeze({ strength: 0.6, displace: 0 });
