import { roundTo } from '../../base/numbers';
import { settleWithin } from '../../base/settle-within';
import { IMAGE_WAIT } from '../../core/render/decoded-images';
import { buildElement } from '../../shell/ui/build-element';
import { type PrintJob, pageName } from './build-print-root';
import './print.css';

/**
 * How long pages are kept if the browser doesn't report the end of printing. Phones return at once and read
 * the pages while their print dialog is open.
 */
const PATIENCE = 10 * 60_000;

let endEarlierJob: (() => void) | undefined;

/** Prints a job. Resolves when the browser has finished, and removes the pages. */
export async function sendToPrinter({ root, sheets, urls }: PrintJob): Promise<void> {
  endEarlierJob?.();
  const sizes = paperSizes(sheets.map(({ page }) => page));
  for (const [i, { w, h }] of sizes.entries())
    Object.assign((root.children[i] as HTMLElement).style, { width: `${w}pt`, height: `${h}pt` });
  const style = buildElement('style', { id: 'io-print-page-style' }, printPageCss(sizes));
  const listening = new AbortController();
  const ended = new Promise<void>(resolve => {
    const end = (endEarlierJob = () => {
      endEarlierJob = undefined;
      listening.abort();
      clearTimeout(timer);
      root.remove();
      style.remove();
      document.body.classList.remove('io-printing');
      urls.forEach(URL.revokeObjectURL);
      resolve();
    });
    const timer = setTimeout(end, PATIENCE);
  });
  const end = endEarlierJob!;
  document.head.append(style);
  document.body.append(root);
  document.body.classList.add('io-printing');
  await document.fonts.ready.catch(() => {});
  const pictures = [...new Set(pictureAddresses(root))];
  const isOfWeb = (address: string) => /^https?:/i.test(address);
  // All other images are local, so they need no timeout.
  await settleWithin(pictures.filter(isOfWeb).map(loaded), IMAGE_WAIT);
  await Promise.all(pictures.filter(address => !isOfWeb(address)).map(loaded));
  await new Promise(requestAnimationFrame);
  if (globalThis.FabrioHost) {
    try {
      await TessaryNative?.print();
    } finally {
      end();
    }
    return;
  }
  window.addEventListener('afterprint', end, { signal: listening.signal });
  try {
    window.print();
  } catch {
    end();
  }
  await ended;
}

interface Size {
  w: number;
  h: number;
}

/**
 * Returns the paper size of each page. Firefox uses the first size for all pages, so there all pages get the
 * largest size.
 */
function paperSizes(pages: readonly Size[]): readonly Size[] {
  if (!CSS.supports('-moz-appearance', 'none')) return pages;
  const room = { w: Math.max(...pages.map(({ w }) => w)), h: Math.max(...pages.map(({ h }) => h)) };
  return pages.map(() => room);
}

/** Returns CSS that gives every sheet its own page size. */
function printPageCss(pages: readonly Size[]): string {
  const size = ({ w, h }: Size) => `size: ${roundTo(w, 3)}pt ${roundTo(h, 3)}pt; margin: 0;`;
  const rules = pages.map((page, i) => `@page ${pageName(i)} { ${size(page)} }`);
  return [...pages.slice(0, 1).map(page => `@page { ${size(page)} }`), ...rules].join('\n');
}

function pictureAddresses(root: HTMLElement): string[] {
  return [...root.querySelectorAll('image')]
    .map(image => image.href.baseVal)
    .filter(href => !!href && !href.startsWith('#'));
}

/** Resolves when an image is loaded or has failed to load. */
function loaded(address: string): Promise<void> {
  return new Promise(resolve => {
    const picture = new Image();
    picture.onload = picture.onerror = () => resolve();
    picture.src = address;
  });
}
