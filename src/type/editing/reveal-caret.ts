import { applyMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import { shownText } from '../../core/live/shown-copies';
import { caretGeometry } from '../../engines/type/layout/caret';
import type { TypeSession } from './type-session';

/** Scrolls just enough to make the caret visible. Otherwise the view stays where clicks are aimed. */
export function revealCaret({ editor, node, layout, caret, endsLine }: TypeSession): void {
  const { doc, view } = editor;
  if (!node || !layout || !view.width || !view.height) return;
  const toScreen = multiplyMatrix(view.matrix, shownText(doc, node).transform);
  const { top, bottom } = caretGeometry(layout, caret, endsLine);
  const ends = [top, bottom].map(({ x, y }) => applyMatrix(toScreen, x, y));
  const missing = (places: readonly number[], size: number): number => {
    const [first, last] = [Math.min(...places), Math.max(...places)];
    if (last - first > size) return 0;
    return Math.max(0, -first) - Math.max(0, last - size);
  };
  const dx = missing(
    ends.map(({ x }) => x),
    view.width,
  );
  const dy = missing(
    ends.map(({ y }) => y),
    view.height,
  );
  if (!dx && !dy) return;
  view.set({ panX: view.panX + dx, panY: view.panY + dy });
  editor.viewChanged();
}
