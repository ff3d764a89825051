import type { Preferences } from '../../core/document/preferences';
import { App } from './app';
import type { CloudSdk, CloudUser } from './cloud-sdk';
import { installAfterFirstCanvas } from './later-features';
import { adaptToOfflineHost } from './offline-host';

const SDK_TIMEOUT = 5000;
const SDK_POLL = 50;

export interface StartOptions {
  prefs: Preferences;
  /** Installs the features that are needed to build the window. */
  install(app: App): unknown;
  /** Installs the other features, after the first canvas has been drawn. */
  installLater?(app: App): unknown;
  /** How long to wait for the cloud desktop's object, in milliseconds. */
  sdkTimeout?: number;
}

export async function startApp({ prefs, install, installLater, sdkTimeout }: StartOptions): Promise<App> {
  const sdk = await waitForCloudSdk(sdkTimeout);
  const env = sdk?.env || 'web';
  const signedIn = sdk && (env === 'app' || sdk.auth.isSignedIn());
  const { user, picture } = signedIn ? await loadUser(sdk) : { user: null, picture: null };
  const online = sdk && !sdk.offline;

  const app: App = new App(document.getElementById('app')!, {
    prefs,
    env,
    user,
    picture,
    onSignIn: online ? () => signIn(app, sdk) : null,
    onSignOut: online && env !== 'app' ? () => signOut(app, sdk) : null,
  });
  app.cirrane = sdk;
  await install(app);
  if (sdk?.offline) adaptToOfflineHost(app);
  if (installLater) installAfterFirstCanvas(app, installLater);
  app.start();
  const refreshColors = (): void => {
    for (const view of app.views.values()) view.refreshColors();
    app.rulers.refresh();
  };
  window.addEventListener('themechange', refreshColors, { signal: app.ended });
  app.emit('ready');
  if (!app.editors.length && prefs.get('showStartScreen')) app.showHome();
  return app;
}

/** Returns the cloud desktop's object, which may be defined late. Returns null after the timeout. */
export function waitForCloudSdk(timeout = SDK_TIMEOUT): Promise<CloudSdk | null> {
  if (globalThis.cirrane) return Promise.resolve(globalThis.cirrane);
  const start = performance.now();
  return new Promise(resolve => {
    const timer = setInterval(() => {
      const late = performance.now() - start > timeout;
      if (!globalThis.cirrane && !late) return;
      clearInterval(timer);
      resolve(globalThis.cirrane ?? null);
    }, SDK_POLL);
  });
}

/** Returns the signed-in user and profile picture. Errors count as signed out. */
export async function loadUser(sdk: CloudSdk): Promise<{ user: CloudUser | null; picture: string | null }> {
  try {
    const user = await sdk.auth.getUser();
    const picture = await Promise.resolve(sdk.auth.getProfilePicture?.()).catch(() => null);
    return { user, picture: picture ?? null };
  } catch {
    return { user: null, picture: null };
  }
}

async function signIn(app: App, sdk: CloudSdk): Promise<void> {
  try {
    await sdk.auth.signIn?.();
    const { user, picture } = await loadUser(sdk);
    app.setUser(user, picture);
  } catch {
    app.notify('Sign in was cancelled.');
  }
}

async function signOut(app: App, sdk: CloudSdk): Promise<void> {
  await sdk.auth.signOut?.();
  app.setUser(null, null);
}
