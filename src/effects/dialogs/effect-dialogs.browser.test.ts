/*
 * Runs the effect dialogs in a real app inside a browser, from the menu command or a direct call
 * to the changed document. Each test starts with a new app and three rectangles, which the helpers
 * below reach through the shared app and editor variables. Since a dialog stays open while a test
 * works with it, the tests wait for the dialog, fill it in, confirm it and then poll for the
 * result. The undo steps tell a lasting change from a preview.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createText } from '../../core/document/create-node';
import type { Effect, PathNode } from '../../core/document/node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { Editor } from '../../core/editor/editor';
import { makeEffect } from '../../core/live/effect-types';
import { installPaintPanels } from '../../paint/install';
import type { App } from '../../shell/app/app';
import { menuItems } from '../../shell/commands/menu-items';
import { setAppearanceTarget } from '../appearance/appearance-target';
import { openEffectDialog } from '../effect-commands';
import { installVectorEffects } from '../install';
import { installAppearance } from '../install-appearance';
import { effectMenuItems } from '../vector-effect-commands';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(each => {
    installPaintPanels(each);
    installAppearance(each);
    installVectorEffects(each);
  });
  // The rectangles share one position and size, 200 wide and 100 high. Only c starts with an
  // effect, a blur that is hidden.
  const rect = (id: string, effects: Effect[] = []) => rectPath(id, 100, 100, 200, 100, { effects });
  const hidden = { ...makeEffect('blur', { radius: 3 })!, hidden: true };
  editor = app.addDocument(drawing(rect('a'), rect('b'), rect('c', [hidden])));
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => app.destroy();
});

const node = (id = 'a') => editor.doc.get(id) as PathNode;
const steps = () => editor.doc.undoStack.map(({ label }) => label);
/**
 * Finds an input by the exact text of its label. Where a dialog repeats a label, the position
 * picks one of them; a label that is absent makes the helper throw.
 */
const field = (label: string, at = 0) =>
  [...topDialog()!.querySelectorAll('label')].filter(each => each.textContent === label)[at]
    .control as HTMLInputElement;
/**
 * Setting a value in script fires no events, so both are sent by hand: number fields listen to
 * input, while selects, radios and checkboxes report on change.
 */
function enter(label: string, value: string, at = 0): void {
  const input = field(label, at);
  input.focus();
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
}
const press = (key: string) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  );
async function open(command: string): Promise<HTMLDialogElement> {
  // The run is not awaited, so that the test can work with the dialog while the command is still
  // waiting for it.
  void app.commands.run(command);
  return vi.waitUntil(topDialog);
}

