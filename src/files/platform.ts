import { createDeviceStore } from './android/device-store';
import { ANDROID_MARKER, createHostBridge } from './android/host-bridge';
import { createNativeOperations } from './android/native-operations';
import { enterHost, isServedByHost } from './host/host-access';
import { createHostSdk } from './host/host-sdk';

/**
 * Chooses the platform before the program starts:
 * - the cloud desktop, if the page has its object or a `cirrane-sdk` meta element;
 * - the local host, if it serves the page. Browsers unknown to it may enter as guests of a drawing;
 * - this browser's own storage otherwise.
 * On Android, the bridge to the app comes first, since the storage needs it. Rejects if the host denies
 * access.
 */
export async function providePlatform(): Promise<void> {
  if (navigator.userAgent.includes(ANDROID_MARKER)) globalThis.FabrioHost ??= createHostBridge();
  globalThis.TessaryNative ??= createNativeOperations(globalThis.FabrioHost);
  if (globalThis.cirrane || document.querySelector('meta[name="cirrane-sdk"]')) return;
  globalThis.cirrane = isServedByHost()
    ? await enterHost().then(createHostSdk, async error => {
        if (error.code !== 'unknown_browser') throw error;
        return (await import('./host/guest-entrance')).enterAsGuest(error);
      })
    : createDeviceStore();
}
