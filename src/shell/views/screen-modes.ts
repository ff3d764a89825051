import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';

export type ScreenMode = 'normal' | 'menu' | 'full';

/** In the order in which the F key cycles through them. */
const SCREEN_MODES: readonly ScreenMode[] = ['normal', 'menu', 'full'];

declare module '../app/app' {
  interface AppExtras {
    /** Defaults to `normal`. */
    screenMode?: ScreenMode;
  }
}

/** Hides the document tabs (`menu`) or everything around the canvas (`full`) and switches to full screen. */
export function setScreenMode(app: App, mode: ScreenMode): void {
  app.screenMode = mode;
  app.root.classList.toggle('screen-menu', mode === 'menu');
  app.root.classList.toggle('screen-full', mode === 'full');
  const { fullscreenElement } = document;
  // If the browser refuses, the window keeps its size.
  if (mode === 'normal' && fullscreenElement) document.exitFullscreen().catch(() => {});
  if (mode !== 'normal' && !fullscreenElement) document.documentElement.requestFullscreen?.().catch(() => {});
  if (mode === 'full') app.notify('Full Screen Mode: press F or Esc to leave.', { polite: true });
  for (const view of app.views.values()) view.resize();
  app.refreshChrome();
}

export function nextScreenMode({ screenMode = 'normal' }: App): ScreenMode {
  return SCREEN_MODES[(SCREEN_MODES.indexOf(screenMode) + 1) % SCREEN_MODES.length];
}

/** Lets Escape and a button exit full screen, and resets the mode if the browser exits it. */
export function followFullScreen(app: App): void {
  const exit = { type: 'button', onclick: () => setScreenMode(app, 'normal') };
  const button = buildElement('button.btn.keyless.exit-full-screen', exit, 'Exit Full Screen');
  app.on('started', () => app.canvasWrap.after(button));
  document.addEventListener(
    'keydown',
    event => {
      if (event.key === 'Escape' && app.screenMode === 'full' && !document.querySelector('dialog[open]'))
        setScreenMode(app, 'normal');
    },
    { capture: true, signal: app.ended },
  );
  const follow = (): void => {
    if (!document.fullscreenElement && (app.screenMode ?? 'normal') !== 'normal')
      setScreenMode(app, 'normal');
  };
  document.addEventListener('fullscreenchange', follow, { signal: app.ended });
}
