import { bytesToBase64 } from '../../base/bytes';
import { newUuid } from '../../base/new-uuid';
import type { HostBridge } from './host-bridge';

/** Operations that the Android app performs for the page. They all fail outside of it. */
export interface NativeOperations {
  /** Saves a finished file on the device. */
  exportBlob(data: Blob, name: string): Promise<unknown>;
  print(): Promise<unknown>;
  closeApp(): Promise<unknown>;
}

declare global {
  var TessaryNative: NativeOperations | undefined;
}

interface Pending {
  resolve(result: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** Bytes per chunk. Its base64 text has to fit into one message of the bridge. */
const CHUNK = 65_536;
const MAX_EXPORT = 268_435_456;
const TIMEOUT = 300_000;

/** Sends requests to the app and matches its answers. Commands of the app become window events. */
export function createNativeOperations(bridge: HostBridge | undefined): NativeOperations {
  const pending = new Map<string, Pending>();
  let count = 0;

  const request = (action: string, fields: Record<string, unknown> = {}): Promise<unknown> =>
    new Promise((resolve, reject) => {
      const id = String(++count);
      const timer = setTimeout(() => {
        pending.delete(id);
        reject(new Error('Android: операция не завершена за 5 минут'));
      }, TIMEOUT);
      pending.set(id, { resolve, reject, timer });
      try {
        if (!bridge) throw new Error('Android канал недоступен');
        bridge.postMessage(JSON.stringify({ id, action, ...fields }));
      } catch (error) {
        clearTimeout(timer);
        pending.delete(id);
        reject(error as Error);
      }
    });

  if (bridge) bridge.onmessage = ({ data }) => receive(data, pending);

  const sendChunks = async (data: Blob, token: string): Promise<unknown> => {
    for (let at = 0; at < data.size; at += CHUNK) {
      const chunk = new Uint8Array(await data.slice(at, at + CHUNK).arrayBuffer());
      await request('exportChunk', { token, data: bytesToBase64(chunk) });
    }
    return request('exportFinish', { token });
  };

  return Object.freeze({
    async exportBlob(data: Blob, name: string) {
      if (!(data instanceof Blob) || data.size < 1 || data.size > MAX_EXPORT)
        throw new Error('Экспорт: допустим файл от 1 байта до 256 МиБ');
      const token = newUuid();
      await request('exportStart', { token, name, size: data.size });
      try {
        return await sendChunks(data, token);
      } catch (error) {
        await request('exportAbort', { token }).catch(() => {});
        throw error;
      }
    },
    print: () => request('print'),
    closeApp: () => request('closeApp'),
  });
}

/** Handles a message of the app: a command or the answer to a request. Ignores all others. */
function receive(text: unknown, pending: Map<string, Pending>): void {
  let message: Record<string, unknown> | null;
  try {
    message = JSON.parse(String(text));
  } catch {
    return;
  }
  if (message?.event === 'command') {
    window.dispatchEvent(new CustomEvent('tessary-native-command', { detail: String(message.command) }));
    return;
  }
  const id = message?.id as string;
  const waiting = pending.get(id);
  if (!message || !waiting) return;
  clearTimeout(waiting.timer);
  pending.delete(id);
  if (message.ok === true) waiting.resolve(message.result);
  else waiting.reject(new Error(String(message.error || 'Ошибка Android')));
}
