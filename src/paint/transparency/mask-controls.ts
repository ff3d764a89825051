/*
 * Shows the selected object and its opacity mask as two thumbnails, with buttons and check boxes
 * that act on the mask. Clicks only run `transparency.` commands; the controls get their state
 * from the document when `refresh` is called. `refresh` stores whether there is a mask, which the
 * click handlers later use to choose a command, and then redraws the thumbnails. The object's
 * picture comes from `NodeThumbnails`, while the mask is drawn here on a canvas, and only if its
 * state differs from the one last drawn.
 */
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { maskArtOf } from '../../core/live/mask-art';
import { transparencyTargets } from '../../editing/operations/apply-transparency';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import { NodeThumbnails } from '../../shell/panels/node-thumbnails';
import { drawNodeThumbnail } from '../../shell/panels/paint-thumbnail';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { iconButton } from '../../shell/ui/small-controls';
import {
  canMakeOpacityMask,
  type Masked,
  type MaskFlag,
  maskBeingEdited,
  maskEditGroup,
  opacityMaskFlagState,
  opacityMaskOwners,
} from './opacity-masks';

/**
 * The side of a thumbnail in CSS pixels.
 */
const SIZE = 48;

/**
 * The mask section of the Transparency panel: thumbnails of the object and its mask, with controls for the
 * mask.
 */
export class MaskControls {
  readonly note = buildElement(
    'p.panel-note',
    'Select two or more objects to make an opacity mask: the top one masks the rest.',
  );
  private readonly app: App;
  private readonly picture = buildElement('img', { alt: '', draggable: 'false' });
  private readonly artwork = buildElement(
    'button.mask-thumbnail',
    {
      type: 'button',
      'aria-label': 'Artwork',
      'data-tip': 'Artwork (click to stop editing the mask)',
      // Fields are initialized before the constructor body sets `app`, so handlers may read it
      // only when an event fires.
      onclick: () => this.run('stopEditingMask'),
    },
    this.picture,
  );
  private readonly link = iconButton('link', '', () => this.run('toggleMaskLink'), { pressed: false });
  private readonly canvas = buildElement('canvas', { 'aria-hidden': 'true' });
  private readonly mask = buildElement(
    'button.mask-thumbnail',
    {
      type: 'button',
      'data-tip': 'Opacity mask: click to edit it, Shift+click to disable or enable it',
      onclick: event => this.onMask(event),
    },
    this.canvas,
  );
  private readonly make = buildElement('button.btn.small', {
    type: 'button',
    onclick: () => this.run(this.hasMask ? 'releaseMask' : 'makeMask'),
  });
  private readonly clip = this.checkBox('maskClip');
  private readonly invert = this.checkBox('maskInvert');
  /**
   * Fields are initialized in order, so this must come after all the elements that it contains.
   */
  readonly el = buildElement(
    'div.mask-controls',
    buildElement('div.mask-thumbnails', this.artwork, this.link, this.mask),
    buildElement(
      'div.mask-settings',
      this.make,
      buildElement('label.transparency-check', this.clip, 'Clip'),
      buildElement('label.transparency-check', this.invert, 'Invert Mask'),
    ),
  );
  private readonly thumbnails: NodeThumbnails;
  private hasMask = false;
  /** The state for which the mask's thumbnail was last drawn. */
  private drawn: unknown = null;

  constructor(app: App) {
    this.app = app;
    // Images and fonts that load late also change the mask's thumbnail.
    this.thumbnails = new NodeThumbnails(
      app,
      () => {
        // The state is undefined without a mask and never null, so null forces a redraw in every
        // case.
        this.drawn = null;
        if (app.editor) this.drawThumbs(app.editor);
      },
      withoutMask,
    );
  }

  refresh(editor: Editor): void {
    // This must come first: `showLink` and the click handlers read the field.
    this.hasMask = opacityMaskOwners(editor).length > 0;
    const { hasMask } = this;
    const canMake = canMakeOpacityMask(editor);
    const isEdited = !!maskEditGroup(editor.doc);
    // A mixed state doesn't count as disabled, and below it doesn't count as unlinked either.
    const isDisabled = opacityMaskFlagState(editor, 'disabled') === true;

    this.artwork.disabled = !isEdited;
    this.artwork.classList.toggle('current', hasMask && !isEdited);
    // Without a mask, the button stays enabled if a click can make one.
    this.mask.disabled = !hasMask && !canMake;
    this.mask.classList.toggle('current', isEdited);
    this.mask.classList.toggle('off', isDisabled);
    this.mask.classList.toggle('empty', !hasMask);
    this.mask.setAttribute('aria-pressed', String(isEdited));
    this.mask.setAttribute('aria-label', maskLabel(hasMask, isDisabled, isEdited));

    this.make.textContent = hasMask ? 'Release' : 'Make Mask';
    this.make.dataset.tip = hasMask ? 'Release Opacity Mask' : 'Make Opacity Mask';
    this.make.disabled = isEdited || !(hasMask || canMake);
    this.note.hidden = hasMask || canMake;
    this.showLink(opacityMaskFlagState(editor, 'unlinked') !== true);
    this.showFlag(this.clip, editor, 'clip');
    this.showFlag(this.invert, editor, 'invert');
    this.drawThumbs(editor);
  }

