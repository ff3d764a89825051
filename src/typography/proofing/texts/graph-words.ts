import { isGraph } from '../../../live/graph/graph-record';
import { parseGraphNumber } from '../../../live/graph/read-numbers';
import type { KeptWords } from './kept-words';

/** The headings and labels in the tables of graphs that aren't locked. Their numbers are no words. */
export const GRAPH_WORDS: KeptWords = {
  rewrite(doc, rewrite) {
    doc.walk(node => {
      if (!isGraph(node) || doc.isLocked(node.id)) return;
      const { data = [], decimal } = node.live;
      const reworded = data.map(row =>
        row.map(cell =>
          cell.trim() && parseGraphNumber(cell, decimal) === null
            ? rewrite(cell, { texts: [], isShown: false })
            : cell,
        ),
      );
      const isSame = reworded.every((row, r) => row.every((cell, c) => cell === data[r][c]));
      if (!isSame) doc.update(node.id, { live: { ...node.live, data: reworded } });
    });
  },
};
