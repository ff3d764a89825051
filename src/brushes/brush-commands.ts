/*
 * Defines menu commands that select brush strokes, create a brush and edit the options of a
 * selected stroke, and lets Clear delete width points. The two dialogs are imported only when
 * their command runs. Clearing goes through widthToolWithPoints(), which both decides whether the
 * entry applies and gives access to the tool.
 */
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasEditor, onEditor } from '../shell/commands/conditions';
import { clearings } from '../tools/commands/clearings';
import { currentBrushIdOf } from './brush-targets';
import { selectBrushStrokes } from './select-brush-strokes';

const making = loadOnce(() => import('./dialogs/new-brush'));
const editing = loadOnce(() => import('./dialogs/edit-brush'));

export const BRUSH_COMMANDS: readonly Command[] = [
  {
    id: 'select.object.brushStrokes',
    label: 'Brush Strokes',
    enabled: hasEditor,
    run: onEditor(editor => selectBrushStrokes(editor)),
  },
  {
    id: 'select.object.bristleStrokes',
    label: 'Bristle Brush Strokes',
    enabled: hasEditor,
    run: onEditor(editor => selectBrushStrokes(editor, 'bristle')),
  },
  {
    id: 'brush.new',
    label: 'New Brush...',
    enabled: hasEditor,
    run: async app => (await making()).newBrushFlow(app),
  },
  {
    id: 'brush.strokeOptions',
    label: 'Options of Selected Object...',
    // Plain strokes give null and a selection without strokes gives undefined, so both disable the
    // command.
    enabled: ({ editor }) => currentBrushIdOf(editor),
    run: async app => (await editing()).strokeOptionsFlow(app),
  },
];

/** Makes the Clear command delete selected width points. */
export function clearWidthPoints(app: App): void {
  app.own(
    plug(clearings, {
      of: 'points',
      isChosen: widthToolWithPoints,
      // The result is true even if deleteSelected() returns false; it is null only when no width
      // points are selected.
      clear: app => widthToolWithPoints(app) && (widthToolWithPoints(app)!.deleteSelected() || true),
    }),
  );
}

/** The part of the Width tool that the Clear command uses. The tool is loaded on first use. */
interface WidthPoints {
  hasSelectedPoints(): boolean;
  deleteSelected(): boolean;
}

function widthToolWithPoints({ toolId, tool }: App): WidthPoints | null {
  // The optional calls below let a tool without these methods count as having no points.
  const points = toolId === 'width' ? (tool as unknown as Partial<WidthPoints>) : null;
  return points?.hasSelectedPoints?.() ? (points as WidthPoints) : null;
}
