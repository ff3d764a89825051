/*
 * Builds the panel controls for a single selected envelope and keeps them in step with the
 * document. User input goes out through `editSingleEnvelope` or `toggleEditContents`, and
 * `refresh` reads the envelope's record back into the controls. The warp and mesh groups are both
 * created once, and the mode decides which is visible. The controls aren't the source of the
 * current distortion: edits within a group start from the stored warp or mesh and replace just the
 * changed values.
 */
import {
  DEFAULT_WARP,
  WARP_STYLES,
  type WarpOptions,
  type WarpStyle,
} from '../../engines/distortion/effect-options';
import { normalizeWarp } from '../../engines/distortion/warp';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { propertyRow, selectField } from '../../shell/ui/small-controls';
import { commandButtons } from '../live-section';
import { editSingleEnvelope, toggleEditContents } from './envelope-actions';
import { MOST_LINES } from './envelope-meshes';
import { resetWithMesh, resetWithWarp } from './envelope-operations';
import { singleSelectedEnvelope } from './selected-envelopes';

/** Creates the section of the Properties panel for a selected envelope. */
export function envelopePropertiesSection(app: App): SectionContent {
  const edit = segmentedControl<'envelope' | 'contents'>(
    'Edit',
    [
      { value: 'envelope', label: 'Envelope' },
      { value: 'contents', label: 'Contents' },
    ],
    'envelope',
    value => toggleEditContents(app, value === 'contents'),
  );
  // The callback refers to `toMesh` and `toWarp`, which are declared further down. It must not run
  // before those declarations have been reached.
  const type = selectField(
    'Envelope type',
    [
      { value: 'warp', label: 'Warp' },
      { value: 'mesh', label: 'Mesh' },
    ],
    'warp',
    value => (value === 'mesh' ? toMesh() : toWarp()),
  );
  // The preferences supply only the size of the grid. The current shape is kept, because
  // `resetWithMesh` maintains it by default.
  const toMesh = () => {
    const { rows, cols } = app.prefs.get('envelopeMesh');
    editSingleEnvelope(app, 'Reset with Mesh', (doc, { id }) => resetWithMesh(doc, id, rows, cols));
  };
  // This discards the mesh. Switching back to a mesh afterwards starts from the warp's shape, not
  // from the earlier points.
  const toWarp = () => {
    const warp = app.prefs.get('envelopeWarp');
    editSingleEnvelope(app, 'Reset with Warp', (doc, { id }) => resetWithWarp(doc, id, warp));
  };
  const warp = warpGroup(app);
  const mesh = meshGroup(app);
  const buttons = commandButtons(app, {
    'envelope.options': 'Options…',
    'envelope.release': 'Release',
    'envelope.expand': 'Expand',
  });
  // Without a single selected envelope, the controls keep their last values. A mesh envelope
  // stores no warp, so the hidden warp controls get normalized values, while the row and column
  // counts stay as they were when there is no mesh.
  const refresh = (): void => {
    const envelope = singleSelectedEnvelope(app.editor);
    if (!envelope) return;
    const { live } = envelope;
    edit.set(live.editing === 'contents' ? 'contents' : 'envelope');
    type.set(live.mode);
    warp.el.hidden = live.mode !== 'warp';
    mesh.el.hidden = live.mode !== 'mesh';
    warp.set(normalizeWarp(live.warp));
    if (live.mesh) mesh.set(live.mesh);
    buttons.refresh();
  };
  const el = buildElement(
    'div.live-controls',
    propertyRow('Edit', edit.el),
    propertyRow('Type', type.el),
    warp.el,
    mesh.el,
    buttons.el,
  );
  return { el, refresh };
}

function warpGroup(app: App) {
  // Merges one changed value over the stored warp, so `{ bend: 0.5 }` leaves the style, direction
  // and distortions alone. Normalizing first gives a complete set of options even if the record
  // has no warp.
  const change = (label: string, part: Partial<WarpOptions>, live = false) =>
    editSingleEnvelope(
      app,
      label,
      (doc, { id, live: { warp } }) => resetWithWarp(doc, id, { ...normalizeWarp(warp), ...part }),
      live,
    );
  const style = selectField(
    'Warp style',
    WARP_STYLES.map(({ id, label }) => ({ value: id, label })),
    DEFAULT_WARP.style,
    value => change('Warp Style', { style: value as WarpStyle }),
  );
  const direction = segmentedControl<boolean>(
    'Bend along',
    [
      { value: false, label: 'Horizontal' },
      { value: true, label: 'Vertical' },
    ],
    false,
    vertical => change('Warp Direction', { vertical }),
  );
  const percent = (key: 'bend' | 'distortH' | 'distortV', label: string, ariaLabel: string) =>
    numberField({
      label,
      ariaLabel,
      kind: 'percent',
      min: -100,
      max: 100,
      value: DEFAULT_WARP[key] * 100,
      // The field works in percent and the record in fractions: 35 is stored as 0.35, and `set`
      // multiplies by 100 to show it again. `live` is the field's flag here, not the envelope's
      // record.
      onCommit: (value, { live }) => change(`Warp ${ariaLabel}`, { [key]: value / 100 }, live),
    });
  const bend = percent('bend', 'Bend', 'Bend');
  const distortH = percent('distortH', 'H', 'Horizontal distortion');
  const distortV = percent('distortV', 'V', 'Vertical distortion');
  return {
    el: buildElement(
      'div.live-controls',
      propertyRow('Style', style.el),
      propertyRow('Bend along', direction.el),
      bend.el,
      propertyRow('Distortion', buildElement('div.field-pair', distortH.el, distortV.el)),
    ),
    set(warp: WarpOptions) {
      style.set(warp.style);
      direction.set(warp.vertical);
      bend.set(warp.bend * 100);
      distortH.set(warp.distortH * 100);
      distortV.set(warp.distortV * 100);
    },
  };
}

function meshGroup(app: App) {
  const count = (key: 'rows' | 'cols', label: string) =>
    numberField({
      label,
      kind: 'number',
      min: 1,
      max: MOST_LINES,
      value: 4,
      onCommit: (value, { live }) =>
        editSingleEnvelope(
          app,
          'Envelope Mesh',
          (doc, { id, live: { mesh } }) => {
            // The count that isn't being edited comes from the mesh, so an envelope without one is
            // left unchanged.
            if (!mesh) return;
            // The computed key comes last and overrides the stored count. Entering 6 for the rows
            // of a 4 by 4 mesh gives 6 rows and 4 columns.
            const size = { rows: mesh.rows, cols: mesh.cols, [key]: Math.round(value) };
            // Samples the current surface again on an evenly spaced grid, so lines that were
            // inserted at uneven positions move. If the counts stay the same and the mesh has no
            // stops, it is kept as it is.
            resetWithMesh(doc, id, size.rows, size.cols);
          },
          live,
        ),
    });
  const rows = count('rows', 'Rows');
  const cols = count('cols', 'Columns');
  return {
    el: buildElement('div.field-pair', rows.el, cols.el),
    set(mesh: { rows: number; cols: number }) {
      rows.set(mesh.rows);
      cols.set(mesh.cols);
    },
  };
}
