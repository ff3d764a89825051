/** How artwork takes on the light of the photo below it. */
export interface Lighting {
  /** How far its brightness follows, from 0 to 1. */
  strength: number;
  /** How far light and shade shift it, in points: its lines then follow folds. */
  displace: number;
  /** The brightness of the photo that leaves the artwork as it is. Absent, it is measured under the artwork. */
  level?: number;
  hidden?: boolean;
}

export const MOCKUP_LIGHTING_DEFAULTS: Readonly<Lighting> = Object.freeze({ strength: 0.6, displace: 0 });
