import { randomToken } from '../../base/random';
import type { Document } from '../../core/document/document';
import type { Transaction } from '../../core/document/history';
import type { TextNode } from '../../core/document/node';
import { transactionsEnded } from '../../editing/operations/results';
import { isFaceAwaited } from '../../engines/type/fonts/load-fonts';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { areaAutoSizeAllowed, areaAutoSizeSingle } from '../../engines/type/layout/area-cells';
import { layoutText } from '../../engines/type/layout/layout';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import { typeTargets } from '../../type/attributes/type-targets';
import { loadTextPatterns, missingPatterns } from '../../type/hyphenate-on-demand';
import { isThreaded, storyFrames, storyHead } from '../../type/stories/story-frames';

/** Automatic height of text frames. */

export function selectedAreaText(app: App): TextNode[] {
  return typeTargets(app).filter(({ kind }) => kind === 'area');
}

/** Returns the height at which a frame shows all of its text, or its current height if none does. */
export function fitAreaHeight(node: TextNode): number {
  if (!areaAutoSizeSingle(node)) return searchHeight(node);
  const { lines, ascent, descent } = layoutText(node);
  const inset = Math.max(0, node.areaOptions?.inset ?? 0);
  const last = lines.at(-1);
  const bottom = last ? last.y + last.desc : node.y + inset + ascent + descent;
  return Math.max(1, roundUp(bottom + inset - node.y));
}

/** The precision of the search and the largest height that it tries, in points. */
const PRECISION = 0.25;
const HIGHEST = 1e6;

/**
 * Finds the height by trial, since rows and columns share it. Starts at the current height with growing
 * steps, as most edits change little.
 */
function searchHeight(node: TextNode): number {
  const fits = (height: number) => !layoutText({ ...node, height }).overflow;
  let next = Math.max(1, node.height);
  let before = next;
  let step = PRECISION;
  const grows = !fits(next);
  do {
    if (grows && next > HIGHEST) return node.height;
    if (!grows && next === 1) return 1;
    before = next;
    next = Math.max(1, grows ? next + step : next - step);
    step *= 2;
  } while (fits(next) !== grows);
  let [low, high] = grows ? [before, next] : [next, before];
  while (high - low > PRECISION) {
    const middle = (low + high) / 2;
    if (fits(middle)) high = middle;
    else low = middle;
  }
  return roundUp(high);
}

const roundUp = (value: number): number => Math.ceil(value * 100 - 1e-6) / 100;

/** Adjusts the height of auto-sized frames whenever they change, within the same undo step. */
export function installAreaAutoSize(app: App): void {
  eachDocument(app, doc => {
    let fitting = false;
    return doc.on('change', ({ ids, live }) => {
      if (!live || !doc.tx || !ids || fitting || app.ended.aborted) return;
      fitting = true;
      try {
        for (const frame of growingFrames(doc, ids)) {
          fitFrame(doc, frame);
          if (isUnsettled(doc, frame)) void fitWhenSettled(doc, frame.id, doc.tx);
        }
      } finally {
        fitting = false;
      }
    });
  });
}

/** Returns the changed frames that are auto-sized, including those at the end of changed threads. */
function growingFrames(doc: Document, ids: Iterable<string>): Set<TextNode> {
  const frames = new Set<TextNode>();
  for (const id of ids) {
    const node = doc.get(id);
    if (node?.type !== 'text' || node.kind !== 'area') continue;
    const last = isThreaded(node) ? storyFrames(doc, node).at(-1)! : node;
    if (areaAutoSizeAllowed(last)) frames.add(last);
  }
  return frames;
}

/** Whether a text still waits for its font or its hyphenation patterns. */
function isUnsettled(doc: Document, frame: TextNode): boolean {
  const story = storyHead(doc, frame);
  return styledRanges(story).some(({ style }) => isFaceAwaited(style)) || missingPatterns(story).length > 0;
}

/** Fits a frame again after fonts and hyphenation patterns have loaded, within the same undo step. */
async function fitWhenSettled(doc: Document, id: string, tx: Transaction): Promise<void> {
  tx.coalesce ??= `fit ${randomToken()}`;
  const { label, coalesce } = tx;
  const story = [storyHead(doc, doc.get(id) as TextNode)];
  await Promise.all([loadTextFonts(story), loadTextPatterns(story)]);
  await transactionsEnded(doc);
  const frame = doc.get(id);
  // Any change would discard steps that can be redone.
  if (frame?.type !== 'text' || !areaAutoSizeAllowed(frame) || doc.readOnly || doc.canRedo) return;
  doc.continueStep(coalesce);
  doc.transact(label, () => fitFrame(doc, frame), { coalesce });
}

function fitFrame(doc: Document, frame: TextNode): void {
  const height = fitAreaHeight(frame);
  if (Math.abs(height - frame.height) >= 0.01) doc.update(frame.id, { height });
}
