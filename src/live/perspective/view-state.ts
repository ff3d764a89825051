import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { PerspectivePlane } from './perspective-grid';

/** The perspective settings of one window. */
export interface PerspectiveViewState {
  visible: boolean;
  /** The plane to draw on while the grid is visible. */
  plane: PerspectivePlane | 'none';
  rulers: boolean;
  snap: boolean;
  lock: boolean;
  /** Dragging one vanishing point also moves the other and the station point. */
  lockStation: boolean;
}

declare module '../../core/editor/editor' {
  interface EditorExtras {
    perspective?: PerspectiveViewState;
  }
}

export type WidgetCorner = 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    perspectiveRulers: boolean;
    perspectiveSnap: boolean;
    perspectiveLockStation: boolean;
    /** The canvas corner of the plane widget. */
    perspectiveWidgetCorner: WidgetCorner;
  }
}

declarePreferences({
  perspectiveRulers: false,
  perspectiveSnap: true,
  perspectiveLockStation: false,
  perspectiveWidgetCorner: 'top-left',
});

/** The view settings that are kept for new documents, with the names of their preferences. */
const REMEMBERED = {
  rulers: 'perspectiveRulers',
  snap: 'perspectiveSnap',
  lockStation: 'perspectiveLockStation',
} as const;

const listeners = new Set<() => void>();

export function perspectiveViewState(editor: Editor): PerspectiveViewState {
  const { prefs } = editor;
  editor.perspective ??= {
    visible: false,
    plane: 'left',
    rulers: prefs.get(REMEMBERED.rulers),
    snap: prefs.get(REMEMBERED.snap),
    lock: false,
    lockStation: prefs.get(REMEMBERED.lockStation),
  };
  return editor.perspective;
}

export function setPerspectiveView(editor: Editor, patch: Partial<PerspectiveViewState>): void {
  Object.assign(perspectiveViewState(editor), patch);
  for (const key of Object.keys(REMEMBERED) as (keyof typeof REMEMBERED)[]) {
    const value = patch[key];
    if (value !== undefined) editor.prefs.set(REMEMBERED[key], value);
  }
  editor.emit('overlay');
  for (const listener of listeners) listener();
}

export function onPerspectiveViewChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Returns the plane to draw on, or null if the grid is hidden or no plane is selected. */
export function activePlane(editor: Editor): PerspectivePlane | null {
  const { visible, plane } = perspectiveViewState(editor);
  return visible && plane !== 'none' ? plane : null;
}
