import { it } from 'vitest';
import { createPath, createText } from '../src/core/document/create-node';
import type { TextNode } from '../src/core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../src/core/document/node-defaults';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { loadFontFace, whenFontsIdle } from '../src/engines/type/fonts/load-fonts';
import { TextEngineHooks } from '../src/engines/type/layout/hooks';
import { loadHyphenationPatterns } from '../src/engines/type/layout/hyphenate';
import { layoutText } from '../src/engines/type/layout/layout';
import { replaceText } from '../src/engines/type/layout/restyle-text';
import { installType } from '../src/type/install';
import type { TypeTool } from '../src/type/tools/type-tool';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { medianTime, onThisMachine, report } from './measure';

const SENTENCES = [
  'The compositor stands before his case and sets one letter after the other into the stick.',
  'When the line is full, he parts its words with thin and thick spaces until it is exactly as long as the measure.',
  'Every hyphenation, every awkward interval disturbs the evenness of the page.',
  'Nobody notices good typography; everybody is wearied by the other kind.',
];

/** Creates 100 different paragraphs of about 500 characters. */
function storyText(): string {
  return Array.from({ length: 100 }, (_, p) =>
    Array.from({ length: 6 }, (_, s) => `${p * 7 + s} ${SENTENCES[(p * 5 + s * 3) % 4]}`).join(' '),
  ).join('\n');
}

/** Creates three linked frames that are large enough for the whole story. */
function threadOf(text: string): TextNode[] {
  const frame = (id: string, story: string, links: Partial<TextNode>) =>
    createText(story, 0, 0, {
      id,
      kind: 'area',
      width: 400,
      height: 4300,
      char: { ...CHAR_DEFAULTS },
      para: { ...TEXT_PARA_DEFAULTS, align: 'justify', hyphenate: true },
      ...links,
    });
  return [
    frame('a', text, { threadNext: 'b' }),
    frame('b', '', { threadPrev: 'a', threadNext: 'c' }),
    frame('c', '', { threadPrev: 'b' }),
  ];
}

it('sets a long story', async () => {
  await loadFontFace('Inter');
  await whenFontsIdle();
  await loadHyphenationPatterns('en-US');
  const text = storyText();
  let frames = threadOf(text);
  TextEngineHooks.story = () => frames;
  const setAll = () => frames.map(frame => layoutText(frame).lines.length);

  const whole = await medianTime(() => {
    frames = threadOf(text);
    setAll();
  });
  const middle = text.length >> 1;
  const keyPress = await medianTime(() => {
    const [head, ...rest] = frames;
    frames = [{ ...head, ...replaceText(head, middle, middle, 'x') }, ...rest];
    setAll();
  });
  const lookups = await medianTime(() => {
    for (let i = 0; i < 1000; i++) setAll();
  });
  report(`A story of ${text.length} characters on ${setAll().join(' + ')} lines in three frames`, [
    { name: 'a key press in its middle, against setting it all', ms: keyPress, baseline: whole, bound: 0.2 },
    { name: 'asking again 1,000 times, against setting it all', ms: lookups, baseline: whole, bound: 0.2 },
  ]);
});

it('types in a long text', async () => {
  const text = storyText().replaceAll('\n', ' ').slice(0, 10_000);
  const para = { ...TEXT_PARA_DEFAULTS, align: 'justify', hyphenate: true } as const;
  const char = { ...CHAR_DEFAULTS, fontSize: 8 };
  const node = createText(text, 10, 10, { id: 'text', kind: 'area', width: 800, height: 600, char, para });
  const hand = await startHand(drawing(node));
  installType(hand.app);
  hand.app.setTool('type');
  const session = (hand.app.tool as TypeTool).editText('text')!;
  session.setSelection(5000, 5000);
  await hand.app.textFontsReady?.();
  const canvas = hand.app.views.get(hand.editor)!;
  const times: number[] = [];
  for (let i = 0; i < 60; i++) {
    await new Promise(resolve => requestAnimationFrame(resolve));
    const start = performance.now();
    session.insert('etaoin '[i % 7]);
    canvas.renderNow();
    times.push(performance.now() - start);
  }
  hand.close();
  const [best, median] = [0, 30].map(k => times.sort((a, b) => a - b)[k]);
  report(
    'A key press in one paragraph of 10,000 characters, until its frame is drawn, against a display frame',
    [
      { name: 'the fastest', ms: best, baseline: onThisMachine(16.7), bound: 1 },
      { name: 'the median', ms: median, baseline: onThisMachine(16.7) },
    ],
  );
});

