import type { Swatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';
import { laidLike } from '../../engines/paint/stroke-gradient';
import { paintFromSwatch } from '../../engines/paint/swatches';
import { applyStyleToSelection, commonStyleValue, rememberSolid } from './apply-paint';

/**
 * Gives a swatch to a fill or stroke of the selection and of new artwork, which then follow it if it is global; null stands
 * for no paint. What has the swatch already stays as it is.
 */
export function applySwatch(
  editor: Editor,
  which: 'fill' | 'stroke',
  swatch: Swatch | null,
  coalesce: string | null = null,
): void {
  const paint = swatch && paintFromSwatch(swatch);
  const current = commonStyleValue(editor, which);
  if (current && current !== MIXED) {
    // What follows the swatch already keeps its tint.
    if (swatch?.global && current.type === 'solid' && current.swatchId === swatch.id) return;
    // The pattern that is there already keeps its place: a double click on it only wants to edit it.
    if (paint?.type === 'pattern' && current.type === 'pattern' && current.id === paint.id) return;
  }
  rememberSolid(editor, which, paint);
  applyStyleToSelection(editor, { [which]: laidLike(paint, current) }, 'Apply Swatch', coalesce);
}
