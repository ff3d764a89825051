export interface TrapOptions {
  /** How far one colour reaches into the other, in points. */
  thickness: number;
  /** The share of its colour that the strip keeps. */
  tint: number;
  /** The darker colour spreads instead of the lighter one. */
  reverse: boolean;
}

export const TRAP_DEFAULTS: Readonly<TrapOptions> = Object.freeze({
  thickness: 0.25,
  tint: 0.4,
  reverse: false,
});
