/*
 * Finds the selected objects that can hold lettering or take a new font, and runs one
 * identification: render the area, ask the chat service, normalize the reply and rank the
 * available fonts against it. The same font list feeds both the prompt and the ranking. Nothing in
 * the document is changed here, and failures reach the caller as exceptions.
 */
import { clamp } from '../../../base/numbers';
import { UserError } from '../../../base/user-error';
import type { Document } from '../../../core/document/document';
import type { Node, TextNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import type { Rect } from '../../../core/geometry/types';
import { fontList } from '../../../engines/type/fonts/catalog';
import { renderRegion } from '../../../raster/render-region';
import { askChat, type GenerativeProvider } from '../../service/access';
import { parseJsonAnswer } from '../../service/answers';
import { type FontAnswer, matchFontPrompt, normalizeFontAnswer } from './font-answer';
import { type FontMatch, rankFontMatches } from './rank-fonts';

export interface IdentifiedLettering {
  answer: FontAnswer;
  matches: FontMatch[];
}

/** Returns the selected pictures and outlines, which may contain lettering. */
export function letteringSources(editor: Editor | null): Node[] {
  if (!editor) return [];
  const nodes = editor.topSelection().map(id => editor.doc.get(id)!);
  return nodes.filter(node => isLetteringSource(editor.doc, node));
}

/**
 * A group counts only if it has children and each of them counts, down through nested groups, so
 * one hidden object or text node rules out the whole group.
 */
function isLetteringSource(doc: Document, node: Node | undefined): boolean {
  if (!node || node.hidden) return false;
  if (node.type !== 'group') return ['image', 'path', 'compound'].includes(node.type);
  return node.children.length > 0 && node.children.every(id => isLetteringSource(doc, doc.get(id)));
}

export function selectedEditableText(editor: Editor | null): TextNode[] {
  if (!editor || editor.doc.readOnly) return [];
  const { doc } = editor;
  return editor.topSelection().flatMap(id => {
    const node = doc.get(id)!;
    return node.type === 'text' && !doc.isLocked(id) ? node : [];
  });
}

/** The longest side of the picture that is sent to the service, in pixels. */
const PICTURE_SIDE = 1024;

/** Lets a service read lettering and identify its typeface, and ranks the available fonts by similarity. */
export async function identifyLettering(
  provider: GenerativeProvider,
  doc: Document,
  ids: readonly string[],
  rect: Rect,
  signal: AbortSignal,
): Promise<IdentifiedLettering> {
  // Aims at 1024 pixels on the longer side: 200 units give a scale of 5.12. The limits win at the
  // extremes, so 50 units stop at 8 (400 pixels) and 8000 stay at 0.25 (2000 pixels).
  const scale = clamp(PICTURE_SIDE / Math.max(rect.w, rect.h), 0.25, 8);
  const options = { ids: doc.sortByPaintOrder(ids), scale, background: '#ffffff', isPreview: true };
  const picture = await renderRegion(doc, rect, options).catch(() => null);
  const image = picture?.toDataURL() ?? '';
  if (!image.startsWith('data:image/png'))
    throw new UserError('The selection could not be captured as a picture.');
  // Rendering didn't receive the signal, so a cancellation in the meantime is caught here, before
  // the service is asked.
  signal.throwIfAborted();
  const fonts = fontList();
  const prompt = matchFontPrompt(fonts.map(({ family }) => family));
  const reply = await askChat(provider, prompt, { signal, image });
  const answer = normalizeFontAnswer(parseJsonAnswer(reply, 'object'));
  if (!answer.text && !answer.fonts.length)
    throw new UserError(
      'No readable lettering was found there. Draw the region closer around the text and try again.',
    );
  return { answer, matches: rankFontMatches(answer, fonts) };
}
