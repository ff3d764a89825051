/** Related panels. The strip shows them next to each other, or as one stack if there isn't enough space. */
export interface PanelGroup {
  readonly id: string;
  readonly label: string;
  readonly panels: readonly string[];
}

function group(id: string, label: string, panels: string): PanelGroup {
  return { id, label, panels: panels.split(' ') };
}

export const PANEL_GROUPS: readonly PanelGroup[] = [
  group(
    'paint',
    'Color and Paint',
    'color swatches colorGuide gradient stroke transparency appearance graphicStyles brushes patternOptions',
  ),
  group('arrange', 'Arrange and Shape', 'align transform pathfinder blend 3d traceImage magicWand'),
  group('type', 'Type', 'character paragraph openType glyphs characterStyles paragraphStyles tabs'),
  group('assets', 'Assets', 'symbols libraries assetExport generate generationHistory'),
  group(
    'document',
    'Document',
    'layers artboards navigator info documentInfo links attributes history comments',
  ),
  group('output', 'Automation and Output', 'actions variables svgInteractivity separations flattenerPreview'),
];

/** The group for all other panels. */
const MORE_PANELS_GROUP: Omit<PanelGroup, 'panels'> = { id: 'more', label: 'More' };

/** Groups the panels of the strip and keeps their order within each group. Omits empty groups. */
export function groupStripPanels(ids: readonly string[]): PanelGroup[] {
  const named = new Set(PANEL_GROUPS.flatMap(({ panels }) => panels));
  return [
    ...PANEL_GROUPS.map(group => ({ ...group, panels: ids.filter(id => group.panels.includes(id)) })),
    { ...MORE_PANELS_GROUP, panels: ids.filter(id => !named.has(id)) },
  ].filter(({ panels }) => panels.length > 0);
}

/**
 * Returns the ids of the groups to collapse into one button so that the strip fits, starting with the
 * largest. If that isn't enough, the strip scrolls.
 */
export function collapseStripGroups(
  groups: readonly PanelGroup[],
  available: number,
  unit: number,
): Set<string> {
  const divider = 11;
  const padding = 12;
  const collapsed = new Set<string>();
  if (available <= 0) return collapsed;
  const needed = (): number => {
    const buttons = groups.reduce((sum, { id, panels }) => sum + (collapsed.has(id) ? 1 : panels.length), 0);
    return padding + buttons * unit + (groups.length - 1) * divider;
  };
  const largestFirst = groups
    .filter(({ panels }) => panels.length > 1)
    .toSorted((a, b) => b.panels.length - a.panels.length);
  for (const { id } of largestFirst) {
    if (needed() <= available) break;
    collapsed.add(id);
  }
  return collapsed;
}
