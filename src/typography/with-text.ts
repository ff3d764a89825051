import { plug } from '../base/plug';
import type { App } from '../shell/app/app';
import { clipboardHooks } from '../tools/operations/clipboard-hooks';
import { installAreaAutoSize } from './commands/area-height';
import { textStyleClipboardHook } from './styles/style-clipboard';

/** Connects what works on texts only, and so isn't needed before there are any. */
export function installTypographyOfTexts(app: App): void {
  installAreaAutoSize(app);
  app.own(plug(clipboardHooks, textStyleClipboardHook));
}
