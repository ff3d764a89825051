/*
 * Collects the list type, marker and positions in one form and applies the answer to the targeted
 * paragraphs. The fields start from the paragraphs' shared attributes; where these are mixed, the
 * list comes from the first targeted paragraph and the indents from the standard hanging indent.
 * The answer becomes one patch for the targeted paragraphs, plus a separate one for the first if
 * its numbering has to restart.
 */
import type { ListSpec } from '../../core/document/text-types';
import { listNumbers } from '../../engines/type/layout/list-markers';
import { paraAttrsAt, touchedParagraphs } from '../../engines/type/layout/paragraphs';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { getParaAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession, selectedStoryHeads } from '../../type/attributes/type-targets';
import { LIST_INDENT, NUMBER_FORMATS } from './lists';

const BULLET_CHARACTERS = [
  ['•', 'Bullet'],
  ['◦', 'White Bullet'],
  ['▪', 'Small Square'],
  ['–', 'En Dash'],
  ['—', 'Em Dash'],
  ['→', 'Arrow'],
  ['✓', 'Check Mark'],
  ['★', 'Star'],
  ['◆', 'Diamond'],
] as const;

interface ListValues {
  kind: ListSpec['kind'] | 'none';
  bullet: string;
  format: NonNullable<ListSpec['format']>;
  suffix: string;
  start: number;
  indentLeft: number;
  /**
   * Measured from the frame edge, whereas text stores a first-line indent relative to
   * `indentLeft`. The dialog converts between the two.
   */
  markerAt: number;
}

/** Asks for the list type and marker positions of the targeted paragraphs. */
export async function bulletsDialog(app: App): Promise<void> {
  const attrs = getParaAttrs(app);
  if (!attrs) return;
  const { own, next } = firstList(app);
  // Without a list, the form opens with bullets selected rather than with None.
  const list: ListSpec = (attrs.list === MIXED ? own : attrs.list) ?? { kind: 'bullet' };
  const left = attrs.indentLeft === MIXED ? LIST_INDENT : attrs.indentLeft;
  const first = attrs.indentFirst === MIXED ? -LIST_INDENT : attrs.indentFirst;
  // A mutable copy with plain string values, so that a bullet from the document can be added
  // below.
  const bullets = BULLET_CHARACTERS.map(([value, name]) => ({
    value: value as string,
    label: `${value}  ${name}`,
  }));
  const bullet = list.bullet ?? '•';
  // Files can contain any bullet character.
  if (!bullets.some(({ value }) => value === bullet)) bullets.push({ value: bullet, label: bullet });
  const isNot = (kind: ListSpec['kind']) => (values: ListValues) => values.kind !== kind;

  // The list's own start is shown only if it restarts here or nothing precedes it. After a
  // paragraph numbered 7, a list with a start of 5 and no restart shows 8. A left indent of 0 is
  // offered as 18, but the marker stays at 0 + 0 = 0, so confirming a flush paragraph gives it a
  // hanging indent of -18.
  const values = await app.dialogs.form<ListValues>({
    title: 'Bullets and Numbering',
    fields: [
      {
        key: 'kind',
        label: 'List',
        type: 'radio',
        value: list.kind,
        options: [
          { value: 'bullet', label: 'Bullets' },
          { value: 'number', label: 'Numbers' },
          { value: 'none', label: 'None' },
        ],
      },
      {
        key: 'bullet',
        label: 'Bullet',
        type: 'select',
        value: bullet,
        options: bullets,
        disabled: isNot('bullet'),
      },
      {
        key: 'format',
        label: 'Number Style',
        type: 'select',
        value: list.format ?? '1',
        options: NUMBER_FORMATS,
        disabled: isNot('number'),
      },
      { key: 'suffix', label: 'After Number', value: list.suffix ?? '.', disabled: isNot('number') },
      {
        key: 'start',
        label: 'Start At',
        type: 'number',
        integer: true,
        value: (list.restart || next === 1 ? list.start : undefined) ?? next,
        min: 0,
        max: 9999,
        disabled: isNot('number'),
      },
      { label: 'Position', type: 'heading' },
      {
        key: 'indentLeft',
        label: 'Text Indent',
        type: 'length',
        value: left || LIST_INDENT,
        min: 0,
        max: 5000,
      },
      {
        key: 'markerAt',
        label: 'Marker Indent',
        type: 'length',
        value: left + first,
        min: -5000,
        max: 5000,
        help: 'Where the bullet or number starts, from the frame edge.',
      },
    ],
  });
  if (!values) return;
  const { indentLeft, markerAt, start } = values;
  const made = chosenList(values);
  // Text at 36 with a marker at 18 gives a first-line indent of -18. Choosing None clears the list
  // but leaves the indents alone.
  const patch = made ? { list: made, indentLeft, indentFirst: markerAt - indentLeft } : { list: null };
  // Only the first paragraph restarts the numbering.
  const begins = made?.kind === 'number' && start !== next;
  // After a paragraph numbered 3, entering 4 just continues and needs no restart, while entering
  // 10 stores that start with the first paragraph.
  const beginning = begins ? { list: { ...made, start, restart: true } } : undefined;
  setParaAttrs(app, patch, { label: 'Bullets and Numbering', first: beginning });
}

/**
 * Returns the list of the first targeted paragraph, and the number it would have if it continued the previous
 * one.
 */
function firstList(app: App): { own: ListSpec | null; next: number } {
  const session = activeTypeSession(app);
  const node = session?.node ?? (app.editor ? selectedStoryHeads(app.editor)[0] : undefined);
  if (!node) return { own: null, next: 1 };
  const index = session ? touchedParagraphs(node, session.range)[0] : 0;
  // For the first paragraph, the index is -1 and finds nothing, so the result is 1, as it is after
  // a paragraph without a number.
  const next = (listNumbers(node, node.text)[index - 1] ?? 0) + 1;
  return { own: paraAttrsAt(node, index).list ?? null, next };
}

/**
 * Keeps only the fields of the chosen kind, so values left in disabled fields aren't stored.
 */
function chosenList({ kind, bullet, format, suffix }: ListValues): ListSpec | null {
  if (kind === 'none') return null;
  return kind === 'bullet' ? { kind, bullet } : { kind, format, suffix };
}
