/*
 * Builds the controls for a selected Paint Regions group: a line of counts, two buttons that
 * switch tools, and the command buttons. Building fills in no counts. The text is written when the
 * returned refresh runs, which resolves the paint again from the current document.
 */
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { commandButtons } from '../live-section';
import { singleLiveGroup } from '../selected-live-groups';
import { resolveRegionPaint } from './region-paint';
import { isPaintRegions } from './region-records';

/** Creates the section of the Properties panel for a selected Paint Regions group. */
export function paintRegionsSection(app: App): SectionContent {
  const count = buildElement('p.form-description');
  const toolButton = (label: string, id: string) =>
    buildElement('button.btn', { type: 'button', onclick: () => app.setTool(id) }, label);
  const buttons = commandButtons(app, {
    'paintRegions.gapOptions': 'Gap Options…',
    'paintRegions.expand': 'Expand',
    'paintRegions.release': 'Release',
  });
  buttons.el.prepend(
    toolButton('Paint Bucket', 'paint-bucket'),
    toolButton('Select Regions', 'region-select'),
  );
  const refresh = (): void => {
    const { editor } = app;
    const group = singleLiveGroup(editor, isPaintRegions);
    // Returning here leaves the last text and button states as they were.
    if (!editor || !group) return;
    const { map, fills } = resolveRegionPaint(editor.doc, group);
    const painted = fills.filter(fill => fill).length;
    // Edges without an owner belong to no source, so they are left out of the count.
    const edges = map.edges.filter(({ owner }) => owner !== null).length;
    const gaps = map.gaps.length ? `, ${map.gaps.length} gaps closed` : '';
    count.textContent = `${map.faces.length} regions (${painted} painted), ${edges} edges${gaps}`;
    buttons.refresh();
  };
  return { el: buildElement('div.live-controls', count, buttons.el), refresh };
}
