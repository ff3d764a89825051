export interface TrapOptions {
  /** The width of the overlap, in points. */
  thickness: number;
  /** The tint of the strip's color, from 0 to 1. */
  tint: number;
  /** Spreads the darker color instead of the lighter one. */
  reverse: boolean;
}

export const TRAP_DEFAULTS: Readonly<TrapOptions> = Object.freeze({
  thickness: 0.25,
  tint: 0.4,
  reverse: false,
});