describe('an effect dialog', () => {
  it('needs something to work on', async () => {
    expect(app.commands.isEnabled('effect.dropShadow')).toBe(false);
    // Nothing is selected yet, so the call resolves to false and leaves a message instead of a
    // dialog.
    expect(await openEffectDialog(app, 'dropShadow')).toBe(false);
    expect(document.body.textContent).toContain('Select an object to apply the effect to.');
  });

  it('says why a text keeps its shape whose font has no outlines', async () => {
    const text = createText('Signs', 0, 50, { char: { ...CHAR_DEFAULTS, fontFamily: 'Unheard Of' } });
    editor.doc.transact('Type', () => editor.doc.insert(text, editor.activeLayerId!));
    editor.select([text.id]);
    await app.commands.run('effect.outlineStroke');
    await expect.poll(() => document.body.textContent).toContain('"Unheard Of" has no outlines available');
    // The effect is still recorded as a step, even though the message says that outlines are
    // lacking.
    expect(steps()).toContain('Outline Stroke');
  });

  it('shows the effect until it is canceled, and starts again from what was last applied', async () => {
    editor.select(['a', 'b']);
    await open('effect.dropShadow');
    // The preview already puts the effect into the document, yet after canceling there is no undo
    // step.
    await expect.poll(() => node('b').effects).toMatchObject([{ type: 'dropShadow', opacity: 0.75 }]);
    field('Preview').click();
    await expect.poll(() => node('b').effects).toEqual([]);
    await pressInDialog('Cancel');
    await expect.poll(topDialog).toBeUndefined();
    expect(steps()).toEqual([]);

    await open('effect.dropShadow');
    enter('Opacity', '50');
    await pressInDialog('OK');
    await expect.poll(steps).toEqual(['Drop Shadow']);
    expect(node().effects).toMatchObject([{ opacity: 0.5 }]);
    await open('effect.dropShadow');
    // The 50 entered as a percentage was stored as 0.5 and comes back as 50%, because the form
    // starts from the last applied parameters.
    expect(field('Opacity').value).toBe('50%');
    await pressInDialog('Cancel');
    await expect.poll(topDialog).toBeUndefined();
    expect(app.commands.label('effect.applyLast')).toBe('Apply Drop Shadow');
    await app.commands.run('effect.applyLast');
    // The confirmed dialog gave b its first shadow, the canceled one added nothing, and the repeat
    // command adds the second.
    expect(node('b').effects).toMatchObject([{ opacity: 0.5 }, { opacity: 0.5 }]);
  });

  it('changes a hidden effect without showing it', async () => {
    // The edit option names the object and the index of its effect, so no selection is needed. The
    // promise is kept to check its result after the dialog closes.
    const done = openEffectDialog(app, 'blur', { edit: { id: 'c', index: 0 } });
    await vi.waitUntil(topDialog);
    // The radius field ends at 250, so 251 is refused and the dialog stays open for another try.
    enter('Radius', '251');
    await pressInDialog('OK');
    expect(topDialog()?.textContent).toContain('Enter a valid value for Radius.');
    enter('Radius', '8');
    await pressInDialog('OK');
    expect(await done).toBe(true);
    // The edited effect stays hidden, but the remembered one lacks that flag, so that using it
    // again does not add a hidden effect.
    expect(node('c').effects).toEqual([{ type: 'blur', radius: 8, hidden: true }]);
    expect(app.lastEffect).toEqual({ type: 'blur', radius: 8 });
  });

  it('gives the effect to the stroke that was chosen', async () => {
    editor.select(['a']);
    // Target 1 is the second entry of the appearance, which receives the effect in place of the
    // object itself.
    setAppearanceTarget(editor, 1);
    await open('effect.roundCorners');
    await pressInDialog('OK');
    await expect.poll(() => node().appearance?.[1].effects).toMatchObject([{ type: 'roundCorners' }]);
    expect(node().effects).toEqual([]);
  });
});

