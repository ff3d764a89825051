import type { Point } from '../geometry/types';

/** A place that the pointer has passed, in document points, and what the device felt there. */
export interface PointerSample extends Point {
  /** 0 to 1; 0.5 when the device reports none. */
  pressure: number;
  /** By how many degrees a pen leans to the right and towards the user; 0 for other devices. */
  tiltX: number;
  tiltY: number;
  /** Milliseconds since the page was opened. */
  time: number;
}

/** One pointer event as tools get it: in document points and in screen pixels of the canvas. */
export interface ToolEvent {
  x: number;
  y: number;
  sx: number;
  sy: number;
  shift: boolean;
  alt: boolean;
  /** Command on macOS and iOS, Ctrl elsewhere. */
  mod: boolean;
  button: number;
  pointerType: string;
  /** 0 to 1; 0.5 when the device reports none. */
  pressure: number;
  native: PointerEvent | MouseEvent;
  /**
   * The move of a pressed pointer in full: every place since the last event, up to this one. A pen reports several of
   * them for each frame. `passedSamples` answers them for any event.
   */
  samples?: readonly PointerSample[];
}

/** Every place that an event stands for, in the order in which the pointer passed them. */
export function passedSamples(event: ToolEvent): readonly PointerSample[] {
  return event.samples ?? [sampleOf(event, event.native)];
}

/** What a device has reported at a place. */
export function sampleOf({ x, y }: Point, event: PointerEvent | MouseEvent): PointerSample {
  const { pressure = 0.5, tiltX = 0, tiltY = 0, pointerType } = event as Partial<PointerEvent>;
  // A pen that hardly touches says 0; so do devices that feel nothing.
  return {
    x,
    y,
    pressure: pointerType === 'pen' ? pressure : pressure || 0.5,
    tiltX,
    tiltY,
    time: event.timeStamp,
  };
}
