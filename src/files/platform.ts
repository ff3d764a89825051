import { createDeviceStore } from './android/device-store';
import { ANDROID_MARKER, createHostBridge } from './android/host-bridge';
import { createNativeOperations } from './android/native-operations';
import { enterHost, isServedByHost } from './host/host-access';
import { createHostSdk } from './host/host-sdk';

/**
 * Decides once, before the program starts, where it runs: on the cloud desktop when the page was given its
 * object or announces it with a `cirrane-sdk` meta element, else on the local host that serves the page, else on
 * this browser's own store. Whom the host doesn't know may still be a guest of a drawing. On Android the channel to the device's program comes first, since the store speaks
 * over it. Only the host has to be waited for; it fails when that doesn't let this browser in.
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
