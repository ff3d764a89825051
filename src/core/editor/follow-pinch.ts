/** Safari's event for a pinch on the trackpad. Other browsers send wheel events with Ctrl. */
interface PinchEvent extends MouseEvent {
  /** Relative to the start of the pinch. */
  scale: number;
}

/**
 * Calls `zoom` with the factor of each step of a pinch on the trackpad. Keeps the browser from zooming the
 * page.
 */
export function followPinch(host: HTMLElement, zoom: (factor: number, event: MouseEvent) => void): void {
  let scale = 1;
  host.addEventListener('gesturestart', event => {
    event.preventDefault();
    scale = 1;
  });
  host.addEventListener('gesturechange', event => {
    event.preventDefault();
    const pinch = event as PinchEvent;
    zoom(pinch.scale / scale, pinch);
    scale = pinch.scale;
  });
}
