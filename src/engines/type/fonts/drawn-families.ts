import { getOrMake } from '../../../base/get-or-make';
import { findFontFamily } from './catalog';
import { fontEvents } from './load-fonts';
import { makeMeasuringSurface } from './measuring-surface';

const SAMPLE = 'Hamburgefonstiv 0123,;';

let known = new Map<string, boolean>();
fontEvents.on('local', () => {
  known = new Map();
});

/**
 * Whether text in a family is drawn and measured with its own glyphs. Browsers also have installed fonts that
 * the program isn't allowed to list.
 */
export function isDrawnFamily(family: string): boolean {
  if (findFontFamily(family)) return true;
  return getOrMake(known, family, () => isInstalled(family));
}

function isInstalled(family: string): boolean {
  const context = makeMeasuringSurface();
  if (!context) return false;
  const widthBefore = (standIn: string) => {
    context.font = `100px ${JSON.stringify(family)}, ${standIn}`;
    return context.measureText(SAMPLE).width;
  };
  return widthBefore('monospace') === widthBefore('serif');
}
