import type { Editor } from '../editor/editor';
import type { View } from '../editor/view';
import type { DrawOptions } from './draw-options';

/** Colors of canvas and overlay, read from the page's custom properties. */
export interface ThemeColors {
  pasteboard: string;
  artboardBorder: string;
  artboardLabel: string;
  selection: string;
  guide: string;
  alignment: string;
  grid: string;
  guideDots: boolean;
  bleed: string;
}

/**
 * What features add to each pass of the canvas renderer. Hooks run in the order in which they were installed.
 */
export const canvasRenderHooks = {
  /** Can return other draw options. */
  artOptions: [] as ((editor: Editor, options: DrawOptions) => DrawOptions | null | undefined)[],
  /** The first path returned clips the artwork. */
  clipArt: [] as ((editor: Editor) => Path2D | null | undefined)[],
  /** Draw above the artwork, within its clip. */
  afterArt: [] as ((
    context: CanvasRenderingContext2D,
    editor: Editor,
    view: View,
    options: DrawOptions,
  ) => void)[],
  /** Return false to prevent that everything outside the isolated object is dimmed. */
  dimIsolation: [] as ((editor: Editor) => boolean | undefined)[],
  /** Draw last on the finished bitmap of the artwork. Return whether they have drawn. */
  postArt: [] as ((context: CanvasRenderingContext2D, editor: Editor, view: View) => boolean)[],
};

/** Draws above the artwork in screen pixels. */
export type OverlayPainter = (context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors) => void;

export const overlayPainters = new Set<OverlayPainter>();

/**
 * Wraps a painter of marks on artwork, such as handles. It draws nothing while a drag preview shows the
 * objects away from their position in the document.
 */
export const onArtwork =
  (paint: OverlayPainter): OverlayPainter =>
  (context, editor, colors) => {
    if (!editor.dragPreview) paint(context, editor, colors);
  };
