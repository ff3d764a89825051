import { UserError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import { offsetAnchor } from '../gestures/anchor-handles';
import { reshapePath } from '../gestures/reshape-path';
import { joinPaths } from './join-paths';

/** The axes on which anchors are averaged. */
export type AverageAxis = 'h' | 'v' | 'both';

/** Moves all selected anchors and their handles to their average position. */
export function averageAnchors(editor: Editor, axis: AverageAxis = 'both'): void {
  const { doc } = editor;
  const paths = editor.selectedNodes().filter(node => node.type === 'path');
  const points = paths.flatMap(path => [...editor.selectedAnchors(path.id)].map(i => path.anchors[i]));
  if (points.length < 2) throw new UserError('Select two or more anchor points to average.');
  const x = points.reduce((sum, point) => sum + point.x, 0) / points.length;
  const y = points.reduce((sum, point) => sum + point.y, 0) / points.length;
  doc.transact('Average', () => {
    for (const path of paths) {
      const selected = editor.selectedAnchors(path.id);
      if (!selected.size) continue;
      const moved = path.anchors.map((anchor, i) => {
        if (!selected.has(i)) return anchor;
        const [dx, dy] = [axis === 'v' ? 0 : x - anchor.x, axis === 'h' ? 0 : y - anchor.y];
        return offsetAnchor(anchor, dx, dy);
      });
      reshapePath(doc, path, moved);
    }
  });
}

/** Averages the selected ends of open paths and joins them, in one undo step. */
export function averageAndJoin(editor: Editor): void {
  editor.doc.transact('Average & Join', () => {
    averageAnchors(editor);
    joinPaths(editor);
  });
}
