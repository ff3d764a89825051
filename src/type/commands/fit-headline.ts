import type { TextNode } from '../../core/document/node';
import type { TextRun } from '../../core/document/text-types';
import { clusterStartBefore } from '../../engines/type/layout/clusters';
import { layoutText } from '../../engines/type/layout/layout';
import { paragraphIndexAt, paragraphRanges } from '../../engines/type/layout/paragraphs';
import { styleCharRange } from '../../engines/type/layout/restyle-text';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedStoryHeads } from '../attributes/type-targets';
import { editMeasured } from './edit-measured';

/** The range of tracking in thousandths of an em. */
const TRACKING = [-200, 4000] as const;
const HALVINGS = 30;

/** Adjusts the tracking of a paragraph in area type, so that it exactly fills one line. */
export async function fitHeadline(app: App): Promise<void> {
  const { editor } = app;
  const session = activeTypeSession(app);
  const edited = session?.node;
  const targets = edited ? [edited] : editor ? selectedStoryHeads(editor) : [];
  const areas = targets.filter(({ kind }) => kind === 'area');
  if (!editor || !areas.length) {
    app.notify('Fit Headline works on area type.');
    return;
  }
  const paragraph = edited ? paragraphIndexAt(edited.text, session.caret) : 0;
  const ids = areas.map(({ id }) => id);
  await editMeasured(editor.doc, ids, texts =>
    editor.doc.transact('Fit Headline', () => {
      for (const text of texts) {
        const runs = fittedRuns(text, paragraph);
        if (runs) editor.doc.update(text.id, { runs: runs.value });
      }
    }),
  );
  session?.changed();
}

/** Returns the runs with the widest tracking that keeps a paragraph on one line, or null if none does. */
function fittedRuns(node: TextNode, paragraph: number): { value: TextRun[] | undefined } | null {
  const { start, end } = paragraphRanges(node.text)[paragraph] ?? { start: 0, end: 0 };
  if (end <= start) return null;
  // Tracking after the last letter would keep the text off the edge or off center.
  const last = clusterStartBefore(node.text, end);
  const even = { ...node, runs: styleCharRange(node, last, end, { tracking: 0 }) };
  const tracked = (tracking: number) => styleCharRange(even, start, last, { tracking });
  const isOneLine = (tracking: number) => {
    const { lines } = layoutText({ ...node, runs: tracked(tracking) });
    return lines.filter(line => line.para === paragraph).length === 1;
  };
  let [low, high] = TRACKING as readonly [number, number];
  if (!isOneLine(low)) return null;
  for (let i = 0; i < HALVINGS; i++) {
    const middle = (low + high) / 2;
    if (isOneLine(middle)) low = middle;
    else high = middle;
  }
  return { value: tracked(Math.floor(low)) };
}
