import { isEqual, sameItems } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { onTextCachesReset } from './hooks';
import type { AreaCell, TextLine, TextWraps } from './layout-types';
import type { ListMarker } from './list-markers';
import type { MeasuredParagraph } from './measured-text';

/** A text with the frames that it flows through. */
export interface AreaStory {
  /** The node that holds the text. */
  source: TextNode;
  paragraphs: readonly MeasuredParagraph[];
  vertical: boolean;
  frames: readonly TextNode[];
  /** One entry a frame. */
  wraps: readonly (TextWraps | null)[];
  markers: readonly (ListMarker | null)[] | null;
}

/** How far a story is set: the cell, the baseline of its last line there, and the space that its last paragraph asks for. */
export interface FlowPlace {
  cell: number;
  /** Null at the top of a cell. */
  baseline: number | null;
  spaceAfter: number;
}

/** A paragraph's way through the cells, with its lines. */
export interface Passage {
  paragraph: MeasuredParagraph;
  marker: ListMarker | null;
  from: FlowPlace;
  /** Null where it found no end, since all cells were full. */
  to: FlowPlace | null;
  lines: readonly TextLine[];
}

/** All that later versions of a story take over from this one. Its lines stand where they were set, in no cell moved down. */
export interface FlowRecord {
  story: AreaStory;
  cells: readonly AreaCell[];
  /** Of the paragraphs that found any room, in order, as far as somebody has asked. */
  passages: readonly Passage[];
  /** Has it let go of the version before, since there is a later one. */
  endSearch(): void;
}

/** Texts of fewer paragraphs are set as quickly without a record. */
const LONG_STORY = 20;

/** The last record of each long story, for as long as a layout holds it. */
let records = new Map<string, WeakRef<FlowRecord>>();
onTextCachesReset(() => {
  records = new Map();
});

/** How the text of this id was set last. */
export const earlierFlow = (id: string): FlowRecord | undefined => records.get(id)?.deref();

export function rememberFlow(record: FlowRecord): void {
  const { source, paragraphs } = record.story;
  if (paragraphs.length >= LONG_STORY) records.set(source.id, new WeakRef(record));
}

export type FindPassage = (
  paragraph: MeasuredParagraph,
  marker: ListMarker | null,
  from: FlowPlace,
) => Passage | null;

/**
 * Looks for paragraphs that go through the same cells from the same place as before: they keep their lines, so that a key
 * press in a long story sets little more than its own paragraph.
 */
export function passagesOf(before: FlowRecord, story: AreaStory, cells: readonly AreaCell[]): FindPassage {
  const isSame = cells.map((cell, index) => sameCell(before, story, cells.length, cell, index));
  const added = story.paragraphs.length - before.story.paragraphs.length;
  return (paragraph, marker, from) => {
    for (const index of new Set([paragraph.index, paragraph.index - added])) {
      const known = before.passages[index];
      if (!known?.to || !goesOnAs(known, paragraph, marker, from)) continue;
      if (isSame.slice(from.cell, known.to.cell + 1).every(Boolean)) return movedPassage(known, paragraph);
    }
    return null;
  };
}

function goesOnAs(
  known: Passage,
  { chars, attrs }: MeasuredParagraph,
  marker: ListMarker | null,
  from: FlowPlace,
): boolean {
  return (
    known.paragraph.chars === chars &&
    known.paragraph.attrs === attrs &&
    // What an empty text or a last empty paragraph is as high as lies outside of it.
    chars.text.length > 0 &&
    sameMarker(known.marker, marker) &&
    known.from.cell === from.cell &&
    known.from.baseline === from.baseline &&
    known.from.spaceAfter === from.spaceAfter
  );
}

const sameMarker = (a: ListMarker | null, b: ListMarker | null): boolean =>
  a === b || (!!a && !!b && isEqual(a, b));

function sameCell(
  before: FlowRecord,
  story: AreaStory,
  count: number,
  cell: AreaCell,
  index: number,
): boolean {
  const old = before.cells[index];
  // The last cell cuts words that fit nowhere.
  if (!old || (index === count - 1) !== (index === before.cells.length - 1)) return false;
  const { frame, node } = cell;
  return (
    old.frame === frame &&
    old.x === cell.x &&
    old.y === cell.y &&
    old.w === cell.w &&
    old.h === cell.h &&
    old.inset === cell.inset &&
    old.node.areaPath === node.areaPath &&
    old.node.areaOptions === node.areaOptions &&
    sameItems(before.story.wraps[frame]?.deps ?? null, story.wraps[frame]?.deps ?? null)
  );
}

/** The passage of a paragraph that now stands elsewhere in the text. */
function movedPassage(known: Passage, paragraph: MeasuredParagraph): Passage {
  const by = paragraph.start - known.paragraph.start;
  const { index } = paragraph;
  if (!by && index === known.paragraph.index) return known;
  const lines = known.lines.map(line => ({
    ...line,
    start: line.start + by,
    end: line.end + by,
    contentEnd: line.contentEnd + by,
    stretched: line.stretched + by,
    para: index,
  }));
  return { ...known, paragraph, lines };
}
