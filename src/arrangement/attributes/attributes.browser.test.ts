/*
 * Tests attributes mostly through the opened panel: clicks and typed text change a document, and
 * the tests read back its nodes and the buttons' states. Before each test, a new app gets a
 * drawing with two squares, a ring and a text, with the first square selected. Checks that follow
 * a selection change wait for the panel to catch up, while those after a click don't, since the
 * handlers update at once. The last two tests bypass the controls and check the SVG output.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp } from '../../../test/fixtures/open-app';
import { createCompound, createGroup, createText } from '../../core/document/create-node';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { reverseAnchors } from '../../core/geometry/curves';
import { generateAppearance } from '../../core/live/generate-appearance';
import { svgDocument } from '../../io/svg/writer/svg-document';
import type { App } from '../../shell/app/app';
import { pathDirection } from './attributes';
import { attributesSvgWriter } from './attributes-output';
import { installAttributes } from './install';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(installAttributes);
  // Reversing the anchors makes the inner part run against the outer one, so the ring starts with
  // mixed directions.
  const back = rectPath('in', 20, 20, 10, 10);
  editor = app.addDocument(
    drawing(
      rectPath('a', 0, 0, 50, 50, { name: 'Star', opacity: 0.5 }),
      rectPath('b', 60, 0, 50, 50),
      [
        createCompound([], {}, { id: 'ring' }),
        rectPath('out', 0, 0, 50, 50),
        { ...back, anchors: reverseAnchors(back.anchors) },
      ],
      createText('Hi', 0, 200, { id: 'text' }),
    ),
  );
  editor.select(['a']);
  app.openPanel('attributes');
  // The panel's code comes from a dynamic import, so its controls aren't there yet when
  // `openPanel` returns.
  await vi.waitFor(() => expect(panel().querySelector('textarea')).toBeTruthy());
});

afterEach(() => app.destroy());

const panel = () => app.root.querySelector<HTMLElement>('.panel-attributes')!;
const button = (label: string) => panel().querySelector<HTMLButtonElement>(`[aria-label="${label}"]`)!;
const isPressed = (label: string) => button(label).getAttribute('aria-pressed') === 'true';
const get = (id: string) => editor.doc.get(id) as Node;

it('gives a plain path gaps by making it a compound path of the same name, look and id', () => {
  button('Use Even-Odd Fill Rule').click();
  const { children } = get('a');
  expect(get('a')).toMatchObject({ type: 'compound', fillRule: 'evenodd', name: 'Star', opacity: 0.5 });
  // The new compound path has the old path as its single member, and the selection still holds the
  // same id.
  expect([children!.length, get(children![0]).type, [...editor.selection]]).toEqual([1, 'path', ['a']]);
  expect(isPressed('Use Even-Odd Fill Rule')).toBe(true);
  // A single undo brings the path back, so the conversion must stay within one transaction.
  editor.doc.undo();
  expect(get('a')).toMatchObject({ type: 'path', name: 'Star' });
});

it('has all parts of a compound path run one way', async () => {
  editor.select(['ring']);
  await vi.waitFor(() => expect(isPressed('Clockwise Path Direction')).toBe(false));
  expect(isPressed('Counterclockwise Path Direction')).toBe(false);
  const before = get('out');
  button('Clockwise Path Direction').click();
  const parts = editor.doc.children('ring');
  expect(parts.map(pathDirection)).toEqual(['cw', 'cw']);
  // Checks for the same object and not just an equal one: the outer part ran clockwise already and
  // must be left alone.
  expect(get('out')).toBe(before);
  expect(isPressed('Clockwise Path Direction')).toBe(true);
});

it('keeps notes with the objects for which they were typed', () => {
  const notes = panel().querySelector('textarea')!;
  // Focusing records `a` as the target. The selection then moves to `b` before `change`, as when a
  // user clicks another object. Setting `value` from a script doesn't make the browser fire
  // `change`, so the test dispatches it.
  notes.focus();
  notes.value = 'For Ann';
  editor.select(['b']);
  notes.dispatchEvent(new Event('change'));
  notes.blur();
  expect([get('a').notes, get('b').notes]).toEqual(['For Ann', undefined]);
});

it('shows the middle of what is selected, and removes what is the default', () => {
  button('Show Center').click();
  expect(get('a').showCenter).toBe(true);
  editor.select(['a', 'b']);
  button('Show Center').click();
  expect([get('a').showCenter, get('b').showCenter]).toEqual([true, true]);
  button("Don't Show Center").click();
  // `false` is the default, so the field is cleared instead of being stored as `false`.
  expect(get('a').showCenter).toBeUndefined();
});

it('lets a line overprint that was added around a group, such as a contour for a plotter', async () => {
  // The second checkbox is Overprint Stroke. It starts disabled because `a` has no stroke.
  const box = () => panel().querySelectorAll<HTMLInputElement>('input[type=checkbox]')[1];
  expect(box().disabled).toBe(true);
  const stroke = { type: 'solid', color: '#ff00ff' } as const;
  editor.doc.transact('Contour', () => {
    const group = createGroup([], {
      id: 'sticker',
      appearance: [{ type: 'contents' }, { type: 'stroke', stroke }],
    });
    editor.doc.insert(group, 'layer');
    editor.doc.move('a', 'sticker');
  });
  editor.select(['sticker']);
  await vi.waitFor(() => expect(box().disabled).toBe(false));
  box().click();
  // The contour is an appearance item of the group and not a child, so the test looks for it among
  // the generated nodes.
  const { extra } = generateAppearance(editor.doc, get('sticker'));
  const drawn = [...extra!.values()].filter(({ type }) => type === 'path');
  expect(drawn).toMatchObject([{ stroke, overprintStroke: true }]);
});

it('writes notes, inks and links into SVG files, but no unknown addresses', () => {
  const { doc } = editor;
  doc.transact('Attributes', () => {
    doc.update('a', {
      notes: 'a "b" <c>',
      overprintFill: true,
      url: 'https://example.org/?a&b',
      imageMap: 'rect',
    });
    // Written directly to the document. The export must drop the link but still draw the square.
    doc.update('b', { url: 'javascript:alert(1)', imageMap: 'none' });
  });
  const svg = (minify: boolean) =>
    svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 }, minify, ids: ['a', 'b'] });
  // The link wraps the path, and the attributes come right after the tag name, before those that
  // the path already had. `&`, quotes and angle brackets must be escaped.
  expect(svg(false)).toContain(
    '<a href="https://example.org/?a&amp;b">\n  <path data-overprint-fill="true" data-notes="a &quot;b&quot; &lt;c&gt;" data-image-map="rect" ',
  );
  expect(svg(true)).not.toContain('data-notes');
  expect(svg(false)).not.toContain('javascript');
});

it('says once what the element of a brushed line says already, or else no program could open the file', () => {
  const line = rectPath('line', 0, 0, 9, 9, { overprintStroke: true, notes: 'Ink' });
  // The line adds stroke overprint and notes, but the artwork already has `data-overprint-stroke`,
  // so just `data-notes` is inserted. XML forbids an attribute to occur twice in a tag.
  const artwork = '<path data-overprint-fill="true" data-overprint-stroke="true" d="M 0 0 H 9"/>';
  expect(attributesSvgWriter(line, artwork, { nl: '', depth: 0, minify: false })).toBe(
    artwork.replace('<path', '<path data-notes="Ink"'),
  );
});
