/*
 * Shows a form with the metadata of the active document and writes the changes back in one
 * transaction. `textsOf` turns the stored record into one text per field, and `normalizeFileInfo`
 * turns such texts into a record again. The document may change while the form is open, so its
 * metadata is read a second time before saving.
 */
import { changedMembers } from '../../base/changed-members';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { type FileInfo, type FileInfoKey, normalizeFileInfo } from './file-info';

type Values = Record<FileInfoKey, string>;

/**
 * Three stars give the value "3" with the label "★★★☆☆ (3)".
 */
const RATINGS = [1, 2, 3, 4, 5].map(stars => ({
  value: String(stars),
  label: `${'★'.repeat(stars)}${'☆'.repeat(5 - stars)} (${stars})`,
}));

const FILE_INFO_FIELDS: readonly (FormField<Values> & { key: FileInfoKey })[] = [
  { key: 'title', label: 'Document Title' },
  { key: 'author', label: 'Author', help: 'Separate several authors with semicolons.' },
  { key: 'authorTitle', label: 'Author Title' },
  { key: 'description', label: 'Description', type: 'textarea', rows: 3 },
  { key: 'rating', label: 'Rating', type: 'select', options: [{ value: '', label: 'None' }, ...RATINGS] },
  { key: 'descriptionWriter', label: 'Description Writer' },
  {
    key: 'keywords',
    label: 'Keywords',
    type: 'textarea',
    rows: 2,
    help: 'Separate keywords with commas or semicolons.',
  },
  {
    key: 'copyrightStatus',
    label: 'Copyright Status',
    type: 'select',
    options: [
      { value: 'unknown', label: 'Unknown' },
      { value: 'copyrighted', label: 'Copyrighted' },
      { value: 'public', label: 'Public Domain' },
    ],
  },
  { key: 'copyright', label: 'Copyright Notice', type: 'textarea', rows: 2 },
  { key: 'copyrightUrl', label: 'Copyright Info URL' },
];

/** Edits the metadata of the active document: title, author, copyright, and so on. */
export async function openFileInfo(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const { doc, name } = editor;
  const { info = {} } = doc.root;
  const shown = textsOf(info);
  const values = await app.dialogs.form<Values>({
    title: `File Info: ${name}`,
    description: descriptionOf(info),
    fields: FILE_INFO_FIELDS.map(field => ({ ...field, value: shown[field.key] })),
  });
  if (!values) return;
  // Only fields that differ from what was shown override the current metadata. If the title
  // changed elsewhere meanwhile and the user edited just the author, the new title stays.
  const texts = { ...textsOf(doc.root.info), ...changedMembers(shown, values) };
  doc.transact('File Info', () => doc.updateRoot({ info: normalizeFileInfo(texts, doc.root.info) }));
}

function textsOf(info: FileInfo = {}): Values {
  const textOf = (key: FileInfoKey) => [info[key] ?? (key === 'copyrightStatus' ? 'unknown' : '')].flat();
  return Object.fromEntries(FILE_INFO_FIELDS.map(({ key }) => [key, textOf(key).join('; ')])) as Values;
}

function descriptionOf({ created, modified }: FileInfo): string {
  // A creation time of 0 counts as missing too.
  if (!created) return 'Saved with the document and written to exported SVG and PDF files.';
  const at = (time: number) => new Date(time).toLocaleString();
  return `Created ${at(created)}${modified ? `, last changed ${at(modified)}` : ''}.`;
}
