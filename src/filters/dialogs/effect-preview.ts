import type { Effect } from '../../core/document/node';
import type { EffectChoice } from '../../effects/apply-effect';
import { previewToggle } from '../../effects/dialogs/custom-effect-dialog';
import type { App } from '../../shell/app/app';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { ArtworkPreview } from './artwork-preview';

/** Previews an effect inside its dialog and, while a checkbox is on, on the canvas. */
export class EffectPreview {
  readonly el: HTMLElement;
  readonly toggle: HTMLElement;
  /** Shows the current effect. */
  readonly refresh = oncePerFrame(() => {
    this.seen = this.choice.view(this.effect());
    this.showOnCanvas();
    this.picture.redraw();
  });
  private readonly choice: EffectChoice;
  private readonly effect: () => Effect | null;
  private readonly picture: ArtworkPreview;
  private readonly isOn: HTMLInputElement;
  /** The document and the objects in the picture. */
  private seen: ReturnType<EffectChoice['view']>;

  constructor(app: App, choice: EffectChoice, label: string, effect: () => Effect | null) {
    this.choice = choice;
    this.effect = effect;
    this.seen = choice.view(effect());
    this.picture = new ArtworkPreview(label, () => this.seen);
    const toggle = previewToggle(app, () => this.showOnCanvas(), 'Preview on canvas');
    this.toggle = toggle.el;
    this.isOn = toggle.input;
    this.el = this.picture.el;
  }

  /** Shows the whole artwork in the opened dialog. */
  start(): void {
    this.showOnCanvas();
    this.picture.fit();
  }

  dispose(): void {
    this.picture.dispose();
  }

  private showOnCanvas(): void {
    this.choice.show(this.isOn.checked ? this.effect() : (this.choice.edited ?? null));
  }
}
