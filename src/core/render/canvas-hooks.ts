import type { Editor } from '../editor/editor';
import type { View } from '../editor/view';
import type { DrawOptions } from './draw-options';

/** The colours of canvas and overlay, read from the page's custom properties. */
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

/** What features add to every pass of the canvas renderer; each list is called in the order of installation. */
export const canvasRenderHooks = {
  /** Each may replace the draw options. */
  artOptions: [] as ((editor: Editor, options: DrawOptions) => DrawOptions | null | undefined)[],
  /** The first path that is answered clips the artwork. */
  clipArt: [] as ((editor: Editor) => Path2D | null | undefined)[],
  /** Draws above the artwork, inside the clip. */
  afterArt: [] as ((
    context: CanvasRenderingContext2D,
    editor: Editor,
    view: View,
    options: DrawOptions,
  ) => void)[],
  /** Answering false keeps what surrounds the isolated artwork from being dimmed. */
  dimIsolation: [] as ((editor: Editor) => boolean | undefined)[],
  /** Draws last on the finished art bitmap, and answers whether it has. */
  postArt: [] as ((context: CanvasRenderingContext2D, editor: Editor, view: View) => boolean)[],
};

/** Draws above the artwork in screen pixels. */
export type OverlayPainter = (context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors) => void;

export const overlayPainters = new Set<OverlayPainter>();

/** For marks on artwork, such as its handles: there are none while a drag of many objects shows these elsewhere than they are. */
export const onArtwork =
  (paint: OverlayPainter): OverlayPainter =>
  (context, editor, colors) => {
    if (!editor.dragPreview) paint(context, editor, colors);
  };
