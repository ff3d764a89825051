import type { TransformEffectOptions } from '../../engines/distortion/transform-copies';
import { icon } from '../../shell/ui/icons';
import { iconButton } from '../../shell/ui/small-controls';
import type { EffectDialog } from './custom-effect-dialog';
import { fxCheckbox, fxChecks, fxGroup, fxNumberField, fxReferencePoint, fxSlider } from './fx-controls';
import { fxSeedButton } from './seed-button';

const FARTHEST = 100_000;

export const transformEffectDialog: EffectDialog<TransformEffectOptions> = {
  className: 'fx-transform',
  build({ start, bounds, unit, changed }) {
    const scale = scaleSliders(start, changed);
    const reach = Math.max(100, Math.round(Math.max(bounds.w, bounds.h)));
    const move = (label: string, value: number) =>
      fxSlider({
        label,
        value,
        kind: 'length',
        unit,
        min: -reach,
        max: reach,
        fieldMin: -FARTHEST,
        fieldMax: FARTHEST,
        onInput: changed,
      });
    const moveH = move('Horizontal', start.moveH);
    const moveV = move('Vertical', start.moveV);
    const angle = fxSlider({
      label: 'Angle',
      value: start.angle,
      kind: 'angle',
      min: -180,
      max: 180,
      fieldMin: -3600,
      fieldMax: 3600,
      onInput: changed,
    });
    const check = (label: string, value: boolean) => fxCheckbox({ label, value, onChange: changed });
    const reflectX = check('Reflect X', start.reflectX);
    const reflectY = check('Reflect Y', start.reflectY);
    const random = check('Random', start.random);
    const scaleStrokes = check('Scale Strokes & Effects', start.scaleStrokes);
    const origin = fxReferencePoint({ value: start.origin, onChange: changed });
    const copies = fxNumberField({
      label: 'Copies',
      value: start.copies,
      min: 0,
      max: 1000,
      integer: true,
      onInput: changed,
    });
    const seed = fxSeedButton(start.seed, changed);
    return {
      body: [
        fxGroup('Scale', ...scale.controls).el,
        fxGroup('Move', moveH, moveV).el,
        fxGroup('Rotate', angle).el,
        fxGroup('Options', fxChecks(reflectX, reflectY, random, scaleStrokes), origin, copies, seed).el,
      ],
      read: () => ({
        ...scale.read(),
        moveH: moveH.get(),
        moveV: moveV.get(),
        angle: angle.get(),
        reflectX: reflectX.get(),
        reflectY: reflectY.get(),
        random: random.get(),
        origin: origin.get(),
        copies: copies.get(),
        seed: seed.get(),
        scaleStrokes: scaleStrokes.get(),
      }),
    };
  },
};

/** Builds two sliders that can be linked. */
function scaleSliders(start: Pick<TransformEffectOptions, 'scaleH' | 'scaleV'>, changed: () => void) {
  let linked = Math.abs(start.scaleH - start.scaleV) < 1e-9;
  const slider = (label: string, value: number, other: () => typeof horizontal) =>
    fxSlider({
      label,
      value: value * 100,
      kind: 'percent',
      min: 0,
      max: 200,
      fieldMin: -2000,
      fieldMax: 2000,
      onInput: scale => {
        if (linked) other().set(scale);
        changed();
      },
    });
  const horizontal: ReturnType<typeof fxSlider> = slider('Horizontal', start.scaleH, () => vertical);
  const vertical: ReturnType<typeof fxSlider> = slider('Vertical', start.scaleV, () => horizontal);
  const link = iconButton(
    'fx-link',
    'Constrain proportions',
    () => {
      linked = !linked;
      showLink();
      if (linked) vertical.set(horizontal.get());
      changed();
    },
    { className: 'fx-link' },
  );
  const showLink = (): void => {
    link.ariaPressed = String(linked);
    link.replaceChildren(icon(linked ? 'fx-link' : 'fx-unlink', 16));
  };
  showLink();
  horizontal.el.querySelector('.form-control')!.append(link);
  return {
    controls: [horizontal, vertical],
    read: () => ({ scaleH: horizontal.get() / 100, scaleV: vertical.get() / 100 }),
  };
}
