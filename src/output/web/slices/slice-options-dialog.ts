/*
 * Lets the user edit the settings of one slice in a form and stores the answer in a single
 * transaction. The controls are filled from the slice, and the chosen type decides which group of
 * rows is visible. One read function gathers the values, both for the initial state and for the
 * answer. Nothing is written to the document until the dialog returns values.
 */
import type { Editor } from '../../../core/editor/editor';
import { isHexColor } from '../../../engines/paint/color';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { askEntries, formKit } from '../../../shell/ui/form-kit';
import { answerFields, oneOf } from '../../../shell/ui/recorded-answer';
import { colorChoice } from '../color-choice';
import { sliceTable } from './slice-table';
import { type SlicePatch, sliceById, sliceDefaultName, sliceNumber, updateSlices } from './slices';

const SLICE_TYPES = [
  { value: 'image', label: 'Image' },
  { value: 'noImage', label: 'No Image' },
  { value: 'html', label: 'HTML Text' },
];
const SLICE_TARGETS = ['_blank', '_self', '_parent', '_top'];

export async function sliceOptionsDialog(app: App, editor: Editor, id: string): Promise<void> {
  const { doc } = editor;
  const slice = sliceById(doc, id);
  if (!slice) return;
  // The number comes from the slice's row in the table and falls back to 1 if it has no row there.
  const number = sliceTable(editor).find(row => row.id === id)?.number ?? 1;
  // The HTML type is offered only for a slice linked to a text object. Other slices get the first
  // two entries, so the order of SLICE_TYPES matters.
  const isText = slice.kind === 'object' && doc.get(slice.node)?.type === 'text';
  const type = formKit.select(isText ? SLICE_TYPES : SLICE_TYPES.slice(0, 2), slice.type);
  // Missing settings become an empty field through the default value. The attributes are spread
  // last, so the URL field can replace the type "text" with "url".
  const text = (value = '', attributes = {}) =>
    buildElement('input', { type: 'text', value, autocomplete: 'off', spellcheck: 'false', ...attributes });
  const defaultName = sliceDefaultName(editor.name, number);
  // An unnamed slice shows its default name, which read turns back into an empty one if it is left
  // unchanged.
  const name = text(slice.name || defaultName);
  const url = text(slice.url, { type: 'url', placeholder: 'https://' });
  // A datalist suggests the usual targets but still accepts other text, such as the name of a
  // frame. It must be part of the dialog's body, since the input finds it by its id.
  const targets = buildElement(
    'datalist#slice-targets',
    SLICE_TARGETS.map(value => buildElement('option', { value })),
  );
  const target = text(slice.target, { list: targets.id });
  const message = text(slice.message);
  const alt = text(slice.alt);
  const html = buildElement('textarea', { rows: 3, value: slice.html ?? '' });
  const align = formKit.select(
    [
      { value: 'left', label: 'Left' },
      { value: 'center', label: 'Center' },
      { value: 'right', label: 'Right' },
    ],
    slice.align ?? 'left',
  );
  const valign = formKit.select(
    [
      { value: 'top', label: 'Top' },
      { value: 'middle', label: 'Middle' },
      { value: 'bottom', label: 'Bottom' },
    ],
    slice.valign ?? 'top',
  );
  const background = colorChoice({ label: 'Background', colorLabel: 'Background color', value: slice.bg });

  const ofImage = [
    formKit.row('Name', name),
    formKit.row('URL', url),
    formKit.row('Target', target),
    formKit.row('Message', message),
    formKit.row('Alt', alt),
  ];
  const ofText = [
    formKit.row('Text displayed in cell', html),
    formKit.row('Horizontal', align),
    formKit.row('Vertical', valign),
  ];
  const refresh = () => {
    // An image shows the first group and "No Image" the second. HTML text hides both, leaving the
    // type and the background.
    for (const row of ofImage) row.hidden = type.value !== 'image';
    for (const row of ofText) row.hidden = type.value !== 'noImage';
  };
  // Called once by hand, because filling in the select fires no change event and both groups would
  // start out visible.
  refresh();
  type.addEventListener('change', refresh);

  // Hidden rows are read too, so switching the type doesn't discard what was entered for the other
  // one. Short fields are trimmed, while the message, alternative text and cell text keep their
  // spaces.
  const read = () => ({
    type: type.value,
    // The default name isn't stored, since the slice number in it can change.
    name: name.value.trim() === defaultName ? '' : name.value.trim(),
    url: url.value.trim(),
    target: target.value.trim(),
    message: message.value,
    alt: alt.value,
    html: html.value,
    align: align.value,
    valign: valign.value,
    bg: background.get(),
  });
  // The call of read() below records the starting values, and the function itself is passed for
  // reading the form later. The accepted types are taken from the select's own options, so HTML
  // text is refused for a slice that doesn't offer it. A background may be null, meaning no color,
  // or a hex color.
  const values = await askEntries(app, {
    title: 'Slice Options',
    initialFocus: name,
    body: [
      buildElement(
        'p.form-description',
        `${slice.kind === 'object' ? 'Object' : 'User'} slice ${sliceNumber(number)}`,
      ),
      buildElement('div.form-rows', formKit.row('Slice Type', type), ofImage, ofText, background.el, targets),
    ],
    read,
    fields: answerFields(read(), {
      type: { label: 'Slice Type', ...oneOf(...Array.from(type.options, option => option.value)) },
      name: { label: 'Name' },
      url: { label: 'URL' },
      target: { label: 'Target' },
      message: { label: 'Message' },
      alt: { label: 'Alt' },
      html: { label: 'Text displayed in cell' },
      align: { label: 'Horizontal', ...oneOf('left', 'center', 'right') },
      valign: { label: 'Vertical', ...oneOf('top', 'middle', 'bottom') },
      bg: { label: 'Background', accepts: color => color === null || isHexColor(String(color)) },
    }),
  });
  // A dismissed dialog gives no values and leaves no transaction behind. The cast is needed
  // because the controls give plain strings where the patch has narrower types.
  if (values) doc.transact('Slice Options', () => updateSlices(doc, new Map([[id, values as SlicePatch]])));
}
