/*
 * Checks how the program starts with and without the cloud desktop's object, in a real browser
 * page. Each test puts a small object of that kind on `globalThis.cirrane`, because the startup
 * code looks for it there, and then starts a whole app in the page. The first group covers waiting
 * for the object, reading the user, and signing in and out. The second starts with `offline: true`
 * and checks which commands are off and what the native Back command does. The running app is kept
 * in one variable, so that it can be destroyed after the test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createPath } from '../../core/document/create-node';
import { Preferences } from '../../core/document/preferences';
import type { App } from './app';
import type { CloudSdk } from './cloud-sdk';
import { loadUser, startApp, waitForCloudSdk } from './start-app';

/**
 * Members in `auth` replace single defaults, so a test can make only `getUser` fail. Members in
 * `rest`, such as `env` or `offline`, are set on the object itself.
 */
const sdk = (auth: Partial<CloudSdk['auth']> = {}, rest: Partial<CloudSdk> = {}): CloudSdk => ({
  auth: { isSignedIn: () => true, getUser: async () => ({ username: 'ada' }), ...auth },
  fs: {} as CloudSdk['fs'],
  ...rest,
});
let app: App | undefined;

async function start(cloud?: CloudSdk, install: (app: App) => void = () => {}): Promise<App> {
  // Must be set before `startApp`, which would otherwise poll for the object.
  globalThis.cirrane = cloud;
  const prefs = new Preferences(null);
  // Keeps the start screen away, which would otherwise open as no document is open.
  prefs.set('showStartScreen', false);
  app = await startApp({ prefs, install, sdkTimeout: 0 });
  return app;
}

// `startApp` builds the window in the element with the id `app`.
beforeEach(() => {
  document.body.innerHTML = '<div id="app" style="height: 600px"></div>';
});
afterEach(() => {
  globalThis.cirrane = undefined;
  app?.destroy();
});

describe('the cloud desktop', () => {
  test('is waited for while it may still come, and not when it is there', async () => {
    const late = waitForCloudSdk(2000);
    const cloud = sdk();
    // The object appears after 60 ms. The poll at about 50 ms misses it and the next one, at about
    // 100 ms, finds it.
    setTimeout(() => {
      globalThis.cirrane = cloud;
    }, 60);
    expect(await late).toBe(cloud);
    // The other promise needs one more microtask, so this passes only if an object that is already
    // there is returned without polling.
    expect(await Promise.race([waitForCloudSdk(), Promise.resolve().then(() => 'late')])).toBe(cloud);
    globalThis.cirrane = undefined;
    expect(await waitForCloudSdk(10)).toBeNull();
  });

  test('tells the user; what it can’t tell is missing', async () => {
    const fails = async () => {
      throw new Error('offline');
    };
    // A failing picture is caught on its own and doesn't cost the user's name.
    expect(await loadUser(sdk({ getProfilePicture: fails }))).toEqual({
      user: { username: 'ada' },
      picture: null,
    });
    // Without a user, the picture isn't even asked for.
    expect(await loadUser(sdk({ getUser: fails }))).toEqual({ user: null, picture: null });
  });

  test('offers signing in on the web, and signing out only there', async () => {
    // The first click fails and shows the notice, the second succeeds and loads the user.
    const signIn = vi.fn().mockRejectedValueOnce(new Error('closed')).mockResolvedValueOnce(undefined);
    await start(sdk({ isSignedIn: () => false, signIn }));
    const button = () => app!.accountEl.querySelector('button')!;
    expect(button().textContent).toBe('Sign in');
    button().click();
    await vi.waitFor(() => expect(app!.toastHost.textContent).toBe('Sign in was cancelled.'));
    button().click();
    await vi.waitFor(() => expect(button().ariaLabel).toBe('Account: ada'));
    app!.destroy();
    document.body.innerHTML = '<div id="app"></div>';
    // With `env: 'app'` the user counts as signed in, whatever `isSignedIn` returns, and there is
    // no signing out.
    await start(sdk({ isSignedIn: () => false }, { env: 'app' }));
    expect([app!.user?.username, app!.onSignOut]).toEqual(['ada', null]);
  });
});

describe('without a server', () => {
  const command = (detail: string) =>
    window.dispatchEvent(new CustomEvent('tessary-native-command', { detail }));

  test('what needs one is off and says so', async () => {
    await start(sdk({}, { offline: true }), ({ commands }) =>
      commands.register(
        ['generative.recolor', 'file.invite', 'file.export'].map(id => ({ id, label: id, run: () => {} })),
      ),
    );
    const { commands } = app!;
    expect(commands.label('file.invite')).toBe('file.invite (not available offline)');
    expect(['generative.recolor', 'file.invite', 'file.export'].map(id => commands.isEnabled(id))).toEqual([
      false,
      false,
      true,
    ]);
    expect(app!.onSignIn).toBeNull();
  });

  test('Back dismisses a dialog, else closes documents until the user keeps one', async () => {
    await start(sdk({}, { offline: true }));
    const first = app!.newDocument();
    const second = app!.newDocument();
    // Drawing changes the second document, while the first stays untouched.
    second.doc.transact('Point', () => second.insertDrawn(createPath([], false)));
    command('app.back');
    // After one Back, the first document is gone and a dialog is open, with the second document
    // still there.
    await vi.waitFor(() => expect(document.querySelector('dialog')).not.toBeNull());
    expect(app!.editors).toEqual([second]);
    expect(app!.editors).not.toContain(first);
    // This Back closes only the dialog, which keeps the document.
    command('app.back');
    await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
    expect(app!.editors).toEqual([second]);
  });
});
