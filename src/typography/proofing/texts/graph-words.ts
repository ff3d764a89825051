import { type GraphRecord, isGraph, MINUS_SIGNS } from '../../../live/graph/graph-record';
import { parseGraphNumber } from '../../../live/graph/read-numbers';
import type { KeptPlace, KeptWords } from './kept-words';

const PLACE: KeptPlace = { texts: [], isShown: false };

/** The headings and labels in the tables of graphs that aren't locked, and the minus on their axes. Their numbers are no words. */
export const GRAPH_WORDS: KeptWords = {
  rewrite(doc, rewrite) {
    doc.walk(node => {
      if (!isGraph(node) || doc.isLocked(node.id)) return;
      const { data = [], decimal, minus = '-' } = node.live;
      const reworded = data.map(row =>
        row.map(cell =>
          cell.trim() && parseGraphNumber(cell, decimal) === null ? rewrite(cell, PLACE) : cell,
        ),
      );
      const sign = hasLosses(node.live) ? rewrite(minus, PLACE) : minus;
      const isSame = reworded.every((row, r) => row.every((cell, c) => cell === data[r][c]));
      const hasNewSign = sign !== minus && MINUS_SIGNS.includes(sign);
      if (isSame && !hasNewSign) return;
      const words = { ...(!isSame && { data: reworded }), ...(hasNewSign && { minus: sign }) };
      doc.update(node.id, { live: { ...node.live, ...words } });
    });
  },
};

const hasLosses = ({ data = [], decimal }: GraphRecord): boolean =>
  data.some(row => row.some(cell => (parseGraphNumber(cell, decimal) ?? 0) < 0));
