import { pluralCount } from '../../base/plural-count';
import { brushRefsOf, documentBrushes } from '../../brushes/document-brushes';
import type { Document } from '../../core/document/document';
import type { Paint } from '../../core/document/paint-types';
import { formatLength, UNITS } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { graphicStylesOf } from '../../effects/styles/graphic-styles';
import { matchesGraphicStyle } from '../../effects/styles/match-graphic-style';
import { isGradientPaint } from '../../engines/paint/gradient';
import { patternsOf } from '../../engines/paint/pattern-definitions';
import type { ShownArtwork } from '../../engines/paint/shown-artwork';
import { linkedSwatchIds } from '../../engines/paint/swatch-uses';
import { swatchesOf } from '../../engines/paint/swatches';
import { type DocumentStats, documentStats } from '../../files/document-setup/document-stats';
import { imageInfo } from '../../io/pictures/image-info';
import { type FontUse, fontUsage } from '../../typography/proofing/fonts/font-usage';
import { documentTexts } from '../../typography/proofing/texts/document-texts';

/** A section of the report: either labeled values or a list. */
export interface ReportSection {
  id: string;
  title: string;
  rows?: [label: string, value: string | number][];
  items?: string[];
}

/** The input of a report. */
interface Scope {
  doc: Document;
  /** Null for the whole document. */
  selected: readonly string[] | null;
  shown: ShownArtwork;
  stats: DocumentStats;
}

export function documentInfoReport(editor: Editor, { selectionOnly = false } = {}): ReportSection[] {
  const { doc } = editor;
  const selected = selectionOnly ? editor.topSelection() : null;
  const stats = documentStats(doc, selected ?? undefined);
  const scope: Scope = { doc, selected, shown: stats.shown, stats };
  const fonts = usedFonts(scope);
  const list = (id: string, title: string, items: string[]): ReportSection => ({ id, title, items });
  return [
    { id: 'document', title: 'Document', rows: documentRows(editor, scope) },
    { id: 'objects', title: 'Objects', rows: objectRows(scope) },
    list('styles', 'Graphic Styles', styleItems(scope)),
    list('brushes', 'Brushes', brushItems(scope)),
    list('globalColors', 'Global Color Objects', globalColorItems(scope)),
    list('spotColors', 'Spot Color Objects', spotColorItems(scope)),
    list('patterns', 'Pattern Objects', patternItems(scope)),
    list('gradients', 'Gradient Objects', gradientItems(scope)),
    list('swatches', 'Swatches', swatchItems(scope)),
    list(
      'fonts',
      'Fonts',
      fonts.map(use => `${faceName(use)} (${pluralCount(use.objects.size, 'use')})`),
    ),
    list('fontDetails', 'Font Details', fonts.map(fontDetails)),
    list('linked', 'Linked Images', imageItems(scope, true)),
    list('embedded', 'Embedded Images', imageItems(scope, false)),
  ];
}

/** Returns the report as plain text, for saving and copying. */
export function reportText(sections: readonly ReportSection[]): string {
  return sections
    .map(({ title, rows, items = [] }) => {
      const lines = rows ? rows.map(([label, value]) => `${label}: ${value}`) : items;
      return [`${title}:`, ...(lines.length ? lines : ['None']).map(line => `  ${line}`)].join('\n');
    })
    .join('\n\n');
}

function documentRows({ name }: Editor, { doc, selected }: Scope): ReportSection['rows'] {
  const { root, artboards } = doc;
  const unit = Object.hasOwn(UNITS, root.units) ? root.units : 'pt';
  const sizes = artboards.map(({ w, h }) => `${formatLength(w, unit)} x ${formatLength(h, unit)}`);
  const authors = root.info?.author;
  return [
    ['Name', name],
    ['Color Mode', root.colorMode === 'CMYK' ? 'CMYK Color' : 'RGB Color'],
    ['Units', UNITS[unit].label],
    ['Artboards', `${artboards.length}: ${sizes.join(', ')}`],
    ['Raster Effects', `${root.rasterResolution || 72} ppi`],
    ...(authors?.length ? [['Author', authors.join('; ')] as [string, string]] : []),
    ...(selected
      ? [['Scope', `Selection (${pluralCount(selected.length, 'object')})`] as [string, string]]
      : []),
  ];
}

function objectRows({ selected, stats }: Scope): ReportSection['rows'] {
  const { counts, anchors, colors } = stats;
  const { text, pointText, areaText, pathText } = counts;
  const rows: [string, string | number][] = [
    ['Layers', counts.layer],
    ['Paths', counts.path],
    ['Compound Paths', counts.compound],
    ['Groups', counts.group],
    ['Clip Groups', counts.clip],
    ['Type Objects', `${text} (${pointText} point, ${areaText} area, ${pathText} on a path)`],
    ['Images', counts.image],
    ['Live Objects', counts.live],
    ['With Effects', counts.effects],
    ['Anchor Points', anchors],
    ['Colors Used', colors.size],
    ['Hidden', counts.hidden],
    ['Locked', counts.locked],
  ];
  return selected ? rows.filter(([, value]) => value !== 0) : rows;
}

