/*
 * Turns lettering on the page into editable text in a chosen font. The text is inserted above the
 * sources at an estimated size, measured, resized and then moved so that its visible letters fit
 * the region. Pictures stay and may be covered, while outlined letters inside the region are
 * deleted last, because their colors and their place in the paint order are needed before. A
 * second, simpler entry point restyles texts that already exist.
 */
import { clamp } from '../../../base/numbers';
import { UserError } from '../../../base/user-error';
import { geometricBounds } from '../../../core/bounds/node-bounds';
import { containsRect, inflateRect } from '../../../core/bounds/rects';
import { transformNodes } from '../../../core/bounds/transform-nodes';
import { createPath, createText } from '../../../core/document/create-node';
import type { Document } from '../../../core/document/document';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node, TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { Editor } from '../../../core/editor/editor';
import { translateMatrix } from '../../../core/geometry/matrix';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Rect } from '../../../core/geometry/types';
import { inkBounds } from '../../../core/render/ink-bounds';
import { placeAbove } from '../../../editing/gestures/placement';
import { removeObjects } from '../../../editing/operations/selected-objects';
import { applyStyleToText } from '../../../engines/type/layout/restyle-text';
import type { FontAnswer } from './font-answer';
import type { FontMatch } from './rank-fonts';

type ChosenFont = Pick<FontMatch, 'family' | 'weight' | 'style'>;

export interface MatchedText {
  /**
   * Must not be empty, since the topmost of them decides where the new objects go.
   */
  sources: readonly Node[];
  /** The region of the lettering, into which the text is fitted. */
  rect: Rect;
  text: string;
  font: ChosenFont;
  answer: Pick<FontAnswer, 'color' | 'background'>;
  /** Whether to cover lettering in pictures with a plain rectangle. */
  cover: boolean;
}

const styleOf = ({ family, weight, style }: ChosenFont) => ({
  fontFamily: family,
  fontWeight: weight,
  fontStyle: style,
});

/** Replaces lettering with text, inside a transaction. Deletes outlined letters. Returns the text's id. */
export function replaceWithMatchedText(editor: Editor, wanted: MatchedText): string {
  const { doc } = editor;
  const { sources, rect, font, answer, cover } = wanted;
  const text = wanted.text.trim();
  // Thrown before anything is inserted, so blank input leaves the document as it was.
  if (!text) throw new UserError('Enter the text to set.');
  // The answer's color wins, then the first solid fill among the sources, then black.
  const color = answer.color ?? sourceSolidColor(doc, sources) ?? '#000000';
  // Reassigned once a cover is placed, so that the text lands above the cover and not between it
  // and the picture.
  let topmost = doc.sortByPaintOrder(sources.map(({ id }) => id)).at(-1)!;
  const put = (node: Node): string => {
    const place = placeAbove(doc, topmost)!;
    return doc.insert(node, place.parentId, place.index).id;
  };
  // Outlined letters need no cover, because they are deleted below.
  if (cover && sources.some(({ type }) => type === 'image')) {
    const fill = { type: 'solid' as const, color: answer.background ?? '#ffffff' };
    const style = { fill, stroke: null, strokeWidth: 0 };
    const box = roundedRectAnchors(rect.x, rect.y, rect.w, rect.h);
    topmost = put(createPath(box, true, style, { name: 'Cover' }));
  }
  const lines = text.split('\n').length;
  // A first guess that only has to be measurable: one line in a region 60 high starts at 48, two
  // lines at 24.
  const start = Math.max(1, (rect.h / lines) * 0.8);
  const char = { ...CHAR_DEFAULTS, ...styleOf(font), fontSize: start };
  const fill = { type: 'solid' as const, color };
  const id = put(createText(text, rect.x, rect.y + start, { name: 'Matched Text', char, fill }));
  // Fits the visible letters, not the text's frame, into the region.
  const lettersOf = () => inkBounds(doc, [doc.get(id)!], 4) ?? geometricBounds(doc, doc.get(id));
  const first = lettersOf();
  // The smaller ratio keeps the letters inside the region in both directions. Letters of 100 x 30
  // in a region of 400 x 60 grow by min(4, 2) = 2, so 48 becomes 96. If nothing can be measured,
  // the first guess stays.
  const growth = first ? Math.min(rect.w / first.w, rect.h / first.h) : 1;
  const fontSize = clamp(start * growth, 1, 2000);
  doc.update(id, { char: { ...char, fontSize } });
  // Measured again because the new size also shifts the letters. The move then puts their upper
  // left corner on that of the region.
  const bounds = lettersOf();
  if (bounds) transformNodes(doc, [id], translateMatrix(rect.x - bounds.x, rect.y - bounds.y));
  // Half a unit of slack keeps outlines whose bounds coincide with the region from being missed
  // through rounding.
  const region = inflateRect(rect, 0.5);
  const outlines = sources.filter(node => {
    const box = node.type === 'image' ? null : geometricBounds(doc, node);
    return box && containsRect(region, box);
  });
  removeObjects(
    editor,
    outlines.map(node => node.id),
  );
  return id;
}

/** Sets the font of whole texts. */
export function applyMatchedFont(doc: Document, texts: readonly TextNode[], font: ChosenFont): void {
  for (const text of texts) doc.update(text.id, applyStyleToText(text, styleOf(font)));
}

/**
 * Takes the first source with a solid fill. Groups are followed down through their first child
 * only, and a compound's own fill goes before that of its first child. Sources with other fills
 * are passed over.
 */
function sourceSolidColor(doc: DocumentView, sources: readonly Node[]): string | null {
  for (const source of sources) {
    let node: Node | undefined = source;
    while (node?.type === 'group') node = doc.get(node.children[0] ?? '');
    const fills = [node?.fill, node?.type === 'compound' ? doc.get(node.children[0] ?? '')?.fill : null];
    const solid = fills.find(fill => fill?.type === 'solid');
    if (solid?.type === 'solid') return solid.color;
  }
  return null;
}
