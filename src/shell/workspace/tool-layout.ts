import type { App } from '../app/app';

/** A titled section of the toolbar. The tools of a group share one button, initially with the first tool. */
export interface ToolSection {
  readonly label: string;
  readonly groups: readonly (readonly string[])[];
}

/** Creates a section. Each group is a string of tool ids separated by spaces. */
function section(label: string, ...groups: string[]): ToolSection {
  return { label, groups: groups.map(group => group.split(' ')) };
}

/** The layout of the toolbar. Unregistered ids are ignored. */
export const TOOLBAR_LAYOUT: readonly ToolSection[] = [
  section('Select', 'selection', 'direct-selection group-selection', 'magic-wand', 'lasso'),
  section(
    'Draw',
    'pen add-anchor delete-anchor anchor-point',
    'curvature',
    'sketch-shape pencil smooth path-eraser join',
    'paintbrush merge-brush',
  ),
  section(
    'Shapes',
    'rectangle rounded-rectangle ellipse polygon star flare',
    'line arc spiral rect-grid polar-grid',
    'shape-builder paint-bucket region-select',
  ),
  section(
    'Type',
    'type area-type type-on-path vertical-type vertical-area-type vertical-type-on-path character-edit',
  ),
  section(
    'Modify',
    'rotate reflect',
    'scale shear reshape',
    'width warp twirl pucker bloat scallop crystallize wrinkle',
    'free-transform pin-warp',
    'eraser scissors knife',
    'perspective-grid perspective-select',
  ),
  section('Color', 'gradient', 'mesh', 'eyedropper measure dimension', 'blend'),
  section(
    'Objects',
    'symbol-sprayer symbol-shifter symbol-scruncher symbol-sizer symbol-spinner symbol-stainer symbol-screener symbol-styler',
    'graph-column graph-stacked-column graph-bar graph-stacked-bar graph-line graph-area graph-scatter graph-pie graph-radar',
  ),
  section('Navigate', 'artboard slice slice-select', 'hand rotate-view print-tiling', 'zoom', 'comment'),
];

/** Returns all registered tools by section. Tools that aren't in the layout come last. */
export function toolsBySection(app: App): { label: string; ids: string[] }[] {
  const sections = TOOLBAR_LAYOUT.map(({ label, groups }) => ({ label, ids: groups.flat() }));
  const placed = new Set(sections.flatMap(({ ids }) => ids));
  sections.push({ label: 'More', ids: [...app.toolClasses.keys()].filter(id => !placed.has(id)) });
  return sections
    .map(({ label, ids }) => ({ label, ids: ids.filter(id => app.toolClasses.has(id)) }))
    .filter(({ ids }) => ids.length > 0);
}
