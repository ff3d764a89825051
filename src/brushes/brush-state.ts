import type { App } from '../shell/app/app';

/** What the window remembers of brushes from one stroke to the next. */
export interface BrushState {
  /** The brush of new strokes; null for plain ones. */
  currentId: string | null;
}

const states = new WeakMap<App, BrushState>();

export function brushState(app: App): BrushState {
  let state = states.get(app);
  if (!state) states.set(app, (state = { currentId: 'def.basic' }));
  return state;
}
