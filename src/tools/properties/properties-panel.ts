import type { App } from '../../shell/app/app';
import { selectionKindLabel } from '../../shell/panels/node-kind-name';
import { Panel } from '../../shell/panels/panel';
import {
  extraSections,
  type PropertiesSection,
  type SectionContent,
} from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote, panelSection } from '../../shell/ui/small-controls';
import { alignProperties } from './align-properties';
import { appearanceProperties } from './appearance-properties';
import { documentProperties } from './document-properties';
import { liveShapeProperties } from './live-shape-properties';
import { quickActions } from './quick-actions';
import { transformSection } from './transform-section';
import './properties-panel.css';

/**
 * Shows the properties of the selection. Without a selection, shows those of the document and the current
 * tool.
 */
export class PropertiesPanel extends Panel {
  private content: PropertiesContent | null = null;

  override build(): void {
    this.content = buildContent(this.app);
    this.el.append(...this.content.elements);
  }

  override update(): void {
    this.content?.refresh();
  }
}

interface PropertiesContent {
  elements: HTMLElement[];
  refresh(): void;
}

function buildContent(app: App): PropertiesContent {
  const empty = emptyNote('Open or create a document to see its properties.');
  const kind = buildElement('h2.selection-kind');
  const toolOptions = buildElement(
    'button.btn.small',
    { type: 'button', onclick: () => app.tool?.openOptions?.() },
    'Tool Options',
  );
  const head = buildElement('div.properties-head', kind, toolOptions);
  const document = documentProperties(app);
  const transform = transformSection(app);
  const transformEl = panelSection('Transform', transform.el);
  const shape = liveShapeProperties(app);
  const shapeEl = panelSection('', shape.el);
  const appearance = appearanceProperties(app);
  const extras: { section: PropertiesSection; instance: SectionContent; el: HTMLElement }[] = [];
  const align = alignProperties(app);
  const actions = quickActions(app);
  const actionsEl = panelSection('Quick Actions', actions.el);
  const rest = [head, document.el, transformEl, shapeEl, appearance.el, align.el, actionsEl];

  /** Adds the sections of features, which can be installed after the panel was built. */
  const addExtras = (): void => {
    for (const section of extraSections.slice(extras.length)) {
      const instance = section.build(app);
      const el = panelSection(section.title, instance.el);
      align.el.before(el);
      extras.push({ section, instance, el });
    }
  };

  const refresh = (): void => {
    const { editor } = app;
    empty.hidden = !!editor;
    if (!editor) {
      for (const el of [...rest, ...extras.map(extra => extra.el)]) el.hidden = true;
      return;
    }
    addExtras();
    const selected = editor.hasSelection();
    const toolMode = !selected && extras.some(({ section }) => section.toolSection && section.when(editor));
    const showDocument = !selected && !toolMode;
    head.hidden = false;
    kind.textContent = selectionKindLabel(editor);
    toolOptions.hidden = !toolMode || !app.tool?.openOptions;
    document.el.hidden = !showDocument;
    transformEl.hidden = align.el.hidden = actionsEl.hidden = !selected;
    appearance.el.hidden = !selected && !toolMode;

    if (showDocument) document.refresh(editor);
    if (selected) {
      transform.refresh();
      align.refresh(editor);
      actions.refresh(editor);
    }
    shapeEl.hidden = !shape.update(editor);
    shapeEl.querySelector('.section-title')!.textContent = shape.title;
    if (!appearance.el.hidden) appearance.refresh(editor);
    for (const { section, instance, el } of extras) {
      el.hidden = !((selected || section.noSelection) && section.when(editor));
      if (!el.hidden) instance.refresh();
    }
  };
  return { elements: [empty, ...rest], refresh };
}
