/*
 * Shows an invitation to make a mockup until exactly one is selected, then the controls for its
 * fit, lighting and art. The controls are created by field initializers, build attaches them, and
 * update copies the document's state into them. Edits go the other way: a field's callback passes
 * a step name and a change to editMockup, which supplies the document and the mockup. Because
 * initializers run in order, a control must be declared above the box that contains it.
 */
import type { BlendMode } from '../../core/document/node';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { announce } from '../../shell/ui/notices/announce';
import { type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { choices, panelSection, propertyRow, selectField } from '../../shell/ui/small-controls';
import { MOST_LINES } from '../envelope/envelope-meshes';
import { MOCKUP_LIGHTING_DEFAULTS } from './lighting-options';
import { editMockup, fitArtToPhoto, toggleMockupArtEditing } from './mockup-actions';
import { setMockupArtPaint, setMockupFit, setMockupLighting, setMockupQuad } from './mockup-operations';
import {
  effectiveMockupFit,
  isEditingMockupArt,
  lightingEffectOf,
  type MockupFit,
  meshOfArt,
  mockupParts,
  mockupQuad,
  singleSelectedMockup,
} from './mockup-records';
import { isConvexQuad } from './quad';
import { detectSurface } from './surface/detect-surface';
import '../live-controls.css';
import './mockup-panel.css';

/**
 * The satisfies clause makes the compiler reject a key that isn't a blend mode, while still
 * allowing a subset.
 */
const BLEND_MODES = choices({
  normal: 'Normal',
  multiply: 'Multiply',
  darken: 'Darken',
  colorBurn: 'Color Burn',
  overlay: 'Overlay',
  softLight: 'Soft Light',
  hardLight: 'Hard Light',
  screen: 'Screen',
  lighten: 'Lighten',
  luminosity: 'Luminosity',
} satisfies Partial<Record<BlendMode, string>>);

/**
 * The order must match the points of a quad, since the index of a name is also the index of the
 * corner it edits.
 */
const CORNERS = ['Top left', 'Top right', 'Bottom right', 'Bottom left'];

/** The panel that creates mockups and edits their placement, lighting and blending. */
export class MockupPanel extends Panel {
  private readonly makeButton = this.button('Make Mockup', 'mockup', () =>
    this.app.commands.run('mockup.make'),
  );
  private readonly intro = buildElement(
    'div.mockup-intro',
    icon('mockup', 40),
    buildElement('h3', 'Put artwork on a photo'),
    buildElement(
      'p',
      'Select your artwork and a placed photo (File > Place), then make a mockup. The art bends onto the photo in perspective and picks up its lighting.',
    ),
    this.makeButton,
  );
  /**
   * Starts without a value, as update sets it from the selected mockup. A switch to mesh uses the
   * size from meshSize, and perspective ignores that argument.
   */
  private readonly fit = segmentedControl<MockupFit>(
    'Fit',
    [
      { value: 'perspective', label: 'Perspective: four corners', text: 'Perspective' },
      { value: 'mesh', label: 'Mesh: bend with Direct Selection', text: 'Mesh' },
    ],
    null,
    fit =>
      editMockup(this.app, fit === 'mesh' ? 'Mockup Mesh Fit' : 'Mockup Perspective Fit', (doc, { id }) =>
        setMockupFit(doc, id, fit, this.meshSize()),
      ),
  );
  /**
   * Indexed by corner, then by axis with x first. The loop in update unpacks the pairs in this
   * order.
   */
  private readonly corners = CORNERS.map((name, k) =>
    (['x', 'y'] as const).map(axis =>
      numberField({
        label: axis.toUpperCase(),
        ariaLabel: `${name} corner ${axis.toUpperCase()}`,
        width: 76,
        onCommit: (value, { live }) => this.moveCorner(k, axis, value, live),
      }),
    ),
  );
  private readonly detectButton = this.button('Detect Surface', 'mockup-detect', () => this.detect());
  private readonly cornersBox = buildElement(
    'div.live-controls',
    this.corners.map((fields, k) =>
      propertyRow(
        CORNERS[k],
        buildElement(
          'div.mockup-corner',
          fields.map(({ el }) => el),
        ),
      ),
    ),
    buildElement(
      'div.section-buttons',
      this.detectButton,
      this.button('Fit to Photo', 'maximize', () => fitArtToPhoto(this.app)),
    ),
  );
  private readonly rows = this.lineCount('rows', 'Rows');
  private readonly cols = this.lineCount('cols', 'Columns');
  private readonly meshBox = buildElement(
    'div.live-controls',
    buildElement('div.field-pair', this.rows.el, this.cols.el),
    buildElement(
      'p.panel-note',
      'Drag mesh points and handles with the Direct Selection tool to follow curved surfaces.',
    ),
  );
  private readonly lit = buildElement('input', {
    type: 'checkbox',
    // The box shows the opposite of the effect's hidden flag. Switching it off only hides the
    // effect, so strength and texture survive, and switching it on without an effect adds one with
    // the defaults.
    onchange: () =>
      editMockup(this.app, 'Mockup Lighting', (doc, { id }) =>
        setMockupLighting(doc, id, { hidden: !this.lit.checked }),
      ),
  });
  /**
   * The field shows percent and the effect stores a fraction, so 65 is saved as 0.65. Setting
   * hidden to false turns the lighting on again when a value is changed while it is off.
   */
  private readonly strength = this.field(
    { label: 'Strength', kind: 'percent', min: 0, max: 100 },
    'Mockup Lighting',
    (doc, id, value) => setMockupLighting(doc, id, { strength: value / 100, hidden: false }),
  );
  /**
   * Unlike the strength, this value is stored unscaled, and update gives the field the document's
   * unit.
   */
  private readonly texture = this.field(
    { label: 'Texture', ariaLabel: 'Texture displacement', min: 0, max: 50 },
    'Mockup Texture',
    (doc, id, displace) => setMockupLighting(doc, id, { displace, hidden: false }),
  );
  private readonly opacity = this.field(
    { label: 'Opacity', kind: 'percent', min: 0, max: 100 },
    'Mockup Art Opacity',
    (doc, id, value) => setMockupArtPaint(doc, id, { opacity: value / 100 }),
  );
  private readonly blending = selectField('Blending mode', BLEND_MODES, 'normal', value =>
    editMockup(this.app, 'Mockup Art Blending', (doc, { id }) =>
      setMockupArtPaint(doc, id, { blendMode: value as BlendMode }),
    ),
  );
  /**
   * Kept as its own element so that update can change the text without replacing the icon beside
   * it.
   */
  private readonly editLabel = buildElement('span', 'Edit Art');
  private readonly editButton = buildElement(
    'button.btn',
    { type: 'button', 'aria-pressed': 'false', onclick: () => toggleMockupArtEditing(this.app) },
    icon('pencil', 16),
    this.editLabel,
  );
  private readonly status = buildElement('p.panel-note', { role: 'status' });
  private readonly main = buildElement(
    'div',
    panelSection('Fit', this.fit.el, this.cornersBox, this.meshBox),
    panelSection(
      'Lighting',
      buildElement(
        'div.live-controls',
        buildElement('label.check-row', this.lit, 'Take on the photo’s light and shadow'),
        buildElement('div.field-pair', this.strength.el, this.texture.el),
      ),
    ),
    panelSection(
      'Art',
      buildElement(
        'div.live-controls',
        buildElement('div.field-pair', this.opacity.el, this.blending.el),
        buildElement(
          'div.section-buttons',
          this.editButton,
          this.button('Release', 'ungroup', () => this.app.commands.run('mockup.release')),
          this.button('Expand', 'layers', () => this.app.commands.run('object.expand')),
        ),
        this.status,
      ),
    ),
  );

  override build(): void {
    this.makeButton.classList.add('primary');
    this.el.append(this.intro, this.main);
  }

  override update(): void {
    const { app, editor } = this;
    const mockup = singleSelectedMockup(editor);
    this.intro.hidden = !!mockup;
    this.main.hidden = !mockup;
    // Set before the early return, because the button is needed just when no mockup is selected.
    this.makeButton.disabled = !app.commands.isEnabled('mockup.make');
    if (!mockup || !editor) return;
    const { doc } = editor;
    const { art } = mockupParts(doc, mockup);
    // Uses the effective fit instead of the stored one, so artwork whose perspective mesh was bent
    // by hand gets the mesh controls.
    const fit = effectiveMockupFit(doc, mockup);
    this.fit.set(fit);
    this.cornersBox.hidden = fit !== 'perspective';
    this.meshBox.hidden = fit !== 'mesh';
    const unit = doc.root.units || 'pt';
    const quad = mockupQuad(doc, mockup);
    for (const [k, [x, y]] of this.corners.entries()) {
      for (const field of [x, y]) field.setUnit(unit);
      // Without a quad, for example after the artwork was deleted, the fields receive undefined.
      x.set(quad?.[k].x);
      y.set(quad?.[k].y);
    }
    const mesh = meshOfArt(art);
    this.rows.set(mesh?.rows);
    this.cols.set(mesh?.cols);
    const lighting = lightingEffectOf(art);
    // A mockup without a lighting effect shows the default numbers, but its box stays unchecked.
    const { strength, displace } = { ...MOCKUP_LIGHTING_DEFAULTS, ...lighting };
    this.lit.checked = !!lighting && !lighting.hidden;
    this.strength.set(100 * strength);
    this.texture.setUnit(unit);
    this.texture.set(displace);
    this.opacity.set(100 * (art?.opacity ?? 1));
    this.blending.set(art?.blendMode ?? 'normal');
    const isEdited = isEditingMockupArt(doc, mockup);
    this.editButton.ariaPressed = String(isEdited);
    this.editLabel.textContent = isEdited ? 'Finish Editing' : 'Edit Art';
  }

  override menu(): MenuSpec[] {
    // The fit entry is an inline item with its own run function, so it has to work out its enabled
    // state here.
    return [
      'mockup.make',
      'mockup.release',
      'mockup.edit',
      '-',
      'mockup.detect',
      {
        label: 'Fit Art to Photo',
        enabled: !!singleSelectedMockup(this.editor),
        run: () => fitArtToPhoto(this.app),
      },
      '-',
      'object.expand',
    ];
  }

  private button(label: string, iconName: string, onclick: () => unknown): HTMLButtonElement {
    return buildElement('button.btn', { type: 'button', onclick }, icon(iconName, 16), label);
  }

  /**
   * Builds a number field whose commits become named edits of the selected mockup. The live flag
   * is handed on to editMockup unchanged.
   */
  private field(
    options: NumberFieldOptions,
    label: string,
    change: (doc: Parameters<typeof setMockupQuad>[0], id: string, value: number) => void,
  ) {
    return numberField({
      ...options,
      width: 64,
      onCommit: (value, { live }) =>
        editMockup(this.app, label, (doc, { id }) => change(doc, id, value), live),
    });
  }

  private lineCount(key: 'rows' | 'cols', label: string) {
    // The spread keeps the other count: from 4 by 4, entering 6 rows gives 6 by 4. Fractions are
    // rounded, and the change also sets the fit to mesh.
    return this.field({ label, kind: 'number', min: 1, max: MOST_LINES }, 'Mockup Mesh', (doc, id, value) =>
      setMockupFit(doc, id, 'mesh', { ...this.meshSize(), [key]: Math.round(value) }),
    );
  }

  /** Returns the mesh size of the artwork, or four rows and columns for a new mesh. */
  private meshSize(): { rows: number; cols: number } {
    const mockup = singleSelectedMockup(this.editor);
    const mesh = mockup && meshOfArt(mockupParts(this.editor!.doc, mockup).art);
    // The mesh behind a perspective fit doesn't count as a chosen size, so switching it to mesh
    // starts with 4 by 4.
    const isOwn = mesh && effectiveMockupFit(this.editor!.doc, mockup) === 'mesh';
    return isOwn ? { rows: mesh.rows, cols: mesh.cols } : { rows: 4, cols: 4 };
  }

  /**
   * Replaces one coordinate of one corner and tests the whole quad before editMockup is called, so
   * a refused value never reaches the document.
   */
  private moveCorner(corner: number, axis: 'x' | 'y', value: number, live: boolean): void {
    const mockup = singleSelectedMockup(this.editor);
    const quad = mockup && mockupQuad(this.editor!.doc, mockup);
    if (!quad) return;
    const moved = quad.map((point, k) => (k === corner ? { ...point, [axis]: value } : point));
    if (isConvexQuad(moved))
      editMockup(this.app, 'Mockup Corner', (doc, { id }) => setMockupQuad(doc, id, moved), live);
    else this.app.notify('That corner would fold the surface over itself.', { polite: live });
    // Reads the fields back from the document, which replaces a refused number with the one still
    // in force.
    this.update();
  }

  private async detect(): Promise<void> {
    // Prevents a second search from this button while one is running. The finally block enables it
    // again after success, an empty result or an error.
    this.detectButton.disabled = true;
    this.status.textContent = 'Looking for a flat surface under the art...';
    try {
      const found = await detectSurface(this.app);
      // Clears the progress text even when nothing was found. Only an error leaves a message in
      // its place.
      this.status.textContent = '';
      if (found) announce('Surface detected');
    } catch (error) {
      this.status.textContent = (error as Error).message || 'No surface was found.';
    } finally {
      this.detectButton.disabled = false;
    }
  }
}
