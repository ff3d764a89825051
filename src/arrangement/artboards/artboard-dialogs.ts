import { changedMembers } from '../../base/changed-members';
import { artboardGap } from '../../core/document/artboard-gap';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { FormAccess } from '../../shell/ui/dialog-types';
import { REFERENCE_POINTS, type RefPoint } from '../../shell/ui/reference-point';
import { moveArtboardBy, updateArtboard } from './artboard-list';
import {
  artboardPresetId,
  artboardReference,
  type Orientation,
  orientationOf,
  PRESET_OPTIONS,
  rectAtReference,
  rectReferencePoint,
  withOrientation,
  withPreset,
} from './artboard-size';
import { type RearrangeOptions, rearrangeArtboards } from './rearrange-artboards';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The last options for rearranging artboards. */
    artboardRearrange: RearrangeOptions;
  }
}
declarePreferences({ artboardRearrange: {} });

interface ArtboardValues {
  name: string;
  preset: string;
  w: number;
  h: number;
  /** The position of the reference point. */
  x: number;
  y: number;
  reference: RefPoint;
  orientation: Orientation;
  showCenter: boolean;
  showCross: boolean;
}

/** Opens the options of an artboard. Returns whether they were applied. */
export async function artboardOptionsDialog(app: App, index: number): Promise<boolean> {
  const { editor } = app;
  const board = editor?.doc.artboards[index];
  if (!editor || !board) return false;
  const { doc } = editor;
  const at = rectReferencePoint(board);

  const rectOf = ({ w, h, x, y }: ArtboardValues) => rectAtReference(w, h, x, y);
  const showSize = (form: FormAccess<ArtboardValues>, { w, h }: { w: number; h: number }): void => {
    form.set('w', w);
    form.set('h', h);
    showKind(form);
  };
  const showKind = (form: FormAccess<ArtboardValues>): void => {
    const { w, h } = form.values();
    form.set('preset', artboardPresetId(w, h));
    form.set('orientation', orientationOf({ w, h }));
  };

  const values = await app.dialogs.form<ArtboardValues>({
    title: 'Artboard Options',
    fields: [
      { key: 'name', label: 'Name', type: 'text', value: board.name },
      {
        key: 'preset',
        label: 'Preset',
        type: 'select',
        options: PRESET_OPTIONS,
        value: artboardPresetId(board.w, board.h),
        onInput: (preset, form) => showSize(form, withPreset(rectOf(form.values()), String(preset))),
      },
      {
        key: 'w',
        label: 'Width',
        type: 'length',
        min: 1,
        value: board.w,
        onInput: (_, form) => showKind(form),
      },
      {
        key: 'h',
        label: 'Height',
        type: 'length',
        min: 1,
        value: board.h,
        onInput: (_, form) => showKind(form),
      },
      { key: 'x', label: 'X', type: 'length', value: at.x },
      { key: 'y', label: 'Y', type: 'length', value: at.y },
      {
        key: 'reference',
        label: 'Reference point',
        type: 'refpoint',
        value: REFERENCE_POINTS[artboardReference.index],
        onInput: (value, form) => {
          const { x, y } = value as RefPoint;
          const rect = rectOf(form.values());
          artboardReference.index = REFERENCE_POINTS.findIndex(point => point.x === x && point.y === y);
          const moved = rectReferencePoint(rect);
          form.set('x', moved.x);
          form.set('y', moved.y);
        },
      },
      {
        key: 'orientation',
        label: 'Orientation',
        type: 'radio',
        options: [
          { value: 'portrait', label: 'Portrait' },
          { value: 'landscape', label: 'Landscape' },
        ],
        value: orientationOf(board),
        onInput: (wanted, form) =>
          showSize(form, withOrientation(rectOf(form.values()), wanted as Orientation)),
      },
      { type: 'heading', label: 'Display' },
      { key: 'showCenter', label: 'Show Center Mark', type: 'checkbox', value: !!board.showCenter },
      { key: 'showCross', label: 'Show Cross Hairs', type: 'checkbox', value: !!board.showCross },
    ],
    note: buildElement('p.form-description', `Artboard ${index + 1} of ${doc.artboards.length}`),
  });

  // Collaborators may have changed the list meanwhile.
  const now = doc.artboards.findIndex(({ id }) => id === board.id);
  if (!values || now < 0) return false;
  const { showCenter, showCross } = values;
  const name = values.name.trim() || board.name;
  const rect = rectOf(values);
  const keepsSize = rect.w === board.w && rect.h === board.h;
  const withArtwork = keepsSize && app.prefs.get('artboardMoveArtwork');
  doc.transact('Artboard Options', () => {
    moveArtboardBy(doc, now, rect.x - board.x, rect.y - board.y, { withArtwork });
    const shown = {
      name: board.name,
      w: board.w,
      h: board.h,
      showCenter: !!board.showCenter,
      showCross: !!board.showCross,
    };
    const answered = { name, w: rect.w, h: rect.h, showCenter, showCross };
    updateArtboard(doc, now, changedMembers(shown, answered));
  });
  return true;
}

const LAYOUTS = [
  { value: 'gridRow', label: 'Grid by Row' },
  { value: 'gridColumn', label: 'Grid by Column' },
  { value: 'row', label: 'Arrange by Row' },
  { value: 'column', label: 'Arrange by Column' },
] as const;

/** Opens the dialog that rearranges all artboards. Returns whether they were rearranged. */
export async function rearrangeDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc, prefs } = editor;
  const last = prefs.get('artboardRearrange');
  const entered = new Set<string>();
  const values = await app.dialogs.form<Required<RearrangeOptions>>({
    title: 'Rearrange All Artboards',
    entered,
    // The default spacing depends on the document.
    remember: chosen =>
      prefs.set('artboardRearrange', {
        ...chosen,
        spacing: entered.has('spacing') ? chosen.spacing : last.spacing,
      }),
    fields: [
      { key: 'layout', label: 'Layout', type: 'radio', options: LAYOUTS, value: last.layout ?? 'gridRow' },
      {
        key: 'columns',
        label: 'Columns',
        type: 'number',
        integer: true,
        min: 1,
        max: 1000,
        value: last.columns || Math.ceil(Math.sqrt(doc.artboards.length)),
        disabled: ({ layout }) => layout === 'row' || layout === 'column',
        caption: ({ layout }) => (layout === 'gridColumn' ? 'Rows' : 'Columns'),
      },
      {
        key: 'spacing',
        label: 'Spacing',
        type: 'length',
        min: 0,
        value: last.spacing ?? artboardGap(doc.root),
      },
      { key: 'rtl', label: 'Right-to-left layout', type: 'checkbox', value: !!last.rtl },
      {
        key: 'moveArtwork',
        label: 'Move Artwork with Artboard',
        type: 'checkbox',
        value: last.moveArtwork ?? true,
      },
    ],
  });
  if (!values) return false;
  doc.transact('Rearrange All Artboards', () => rearrangeArtboards(doc, values));
  editor.fitAll();
  return true;
}
