import { getOrMake } from '../base/get-or-make';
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
  return getOrMake(states, app, () => ({ currentId: 'def.basic' }));
}

/** Sets the brush for new strokes. Null stands for plain ones. */
export function setCurrentBrush(app: App, id: string | null): void {
  const state = brushState(app);
  if (state.currentId === id) return;
  state.currentId = id;
  app.emit('brushes');
}
