import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { choices, type SelectOption } from '../../shell/ui/small-controls';
import { openOptionsDialog } from '../options-dialog';
import './graph-data.css';
import { graphDesigns } from './graph-designs';
import { type ColumnDesign, type GraphNode, isGraph, type SeriesDesigns } from './graph-record';
import { legendKeys, updateGraph } from './legend-keys';
import { selectedGraphs } from './selected-graphs';
import { type SharedField, SharedFields } from './shared-fields';

/** One series of a graph. */
interface SeriesTarget {
  graph: string;
  series: number;
}

/**
 * Returns the series whose legend keys are selected or, if there are none, all series of the selected graphs.
 */
function selectedGraphSeries(editor: Editor): SeriesTarget[] {
  const { doc } = editor;
  const keysOf = ({ id }: GraphNode) => [...legendKeys(doc, doc.get(id)!)];
  const graphs = selectedGraphs(editor);
  const selected = new Set(editor.topSelection());
  const single = graphs.flatMap(graph =>
    keysOf(graph).flatMap(([series, key]) => (selected.has(key.id) ? { graph: graph.id, series } : [])),
  );
  if (single.length) return single;
  return graphs.flatMap(graph => keysOf(graph).map(([series]) => ({ graph: graph.id, series })));
}

/**
 * Sets the column or marker design of several series. `change` returns undefined to remove it. Must run
 * inside a transaction.
 */
function setSeriesOption<K extends keyof SeriesDesigns>(
  doc: Document,
  targets: readonly SeriesTarget[],
  key: K,
  change: (before: SeriesDesigns[K]) => SeriesDesigns[K],
): void {
  for (const id of new Set(targets.map(({ graph }) => graph))) {
    const graph = doc.get(id);
    if (!isGraph(graph)) continue;
    const { options } = graph.live;
    const all: Record<string, SeriesDesigns> = { ...options?.series };
    for (const target of targets) {
      if (target.graph !== id) continue;
      const { [key]: before, ...others } = all[target.series] ?? {};
      const after = change(before);
      const designs = after ? { ...others, [key]: after } : others;
      if (Object.keys(designs).length) all[target.series] = designs;
      else delete all[target.series];
    }
    updateGraph(doc, id, { options: { ...options, series: all } });
  }
}

type ColumnAnswer = Required<Pick<ColumnDesign, 'design' | 'mode' | 'unit' | 'fraction'>>;

/** Opens the dialog for the column design of the selected series. */
export async function openGraphColumnDialog(app: App): Promise<boolean> {
  const found = targetsOf(app, 'column');
  if (!found) return false;
  const { editor, targets, present, designs } = found;
  const isRepeated = ({ mode }: Partial<ColumnAnswer>) => mode === 'repeat';
  return askForSeries<ColumnAnswer>(app, {
    title: 'Graph Column',
    help: appliesTo(editor, targets),
    present: present.map(column => ({
      design: '',
      mode: 'vertical',
      unit: 10,
      fraction: 'scale',
      ...column,
    })),
    fields: [
      designField('Column design', designs),
      {
        key: 'mode',
        label: 'Column type',
        type: 'select',
        options: choices({
          vertical: 'Vertically Scaled',
          uniform: 'Uniformly Scaled',
          repeat: 'Repeating',
          sliding: 'Sliding',
        }),
      },
      { key: 'unit', label: 'Each design represents', type: 'number', min: 0.000001, when: isRepeated },
      {
        key: 'fraction',
        label: 'For fractions',
        type: 'select',
        when: isRepeated,
        options: choices({ scale: 'Scale Design', chop: 'Chop Design' }),
      },
    ],
    apply: changes =>
      setSeriesOption(editor.doc, targets, 'column', own => {
        const column = { ...own, ...changes } as ColumnDesign;
        return column.design ? column : undefined;
      }),
  });
}

/** Opens the dialog for the marker design of the selected series. */
export async function openGraphMarkerDialog(app: App): Promise<boolean> {
  const found = targetsOf(app, 'marker');
  if (!found) return false;
  const { editor, targets, present, designs } = found;
  return askForSeries<{ design: string }>(app, {
    title: 'Graph Marker',
    help: 'Markers show on line, scatter and radar graphs with marked data points.',
    present: present.map(marker => ({ design: '', ...marker })),
    fields: [designField('Marker design', designs)],
    apply({ design }) {
      if (design !== undefined)
        setSeriesOption(editor.doc, targets, 'marker', () => (design ? { design } : undefined));
    },
  });
}

interface SeriesDialog<V extends object> {
  title: string;
  help: string;
  /** The current values of each series. */
  present: readonly V[];
  fields: SharedField<V>[];
  apply(changes: Partial<V>): unknown;
}

async function askForSeries<V extends object>(
  app: App,
  { title, help, present, fields: rows, apply }: SeriesDialog<V>,
): Promise<boolean> {
  let dialog: ReturnType<typeof openOptionsDialog<Partial<V>>> | undefined;
  const fields = new SharedFields(present, () => dialog?.changed());
  const change = (answer: Partial<V>) => {
    const changes = fields.changes(answer);
    if (Object.keys(changes).length) apply(changes);
  };
  const el = buildElement(
    'div.form-rows',
    rows.map(row => fields.row(row)),
  );
  dialog = openOptionsDialog<Partial<V>>(app, {
    title,
    step: title,
    controls: buildElement('div.dialog-form', el, buildElement('p.form-description', help)),
    fields: fields.answerFields(),
    answer: () => fields.values,
    preview: () => change(fields.values),
  });
  const answer = await dialog.answered;
  if (!answer) return false;
  app.editor!.doc.transact(title, () => change(answer));
  return true;
}

function designField(label: string, options: readonly SelectOption[]): SharedField<{ design: string }> {
  return { key: 'design', label, type: 'select', options, lines: Math.min(8, Math.max(4, options.length)) };
}

/** Returns the selected series and the available designs. Shows a notice if either is missing. */
function targetsOf<K extends keyof SeriesDesigns>(app: App, key: K) {
  const { editor } = app;
  const targets = editor ? selectedGraphSeries(editor) : [];
  const tell = (text: string) => void app.notify(text);
  if (!editor || !targets.length)
    return tell('Select a graph, or a series of one with the Group Selection tool.');
  const { doc } = editor;
  const known = graphDesigns(doc).map(({ id, name }) => ({ value: id, label: name }));
  if (!known.length) return tell('Make a design first with Object > Graph > Design.');
  const present = targets.map(
    ({ graph, series }) => (doc.get(graph) as GraphNode).live.options?.series?.[series]?.[key],
  );
  return { editor, targets, present, designs: [{ value: '', label: 'None' }, ...known] };
}

function appliesTo({ doc }: Editor, targets: readonly SeriesTarget[]): string {
  const [{ graph }] = targets;
  const isPart =
    targets.every(target => target.graph === graph) && targets.length < legendKeys(doc, doc.get(graph)!).size;
  return isPart ? 'Applies to the selected series.' : 'Applies to every series of the selected graphs.';
}