describe('the dialogs of effects on outlines', () => {
  beforeEach(() => editor.select(['a']));
  // Confirms the dialog, waits until exactly one undo step has been added and returns the last
  // effect of the rectangle. The count has to be taken before OK is pressed.
  const applied = async () => {
    const { length } = steps();
    await pressInDialog('OK');
    await expect.poll(() => steps().length).toBe(length + 1);
    return node().effects.at(-1)!;
  };

  it('say sizes as shares or lengths, and draw other random numbers', async () => {
    await open('effect.roughen');
    expect(field('Size').value).toBe('5%');
    field('Absolute').click();
    // The size is converted, not reset: 5% of 150, the mean of the width 200 and the height 100,
    // is 7.5.
    expect(field('Size').value).toBe('7.5 pt');
    // Text that is no number only marks the field as invalid. The last valid value, 7.5, is what
    // gets applied.
    enter('Size', 'soft');
    expect(field('Size').ariaInvalid).toBe('true');
    const first = await applied();
    expect(first).toMatchObject({ type: 'roughen', size: 7.5, relative: false });
    await open('effect.roughen');
    const [button] = topDialog()!.querySelectorAll<HTMLButtonElement>('.fx-seed');
    button.click();
    const second = await applied();
    expect(second).toMatchObject({ size: 7.5, relative: false });
    expect(second.seed).not.toBe(first.seed);
  });

  it('keep linked scales alike', async () => {
    await open('effect.transform');
    enter('Horizontal', '50%');
    expect(field('Vertical').value).toBe('50%');
    // Until this click the scales are linked and Vertical copies Horizontal. Afterwards 20%
    // changes the vertical scale alone.
    topDialog()!.querySelector<HTMLButtonElement>('.fx-link')!.click();
    enter('Vertical', '20%');
    // Copies are whole numbers, so 2.4 is applied as 2.
    enter('Copies', '2.4');
    expect(await applied()).toMatchObject({ scaleH: 0.5, scaleV: 0.2, copies: 2 });
  });

  it('go through the warps by key, with the style of the command first', async () => {
    await open('effect.warp.fisheye');
    expect(document.activeElement?.ariaLabel).toBe('Fisheye');
    press('ArrowDown');
    expect(document.activeElement?.ariaLabel).toBe('Twist');
    // Enter on the focused style confirms the dialog without the OK button.
    press('Enter');
    await expect.poll(steps).toEqual(['Warp']);
    expect(node().effects[0]).toMatchObject({ type: 'warp', style: 'twist', bend: 0.5 });
  });

  it('keep corners within reach and show only the fields that count', async () => {
    await open('effect.freeDistort');
    const [corner] = topDialog()!.querySelectorAll<SVGElement>('[role="slider"]');
    expect(document.activeElement).toBe(corner);
    // Twelve steps of 0.1 would take the corner from 0 to -1.2, but it stops at the limit of -1.
    for (let i = 0; i < 12; i++)
      corner.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowLeft', shiftKey: true }));
    expect(corner.getAttribute('aria-valuetext')).toBe('-100% across, 0% down');
    expect((await applied()).corners).toContainEqual({ x: -1, y: 0 });

    await open('effect.shape.ellipse');
    // A field counts as unseen if it or an element around it has the hidden attribute.
    const seen = () =>
      ['Width', 'Extra width', 'Corner radius'].filter(label => !field(label).closest('[hidden]'));
    expect([(field('Shape') as unknown as HTMLSelectElement).value, seen()]).toEqual([
      'ellipse',
      ['Extra width'],
    ]);
    field('Absolute').click();
    enter('Shape', 'roundedRectangle');
    expect(seen()).toEqual(['Width', 'Corner radius']);
    expect(await applied()).toMatchObject({ shape: 'roundedRectangle', sizeMode: 'absolute' });
  });

  it('call a hatching custom as soon as it is', async () => {
    await open('effect.scribble');
    enter('Preset', 'pencil');
    expect([field('Angle').value, field('Preset').value]).toEqual(['60°', 'pencil']);
    // The preset has filled in the other fields. Changing one of them switches the preset to
    // custom but keeps the rest, such as the angle of 60.
    enter('Curviness', '30');
    expect(field('Preset').value).toBe('custom');
    expect(await applied()).toMatchObject({
      preset: 'custom',
      angle: 60,
      curviness: 0.3,
      curvinessVar: 0.02,
    });
  });
});

describe('effects without options', () => {
  it('are applied at once, and say so when they are to be changed', async () => {
    editor.select(['a']);
    await app.commands.run('effect.pathfinder.minusBack');
    await app.commands.run('effect.cropMarks');
    expect(node().effects).toEqual([
      { type: 'pathfinder', kind: 'minusBack' },
      { type: 'cropMarks', gap: 9, length: 18 },
    ]);
    expect(steps()).toEqual(['Pathfinder: Minus Back', 'Crop Marks']);
    // Index 1 is the crop marks, applied after the pathfinder. With nothing to edit, the call
    // resolves to false.
    expect(await openEffectDialog(app, 'cropMarks', { edit: { id: 'a', index: 1 } })).toBe(false);
    expect(document.querySelector('.toasts')?.textContent).toContain('Crop Marks has no options.');
  });

  it('stand with all others in the menu of panels', () => {
    const items = menuItems(app, effectMenuItems());
    expect(items[0]).toMatchObject({ label: 'Convert to Shape' });
    // No effect has been applied in this test, so the menu leaves out the command that repeats the
    // last one.
    expect(items.filter(({ id }) => id === 'effect.applyLast')).toEqual([]);
  });
});
