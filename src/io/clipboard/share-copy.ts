import { loadOnce } from '../../base/load-once';
import { clipboardStore, copiedWords } from '../../editing/operations/clipboard-hooks';
import type { App } from '../../shell/app/app';
import { copyText } from '../../shell/ui/copy-text';
import { hasLargePictures } from './large-pictures';

const writer = loadOnce(() => import('./clipboard-svg'));

/**
 * Writes the last copy to the system clipboard as SVG. Browsers support different types, so several ways are
 * tried. Failures are ignored, since the program has its own clipboard.
 */
export async function shareCopy(app: App): Promise<void> {
  const { data } = clipboardStore;
  const doc = app.editor?.doc;
  clipboardStore.isAhead = !!data;
  if (!data || !doc) return;
  // Write before the SVG is ready, while the browser still counts this as a user action.
  const svg = writer().then(async ({ clipboardSVG }) => {
    const text = await clipboardSVG(doc, data);
    if (!text) throw new Error('Nothing to see in this copy');
    return text;
  });
  svg.catch(() => {});
  const words = copiedWords(data);
  const plain = words ? Promise.resolve(words) : svg;
  // A map may have ten megabytes, so the text is converted to bytes once for both types.
  const drawn = svg.then(text => new Blob([text]));
  drawn.catch(() => {});
  const written = words ? Promise.resolve(new Blob([words])) : drawn;
  const part = (type: string) => ({
    [type]: (type === SVG ? drawn : written).then(blob => blob.slice(0, blob.size, type)),
  });
  const ways: (() => Promise<void> | undefined)[] = [
    () =>
      ClipboardItem.supports?.(SVG) && !hasLargePictures(data)
        ? navigator.clipboard.write([new ClipboardItem({ ...part('text/plain'), ...part(SVG) })])
        : undefined,
    () => navigator.clipboard.write([new ClipboardItem(part('text/plain'))]),
    async () => copyText(await plain),
  ];
  for (const way of ways) {
    try {
      const answer = way();
      if (!answer) continue;
      await answer;
      if (clipboardStore.data === data) clipboardStore.isAhead = false;
      return;
    } catch {
      // Try the next way, which needs less support.
    }
  }
}

const SVG = 'image/svg+xml';
