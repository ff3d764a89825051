import type { NodePatch, TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { areaCells } from '../../engines/type/layout/area-cells';
import { LINE_BREAK } from '../../engines/type/layout/characters';
import { layoutText } from '../../engines/type/layout/layout';
import { paraAttrsAt, sideOf } from '../../engines/type/layout/paragraphs';
import { replaceText } from '../../engines/type/layout/restyle-text';
import { selectedTextNodes } from '../attributes/type-targets';
import { removeThreading } from '../stories/edit-threads';
import { storyFields } from '../stories/story-fields';
import { isThreaded } from '../stories/story-frames';
import { editMeasured } from './edit-measured';

/**
 * Converts the selected point texts to area type. The frames are just large enough for the text and its
 * indents.
 */
export function convertToAreaType(editor: Editor): Promise<void> {
  const { doc } = editor;
  return editMeasured(doc, idsOfSelected(editor, isPointType), texts =>
    doc.transact('Convert to Area Type', () => {
      for (const text of texts.filter(isPointType)) {
        const { x, y, w, h } = frameAround(text);
        doc.update(text.id, { kind: 'area', x, y, width: w, height: h });
      }
    }),
  );
}

/** Returns a frame with one point of extra space, on the side where it doesn't move the lines. */
function frameAround(text: TextNode): Rect {
  const { bounds, lines } = layoutText(text);
  const h = bounds.h + 1;
  if (text.vertical) return { x: bounds.x - 1, y: bounds.y, w: bounds.w + 1, h };
  let [left, right] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { para, x, width } of lines) {
    const { align, indentLeft, indentFirst, indentRight } = paraAttrsAt(text, para);
    const room = Math.max(indentLeft, indentLeft + indentFirst) + width + indentRight + 1;
    const side = sideOf(align);
    const starts = { left: text.x, center: text.x - room / 2, right: text.x - room };
    const ends = { left: x + width + indentRight + 1, center: text.x + room / 2, right: text.x };
    left = Math.min(left, starts[side]);
    right = Math.max(right, ends[side]);
  }
  return { ...bounds, x: left, w: right - left, h };
}

/** Converts the selected area texts to point type. Removes threading first, so that no frame loses text. */
export function convertToPointType(editor: Editor): Promise<void> {
  const { doc } = editor;
  return editMeasured(doc, idsOfSelected(editor, isAreaType), texts =>
    doc.transact('Convert to Point Type', () => {
      const ids = texts.filter(isAreaType).map(({ id }) => id);
      removeThreading(
        doc,
        ids.filter(id => isThreaded(doc.get(id))),
      );
      for (const id of ids) doc.update(id, areaToPointPatch(doc.get(id) as TextNode));
    }),
  );
}

const isPointType = ({ kind }: TextNode) => kind === 'point';
const isAreaType = ({ kind, vertical }: TextNode) => kind === 'area' && !vertical;

function idsOfSelected(editor: Editor, fits: (text: TextNode) => boolean): string[] {
  return selectedTextNodes(editor)
    .filter(fits)
    .map(({ id }) => id);
}

/**
 * Returns a patch for point text with the same line breaks. Hidden text follows in additional lines of the
 * same width.
 */
function areaToPointPatch(node: TextNode): NodePatch {
  const { lines: shown, visibleEnd, ascent } = layoutText(node);
  const hidden =
    visibleEnd < node.text.length ? layoutText({ ...node, areaPath: undefined, height: 1e6 }) : null;
  const lines = [...shown, ...(hidden?.lines.filter(({ start }) => start >= visibleEnd) ?? [])];
  const replaced = (text: TextNode, ...range: [start: number, end: number, insert: string]) =>
    ({ ...text, ...replaceText(text, ...range) }) as TextNode;
  let text = node;
  for (let k = lines.length - 1; k > 0; k--) {
    const { start } = lines[k];
    if (node.text[start - 1] === '\n' || node.text[start - 1] === LINE_BREAK) continue;
    const { contentEnd, hyphen } = lines[k - 1];
    text = replaced(text, contentEnd, start, hyphen ? `-${LINE_BREAK}` : LINE_BREAK);
  }
  const [{ x, w, inset }] = areaCells(node, false);
  const places = { left: x + inset, center: x + w / 2, right: x + w - inset };
  return {
    ...storyFields(text),
    kind: 'point',
    x: places[sideOf(node.para.align ?? 'left')],
    y: lines[0]?.y ?? node.y + ascent,
    width: 0,
    height: 0,
    areaPath: undefined,
    areaOptions: undefined,
  };
}
