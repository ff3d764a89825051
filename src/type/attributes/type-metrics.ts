import { wrap } from '../../base/plug';
import { resetBoundsCaches } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import type { App } from '../../shell/app/app';
import { TextEngineHooks } from '../engine/hooks';
import { typeMetricsOf } from '../options/type-options';
import { docOfNode } from './type-targets';

/** Has every text set by the type options of its document. */
export function installTypeMetrics(app: App): void {
  const metrics = wrap(TextEngineHooks, 'typeMetrics', () => node => {
    const doc = docOfNode(app, node);
    return doc && typeMetricsOf(doc.root);
  });
  app.own(metrics);
  const watched = new WeakSet<Document>();
  const watch = () => {
    const doc = app.editor?.doc;
    if (!doc || watched.has(doc)) return;
    watched.add(doc);
    let { typeOptions } = doc.root;
    doc.on('change', () => {
      if (doc.root.typeOptions === typeOptions) return;
      ({ typeOptions } = doc.root);
      resetBoundsCaches();
    });
  };
  app.on('active-editor', watch);
  watch();
}
