import { deepEqual, sameItems } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { onTextCachesReset } from './hooks';
import type { AreaCell, TextLine, TextWraps } from './layout-types';
import type { ListMarker } from './list-markers';
import type { MeasuredParagraph } from './measured-text';

/** A text with its frames. */
export interface AreaStory {
  /** The node that contains the text. */
  source: TextNode;
  paragraphs: readonly MeasuredParagraph[];
  vertical: boolean;
  frames: readonly TextNode[];
  /** One entry per frame. */
  wraps: readonly (TextWraps | null)[];
  markers: readonly (ListMarker | null)[] | null;
}

/** The position up to which a story is laid out. */
export interface FlowPlace {
  cell: number;
  /** The baseline of the last line, or null at the top of a cell. */
  baseline: number | null;
  spaceAfter: number;
}

/** The lines of a paragraph, and where it starts and ends. */
export interface Passage {
  paragraph: MeasuredParagraph;
  marker: ListMarker | null;
  from: FlowPlace;
  /** Null if the cells were full before its end. */
  to: FlowPlace | null;
  lines: readonly TextLine[];
}

/** A laid-out story, from which later versions reuse paragraphs. Lines are as they were before alignment. */
export interface FlowRecord {
  story: AreaStory;
  cells: readonly AreaCell[];
  /** The paragraphs that are at least partly laid out, in order. */
  passages: readonly Passage[];
}

/** Shorter stories, in number of paragraphs, are laid out just as fast without a record. */
const LONG_STORY = 20;

/** The last record of each long story. Weak references keep it only as long as a layout uses it. */
let records = new Map<string, WeakRef<FlowRecord>>();
onTextCachesReset(() => {
  records = new Map();
});

/** Returns the last record of the text with this id. */
export const earlierFlow = (id: string): FlowRecord | undefined => records.get(id)?.deref();

export function rememberFlow(record: FlowRecord): void {
  const { source, paragraphs } = record.story;
  if (paragraphs.length >= LONG_STORY) records.set(source.id, new WeakRef(record));
}

/**
 * What a new version of a story can reuse. Contains no nodes, since their layouts would keep all versions
 * before them in memory.
 */
export interface EarlierPassages {
  passages: readonly Passage[];
  /** Whether each cell is unchanged. */
  isSame: readonly boolean[];
  /** Number of paragraphs that the new version has more. */
  added: number;
}

export function earlierPassages(story: AreaStory, cells: readonly AreaCell[]): EarlierPassages | undefined {
  const before = earlierFlow(story.source.id);
  if (!before) return undefined;
  const depsOf = ({ wraps }: AreaStory, { frame }: AreaCell) => wraps[frame]?.deps ?? null;
  const isSame = cells.map((cell, index) => {
    const old = before.cells[index];
    // Only the last cell cuts words.
    const isLast = index === cells.length - 1;
    if (!old || isLast !== (index === before.cells.length - 1)) return false;
    return sameCell(old, cell) && sameItems(depsOf(before.story, cell), depsOf(story, cell));
  });
  const added = story.paragraphs.length - before.story.paragraphs.length;
  return { passages: before.passages, isSame, added };
}

/**
 * Finds an unchanged paragraph that starts at the same place and uses the same cells as before. Its lines are
 * reused, so that typing in a long story only affects the edited paragraph.
 */
export function findPassage(
  { passages, isSame, added }: EarlierPassages,
  paragraph: MeasuredParagraph,
  marker: ListMarker | null,
  from: FlowPlace,
): Passage | null {
  for (const index of new Set([paragraph.index, paragraph.index - added])) {
    const known = passages[index];
    if (!known?.to || !goesOnAs(known, paragraph, marker, from)) continue;
    if (isSame.slice(from.cell, known.to.cell + 1).every(Boolean)) return movedPassage(known, paragraph);
  }
  return null;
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
    // The height of an empty text or of a final empty paragraph depends on other data.
    chars.text.length > 0 &&
    sameMarker(known.marker, marker) &&
    known.from.cell === from.cell &&
    known.from.baseline === from.baseline &&
    known.from.spaceAfter === from.spaceAfter
  );
}

const sameMarker = (a: ListMarker | null, b: ListMarker | null): boolean =>
  a === b || (!!a && !!b && deepEqual(a, b));

const sameCell = (a: AreaCell, b: AreaCell): boolean =>
  a.frame === b.frame &&
  a.x === b.x &&
  a.y === b.y &&
  a.w === b.w &&
  a.h === b.h &&
  a.inset === b.inset &&
  a.node.areaPath === b.node.areaPath &&
  a.node.areaOptions === b.node.areaOptions;

/** Adjusts the lines of a paragraph that has moved within the text. */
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
