import { findFontFamily } from './catalog';
import { fontEvents } from './load-fonts';

/** What systems take for "sans-serif". */
const USUAL = [
  ...['Arial', 'Helvetica', 'Helvetica Neue', 'Liberation Sans', 'Arimo', 'DejaVu Sans', 'Noto Sans'],
  ...['Roboto', 'Segoe UI', 'Verdana', 'Tahoma', 'Ubuntu', 'Cantarell', 'Open Sans', 'FreeSans'],
];

/** No two families set all of these equally wide. */
const SAMPLES = ['Hamburgefonstiv', '0123456789,;()!?', 'WAVQ&@'];

let found: string | null | undefined;
fontEvents.on('local', () => {
  found = undefined;
});

/**
 * The listed family with which browsers draw what a font lacks, since every text is set in its own family or else in
 * "sans-serif"; null as long as none of those that the program can read looks like that.
 */
export function sansSerifFamily(): string | null {
  if (found !== undefined) return found;
  const context = typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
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
