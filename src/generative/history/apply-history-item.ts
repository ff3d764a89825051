/*
 * Sends one stored result down the path for its kind: inserting text, recoloring the selection,
 * adding a swatch, filling a shape or placing art. A returned message is left for the caller to
 * show. The recolor branch reports its own failures and returns null, so nothing is shown twice.
 */
import type { App } from '../../shell/app/app';
import { recolorWithPalette } from '../recolor/recolor-with-palette';
import { insertGeneratedText } from '../text/insert-generated-text';
import { selectedClosedShape } from '../vectors/closed-shapes';
import { applyGeneratedPattern } from '../vectors/generated-pattern';
import { generationTarget } from '../vectors/generation-target';
import { fillShapeWithArt, placeGeneratedArt } from '../vectors/place-art';
import type { GenerationEntry } from './generation-history';

/** Uses an earlier result again. Returns a message for the user, or null. */
export async function applyHistoryItem(
  app: App,
  { kind, prompt, settings, items }: GenerationEntry,
  index: number,
): Promise<string | null> {
  const { editor } = app;
  // An index without an item gives empty defaults, and the branches below check for what they
  // need.
  const { result, name = '', colors = [], text } = items[index] ?? {};
  if (!editor) return null;
  if (kind === 'text') {
    // Stored entries are accepted without settings, hence the optional access and the default
    // kind.
    if (!text || !(await insertGeneratedText(app, text, String(settings?.kind ?? 'paragraph')))) return null;
    return 'Text inserted';
  }
  if (kind === 'recolor') {
    if (!editor.selection.size) {
      app.notify('Select artwork to recolor with this palette.');
      return null;
    }
    if (recolorWithPalette(editor, colors)) return `Recolored with ${name}`;
    app.notify('The selection has no colors to recolor.');
    return null;
  }
  if (!result) return null;
  if (kind === 'pattern') return `Added "${applyGeneratedPattern(editor, result, prompt).name}" to Swatches`;
  // Without a selected closed shape, a shape fill continues below and is placed as a scene.
  const shape = kind === 'shapeFill' && selectedClosedShape(editor);
  if (shape) {
    fillShapeWithArt(editor, shape.id, result, { prompt });
    return 'Shape filled';
  }
  const contentType = kind === 'shapeFill' ? 'scene' : String(settings?.contentType ?? 'subject');
  placeGeneratedArt(editor, result, generationTarget(editor, contentType), { prompt });
  return 'Placed';
}
