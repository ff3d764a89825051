/*
 * Describes five dialogs as objects whose build function turns the starting options into controls
 * and returns their elements together with a read function. The controls hold the state while a
 * dialog is open, and read gathers their present values into a new options object. Controls made
 * here report edits through the changed callback of the context. The two helpers at the end build
 * controls that more than one dialog needs.
 */
import type { RoughenOptions, ZigZagOptions } from '../../engines/distortion/jagged-outlines';
import type { TweakOptions } from '../../engines/distortion/move-handles';
import type { EffectDialog } from './custom-effect-dialog';
import { fxCheckbox, fxChecks, fxGroup, fxRadioGroup, fxSlider } from './fx-controls';
import { fxSeedButton } from './seed-button';
import { fxSizeField, RelativeSlider, relativeChoice } from './size-field';

/** Dialogs of effects that bend outlines or move anchors. */

export const puckerBloatDialog: EffectDialog<{ amount: number }> = {
  // The option is a fraction and the slider works in percent, so a start of 0.5 shows as 50 and
  // read turns it back into 0.5. The slider limits thus stand for amounts from -2 to 2.
  build({ start, changed }) {
    const amount = fxSlider({
      label: 'Amount',
      value: start.amount * 100,
      kind: 'percent',
      min: -200,
      max: 200,
      ends: ['Pucker', 'Bloat'],
      onInput: changed,
    });
    return {
      body: amount.el,
      read: () => ({ amount: amount.get() / 100 }),
      focus: () => amount.field,
    };
  },
};

export const twistDialog: EffectDialog<{ angle: number }> = {
  build({ start, changed }) {
    // The slider spans one turn each way, while its text field accepts up to ten turns, as 3600 /
    // 360 = 10.
    const angle = fxSlider({
      label: 'Angle',
      value: start.angle,
      kind: 'angle',
      min: -360,
      max: 360,
      fieldMin: -3600,
      fieldMax: 3600,
      onInput: changed,
    });
    return { body: angle.el, read: () => ({ angle: angle.get() }), focus: () => angle.field };
  },
};

export const roughenDialog: EffectDialog<RoughenOptions> = {
  build(context) {
    const { start, changed } = context;
    const size = fxSizeField(context, start);
    const detail = countSlider('Detail (per inch)', start.detail, changed);
    const points = pointsChoice(start.smooth, changed);
    const seed = fxSeedButton(start.seed, changed);
    return {
      body: [fxGroup('Options', ...size.controls, detail).el, fxGroup('Points', points).el, seed.el],
      read: () => ({
        ...size.read(),
        detail: detail.get(),
        smooth: points.get() === 'smooth',
        seed: seed.get(),
      }),
    };
  },
};

export const zigZagDialog: EffectDialog<ZigZagOptions> = {
  build(context) {
    const { start, changed } = context;
    const size = fxSizeField(context, start);
    const ridges = countSlider('Ridges per segment', start.ridges, changed);
    const points = pointsChoice(start.smooth, changed);
    return {
      body: [fxGroup('Options', ...size.controls, ridges).el, fxGroup('Points', points).el],
      read: () => ({ ...size.read(), ridges: ridges.get(), smooth: points.get() === 'smooth' }),
    };
  },
};

export const tweakDialog: EffectDialog<TweakOptions> = {
  build({ start, bounds, unit, changed }) {
    const { relative } = start;
    // Both sliders share this limit, the longer side of the bounds but at least 100: 240.4 by 60
    // gives 240, and 30 by 20 gives 100.
    const most = Math.max(100, Math.round(Math.max(bounds.w, bounds.h)));
    // A flat object has a width or height of 0, which is replaced by 1 so that the reference is
    // not zero.
    const slider = (label: string, value: number, size: number) =>
      new RelativeSlider({ label, value, relative, reference: size || 1, most, unit, changed });
    const horizontal = slider('Horizontal', start.h, bounds.w);
    const vertical = slider('Vertical', start.v, bounds.h);
    // The options have one relative flag for both amounts, so both sliders must switch together.
    // The change is reported last, when both have been switched.
    const choice = relativeChoice('Amounts are', relative, isRelative => {
      horizontal.setRelative(isRelative);
      vertical.setRelative(isRelative);
      changed();
    });
    const check = (label: string, value: boolean) => fxCheckbox({ label, value, onChange: changed });
    const anchors = check('Anchor points', start.anchors);
    const inHandles = check('Incoming handles', start.inHandles);
    const outHandles = check('Outgoing handles', start.outHandles);
    const seed = fxSeedButton(start.seed, changed);
    return {
      body: [
        fxGroup('Amount', horizontal, vertical, choice).el,
        fxGroup('Modify', fxChecks(anchors, inHandles, outHandles)).el,
        seed.el,
      ],
      read: () => ({
        h: horizontal.get(),
        v: vertical.get(),
        relative: choice.get() === 'relative',
        anchors: anchors.get(),
        inHandles: inHandles.get(),
        outHandles: outHandles.get(),
        seed: seed.get(),
      }),
    };
  },
};

function countSlider(label: string, value: number, changed: () => void) {
  // The control rounds and clamps the starting value too, so 130 would start as 100.
  return fxSlider({ label, value, min: 0, max: 100, integer: true, onInput: changed });
}

/**
 * Radio values are strings but the option is a boolean, so callers compare the answer with
 * 'smooth' when they read it.
 */
function pointsChoice(smooth: boolean, changed: () => void) {
  return fxRadioGroup({
    label: 'Points',
    value: smooth ? 'smooth' : 'corner',
    options: [
      { value: 'smooth', label: 'Smooth' },
      { value: 'corner', label: 'Corner' },
    ],
    onChange: changed,
  });
}
