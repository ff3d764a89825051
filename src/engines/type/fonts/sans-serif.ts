import { findFontFamily } from './catalog';
import { fontEvents } from './load-fonts';
import { makeMeasuringSurface } from './measuring-surface';

/** Families that systems use for "sans-serif". */
const USUAL = [
  'Arial',
  'Helvetica',
  'Helvetica Neue',
  'Liberation Sans',
  'Arimo',
  'DejaVu Sans',
  'Noto Sans',
  'Roboto',
  'Segoe UI',
  'Verdana',
  'Tahoma',
  'Ubuntu',
  'Cantarell',
  'Open Sans',
  'FreeSans',
];

/** Sample texts. Together, their widths identify a family. */
const SAMPLES = ['Hamburgefonstiv', '0123456789,;()!?', 'WAVQ&@'];

let found: string | null | undefined;
fontEvents.on('local', () => {
  found = undefined;
});

/**
 * Returns the family that browsers use for characters that a font lacks. Every text falls back to
 * "sans-serif". Returns null if no readable family looks the same.
 */
export function sansSerifFamily(): string | null {
  if (found !== undefined) return found;
  const context = makeMeasuringSurface();
  if (!context) return null;
  const widths = (family: string): string => {
    context.font = `100px ${family}`;
    return SAMPLES.map(sample => context.measureText(sample).width).join();
  };
  const wanted = widths('sans-serif');
  const isSame = (name: string) => !!findFontFamily(name) && widths(`"${name}", monospace`) === wanted;
  found = USUAL.find(isSame) ?? null;
  return found;
}
