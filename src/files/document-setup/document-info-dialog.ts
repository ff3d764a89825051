/*
 * Collects facts about the active document and shows them in a dialog of titled groups. Most of
 * them are ready at once from the document and its statistics. The compressed file size is not,
 * since the document must be serialized for it, so the dialog opens with a placeholder that is
 * replaced once the result arrives.
 */
import { formatBytes } from '../../base/format-bytes';
import { formatLength, UNITS } from '../../core/document/units';
import type { FileBinding } from '../../core/editor/editor-types';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { factSheet } from '../../shell/ui/fact-sheet';

import { normalizeBleed } from '../format/bleed';
import { serializeDocument } from '../format/write-document';
import { documentStats } from './document-stats';

/** Shows statistics about a document. Resolves when the dialog closes. */
export async function documentInfoDialog(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const { doc, name, file } = editor;
  const { root } = doc;
  const { counts, anchors, fonts, images, imageBytes, swatches } = documentStats(doc);
  // An unknown unit falls back to points, because both `formatLength` and the label below need an
  // entry in `UNITS`. `hasOwn` keeps inherited names such as `toString` from passing.
  const unit = Object.hasOwn(UNITS, root.units) ? root.units : 'pt';
  const length = (points: number) => formatLength(points, unit);
  const { top, bottom, left, right } = normalizeBleed(root.bleed);
  // Stays in the sheet as a live element, so its text can change after the dialog has opened.
  const size = buildElement('span', { role: 'status' }, 'Calculating...');
  const body = factSheet('Document information', [
    {
      title: 'Document',
      rows: [
        ['Name', name],
        ['Location', locationOf(app, file)],
        ['Units', UNITS[unit].label],
        ['Color Mode', root.colorMode === 'CMYK' ? 'CMYK Color' : 'RGB Color'],
        ['Raster Effects', `${root.rasterResolution || 72} ppi`],
        ['Bleed', [top, bottom, left, right].map(length).join(', ')],
        ['Unsaved Changes', doc.dirty ? 'Yes' : 'No'],
        ['File Size', size],
      ],
    },
    {
      title: 'Artboards',
      items: doc.artboards.map(({ name: board, w, h }, i) => {
        return `${i + 1}. ${board || 'Artboard'}: ${length(w)} x ${length(h)}`;
      }),
    },
    {
      title: 'Objects',
      rows: [
        ['Layers', counts.layer],
        ['Paths', counts.path],
        ['Compound Paths', counts.compound],
        ['Groups', counts.group],
        ['Clip Groups', counts.clip],
        ['Type Objects', counts.text],
        ['Images', counts.image],
        ['Anchor Points', anchors],
        ['Hidden', counts.hidden],
        ['Locked', counts.locked],
      ],
    },
    { title: 'Fonts', items: fonts },
    {
      title: 'Embedded Images and Swatches',
      rows: [
        ['Embedded Images', images ? `${images} (${formatBytes(imageBytes)})` : 0],
        ['Swatches', swatches],
      ],
    },
  ]);
  // Not awaited yet, or the size would be calculated only after the user had closed the dialog.
  const closed = showDialog({
    title: 'Document Info',
    className: 'wide',
    body,
    buttons: [{ label: 'Close', primary: true }],
  });
  // Both outcomes are handled here, so a failure shows as Unknown and doesn't become an unhandled
  // rejection. If the dialog closes first, only the text of a detached element changes.
  void serializeDocument(doc).then(
    ({ length: bytes }) => size.replaceChildren(`${formatBytes(bytes)} (compressed)`),
    () => size.replaceChildren('Unknown'),
  );
  await closed;
}

function locationOf({ cirrane }: App, file: FileBinding | null): string {
  // A document without a file gives undefined here, which the first case catches. Kinds that
  // aren't listed count as imported.
  switch (file?.kind) {
    case undefined:
      return 'Not saved yet';
    case 'cirrane':
      return cirrane?.placeOf?.(file.path!) ?? file.path!;
    case 'local':
      return 'This computer';
    case 'download':
      return 'Downloaded to this computer';
    case 'shared':
      return 'Shared, no file of your own';
    default:
      return 'Imported, not saved yet';
  }
}
