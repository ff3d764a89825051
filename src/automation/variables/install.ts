import { plug } from '../../base/plug';
import { definitionKinds } from '../../core/document/definitions';
import { lastingFields } from '../../core/document/in-place-of';
import { stepEndings } from '../../core/document/step-endings';
import { keptPaints } from '../../engines/paint/node-paints';
import { namedPictures } from '../../output/package/named-pictures';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { keptWords } from '../../typography/proofing/texts/kept-words';
import { showFormerBlanks } from './corrections';
import { DATA_SET_PICTURES } from './data-set-pictures';
import { DATA_SET_WORDS } from './data-set-words';
import { DESIGN_PAINTS } from './design-paints';
import { followStories } from './follow-stories';
import { followTextEdits } from './follow-text-edits';
import { VARIABLE_KIND } from './variable-kind';

/** Installs variables, data sets and their panel. */
export function installVariables(app: App): void {
  app.own(
    plug(definitionKinds, VARIABLE_KIND),
    plug(lastingFields, 'bindings'),
    plug(keptPaints, DESIGN_PAINTS),
    plug(namedPictures, DATA_SET_PICTURES),
    plug(keptWords, DATA_SET_WORDS),
    plug(stepEndings, followStories),
    plug(stepEndings, showFormerBlanks),
    plug(stepEndings, followTextEdits),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'variables', title: 'Variables', icon: 'panel-variables' },
      async () => (await import('./variables-panel')).VariablesPanel,
    ),
  );
}
