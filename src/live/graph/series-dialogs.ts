import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
import { choices } from '../../shell/ui/small-controls';
import { graphDesigns } from './graph-designs';
import { type ColumnDesign, type GraphNode, isGraph, type SeriesDesigns } from './graph-record';
import { legendKeys, updateGraph } from './legend-keys';
import { selectedGraphs } from './selected-graphs';

/** One series of a graph. */
interface SeriesTarget {
  graph: string;
  series: number;
}

/** The series whose keys are selected; without any, all series of the selected graphs. */
export function selectedGraphSeries(editor: Editor): SeriesTarget[] {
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

/** Changes which designs series are drawn with, inside a transaction; `change` answers nothing for none. */
export function setSeriesOption<K extends keyof SeriesDesigns>(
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
      const after = change(before as SeriesDesigns[K]);
      all[target.series] = after ? { ...others, [key]: after } : others;
    }
    updateGraph(doc, id, { options: { ...options, series: all } });
  }
}

type ColumnAnswer = Required<Pick<ColumnDesign, 'design' | 'mode' | 'unit' | 'fraction'>>;

/** Asks which design stands for the bars of the selected series, and how. */
export async function openGraphColumnDialog(app: App): Promise<boolean> {
  const found = targetsOf(app, 'column');
  if (!found) return false;
  const { editor, targets, first, designs } = found;
  const before: ColumnAnswer = { design: '', mode: 'vertical', unit: 10, fraction: 'scale', ...first };
  const isRepeated = ({ mode }: ColumnAnswer) => mode === 'repeat';
  const answer = await previewForm<ColumnAnswer>(app, editor.doc, {
    title: 'Graph Column',
    description: appliesTo(editor, targets),
    describes: true,
    fields: [
      designField('Column design', designs, before.design),
      {
        key: 'mode',
        label: 'Column type',
        type: 'select',
        value: before.mode,
        options: choices({
          vertical: 'Vertically Scaled',
          uniform: 'Uniformly Scaled',
          repeat: 'Repeating',
          sliding: 'Sliding',
        }),
      },
      {
        key: 'unit',
        label: 'Each design represents',
        type: 'number',
        min: 0.000001,
        value: before.unit,
        hidden: values => !isRepeated(values),
      },
      {
        key: 'fraction',
        label: 'For fractions',
        type: 'select',
        value: before.fraction,
        options: choices({ scale: 'Scale Design', chop: 'Chop Design' }),
        hidden: values => !isRepeated(values),
      },
    ],
    apply(values) {
      const changed = Object.fromEntries(
        Object.entries(values).filter(([key, value]) => value !== before[key as keyof ColumnAnswer]),
      );
      setSeriesOption(editor.doc, targets, 'column', own => {
        const column = { ...own, ...changed } as ColumnDesign;
        return column.design ? column : undefined;
      });
    },
  });
  return !!answer;
}

/** Asks which design marks the points of the selected series. */
export async function openGraphMarkerDialog(app: App): Promise<boolean> {
  const found = targetsOf(app, 'marker');
  if (!found) return false;
  const { editor, targets, first, designs } = found;
  const before = first?.design ?? '';
  const answer = await previewForm<{ design: string }>(app, editor.doc, {
    title: 'Graph Marker',
    description: 'Markers show on line, scatter and radar graphs with marked data points.',
    describes: true,
    fields: [designField('Marker design', designs, before)],
    apply({ design }) {
      if (design !== before)
        setSeriesOption(editor.doc, targets, 'marker', () => (design ? { design } : undefined));
    },
  });
  return !!answer;
}

type Designs = readonly { value: string; label: string }[];

function designField(label: string, designs: Designs, value: string): FormField<{ design: string }> {
  return { key: 'design', label, type: 'select', options: designs, value };
}

/** What a dialog is about; nothing, and a notice, where there is nothing to choose. */
function targetsOf<K extends keyof SeriesDesigns>(app: App, key: K) {
  const { editor } = app;
  const targets = editor ? selectedGraphSeries(editor) : [];
  const tell = (text: string) => void app.notify(text);
  if (!editor || !targets.length)
    return tell('Select a graph, or a series of one with the Group Selection tool.');
  const { doc } = editor;
  const known = graphDesigns(doc).map(({ id, name }) => ({ value: id, label: name }));
  if (!known.length) return tell('Make a design first with Object > Graph > Design.');
  const [{ graph, series }] = targets;
  const first = (doc.get(graph) as GraphNode).live.options?.series?.[series]?.[key];
  return { editor, targets, first, designs: [{ value: '', label: 'None' }, ...known] };
}

function appliesTo({ doc }: Editor, targets: readonly SeriesTarget[]): string {
  const [{ graph }] = targets;
  const isPart =
    targets.every(target => target.graph === graph) && targets.length < legendKeys(doc, doc.get(graph)!).size;
  return isPart ? 'Applies to the selected series.' : 'Applies to every series of the selected graphs.';
}
