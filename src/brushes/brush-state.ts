import type { App } from '../shell/app/app';

/** The state of brushes in the current window. */
export interface BrushState {
  /** The brush for new strokes, or null for plain ones. */
  currentId: string | null;
}

declare module '../shell/app/app' {
  interface AppEvents {
    /** Emitted when the brush for new strokes changes. */
    brushes: undefined;
  }
}

const states = new WeakMap<App, BrushState>();

export function brushState(app: App): BrushState {
  let state = states.get(app);
  if (!state) states.set(app, (state = { currentId: 'def.basic' }));
  return state;
}

/** Sets the brush for new strokes. Null stands for plain ones. */
export function setCurrentBrush(app: App, id: string | null): void {
  const state = brushState(app);
  if (state.currentId === id) return;
  state.currentId = id;
  app.emit('brushes');
}
