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
}
