/*
 * Reduces the anchors of the selected paths and lets the user tune the result in a dialog with a
 * live preview. The paths are captured once when the dialog opens, and each change of the form
 * simplifies those captured outlines, never the previewed ones. The preview transaction is
 * disposed before the real edit runs as its own step. That edit can reuse the outlines of the last
 * preview if the records are still the same, and calculates them anew otherwise.
 */
import { deepEqual } from '../../base/equal';
import { newestOnly } from '../../base/newest-only';
import { plug } from '../../base/plug';
import { mapInSlices } from '../../base/time-slices';
import { geometricBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import { declarePreferences } from '../../core/document/preferences';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { areSameAnchors, transformAnchors } from '../../core/geometry/curves';
import type { Rect, Subpath } from '../../core/geometry/types';
import { type OverlayPainter, overlayPainters } from '../../core/render/canvas-hooks';
import { traceAnchors } from '../../core/render/trace-path';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { nodeSubpaths, type PathItem } from '../../editing/operations/engine-shapes';
import { recordsUnchanged, snapshotRecords } from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { pathsOf } from './anchor-commands';
import { editPaths, reshapedPathItems } from './edit-paths';
import { type SimplifySettings, simplifySubpaths, simplifyTolerance } from './simplify-subpaths';
import './simplify-dialog.css';

/**
 * Adds the settings to the shared type of preferences, so that `prefs.get('simplify')` is typed.
 * The declaration below supplies the values used at first.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    simplify: SimplifySettings;
  }
}

declarePreferences({ simplify: { precision: 50, angle: 30, straight: false } });

const LABEL = 'Simplify';
const ORIGINAL_COLOR = '#ff3f3f';

interface SimplifyForm extends SimplifySettings {
  original: boolean;
  preview: boolean;
}

/** A path before it was simplified. */
interface Original {
  item: PathItem;
  subpaths: Subpath[];
  bounds: Rect | null;
}

/** Opens the Simplify dialog, which reduces the anchors of the selected paths. */
export async function simplifyPaths(app: App): Promise<boolean> {
  const { editor, prefs } = app;
  if (!editor) return false;
  const originals = originalsOf(editor);
  if (!originals.length) {
    app.notify('Select one or more paths.');
    return false;
  }
  const { doc } = editor;
  // Taken before any preview, so that a comparison after the dialog tells whether the captured
  // outlines still describe the document.
  const atStart = snapshotRecords(
    doc,
    originals.map(({ item }) => item),
  );
  // Holds the promise and not its result, so that pressing OK while a preview is still calculating
  // joins that run instead of starting a second one.
  let latest: { settings: SimplifySettings; outlines: Promise<Subpath[][]> } | null = null;
  /** Reuse the preview's result for OK, because thousands of paths take seconds. */
  const simplified: Simplifying = settings => {
    if (!latest || !deepEqual(latest.settings, settings))
      latest = { settings, outlines: simplifyAll(originals, settings) };
    return latest.outlines;
  };
  const start = countAnchors(originals.map(({ subpaths }) => subpaths));
  const counts = buildElement('p.simplify-counts', { 'aria-live': 'polite' });
  const showCount = (current: number) => {
    counts.textContent = `Original: ${start} pts    Current: ${current} pts`;
  };
  showCount(start);

  const preview = new PreviewTransaction(doc, LABEL);
  const showPreview = newestOnly(async (form: SimplifyForm) => {
    // If the engine fails, keep the last preview.
    const outlines = await simplified(settingsOf(form)).catch(() => (latest = null));
    // A failure has also emptied `latest`, so the next request with the same settings calculates
    // again instead of getting the rejected promise. The dialog may have closed during the wait,
    // and then the preview must not touch the document.
    if (!outlines || preview.disposed) return;
    showCount(countAnchors(outlines));
    // The count above is updated even if the preview is off, so the user can judge the settings
    // without it.
    if (form.preview && !doc.readOnly) preview.show(() => reshapeAll(doc, originals, outlines));
    else preview.clear();
  });
  let showsOriginal = false;
  // The painter stays registered while the dialog is open and reads the flag at each repaint. It
  // draws nothing for other editors.
  const removePainter = plug(overlayPainters, (context, shown) => {
    if (showsOriginal && shown === editor) drawOriginals(context, editor, originals);
  });
  const { precision, angle, straight } = prefs.get('simplify');
  const answer = await app.dialogs.form<SimplifyForm>({
    title: LABEL,
    remember: form => prefs.set('simplify', settingsOf(form)),
    fields: [
      { key: 'precision', label: 'Simplify Curve', type: 'range', value: precision, unit: '%' },
      {
        key: 'angle',
        label: 'Corner Point Angle Threshold',
        type: 'range',
        value: angle,
        max: 180,
        unit: '°',
      },
      { key: 'straight', label: 'Convert to Straight Lines', type: 'checkbox', value: straight },
      { key: 'original', label: 'Show Original Path', type: 'checkbox', value: false, inline: true },
      { key: 'preview', label: 'Preview', type: 'checkbox', value: true },
    ],
    note: counts,
    previewToggle: true,
    onChange(form) {
      // Showing the original changes just the overlay, so a repaint is enough and the outlines
      // needn't be calculated.
      const toggled = form.original !== showsOriginal;
      showsOriginal = form.original;
      if (toggled) editor.emit('overlay');
      else void showPreview(form);
    },
  });
  // The order matters: the painter goes before the repaint, so that the red outlines vanish, and
  // the preview is taken back before the records are compared with the snapshot below.
  removePainter();
  preview.dispose();
  editor.emit('overlay');
  if (!answer) return false;
  // If the records have changed, this passes `false`, because the cached outlines would belong to
  // older paths.
  return simplifySelection(app, editor, settingsOf(answer), recordsUnchanged(doc, atStart) && simplified);
}

const settingsOf = ({ precision, angle, straight }: SimplifyForm): SimplifySettings => ({
  precision,
  angle,
  straight,
});

type Simplifying = (settings: SimplifySettings) => Promise<Subpath[][]>;

/** `simplified` returns the result for the current paths. Without it, they are simplified here. */
async function simplifySelection(
  app: App,
  editor: Editor,
  settings: SimplifySettings,
  simplified: Simplifying | false,
): Promise<boolean> {
  // Read again, because the selection or the paths may have changed while the dialog was open.
  const originals = originalsOf(editor);
  let current = 0;
  const done = await editPaths(app, editor, {
    label: LABEL,
    sources: originals.map(({ item }) => item),
    compute: () => (simplified ? simplified(settings) : simplifyAll(originals, settings)),
    apply(outlines) {
      // Counted here because the outlines exist only once `compute` has finished. The message
      // below needs the number.
      current = countAnchors(outlines);
      reshapeAll(editor.doc, originals, outlines);
      return editor.selection;
    },
  });
  if (!done) return false;
  const start = countAnchors(originals.map(({ subpaths }) => subpaths));
  app.notify(`Simplified from ${start} to ${current} anchor points.`, { polite: true });
  return true;
}

function originalsOf(editor: Editor): Original[] {
  const { doc } = editor;
  return reshapedPathItems(editor).map(item => ({
    item,
    subpaths: nodeSubpaths(doc, item),
    bounds: geometricBounds(doc, item),
  }));
}

function simplifyAll(originals: readonly Original[], settings: SimplifySettings): Promise<Subpath[][]> {
  // Each path gets a tolerance from its own bounds, so small and large paths lose detail in
  // proportion. With precision 50 and bounds of 30 × 40, the diagonal is 50 and the tolerance 50 ×
  // 10^-2.75, about 0.09.
  return mapInSlices(originals, ({ subpaths, bounds }) =>
    simplifySubpaths(subpaths, simplifyTolerance(settings.precision, bounds), settings),
  );
}

/** Applies the new anchors. Unchanged paths keep their records. Must run inside a transaction. */
function reshapeAll(doc: Document, originals: readonly Original[], simplified: readonly Subpath[][]): void {
  // Results are matched by position: `i` counts the items and `k` the paths of an item that have
  // anchors. Both lists must therefore keep the order and number that `originalsOf` saw.
  originals.forEach(({ item, subpaths }, i) => {
    const paths = pathsOf(doc, item).filter(({ anchors }) => anchors.length);
    paths.forEach((path, k) => {
      const { anchors } = simplified[i][k];
      // A tolerance of 0 lets even the smallest change through.
      if (!areSameAnchors(subpaths[k].anchors, anchors, 0)) reshapePath(doc, path, anchors);
    });
  });
}

function countAnchors(outlines: readonly (readonly Subpath[])[]): number {
  return outlines.flat().reduce((sum, { anchors }) => sum + anchors.length, 0);
}

function drawOriginals(
  context: Parameters<OverlayPainter>[0],
  { view }: Editor,
  originals: readonly Original[],
): void {
  context.save();
  context.beginPath();
  // The anchors are transformed instead of the canvas context, so the line stays 1 wide at any
  // zoom.
  for (const { anchors, closed } of originals.flatMap(({ subpaths }) => subpaths))
    traceAnchors(context, transformAnchors(anchors, view.matrix), closed);
  context.strokeStyle = ORIGINAL_COLOR;
  context.lineWidth = 1;
  context.stroke();
  context.restore();
}