const STYLED = new Set(['path', 'compound', 'text', 'group']);

function styleItems({ doc, selected, shown }: Scope): string[] {
  const styled = shown.nodes.filter(({ type }) => STYLED.has(type));
  return graphicStylesOf(doc).flatMap(({ name, style }) => {
    const isUsed = styled.some(node => matchesGraphicStyle(doc, node, style));
    if (selected) return isUsed ? name : [];
    return isUsed ? `${name} (in use)` : name;
  });
}

function brushItems({ doc, selected, shown }: Scope): string[] {
  const uses = countBy(shown.nodes, node => [...new Set(brushRefsOf(node).map(({ id }) => id))]);
  return documentBrushes(doc).flatMap(({ id, name }) => {
    const count = uses.get(id);
    if (count) return `${name} (${pluralCount(count, 'object')})`;
    return selected ? [] : name;
  });
}

function globalColorItems({ doc, shown }: Scope): string[] {
  const uses = countBy(shown.paints.flat(), linkedSwatchIds);
  return swatchesOf(doc).flatMap(({ id, name, global, spot }) =>
    uses.has(id) && global && !spot ? `${name}: ${pluralCount(uses.get(id)!, 'use')}` : [],
  );
}

function spotColorItems({ doc, shown }: Scope): string[] {
  const uses = countBy(shown.paints, paints => [...new Set(paints.flatMap(linkedSwatchIds))]);
  return swatchesOf(doc).flatMap(({ id, name, spot }) =>
    uses.has(id) && spot ? `${name}: ${pluralCount(uses.get(id)!, 'object')}` : [],
  );
}

function patternItems({ doc, shown }: Scope): string[] {
  const names = new Map(patternsOf(doc).map(({ id, name }) => [id, name]));
  const uses = countBy(shown.paints.flat(), paint => (paint.type === 'pattern' ? paint.id : null));
  return [...uses].map(([id, count]) => `${names.get(id) || 'Pattern'}: ${pluralCount(count, 'use')}`);
}

function gradientItems({ shown }: Scope): string[] {
  const uses = countBy(shown.paints.flat(), gradientName);
  return [...uses].map(([name, count]) => `${name} (${pluralCount(count, 'use')})`);
}

function gradientName(paint: Paint): string | null {
  if (!isGradientPaint(paint)) return null;
  const kind = paint.type === 'linear' ? 'Linear' : 'Radial';
  const colors = paint.stops.map(({ color }) => color.toUpperCase()).join(' > ');
  return `${kind}, ${paint.stops.length} stops: ${colors}`;
}

function swatchItems({ doc, selected, stats }: Scope): string[] {
  return swatchesOf(doc).flatMap(({ id, name, paint, spot, global, mode }) => {
    const isUsed =
      stats.swatchRefs.has(id) || (paint?.type === 'solid' && stats.colors.has(paint.color.toLowerCase()));
    if (selected && !isUsed) return [];
    return `${name}${spot ? ' (spot)' : global ? ' (global)' : ''}${mode === 'cmyk' ? ' (CMYK)' : ''}`;
  });
}

function usedFonts({ doc, selected, shown }: Scope): FontUse[] {
  if (!selected) return fontUsage(doc);
  const ids = new Set(shown.nodes.map(({ id }) => id));
  return fontUsage(
    doc,
    documentTexts(doc).filter(({ node }) => ids.has(node.id)),
  );
}

function faceName({ family, weight, style }: FontUse): string {
  const name = weight === 700 ? 'Bold' : weight === 400 ? 'Regular' : weight;
  return `${family} ${name}${style === 'italic' ? ' Italic' : ''}`;
}

function fontDetails(use: FontUse): string {
  const { weight, style, objects, chars } = use;
  const slant = style === 'italic' ? 'italic' : 'upright';
  const letters = chars ? `, ${pluralCount(chars, 'character')}` : '';
  return `${faceName(use)}: weight ${weight}, ${slant}, ${pluralCount(objects.size, 'use')}${letters}`;
}

function imageItems({ doc, shown }: Scope, linked: boolean): string[] {
  return shown.nodes.flatMap(node => {
    if (node.type !== 'image' || !!node.link !== linked) return [];
    const { name, format, pixels, ppi, location } = imageInfo(doc, node);
    const size = `${pixels.w} x ${pixels.h} px, ${Math.round(ppi.x)} ppi`;
    return `${name}: ${format}, ${size}${location ? `, ${location}` : ''}`;
  });
}

/** Counts how often each key occurs. An item can have several keys or none. */
function countBy<T>(
  items: readonly T[],
  keyOf: (item: T) => string | readonly string[] | null,
): Map<string, number> {
  const counts = new Map<string, number>();
  for (const item of items)
    for (const key of [keyOf(item) ?? []].flat()) counts.set(key, (counts.get(key) ?? 0) + 1);
  return counts;
}
