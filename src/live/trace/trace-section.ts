/*
 * Builds the controls that show and change the selected traces. Edits go through change into the
 * document, and refresh brings the document's state back into the controls. The first selected
 * trace supplies the shown values, but an edit applies to the whole selection.
 */
import { pluralCount } from '../../base/plural-count';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { propertyRow, selectField } from '../../shell/ui/small-controls';
import { commandButtons } from '../live-section';
import { updateTraceLive } from './trace-edits';
import { selectedTraceObjects, TRACE_VIEWS, type TraceRecord, type TraceView } from './trace-object';
import { tracePresetField } from './trace-preset-field';

/** The section for selected traces in the Properties panel. */
export function tracedImageSection(app: App): SectionContent {
  const change = (label: string, patch: Partial<TraceRecord>): void => {
    const { editor } = app;
    // One transaction covers the loop, so a change to several traces is a single edit under one
    // label.
    editor?.doc.transact(label, () => {
      for (const { id } of selectedTraceObjects(editor)) updateTraceLive(editor.doc, id, patch);
    });
  };
  const preset = tracePresetField(app.prefs, 'Preset', settings => change('Trace Preset', settings));
  const view = selectField('View', TRACE_VIEWS, 'result', value =>
    change('Trace View', { view: value as TraceView }),
  );
  const status = buildElement('p.panel-note');
  const buttons = commandButtons(app, {
    'trace.expand': 'Expand',
    'trace.release': 'Release',
    'panel.traceImage': 'Options',
  });

  const refresh = (): void => {
    const { editor } = app;
    const [trace] = selectedTraceObjects(editor);
    if (!editor || !trace) return;
    const { live, id } = trace;
    preset.show(live.preset);
    view.set(live.view ?? 'result');
    // A share of 0 belongs to a job that has only been queued, so the test below is against null.
    // A share of 0.426 shows as 43%; without a job, the counts of the stored result appear.
    const share = app.traceService?.progress(editor.doc, id) ?? null;
    const stats = live.result?.stats;
    if (share !== null) status.textContent = `Tracing... ${Math.round(share * 100)}%`;
    else
      status.textContent = stats
        ? [
            pluralCount(stats.paths, 'path'),
            pluralCount(stats.anchors, 'anchor'),
            pluralCount(stats.colors, 'color'),
          ].join(' · ')
        : '';
    buttons.refresh();
  };
  // The event may concern another trace. refresh looks up the progress of the selected one itself,
  // so it needs no payload.
  app.on('trace-progress', refresh);
  return {
    refresh,
    el: buildElement(
      'div.live-controls',
      propertyRow('Preset', preset.el),
      propertyRow('View', view.el),
      status,
      buttons.el,
    ),
  };
}
