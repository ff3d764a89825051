export interface SampleScript {
  id: string;
  /** The name in the menu. */
  name: string;
  source: string;
}

/** The scripts that come with the program, as examples. */
export const SAMPLE_SCRIPTS: readonly SampleScript[] = [
  {
    id: 'export-artboards-svg',
    name: 'Export Artboards as SVG',
    source: `const { artboards } = tq.doc;
if (!artboards.length) return 'No artboards.';
for (const [i, { name }] of artboards.entries()) {
  const svg = await tq.exportSVG({ artboard: i });
  const file = (name || 'Artboard ' + (i + 1)).replace(/[\\\\/:*?"<>|]+/g, '-');
  await tq.download(file + '.svg', svg, 'image/svg+xml');
}
return 'Exported ' + artboards.length + (artboards.length === 1 ? ' artboard.' : ' artboards.');`,
  },
  {
    id: 'random-fills',
    name: 'Randomize Fill Colors',
    source: `const objects = (await tq.selection()).filter(o => o.fill !== undefined && o.type !== 'group');
if (!objects.length) return 'Select objects to recolor.';
const hex = (h, s, l) => {
  const channel = n => {
    const k = (n + h / 30) % 12;
    const value = l - s * Math.min(l, 1 - l) * Math.max(-1, Math.min(k - 3, 9 - k, 1));
    return Math.round(255 * value).toString(16).padStart(2, '0');
  };
  return '#' + channel(0) + channel(8) + channel(4);
};
const between = (a, b) => a + Math.random() * (b - a);
for (const { id } of objects) {
  const color = hex(between(0, 360), between(0.55, 0.85), between(0.45, 0.65));
  await tq.update(id, { fill: { type: 'solid', color } });
}
return 'Recolored ' + objects.length + (objects.length === 1 ? ' object.' : ' objects.');`,
  },
  {
    id: 'number-objects',
    name: 'Number Selected Objects',
    source: `const objects = await tq.selection();
if (!objects.length) return 'Select objects to number.';
const answer = await tq.prompt('Start at', '1');
const first = Number(answer);
if (answer == null || Number.isNaN(first)) return;
for (const [i, { bounds }] of objects.entries()) {
  const { x, y } = bounds ?? { x: 0, y: 0 };
  await tq.create({ type: 'text', text: String(first + i), x, y: y - 4, char: { fontSize: 12 } });
}
return 'Numbered ' + objects.length + (objects.length === 1 ? ' object.' : ' objects.');`,
  },
  {
    id: 'rename-by-order',
    name: 'Rename Selected Objects',
    source: `const objects = await tq.selection();
if (!objects.length) return 'Select objects to rename.';
const name = await tq.prompt('Name', 'Item');
if (name == null) return;
for (const [i, { id }] of objects.entries()) await tq.update(id, { name: name + ' ' + (i + 1) });
return 'Renamed ' + objects.length + (objects.length === 1 ? ' object.' : ' objects.');`,
  },
];
