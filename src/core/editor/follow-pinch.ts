/** What Safari tells of two fingers on a trackpad; other browsers send wheel turns with Ctrl. */
interface PinchEvent extends MouseEvent {
  /** Counted from the start of the pinch. */
  scale: number;
}

/** Tells by which factor each step of a pinch on the trackpad enlarges, and keeps the browser from zooming the page. */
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
