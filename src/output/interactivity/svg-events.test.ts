import { afterAll, beforeAll, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { AppearanceItem } from '../../core/document/node';
import { svgDocument } from '../../io/svg/writer/svg-document';
import type { App } from '../../shell/app/app';
import { installSvgInteractivity } from './install';
import { setEvent } from './svg-events';

const undos: (() => void)[] = [];

beforeAll(() => {
  const app = { registerPanel() {}, own: (...given: (() => void)[]) => undos.push(...given) };
  installSvgInteractivity(app as unknown as App);
});
afterAll(() => {
  for (const undo of undos) undo();
});

const rect = { x: 0, y: 0, w: 600, h: 400 };
const file = (doc: Document) => svgDocument(doc, { rect, isFile: true });
const warningsOf = (doc: Document) => {
  const warnings: string[] = [];
  svgDocument(doc, { rect, isFile: true, onWarning: sentence => warnings.push(sentence) });
  return warnings.join();
};

test('exported files have the handlers in their order, and nothing else that is written has any', () => {
  const doc = drawing(rectPath('a', 0, 0, 9, 9));
  setEvent(doc, 'a', 'onload', 'x');
  setEvent(doc, 'a', 'onclick', 'if (a < 1 && "b")\n  go()');
  expect(file(doc)).toContain(' onclick="if (a &lt; 1 &amp;&amp; &quot;b&quot;)&#10;  go()" onload="x"');
  doc.transact('', () => doc.updateRoot({ svgScripts: ['a.js', 'b.js?c&d'], svgScript: 'a[b[0]]>1' }));
  const scripts =
    '<script href="a.js"></script><script href="b.js?c&amp;d"></script>' +
    '<script><![CDATA[\na[b[0]]]]><![CDATA[>1\n]]></script>';
  expect(file(doc)).toContain(scripts);
  expect(svgDocument(doc, { rect })).not.toMatch(/onclick|onload|script/);
  expect(warningsOf(doc)).toMatch(/runs scripts/);
  doc.transact('', () => doc.updateRoot({ svgScripts: undefined, svgScript: undefined }));
  expect(warningsOf(doc)).toMatch(/runs scripts/);
  setEvent(doc, 'a', 'onload', '');
  setEvent(doc, 'a', 'onclick', '');
  expect(doc.get('a')!.svgEvents).toBeUndefined();
  expect(warningsOf(doc)).toBe('');
});

test('an object that becomes several elements reacts once', () => {
  const paint = (color: string) => ({ type: 'solid', color }) as const;
  const appearance = [
    { type: 'fill', fill: paint('#ff0000') },
    { type: 'stroke', stroke: paint('#00ff00'), strokeWidth: 9 },
    { type: 'stroke', stroke: paint('#0000ff'), strokeWidth: 3 },
  ] as AppearanceItem[];
  const effects = [{ type: 'dropShadow', x: 3, y: 3, blur: 2, opacity: 1 }];
  const svgEvents = { onclick: 'go()' };
  const doc = drawing(
    rectPath('a', 0, 0, 50, 50, { appearance, svgEvents }),
    rectPath('b', 90, 0, 50, 50, { effects, opacity: 0.5, svgEvents }),
    [createGroup(['d'], { id: 'c', svgEvents }), rectPath('d', 0, 90, 50, 50)],
  );
  expect(file(doc).match(/onclick/g)).toHaveLength(3);
});

test('what strangers put into these fields is no markup', () => {
  const svgEvents = {
    onclick: 5,
    'onload="x" onclick': 'y',
    constructor: 'z',
    onfocusin: '"><script>',
  } as never;
  const doc = drawing(rectPath('a', 0, 0, 9, 9, { svgEvents }));
  doc.nodes.set('root', { ...doc.root, svgScripts: [7, {}, ''], svgScript: {} } as never);
  expect(file(doc)).toContain(' onfocusin="&quot;>&lt;script>"');
  expect(file(doc)).not.toMatch(/onclick|onload|constructor|<script/);
});
