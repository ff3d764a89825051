import type { App } from '../../shell/app/app';

/** A line between two points in document coordinates. */
export interface Measurement {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The last measurement. Cleared when the tool changes. */
    measure?: Measurement | null;
  }
  interface AppEvents {
    measure: Measurement | null;
  }
}

export function setMeasure(app: App, measure: Measurement | null): void {
  app.measure = measure;
  app.emit('measure', measure);
  app.editor?.emit('overlay');
}

export interface SegmentMeasures {
  dx: number;
  dy: number;
  distance: number;
  /** In degrees counterclockwise, from −180 to 180. */
  angle: number;
}

export function measureSegment({ x1, y1, x2, y2 }: Measurement): SegmentMeasures {
  const [dx, dy] = [x2 - x1, y2 - y1];
  // Adding 0 turns −0 into 0, which `atan2` distinguishes.
  const angle = (Math.atan2(-dy + 0, dx + 0) * 180) / Math.PI;
  return { dx, dy, distance: Math.hypot(dx, dy), angle: Math.abs(angle) < 1e-9 ? 0 : angle };
}