it('moves an object through a column that flows around it', async () => {
  const text = storyText().slice(0, 5000);
  const para = { ...TEXT_PARA_DEFAULTS, align: 'justify', hyphenate: true } as const;
  const char = { ...CHAR_DEFAULTS, fontSize: 8 };
  const column = createText(text, 10, 10, { id: 'text', kind: 'area', width: 250, height: 900, char, para });
  const wrap = { offset: 6, invert: false };
  const circle = createPath(ellipseAnchors(80, 0, 90, 90), true, {}, { id: 'circle', textWrap: wrap });
  const hand = await startHand(drawing(column, circle), installType);
  await loadHyphenationPatterns('en-US');
  const canvas = hand.app.views.get(hand.editor)!;
  const times: number[] = [];
  hand.editor.select(['circle']);
  hand.press([125, 45]);
  for (let i = 1; i <= 60; i++) {
    await new Promise(resolve => requestAnimationFrame(resolve));
    const start = performance.now();
    hand.move([125 + (i % 7), 45 + 8 * i]);
    canvas.renderNow();
    times.push(performance.now() - start);
  }
  hand.release([125, 525]);
  hand.close();
  const [best, median] = [0, 30].map(k => times.sort((a, b) => a - b)[k]);
  report('A move of an object through a column of 5,000 characters, shown, against two display frames', [
    { name: 'the fastest', ms: best, baseline: onThisMachine(33.3), bound: 1 },
    { name: 'the median', ms: median, baseline: onThisMachine(33.3), bound: 1 },
  ]);
});

it('types and moves a photo in a magazine', async () => {
  const para = { ...TEXT_PARA_DEFAULTS, align: 'justify', hyphenate: true } as const;
  const char = { ...CHAR_DEFAULTS, fontSize: 8 };
  const pages = 60;
  const text = Array.from({ length: 6 }, (_, i) => storyText().replaceAll(/\d+/g, n => `${n}${i}`)).join(
    '\n',
  );
  const frames = Array.from({ length: pages }, (_, i) =>
    createText(i ? '' : text, (i % 10) * 600, Math.floor(i / 10) * 800, {
      id: `page${i}`,
      kind: 'area',
      width: 520,
      height: 720,
      areaOptions: { columns: 3 },
      char,
      para,
      ...(i && { threadPrev: `page${i - 1}` }),
      ...(i < pages - 1 && { threadNext: `page${i + 1}` }),
    }),
  );
  const photos = frames.map(({ x, y }, i) =>
    createPath(
      ellipseAnchors(x + 200, y + 300, 160, 100),
      true,
      {},
      { id: `photo${i}`, textWrap: { offset: 6, invert: false } },
    ),
  );
  const hand = await startHand(drawing(...frames, ...photos), installType);
  const { app, editor } = hand;
  await loadHyphenationPatterns('en-US');
  await app.textFontsReady?.();
  const canvas = app.views.get(editor)!;
  editor.view.fit({ x: 0, y: 0, w: 520, h: 720 });
  const shown = async (change: (n: number) => void): Promise<[best: number, median: number]> => {
    const times: number[] = [];
    for (let n = 0; n < 40; n++) {
      await new Promise(resolve => requestAnimationFrame(resolve));
      const start = performance.now();
      change(n);
      canvas.renderNow();
      times.push(performance.now() - start);
    }
    times.sort((a, b) => a - b);
    return [times[0], times[20]];
  };
  const moved = await shown(n =>
    editor.doc.transact('Move', () =>
      editor.doc.update('photo0', { anchors: ellipseAnchors(200 + 3 * n, 300, 160, 100) }),
    ),
  );
  app.setTool('type');
  const session = (app.tool as TypeTool).editText('page0')!;
  session.setSelection(3000, 3000);
  const typed = await shown(n => session.insert('etaoin '[n % 7]));
  hand.close();
  report(
    `A story of ${text.length} characters on ${pages} pages, the first one in sight, against two display frames`,
    [
      { name: 'a key press, the fastest', ms: typed[0], baseline: onThisMachine(33.3), bound: 1 },
      { name: 'the median', ms: typed[1], baseline: onThisMachine(33.3) },
      {
        name: 'a move of a photo in its text, the fastest',
        ms: moved[0],
        baseline: onThisMachine(33.3),
        bound: 1,
      },
      { name: 'the median', ms: moved[1], baseline: onThisMachine(33.3) },
    ],
  );
});
