import type { Point } from '../geometry/types';

/** A position that the pointer has passed, in document points, with the state of the pen there. */
export interface PointerSample extends Point {
  /** 0 to 1; 0.5 when the device reports none. */
  pressure: number;
  /** Milliseconds since the page was opened. */
  time: number;
}

/**
 * A pointer event for tools, in document points (`x`, `y`) and in screen pixels of the canvas (`sx`, `sy`).
 */
export interface ToolEvent {
  x: number;
  y: number;
  sx: number;
  sy: number;
  shift: boolean;
  alt: boolean;
  /** Command on macOS and iOS, Ctrl elsewhere. */
  mod: boolean;
  pointerType: string;
  /** 0 to 1; 0.5 when the device reports none. */
  pressure: number;
  native: PointerEvent | MouseEvent;
  /**
   * For moves of a pressed pointer: all positions since the last event, including this one. A pen reports
   * several per frame. `passedSamples` returns them for any event.
   */
  samples?: readonly PointerSample[];
}

/** Returns all positions of an event, in the order in which the pointer passed them. */
export function passedSamples(event: ToolEvent): readonly PointerSample[] {
  return event.samples ?? [sampleOf(event, event.native)];
}

/** Returns the state that a device has reported at a position. */
export function sampleOf({ x, y }: Point, event: PointerEvent | MouseEvent): PointerSample {
  const { pressure = 0.5, pointerType } = event as Partial<PointerEvent>;
  // A pen that hardly touches reports 0, but so do devices that can't measure pressure.
  return {
    x,
    y,
    pressure: pointerType === 'pen' ? pressure : pressure || 0.5,
    time: event.timeStamp,
  };
}
