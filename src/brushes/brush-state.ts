import type { App } from '../shell/app/app';

/** What the window remembers of brushes from one stroke to the next. */
export interface BrushState {
  /** The brush of new strokes; null for plain ones. */
  currentId: string | null;
}

declare module '../shell/app/app' {
  interface AppEvents {
    /** New strokes get another brush. */
    brushes: undefined;
  }
}

const states = new WeakMap<App, BrushState>();

export function brushState(app: App): BrushState {
  let state = states.get(app);
  if (!state) states.set(app, (state = { currentId: 'def.basic' }));
  return state;
}

/** Chooses the brush of new strokes; null for plain ones. */
export function setCurrentBrush(app: App, id: string | null): void {
  const state = brushState(app);
  if (state.currentId === id) return;
  state.currentId = id;
  app.emit('brushes');
}
