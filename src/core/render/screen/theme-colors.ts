import type { ThemeColors } from '../canvas-hooks';

/** Reads the colors from the custom properties of an element. */
export function readThemeColors(element: Element): ThemeColors {
  const style = getComputedStyle(element);
  const value = (name: string, missing: string) => style.getPropertyValue(name).trim() || missing;
  return {
    pasteboard: value('--pasteboard', '#535353'),
    artboardBorder: value('--artboard-border', '#000000'),
    artboardLabel: value('--artboard-label', '#bbbbbb'),
    selection: value('--selection-color', '#4f80ff'),
    guide: value('--guide-color', '#4ad5ff'),
    alignment: value('--alignment-guide-color', '#ff3fbf'),
    grid: value('--grid-color', 'rgba(128,128,128,0.35)'),
    guideDots: value('--guide-style', '') === 'dots',
    bleed: value('--danger', '#e5484d'),
  };
}
