import type { Swatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';
import { laidLike } from '../../engines/paint/stroke-gradient';
import { paintFromSwatch } from '../../engines/paint/swatches';
import { applyStyleToSelection, commonStyleValue, rememberSolid } from './apply-paint';

/**
 * Applies a swatch to the fill or stroke of the selection and of new artwork; null removes the paint. Global
 * swatches stay linked.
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
    // Keeps the tint of a paint that is already linked to the swatch.
    if (swatch?.global && current.type === 'solid' && current.swatchId === swatch.id) return;
    // Keeps the position of the pattern. A double-click on the swatch, which starts editing, also gets here.
    if (paint?.type === 'pattern' && current.type === 'pattern' && current.id === paint.id) return;
  }
  rememberSolid(editor, which, paint);
  applyStyleToSelection(editor, { [which]: laidLike(paint, current) }, 'Apply Swatch', coalesce);
}
