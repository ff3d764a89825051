import { wrap } from '../../base/plug';
import { resetBoundsCaches } from '../../core/bounds/node-bounds';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { typeMetricsOf } from '../../engines/type/layout/type-options';
import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import { docOfNode } from './type-targets';

/** Applies the type options of each document to its texts. */
export function installTypeMetrics(app: App): void {
  const metrics = wrap(TextEngineHooks, 'typeMetrics', () => node => {
    const doc = docOfNode(app, node);
    return doc && typeMetricsOf(doc.root);
  });
  app.own(metrics);
  eachDocument(app, doc => {
    let { typeOptions } = doc.root;
    return doc.on('change', () => {
      if (doc.root.typeOptions === typeOptions) return;
      ({ typeOptions } = doc.root);
      resetBoundsCaches();
    });
  });
}