  private showLink(isLinked: boolean): void {
    const { link, hasMask } = this;
    const label = isLinked
      ? 'Opacity mask is linked to the artwork (click to unlink)'
      : 'Opacity mask is unlinked (click to link)';
    link.classList.toggle('absent', !hasMask);
    link.disabled = !hasMask;
    link.setAttribute('aria-pressed', String(hasMask && isLinked));
    // The icon is rebuilt only when the label changes. The lines above run each time, because
    // `hasMask` can change while the label stays the same.
    if (link.ariaLabel === label) return;
    link.setAttribute('aria-label', label);
    link.dataset.tip = label;
    link.replaceChildren(icon(isLinked ? 'link' : 'unlink', 14));
  }

  /**
   * A null state disables the box. A mixed state leaves it unchecked but indeterminate.
   */
  private showFlag(box: HTMLInputElement, editor: Editor, flag: MaskFlag): void {
    const state = opacityMaskFlagState(editor, flag);
    box.disabled = state === null;
    box.checked = state === true;
    box.indeterminate = state === MIXED;
  }

  private drawThumbs(editor: Editor): void {
    const { doc } = editor;
    const nodes = maskBeingEdited(doc) ? opacityMaskOwners(editor) : transparencyTargets(editor);
    // With no node or several, the picture is hidden and the mask's canvas is blank.
    const only = nodes.length === 1 ? nodes[0] : null;
    this.thumbnails.begin(doc);
    const url = only ? this.thumbnails.request(doc, only, SIZE) : null;
    // An undefined result leaves the current picture in place, whereas null hides it.
    if (url !== undefined) {
      this.picture.hidden = !url;
      if (url) this.picture.src = url;
    }
    const masked = only?.opacityMask ? (only as Masked) : null;
    // During editing, the mask's record doesn't change, so compare the document's version.
    const shows = maskEditGroup(doc) ? doc.nodesVersion : masked?.opacityMask;
    // Updates replace a mask's record instead of changing it, so comparing identity is enough to
    // notice, for example, a toggled clip option.
    if (shows === this.drawn) return;
    this.drawn = shows;
    this.drawMask(editor, masked);
  }

  private drawMask({ doc }: Editor, masked: Masked | null): void {
    const { canvas } = this;
    const ratio = Math.min(2, window.devicePixelRatio || 1);
    // Setting the size also clears the canvas and resets its transform, so the scale below doesn't
    // add up over several calls. At a ratio of 1.5 the canvas has 72 pixels per side; from 2
    // upwards it has 96.
    canvas.width = canvas.height = SIZE * ratio;
    if (!masked) return;
    const context = canvas.getContext('2d')!;
    context.scale(ratio, ratio);
    // As in the rendered mask, the area around the artwork is black if the mask clips and white if
    // it doesn't. If there is no artwork to draw, only this background shows.
    context.fillStyle = masked.opacityMask.clip ? '#000000' : '#ffffff';
    context.fillRect(0, 0, SIZE, SIZE);
    const art = maskArtOf(doc, masked.opacityMask);
    if (art) drawNodeThumbnail(context, art.view, art.root, SIZE);
  }

  /**
   * Without a mask, a click makes one whether or not Shift is held.
   */
  private onMask({ shiftKey }: MouseEvent): void {
    if (!this.hasMask) this.run('makeMask');
    else if (shiftKey) this.run('toggleMask');
    else this.run('editMask');
  }

  private checkBox(command: string): HTMLInputElement {
    return buildElement('input', { type: 'checkbox', onchange: () => this.run(command) });
  }

  private run(command: string): void {
    void this.app.commands.run(`transparency.${command}`);
  }
}

/**
 * Used for the object's thumbnail, so that it shows the whole artwork. The node is copied because
 * the document's own node must keep its mask.
 */
function withoutMask(node: Node): Node {
  return { ...node, opacityMask: undefined };
}

/**
 * A disabled mask that is being edited gives "Opacity mask, disabled, being edited. Click to edit
 * it, Shift+click to enable it."
 */
function maskLabel(hasMask: boolean, isDisabled: boolean, isEdited: boolean): string {
  if (!hasMask) return 'No opacity mask. Click to make one from the selection.';
  const state = (isDisabled ? ', disabled' : '') + (isEdited ? ', being edited' : '');
  return `Opacity mask${state}. Click to edit it, Shift+click to ${isDisabled ? 'enable' : 'disable'} it.`;
}
