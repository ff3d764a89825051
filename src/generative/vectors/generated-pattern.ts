/*
 * Turns a traced picture into a pattern swatch and fills the selected objects with it. The art is
 * scaled to a tile of fixed width, registered under an unused name and then applied to the targets
 * found in the selection. Everything happens in one transaction, so a single undo removes both the
 * swatch and the fills.
 */
import { clippingPathId } from '../../core/document/clipping-path';
import { freeName } from '../../core/document/definitions';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToNode } from '../../editing/operations/apply-paint';
import {
  addListedPattern,
  newPatternId,
  PATTERN_DEFAULTS,
  patternPaint,
  patternsOf,
} from '../../engines/paint/pattern-definitions';
import { swatchesOf } from '../../engines/paint/swatches';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { promptTitle } from '../service/prompt-text';
import { fitMatrix, tracedArtNodes } from './traced-art';

const TILE_WIDTH = 72;

export interface AddedPattern {
  name: string;
  /** The number of objects filled with the pattern. */
  applied: number;
}

/** Returns the selected objects that can be filled with a pattern, including those in groups. */
export function patternTargets(editor: Editor): Node[] {
  const { doc } = editor;
  const collect = (id: string): Node[] => {
    const node = doc.get(id);
    // Only plain groups are searched, at any depth. Live groups give no targets, and a group's
    // clipping path is left out so that it doesn't get a fill.
    if (node?.type === 'group' && !node.live) {
      const clipping = clippingPathId(node);
      return node.children.flatMap(child => (child === clipping ? [] : collect(child)));
    }
    const isTarget =
      node?.type === 'compound' || node?.type === 'text' || (node?.type === 'path' && node.closed);
    return isTarget ? [node] : [];
  };
  return editor.topSelection().flatMap(collect);
}

/** Creates a pattern from a traced picture, adds it to the swatches and fills the selected objects. */
export function applyGeneratedPattern(editor: Editor, result: TraceResult, prompt: string): AddedPattern {
  const { doc } = editor;
  // Keeps the picture's proportions: 1000 by 500 gives a tile of 72 by 36. The fallback for a
  // width of 0 avoids dividing by zero, and the height is at least 1.
  const height = Math.max(1, (TILE_WIDTH * result.h) / (result.w || 1));
  const tile = { x: 0, y: 0, w: TILE_WIDTH, h: height };
  return doc.transact('Generate Patterns', () => {
    const { node, descendants } = tracedArtNodes(result, fitMatrix(result, tile, 'cover'));
    const name = freeName(promptTitle(prompt, 28), [...swatchesOf(doc), ...patternsOf(doc)]);
    const patternId = addListedPattern(doc, {
      ...PATTERN_DEFAULTS,
      id: newPatternId(),
      name,
      width: TILE_WIDTH,
      height,
      art: { roots: [node.id], nodes: [node, ...descendants] },
    });
    // With no suitable object selected, the pattern is still added and `applied` is 0.
    const targets = patternTargets(editor);
    for (const target of targets) applyStyleToNode(doc, target, { fill: patternPaint(patternId) });
    return { name, applied: targets.length };
  });
}
