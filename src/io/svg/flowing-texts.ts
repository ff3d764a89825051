import { escapeMarkup } from '../../base/escape-markup';
import { isRecord } from '../../base/is-record';
import { createLayer } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import { documentsAtRest } from '../../core/document/documents-at-rest';
import type { Node, TextNode } from '../../core/document/node';
import { invertMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { layoutText } from '../../engines/type/layout/layout';
import type { Markup } from '../export-hooks';
import type { ImportLayer } from '../import-types';
import { isPlainPaint, isWrapped, notedFields, noteText, seenText, textOfNote, threads } from '../text-notes';
import { showsLetters, withPaintsMoved } from './noted-texts';

/**
 * Texts that flow around objects, or from frame to frame. A file holds the lines that each frame shows; notes beside them
 * say what flows where. Once all objects of a file are there again, the texts flow if they then show the very same lines:
 * whatever another program has changed counts.
 */

/** What a frame in a file says of its story. */
interface FlowNote {
  story: string;
  /** Which of so many frames it is. */
  index: number;
  frames: number;
  /** The frame with its share of the story. */
  share: object;
}

/** An element of a file that was a frame of flowing text. */
export interface FlowingText {
  /** What stands for it until then. */
  id: string;
  note: unknown;
  letters: readonly Node[];
  transform: Matrix;
}

/** What lets a frame flow again; nothing for a text that stands by itself. */
export function flowAttribute(node: TextNode): Markup {
  const { story } = layoutText(node);
  if (!story && !isWrapped(node)) return '';
  const frames = story?.frames ?? [node];
  // Frames that show nothing aren't written.
  const shown = frames.flatMap((frame, i) => (isEmpty(frame) ? [] : i));
  const index = story?.index ?? 0;
  const share = story ? threads.frameShare?.(frames, index) : seenText(node);
  if (!share) return '';
  const note: FlowNote = {
    ...{ story: frames[0].id, index: shown.indexOf(index), frames: shown.length },
    share: withPaintsMoved(notedFields(share), invertMatrix(node.transform)),
  };
  return ` data-flow="${escapeMarkup(noteText(note))}"`;
}

function isEmpty(frame: TextNode): boolean {
  const { text, lines } = layoutText(frame);
  return !lines.some(({ start, end }) => text.slice(start, end).trim());
}

/** What says that text flows around an object, and at which distance. */
export function textWrapAttribute({ textWrap, type }: Node): Markup {
  if (!textWrap || type === 'layer') return '';
  return ` data-text-wrap="${Number(textWrap.offset)}${textWrap.invert ? ' inside' : ''}"`;
}

export function textWrapIn(element: Element): Node['textWrap'] | null {
  const [, offset, inside] =
    /^(-?[\d.]+)( inside)?$/.exec(element.getAttribute('data-text-wrap') ?? '') ?? [];
  return Number.isFinite(Number.parseFloat(offset)) ? { offset: Number(offset), invert: !!inside } : null;
}

/** Has the texts of a file flow as they did, where that changes none of their lines. */
export function letTextsFlow(
  layers: readonly ImportLayer[],
  nodes: Map<string, Node>,
  flowing: readonly FlowingText[],
): void {
  const stories = storiesOf(nodes, flowing);
  if (!stories.length) return;
  const doc = documentOf(layers, nodes);
  for (const { texts } of stories)
    for (const text of texts) {
      text.parent = doc.get(text.id)!.parent;
      doc.nodes.set(text.id, text);
    }
  documentsAtRest.add(doc);
  try {
    for (const { texts, frames } of stories)
      if (texts.every((text, i) => showsLetters(text, frames[i].letters)))
        for (const text of texts) {
          removeContents(nodes, text.id);
          nodes.set(text.id, text);
        }
  } finally {
    documentsAtRest.delete(doc);
  }
}

function removeContents(nodes: Map<string, Node>, id: string): void {
  for (const child of nodes.get(id)?.children ?? []) {
    removeContents(nodes, child);
    nodes.delete(child);
  }
}

interface Story {
  frames: FlowingText[];
  /** What takes the place of these. */
  texts: TextNode[];
}

/** The stories all of whose frames are there. */
function storiesOf(nodes: ReadonlyMap<string, Node>, flowing: readonly FlowingText[]): Story[] {
  const noteOf = ({ note }: FlowingText) => note as FlowNote;
  const known = new Map<string, FlowingText[]>();
  for (const frame of flowing.filter(({ note }) => isRecord(note))) {
    const { story } = noteOf(frame);
    const others = known.get(story);
    if (others) others.push(frame);
    else known.set(story, [frame]);
  }
  return [...known.values()].flatMap(found => {
    const frames = found.toSorted((a, b) => noteOf(a).index - noteOf(b).index);
    const isWhole = frames.every(
      (frame, i) => noteOf(frame).index === i && noteOf(frame).frames === frames.length,
    );
    const shares = isWhole ? frames.flatMap(frame => shareIn(nodes, frame) ?? []) : [];
    if (!shares.length || shares.length < frames.length) return [];
    const texts = shares.length > 1 ? threads.linkShares?.(shares) : shares;
    return texts ? [{ frames, texts }] : [];
  });
}

/** A frame by its own account, with all else that the file says of what stands for it. */
function shareIn(nodes: ReadonlyMap<string, Node>, { id, note, transform }: FlowingText): TextNode | null {
  const node = nodes.get(id);
  const told = textOfNote((note as FlowNote).share, transform, isPlainPaint);
  if (!told || !node || !(node.type === 'text' || (node.type === 'group' && !node.clip))) return null;
  const { name, hidden, locked, opacity, blendMode, effects, opacityMask, spoken, url, textWrap } = node;
  const own = { name, hidden, locked, opacity, blendMode, effects, opacityMask, spoken, url, textWrap };
  const given = Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined));
  return { ...withPaintsMoved(told, transform), ...given, id } as TextNode;
}

/** What was read as a document, in which texts know what they flow around. */
function documentOf(layers: readonly ImportLayer[], nodes: ReadonlyMap<string, Node>): Document {
  const doc = Document.create();
  const own = layers.map(({ ids, hidden }) => ({ ...createLayer('', ''), children: ids, hidden: !!hidden }));
  for (const node of [...nodes.values(), ...own]) doc.nodes.set(node.id, node);
  doc.nodes.set('root', { ...doc.root, children: own.map(({ id }) => id) });
  doc.repairParents();
  return doc;
}
