/** The channel between the page and the Android app that shows it. */
export interface HostBridge {
  /** Sends a message, or queues it until the app has provided its port. */
  postMessage(text: string): void;
  /** Receives messages from the app. */
  onmessage: ((message: { data: unknown }) => void) | null;
}

declare global {
  /** Only defined in the Android app. */
  var FabrioHost: HostBridge | undefined;
}

/** Part of the user agent in the Android app. */
export const ANDROID_MARKER = 'CirraneTessaryAndroid';

const HANDOVER = 'CIRRANE_TESSARY_LOCAL_PORT';
const MAX_TEXT = 100_000;
const MAX_WAITING = 32;

/** Waits for the port that the app posts to the page, then connects to it. */
export function createHostBridge(page: Window = window): HostBridge {
  let port: MessagePort | null = null;
  const waiting: string[] = [];
  const bridge: HostBridge = {
    onmessage: null,
    postMessage(text) {
      if (typeof text !== 'string' || text.length > MAX_TEXT) throw new Error('Недопустимый запрос');
      if (port) port.postMessage(text);
      else if (waiting.length < MAX_WAITING) waiting.push(text);
      else throw new Error('Android канал недоступен');
    },
  };
  const takePort = (event: MessageEvent) => {
    if (event.source && event.source !== page) return;
    if (event.data !== HANDOVER || event.ports.length !== 1) return;
    page.removeEventListener('message', takePort);
    port = event.ports[0];
    port.onmessage = ({ data }) => bridge.onmessage?.({ data });
    port.start();
    for (const text of waiting.splice(0)) port.postMessage(text);
  };
  page.addEventListener('message', takePort);
  return bridge;
}
